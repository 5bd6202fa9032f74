import { lastOf } from '@/base/known-entries'
import type { TextItem } from '@/document/records'
import type { ResolvedSpan, TextParagraph } from '../records'

/** Spans that flow together share paragraphs; others start one each. Line feeds end a paragraph in both. */
export function paragraphsOf(
  spans: readonly ResolvedSpan[],
  layout: TextItem['spanLayout'],
): TextParagraph[] {
  if (layout !== 'inline') {
    return spans.flatMap(({ text }, span) =>
      text.split('\n').map((part) => ({ text: part, styles: Array<number>(part.length).fill(span), span })),
    )
  }
  const paragraphs: TextParagraph[] = spans.length > 0 ? [{ text: '', styles: [], span: 0 }] : []
  for (const [span, { text }] of spans.entries()) {
    for (const [at, part] of text.split('\n').entries()) {
      if (at > 0) {
        takeSpan(lastOf(paragraphs), span)
        paragraphs.push({ text: '', styles: [], span })
      }
      const paragraph = lastOf(paragraphs)
      if (part) takeSpan(paragraph, span)
      paragraph.text += part
      for (let unit = 0; unit < part.length; unit++) paragraph.styles.push(span)
    }
  }
  return paragraphs
}

/** A paragraph that is still empty looks like what reaches it first. */
function takeSpan(paragraph: TextParagraph, span: number): void {
  if (paragraph.text === '') paragraph.span = span
}
