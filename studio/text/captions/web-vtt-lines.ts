import { lastOf } from '@/base/known-entries'
import type { CaptionWord } from '@/document/records'
import { characterOf } from '@/storage/intake/xml-document'
import { parseSubtitleMarkup } from './markup'
import { splitSpokenText } from './spoken-text'

export interface TimedLine {
  id: string
  startSeconds: number
  endSeconds: number
}

/** As many as players count. */
const LINES_ON_PICTURE = 15

const TIME_TAG = /<(?:(\d+):)?(\d+):(\d+\.\d+)>/

/** From the no-break space on, in the order of their characters. */
const LATIN_ENTITIES = `
  nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 acute micro
  para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml Aring AElig Ccedil
  Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave
  Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml
  igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc uuml yacute
  thorn yuml`

const ENTITIES: Readonly<Record<string, string>> = {
  ...Object.fromEntries(
    LATIN_ENTITIES.trim()
      .split(/\s+/)
      .map((name, at) => [name, String.fromCharCode(0xa0 + at)]),
  ),
  amp: '&',
  lt: '<',
  gt: '>',
  lrm: '\u200e',
  rlm: '\u200f',
  quot: '"',
  apos: "'",
  lsquo: '‘',
  rsquo: '’',
  ldquo: '“',
  rdquo: '”',
  hellip: '…',
  ndash: '–',
  mdash: '—',
}

/** What the line says, and when each word does where it tells that, in seconds after `origin`. */
export function readWebVttLine(
  stored: string,
  line: TimedLine,
  origin: number,
): { text: string; words?: CaptionWord[] } {
  const words = TIME_TAG.test(stored) && timedWords(stored, line, origin)
  return { text: webVttText(stored).trim(), ...(words && { words }) }
}

/** A tag for the lines that stand at the top or in the middle, by the setting that tells their line or height. */
export function placeOfSettings(settings: string): string {
  const [, line, isShare] = /\bline:(\d+)(?:\.\d+)?(%?)/.exec(settings) ?? []
  if (line === undefined) return ''
  const share = isShare ? Number(line) / 100 : Number(line) / LINES_ON_PICTURE
  if (share > 2 / 3) return ''
  return share < 1 / 3 ? '{\\an8}' : '{\\an5}'
}

/** Of its tags the looks alone are kept; one that is never closed goes on to the end. */
function webVttText(stored: string): string {
  return stored.replaceAll(/<([^>]*)>?|&(#?\w+);/g, (mark, tag?: string, entity?: string) => {
    if (entity) {
      const sign = entity[0] === '#' ? characterOf(entity.slice(1)) : (ENTITIES[entity] ?? mark)
      // A joiner without width keeps captions from taking it for a tag.
      return sign === '<' ? '<\u2060' : sign
    }
    const look = /^\/?[biu](?![^.\s])/.exec(tag ?? '')?.[0]
    return look ? `<${look}>` : ''
  })
}

/** Words without a time of their own share that between the others by their length. */
function timedWords(
  stored: string,
  { id, startSeconds, endSeconds }: TimedLine,
  origin: number,
): CaptionWord[] {
  const [first = '', ...rest] = stored.split(TIME_TAG)
  let text = shownText(first)
  const moments = [{ at: 0, seconds: startSeconds }]
  for (let tag = 0; tag < rest.length; tag += 4) {
    const [hours = '0', minutes, seconds, piece = ''] = rest.slice(tag, tag + 4)
    const shown = shownText(piece)
    const at = text.length + shown.length - shown.trimStart().length
    const told = origin + Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)
    moments.push({ at, seconds: Math.min(endSeconds, Math.max(lastOf(moments).seconds, told)) })
    text += shown
  }
  moments.push({ at: text.length, seconds: endSeconds })

  let end = 0
  const words = splitSpokenText(text).map((word) => {
    const start = text.indexOf(word, end)
    end = start + word.length
    return { text: word, startSeconds: secondsAt(moments, start) }
  })
  return words.map((word, at) => ({
    id: `${id}:${at}`,
    ...word,
    endSeconds: words[at + 1]?.startSeconds ?? endSeconds,
  }))
}

function shownText(stored: string): string {
  return parseSubtitleMarkup(webVttText(stored))
    .spans.map((span) => span.text)
    .join('')
}

function secondsAt(moments: readonly { at: number; seconds: number }[], at: number): number {
  const next = moments.findIndex((moment) => moment.at > at)
  const [before, after] = [moments[next - 1]!, moments[next]!]
  return before.seconds + ((after.seconds - before.seconds) * (at - before.at)) / (after.at - before.at)
}
