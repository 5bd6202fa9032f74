import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { SpanStyle, TextItem, TextSpan, TextState } from '../records'

const LONGEST_NAME = 60

/** The starting values of a new text, used where an item has none. */
export const textDefaults = {
  fontSize: 60,
  fontFamily: 'Inter',
  fontWeight: 'normal',
  fontStyle: 'normal',
  underline: false,
  strikethrough: false,
  caps: 'normal',
  color: '#ffffff',
  textAlign: 'center',
  verticalAlign: 'middle',
  lineHeight: 1.2,
  letterSpacing: 0,
  textPadding: 16,
  backgroundRadius: 0,
  paragraphSpacing: 0,
  textIndent: 0,
  textFit: 'grow',
  textWrap: 'wrap',
  textOverflow: 'ellipsis',
  minFontSize: 12,
  writingMode: 'horizontal-tb',
  textOrientation: 'mixed',
} as const satisfies Partial<TextItem>

/** As fonts count them. */
export const fontWeights = {
  normal: 400,
  medium: 500,
  semibold: 600,
  bold: 700,
} as const satisfies Record<NonNullable<SpanStyle['fontWeight']>, number>

/** What a title is called until a person names it. */
export function nameOfWords(words: string): string {
  return cutText(words.replace(/\s+/g, ' '), LONGEST_NAME)
}

/** The styled spans of a running text; null for one laid out in separate parts. */
export function textSpansOf(item: TextItem): TextSpan[] | null {
  if (!item.textSpans?.length) return [{ text: item.text }]
  return item.spanLayout === 'inline' ? item.textSpans : null
}

/** Styles a stretch of UTF-16 units, moved out to whole letters; a style field set to undefined goes. */
export function styleTextRange(
  spans: readonly TextSpan[],
  start: number,
  end: number,
  style: Partial<SpanStyle>,
): TextSpan[] {
  const text = textOf(spans)
  let from = Math.max(0, start)
  let to = Math.min(text.length, end)
  while (!isLetterBorder(text, from)) from--
  while (!isLetterBorder(text, to)) to++
  if (from >= to) return tidySpans(spans)
  const styled = sliceSpans(spans, from, to).map((span) => withoutGaps({ ...span, ...style }))
  return tidySpans([...sliceSpans(spans, 0, from), ...styled, ...sliceSpans(spans, to, text.length)])
}

/** The spans with other words: what stayed keeps its look, what is new takes that of what it replaces. */
export function replaceSpanText(spans: readonly TextSpan[], text: string): TextSpan[] {
  const old = textOf(spans)
  if (old === text) return tidySpans(spans)
  const shorter = Math.min(old.length, text.length)
  let start = 0
  while (start < shorter && old[start] === text[start]) start++
  while (!isLetterBorder(old, start) || !isLetterBorder(text, start)) start--
  let tail = 0
  while (tail < shorter - start && old[old.length - 1 - tail] === text[text.length - 1 - tail]) tail++
  while (!isLetterBorder(old, old.length - tail) || !isLetterBorder(text, text.length - tail)) tail--

  const before = sliceSpans(spans, 0, start)
  const removed = sliceSpans(spans, start, old.length - tail)
  const after = sliceSpans(spans, old.length - tail, old.length)
  const model = removed[0] ?? before.at(-1) ?? after[0] ?? spans[0]
  const inserted = { ...model, text: text.slice(start, text.length - tail) }
  return tidySpans([...before, inserted, ...after])
}

/**
 * The same style around new words. Lines of a text in separate parts keep the look of their part; those that it has not
 * yet take theirs from `looks`, line by line, else from the last part.
 */
export function restyleText(state: TextState, text: string, looks: readonly TextSpan[] = []): TextState {
  const spans = state.textSpans
  if (!spans?.length) return { ...state, text }
  if (state.spanLayout === 'inline') return { ...state, text, textSpans: replaceSpanText(spans, text) }
  const partOfLine = spans.flatMap((span, part) => span.text.split('\n').map(() => part))
  const linesOfPart = new Map<number, string[]>()
  const extra: TextSpan[] = []
  for (const [at, line] of text.split('\n').entries()) {
    const part = partOfLine[at]
    if (part === undefined) extra.push({ ...(looks[at] ?? spans.at(-1)), text: line })
    else linesOfPart.set(part, [...(linesOfPart.get(part) ?? []), line])
  }
  const kept = spans.flatMap((span, part) => {
    const lines = linesOfPart.get(part)
    return lines ? [{ ...span, text: lines.join('\n') }] : []
  })
  return { ...state, text, textSpans: [...kept, ...extra] }
}

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

function isLetterBorder(text: string, offset: number): boolean {
  return offset <= 0 || offset >= text.length || letters.segment(text).containing(offset)?.index === offset
}

function textOf(spans: readonly TextSpan[]): string {
  return spans.map((span) => span.text).join('')
}

function sliceSpans(spans: readonly TextSpan[], start: number, end: number): TextSpan[] {
  let offset = 0
  return spans.flatMap((span) => {
    const text = span.text.slice(Math.max(0, start - offset), Math.max(0, end - offset))
    offset += span.text.length
    return text ? [{ ...span, text }] : []
  })
}

/** Without empty spans, neighbours of one look as one; a text without words keeps one span. */
function tidySpans(spans: readonly TextSpan[]): TextSpan[] {
  const tidy: TextSpan[] = []
  for (const span of spans) {
    const previous = tidy.at(-1)
    if (!span.text) continue
    if (previous && hasSameLook(previous, span)) {
      tidy[tidy.length - 1] = { ...previous, text: previous.text + span.text }
    } else tidy.push(span)
  }
  return tidy.length > 0 ? tidy : [{ ...spans[0], text: '' }]
}

function hasSameLook(a: TextSpan, b: TextSpan): boolean {
  const look = (span: TextSpan) => JSON.stringify(Object.entries({ ...span, text: '' }).sort())
  return look(a) === look(b)
}
