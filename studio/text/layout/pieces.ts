import type { ResolvedSpan, TextMeasurer, TextParagraph } from '../records'
import { cutAsJoined } from './letters'
import { columnAdvance, splitClustersForColumns } from './vertical'

/** A stretch in one font, measured whole so that a change of colour doesn't break its kerning. */
export interface TextPiece {
  start: number
  end: number
  /** The span whose font measures it. */
  span: ResolvedSpan
}

export function piecesOf(
  { styles }: TextParagraph,
  spans: readonly ResolvedSpan[],
  start: number,
  end: number,
): TextPiece[] {
  const pieces: TextPiece[] = []
  let style: number | undefined
  for (let at = start; at < end; at++) {
    if (styles[at] === style) continue
    style = styles[at]!
    const span = spans[style]!
    const last = pieces.at(-1)
    if (last) last.end = at
    if (!last || !measuresAlike(last.span, span)) pieces.push({ start: at, end, span })
  }
  const last = pieces.at(-1)
  if (last) last.end = end
  return pieces
}

type MeasuringFont = Pick<
  ResolvedSpan,
  'cssFont' | 'fontSize' | 'letterSpacing' | 'textCombineUpright' | 'upright'
>

export function measurePiece(text: string, span: MeasuringFont, measurer: TextMeasurer): number {
  if (!span.upright) return text ? measurer.measure(text, span.cssFont, span.letterSpacing) : 0
  return splitClustersForColumns(text, span.textCombineUpright).length * columnAdvance(span)
}

/** How far a piece reaches up to an offset within it; a letter that is cut off keeps its joined form. */
export function measurePrefix(
  text: string,
  offset: number,
  span: MeasuringFont,
  measurer: TextMeasurer,
): number {
  if (offset <= 0) return 0
  const prefix = text.slice(0, offset)
  const isCut = offset < text.length && !span.upright
  return measurePiece(isCut ? cutAsJoined(prefix) : prefix, span, measurer)
}

export function measureRange(
  paragraph: TextParagraph,
  spans: readonly ResolvedSpan[],
  measurer: TextMeasurer,
): (start: number, end: number) => number {
  return (start, end) =>
    piecesOf(paragraph, spans, start, end).reduce(
      (width, piece) =>
        width + measurePiece(paragraph.text.slice(piece.start, piece.end), piece.span, measurer),
      0,
    )
}

function measuresAlike(a: ResolvedSpan, b: ResolvedSpan): boolean {
  return (
    a === b || (a.cssFont === b.cssFont && a.letterSpacing === b.letterSpacing && a.upright === b.upright)
  )
}
