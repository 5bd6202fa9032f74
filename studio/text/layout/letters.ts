import type { ResolvedSpan } from '../records'

/** Makes a letter at the edge of a text take the form that it has next to others. */
const ZERO_WIDTH_JOINER = '\u200D'
/** Without it a joiner at the end of a text from right to left counts as one from left to right, and joins nothing. */
const RIGHT_TO_LEFT_MARK = '\u200F'

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** Below U+0300 every unit is a letter of its own. */
const ONLY_SINGLE_UNITS = /^[\u0020-\u02FF\u2010-\u2027\u3040-\u3096\u30A0-\u30FF\u4E00-\u9FFF]*$/

/** The letters of a text as a reader counts them, with their places in UTF-16 units. */
export function splitLetters(text: string): { text: string; index: number }[] {
  if (ONLY_SINGLE_UNITS.test(text)) return Array.from(text, (letter, index) => ({ text: letter, index }))
  return Array.from(letters.segment(text), ({ segment, index }) => ({ text: segment, index }))
}

export function isBlank(text: string): boolean {
  return text.trim() === ''
}

/** Letters whose shape depends on their neighbours. */
const JOINING = /[\p{Script=Arabic}\p{Script=Syriac}\p{Script=Mongolian}\p{Script=Nko}\p{Script=Mandaic}]/u

export function isJoiningScript(text: string): boolean {
  return JOINING.test(text)
}

/** The text up to a cut, its last letter in the form that it has before the next one. */
export function cutAsJoined(prefix: string): string {
  return isJoiningScript(prefix) ? prefix + ZERO_WIDTH_JOINER + RIGHT_TO_LEFT_MARK : prefix
}

export function hasCaps(span: { caps?: ResolvedSpan['caps'] }): boolean {
  return span.caps === 'all-caps' || span.caps === 'small-caps'
}

export function isLowerCaseStart(text: string): boolean {
  const [first = ''] = text
  return first !== first.toUpperCase()
}

/** The letters that a font must have. */
export function capsAsDrawn(text: string, span: Pick<ResolvedSpan, 'caps' | 'language'>): string {
  return hasCaps(span) ? text.toLocaleUpperCase(span.language ?? 'en') : text
}

/** No other language than those that dot their capital İ has these letters. */
export function languageOfLetters(text: string): ResolvedSpan['language'] {
  return /[ıİğĞ]/.test(text.normalize('NFC')) ? 'tr' : undefined
}

/** The code point at a place in UTF-16 units. */
export function codePointIndex(text: string): (index: number) => number {
  if (!/[\uD800-\uDBFF]/.test(text)) return (index) => index
  const points: number[] = []
  let at = 0
  for (const letter of text) {
    for (let unit = 0; unit < letter.length; unit++) points.push(at)
    at++
  }
  return (index) => points[index] ?? at
}

/** Arabic letters that don't join the one after them. */
const ENDS_JOINING =
  /[\u0621-\u0625\u0627\u0629\u062F-\u0632\u0648\u0671-\u0673\u0675-\u0677\u0688-\u0699\u06C0\u06C3-\u06CB\u06CD\u06CF\u06D2\u06D3\u06D5]\p{M}*$/u

/** A stretch of a text by itself, in the forms that it has between its neighbours. */
export function joinedStretch(text: string, start: number, end: number): string {
  const stretch = text.slice(start, end)
  if (!isJoiningScript(stretch)) return stretch
  const before = text.slice(Math.max(0, start - 4), start)
  const joinsBefore = /[^\s]$/.test(before) && isJoiningScript(before.slice(-2)) && !ENDS_JOINING.test(before)
  const joinsAfter = isJoiningScript(text.slice(end, end + 1))
  return (joinsBefore ? ZERO_WIDTH_JOINER : '') + stretch + (joinsAfter ? ZERO_WIDTH_JOINER : '')
}
