/*
 * Turns the inline markup of subtitles into styled spans and a place on the picture, and from
 * there into plain tagged text or a text item. The parser cuts the text at its tags and keeps a
 * stack of looks, whose top one styles the next piece of text. The other exported readers of
 * markup build on its result.
 */
import { lastOf } from '@/base/known-entries'
import type { CaptionItem, TextItem, TextSpan } from '@/document/records'

interface ParsedSubtitle {
  spans: TextSpan[]
  plainText: string
  isEmpty: boolean
  alignment?: Pick<TextItem, 'textAlign' | 'verticalAlign'>
}

type SpanLook = Omit<TextSpan, 'text'>

/** The places as on a number pad. */
const PLACE_TAG = /^\{\\an([1-9])\}$/i
const COLUMNS = ['left', 'center', 'right'] as const
const ROWS = ['bottom', 'middle', 'top'] as const

/**
 * The capturing group makes split keep the tags, so they stand at the odd places of the result. A
 * letter must follow the bracket, which leaves "1 < 2" as text.
 */
const TAGS = /(\{[^{}]*\}|<\/?[a-z][^<>]*>)/i
const OPENING_TAG = /^<([a-z][\w.-]*)([^>]*)>$/i
const COLOR = /\bcolor\s*=\s*"?([^"\s>]+)/i

const LOOKS: Readonly<Record<string, SpanLook>> = {
  i: { fontStyle: 'italic' },
  b: { fontWeight: 'bold' },
  u: { underline: true },
}

/** Reads the small markup of subtitle files; tags that it doesn't know are left out. */
export function parseSubtitleMarkup(text: string): ParsedSubtitle {
  const spans: TextSpan[] = []
  // The empty look at the bottom is never popped, so a stray closing tag does no more than leave
  // the text plain.
  const looks: SpanLook[] = [{}]
  let alignment: ParsedSubtitle['alignment']
  for (const [at, piece] of text.split(TAGS).entries()) {
    const look = lastOf(looks)
    const isTag = at % 2 === 1
    const place = isTag && PLACE_TAG.exec(piece)?.[1]
    if (place) {
      // Place 8 gives key 7: column 1 is center and row 2 is top.
      const key = Number(place) - 1
      alignment = { textAlign: COLUMNS[key % 3], verticalAlign: ROWS[Math.floor(key / 3)] }
    } else if (isTag && piece.startsWith('</')) {
      // Tags are closed in order, whatever name the closing one bears.
      if (looks.length > 1) looks.pop()
    } else if (isTag) {
      // Other tags in braces don't match and leave the stack alone. An unknown named tag still
      // pushes a copy of the current look, so that its closing tag pops that copy and not the look
      // around it.
      const [, name, attributes = ''] = OPENING_TAG.exec(piece) ?? []
      if (name) looks.push({ ...look, ...lookOfTag(name.toLowerCase(), attributes) })
    } else if (piece) {
      const last = spans.at(-1)
      if (last && hasLook(last, look)) last.text += piece
      else spans.push({ text: piece, ...look })
    }
  }
  const plainText = spans
    .map((span) => span.text)
    .join('')
    .trim()
  return { spans, plainText, isEmpty: plainText === '', ...(alignment && { alignment }) }
}

/** Keeps the tags that every player of subtitle files knows: italics, bold and underline. */
export function subtitleFileText(text: string): string {
  const { spans, isEmpty } = parseSubtitleMarkup(text)
  if (isEmpty) return ''
  // Italics end up innermost and underline outermost, in the order of LOOKS. Colours and places
  // are dropped.
  const tagged = spans.map((span) =>
    Object.entries(LOOKS).reduce(
      (inner, [tag, look]) => (bearsLook(span, look) ? `<${tag}>${inner}</${tag}>` : inner),
      span.text,
    ),
  )
  return tagged.join('').trim()
}

/** The text item that draws a plain subtitle. */
export function subtitleAsTextItem(item: CaptionItem, text: string): TextItem {
  const { spans, plainText, alignment } = parseSubtitleMarkup(text)
  // A place given in the text goes over the item's own.
  const { textAlign, verticalAlign } = { ...item, ...alignment }
  return {
    ...captionTextBase(item),
    text: plainText,
    textSpans: spans,
    spanLayout: 'inline',
    textAlign,
    verticalAlign,
  }
}

/** A text item in the place and style of the captions, without words. */
export function captionTextBase(item: CaptionItem): TextItem {
  const { id, trackId, from, durationInFrames, label, mediaId, transform } = item
  const { fontSize, fontFamily, fontWeight, fontStyle, underline, color } = item
  const { backgroundColor, backgroundRadius, lineHeight, letterSpacing, textPadding } = item
  return {
    id,
    type: 'text',
    trackId,
    from,
    durationInFrames,
    label,
    mediaId,
    transform,
    text: '',
    fontSize,
    fontFamily,
    fontWeight,
    fontStyle,
    underline,
    color,
    backgroundColor,
    backgroundRadius,
    lineHeight,
    letterSpacing,
    textPadding,
    textShadow: item.textShadow,
    stroke: item.stroke,
  }
}

function lookOfTag(name: string, attributes: string): SpanLook {
  const color = name === 'font' ? COLOR.exec(attributes)?.[1] : undefined
  return color ? { color } : (LOOKS[name] ?? {})
}

/**
 * Asks just for the properties in look, so a bold italic span bears both looks; hasLook wants the
 * whole look to match.
 */
function bearsLook(span: TextSpan, look: SpanLook): boolean {
  return Object.entries(look).every(([name, value]) => span[name as keyof SpanLook] === value)
}

/**
 * The comparison depends on the order of keys: bold inside italics and italics inside bold count
 * as different, which costs no more than a separate span.
 */
function hasLook({ text: _, ...look }: TextSpan, other: SpanLook): boolean {
  return JSON.stringify(look) === JSON.stringify(other)
}
