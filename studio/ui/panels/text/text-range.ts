import { createStore } from '@/base/store'
import type { SpanStyle, TextItem, TextSpan } from '@/document/records'
import { styleTextRange, textSpansOf } from '@/document/values/text-spans'

export interface TextRange {
  itemId: string
  /** UTF-16 units of the layer's text. */
  start: number
  end: number
}

/** The letters that are marked in the field of the words. */
export const TextRangeStore = createStore<{ range: TextRange | null }>(() => ({ range: null }))

export function markTextRange(
  itemId: string,
  { selectionStart: start, selectionEnd: end }: HTMLTextAreaElement,
): void {
  TextRangeStore.setState({ range: start < end ? { itemId, start, end } : null })
}

export const RANGE_STYLE_FIELDS = [
  ...(['fontFamily', 'fontSize', 'fontWeight', 'fontStyle', 'underline', 'strikethrough'] as const),
  ...(['caps', 'color', 'letterSpacing', 'fontFeatures', 'fontAxes'] as const),
]

/** What the first marked letter looks like. */
export function rangeStyleOf(item: TextItem, { start }: TextRange): SpanStyle {
  let offset = 0
  const span = textSpansOf(item)?.find(({ text }) => {
    offset += text.length
    return start < offset
  })
  const { text: _, ...own } = span ?? ({ text: '' } as TextSpan)
  const ofLayer = RANGE_STYLE_FIELDS.flatMap((field) =>
    item[field] === undefined ? [] : [[field, item[field]] as const],
  )
  return { ...Object.fromEntries(ofLayer), ...own }
}

/** The marked letters in this style; a field set to undefined goes back to the layer's. */
export function restyleRange(item: TextItem, { start, end }: TextRange, style: SpanStyle): Partial<TextItem> {
  const spans = textSpansOf(item)
  if (!spans) return {}
  const textSpans = styleTextRange(spans, start, end, style)
  const isPlain = textSpans.length === 1 && Object.keys(textSpans[0]!).length === 1
  return isPlain ? { textSpans: undefined, spanLayout: undefined } : { textSpans, spanLayout: 'inline' }
}
