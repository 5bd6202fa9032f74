/*
 * Replaces text by the capitals it is drawn with, before layout. Paragraphs point into the list of
 * spans with one style index per UTF-16 unit, so text and styles are rebuilt together, letter by
 * letter. Small capitals need a smaller font, and their spans are added at the end of the list,
 * which keeps all existing indexes valid.
 */
import { firstOf } from '@/base/known-entries'
import type { ResolvedSpan, TextParagraph } from '../records'
import { capsAsDrawn, hasCaps, isLowerCaseStart, splitLetters } from './letters'
import { withCssFont } from './text-style'

const SMALL_CAPITAL_SIZE = 0.7

/** Capitals as drawn. Upper-casing can lengthen a text: the list of styles follows. */
export function applyTextCaps(
  paragraphs: readonly TextParagraph[],
  spans: readonly ResolvedSpan[],
): { paragraphs: TextParagraph[]; spans: ResolvedSpan[] } {
  const drawnSpans = [...spans]
  if (!spans.some(hasCaps)) return { paragraphs: [...paragraphs], spans: drawnSpans }
  const smallSpans = new Map<number, number>()
  // Makes the small span of a style on first use and reuses it for every later letter.
  const smallSpanOf = (index: number) => {
    const known = smallSpans.get(index)
    if (known !== undefined) return known
    smallSpans.set(index, drawnSpans.length)
    drawnSpans.push(smallCapitalsOf(drawnSpans[index]!))
    return drawnSpans.length - 1
  }
  const drawn = paragraphs.map((paragraph): TextParagraph => {
    if (!paragraph.styles.some((style) => hasCaps(spans[style]!))) return paragraph
    let text = ''
    const styles: number[] = []
    for (const letter of splitLetters(paragraph.text)) {
      const own = paragraph.styles.slice(letter.index, letter.index + letter.text.length)
      const style = firstOf(own)
      const span = spans[style]!
      const upper = capsAsDrawn(letter.text, span)
      text += upper
      // An unchanged letter keeps the style of each unit. A changed one takes the style of its
      // first unit throughout, repeated to the new length.
      if (upper === letter.text) styles.push(...own)
      else {
        const isSmall = span.caps === 'small-caps' && isLowerCaseStart(letter.text)
        styles.push(...Array<number>(upper.length).fill(isSmall ? smallSpanOf(style) : style))
      }
    }
    return { ...paragraph, text, styles }
  })
  return { paragraphs: drawn, spans: drawnSpans }
}

function smallCapitalsOf(span: ResolvedSpan): ResolvedSpan {
  return withCssFont({
    ...span,
    fontSize: span.fontSize * SMALL_CAPITAL_SIZE,
    lineBoxFont: { cssFont: span.cssFont, fontSize: span.fontSize },
  })
}
