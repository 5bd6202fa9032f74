/*
 * Turns a request to style parts of a text into a new list of spans, without writing to the layer.
 * Each range is resolved to UTF-16 offsets, either from quoted words or from given numbers, then
 * its style is checked against the fonts in that stretch and applied. The ranges work in order,
 * each on the spans that the one before left behind. Refusals carry a pointer with the index of
 * the range at fault.
 */
import type { RequestedTextRange } from '@quobrix/agent-core/operations/text-styles'
import type { SpanStyle, TextItem, TextSpan } from '@/document/records'
import { styleTextRange, textDefaults, textSpansOf } from '@/document/values/text-spans'
import { splitLetters } from '@/text/layout/letters'
import { refuseInvalid } from '../../core/errors'
import { refuseField } from '../refusals'
import { checkFontFamily, checkFontSettings } from './font-checks'

interface Span {
  start: number
  end: number
}

/** The text's spans with the ranges styled one after another. */
export function styledSpans(item: TextItem, ranges: readonly RequestedTextRange[]): TextSpan[] {
  const spans = textSpansOf(item)
  if (!spans) {
    refuseInvalid(
      'This text is laid out in separate parts (a designed title). Style its parts with set_text_style and scope all_spans, or choose a single text layer.',
    )
  }
  // Joined once from the unstyled spans, so all ranges count their offsets in the same string,
  // across span borders.
  const text = spans.map((span) => span.text).join('')
  return ranges.reduce<TextSpan[]>((styled, range, index) => {
    const pointer = `/ranges/${index}`
    const places = resolveRange(range, text, pointer)
    // One range may name several places. The check runs on the current spans, so it sees font
    // families that earlier ranges have just set.
    return places.reduce((current, place) => {
      checkRangeStyle(item, current, place, range, pointer)
      return styleTextRange(current, place.start, place.end, clearedStyle(range.style))
    }, styled)
  }, spans)
}

/** UTF-16 offsets of the letters that a range names. */
function resolveRange(range: RequestedTextRange, text: string, pointer: string): Span[] {
  const { start, end, occurrence } = range
  // One offset is enough to choose this mode; words and occurrence are then refused.
  const hasOffsets = start !== undefined || end !== undefined
  if (!hasOffsets) {
    if (range.text !== undefined) return findOccurrences(range.text, occurrence ?? 1, text, pointer)
    refuseField({ code: 'missing', pointer, message: 'Name the words (text), or give start and end.' })
  }
  if (range.text !== undefined) {
    refuseField({ code: 'invalid', pointer: `${pointer}/text`, message: 'Give text or offsets, not both.' })
  }
  if (occurrence !== undefined) {
    refuseField({
      code: 'invalid',
      pointer: `${pointer}/occurrence`,
      message: 'An occurrence goes with text, not offsets.',
    })
  }
  // A missing start means the beginning and a missing end the end of the text: for "hello", a
  // start of 2 alone gives 2 to 5.
  return [checkOffsets({ start: start ?? 0, end: end ?? text.length }, text, pointer)]
}

function checkOffsets(span: Span, text: string, pointer: string): Span {
  // An empty stretch is refused too, so an empty text has no valid offsets at all.
  if (span.end <= span.start || span.end > text.length) {
    refuseField({
      code: 'invalid',
      pointer: `${pointer}/end`,
      message: `Offsets run from 0 to ${text.length}, with end after start.`,
    })
  }
  // Allowed offsets are the first unit of each letter and the end of the text. In "a😀b" the emoji
  // takes two units, so the edges are 0, 1, 3 and 4; offset 2 is refused with 1 and 3 as the
  // nearest.
  const edges = [...splitLetters(text).map(({ index }) => index), text.length]
  for (const side of ['start', 'end'] as const) {
    const offset = span[side]
    if (edges.includes(offset)) continue
    const nearest = [edges.findLast((edge) => edge < offset), edges.find((edge) => edge > offset)]
    refuseField({
      code: 'invalid',
      pointer: `${pointer}/${side}`,
      message: `Offset ${offset} falls inside a character; offsets count UTF-16 code units, and the nearest character edges are ${nearest.join(' and ')}.`,
    })
  }
  return span
}

function findOccurrences(
  words: string,
  occurrence: NonNullable<RequestedTextRange['occurrence']>,
  text: string,
  pointer: string,
): Span[] {
  const found: Span[] = []
  // The search goes on behind each match, so matches never overlap: "aa" in "aaaa" is found at 0
  // and 2, not at 1.
  for (let start = text.indexOf(words); start >= 0; start = text.indexOf(words, start + words.length)) {
    found.push({ start, end: start + words.length })
  }
  if (found.length === 0) {
    refuseField({
      code: 'missing_reference',
      pointer: `${pointer}/text`,
      message: 'The layer does not contain this text.',
    })
  }
  if (occurrence === 'all') return found
  // Occurrences count from 1. A number beyond the last match gives undefined and ends in the
  // refusal below.
  const chosen = found[occurrence - 1]
  if (chosen) return [chosen]
  const times = found.length === 1 ? 'once' : `${found.length} times`
  return refuseField({
    code: 'missing_reference',
    pointer: `${pointer}/occurrence`,
    message: `The layer contains this text ${times} only.`,
  })
}

function checkRangeStyle(
  item: TextItem,
  spans: readonly TextSpan[],
  { start, end }: Span,
  { style }: RequestedTextRange,
  pointer: string,
): void {
  if (Object.keys(style).length === 0) {
    refuseField({
      code: 'missing',
      pointer: `${pointer}/style`,
      message: 'Name at least one style property.',
    })
  }
  checkFontFamily(style.fontFamily, `${pointer}/style`)
  const own = item.fontFamily ?? textDefaults.fontFamily
  let offset = 0
  // Collects the families that the stretch will use, since font settings must suit each of them.
  // With spans of 3 and 4 letters and a range from 3 to 5, the first span ends at 3 and is
  // skipped, while the second runs from 3 to 7 and counts.
  const families = spans.flatMap((span) => {
    const from = offset
    offset += span.text.length
    if (from >= end || offset <= start) return []
    // Null means the layer's own family, whereas undefined keeps the family of the span.
    return style.fontFamily === null ? own : (style.fontFamily ?? span.fontFamily ?? own)
  })
  checkFontSettings(families, style, `${pointer}/style`)
}

/** A null gives the letters the layer's own value back. */
function clearedStyle(style: RequestedTextRange['style']): Partial<SpanStyle> {
  // The operator replaces null but not false or 0, so switching a property off survives.
  return Object.fromEntries(Object.entries(style).map(([field, value]) => [field, value ?? undefined]))
}
