/*
 * Turns a range of a paragraph into one line of placed runs. Stretches of one direction are split
 * into pieces that are measured whole, and pieces into runs of one style. Runs are first given
 * their place along the line, with top and height at 0. Then placeOnLine or placeInColumn fills
 * these in on the same objects and returns how far the line reaches to both sides of its baseline
 * or axis.
 */
import type { FontMetrics, ResolvedSpan, TextLine, TextMeasurer, TextParagraph, TextRun } from '../records'
import { type BidiLevels, type LevelRun, levelRunsOf } from './bidi'
import { measurePiece, measurePrefix, piecesOf, type TextPiece } from './pieces'
import { fontRequestOf } from './text-style'
import { splitClustersForColumns } from './vertical'

/** How far the cell of an upright letter reaches below its baseline, where the font doesn't tell. */
const IDEOGRAPHIC_DEPTH_EM = 0.12

export interface LineRunOptions {
  /** Times the font size. */
  lineHeight: number
  indent: number
  rtl: boolean
  vertical: boolean
}

/** One line of a paragraph with its runs placed from left to right; its top is 0. */
export function layoutLineRuns(
  paragraph: TextParagraph,
  spans: readonly ResolvedSpan[],
  bidi: BidiLevels | null,
  range: { start: number; end: number },
  options: LineRunOptions,
  measurer: TextMeasurer,
): TextLine {
  const { start, end } = range
  const runs: TextRun[] = []
  let width = 0
  // Each stretch begins where the widths so far end, so they have to come in their order from left
  // to right.
  for (const levelRun of levelRunsOf(paragraph.text, bidi, start, end)) {
    width += placeLevelRun(paragraph, spans, levelRun, { start, offsetX: width }, measurer, runs)
  }
  // An empty paragraph has no styles, and its own span takes over. The first letter gives the line
  // its font and colour, the last one its letter spacing.
  const first = spans[paragraph.styles[start] ?? paragraph.span]!
  const last = spans[paragraph.styles[end - 1] ?? paragraph.span]!
  const box = options.vertical
    ? placeInColumn(runs, first, options.lineHeight, measurer)
    : placeOnLine(runs, first, options.lineHeight, measurer)
  return {
    text: paragraph.text.slice(start, end),
    width,
    startX: 0,
    indent: options.indent,
    top: 0,
    baselineY: box.above,
    lineHeightPx: box.above + box.below,
    letterSpacing: last.letterSpacing,
    cssFont: first.cssFont,
    font: fontRequestOf(first),
    fontSize: first.fontSize,
    color: first.color,
    underline: runs.length > 0 && runs.every((run) => run.underline),
    rtl: options.rtl,
    brokenWord: false,
    runs,
  }
}

/** Adds the runs of one direction; the answer is their width. */
function placeLevelRun(
  paragraph: TextParagraph,
  spans: readonly ResolvedSpan[],
  { start, end, level }: LevelRun,
  line: { start: number; offsetX: number },
  measurer: TextMeasurer,
  runs: TextRun[],
): number {
  // Odd levels run from right to left, as in the Unicode bidirectional algorithm.
  const rtl = level % 2 === 1
  const pieces = piecesOf(paragraph, spans, start, end).map((piece) => ({
    ...piece,
    width: measurePiece(paragraph.text.slice(piece.start, piece.end), piece.span, measurer),
  }))
  const total = pieces.reduce((sum, piece) => sum + piece.width, 0)
  let before = 0
  const placed = pieces.map((piece) => {
    // Pieces are in reading order, so from right to left they fill from the far end: widths 30 and
    // 50 land at 50 and 0.
    const offsetX = line.offsetX + (rtl ? total - before - piece.width : before)
    before += piece.width
    return runsOfPiece(paragraph, spans, { ...piece, offsetX }, line.start, rtl, measurer)
  })
  // Turned round so that the list of runs goes from left to right as well.
  runs.push(...(rtl ? placed.reverse() : placed).flat())
  return total
}

/** A run for each styled span of the piece; all of them keep the font that measured it. */
function runsOfPiece(
  { styles, text: paragraphText }: TextParagraph,
  spans: readonly ResolvedSpan[],
  piece: TextPiece & { width: number; offsetX: number },
  lineStart: number,
  rtl: boolean,
  measurer: TextMeasurer,
): TextRun[] {
  const { span, width } = piece
  const text = paragraphText.slice(piece.start, piece.end)
  const runs: TextRun[] = []
  let startX = 0
  for (let start = 0; start < text.length; ) {
    // The style gives colour and lines only; font, size and spacing come from the span of the
    // piece, to match its measured width.
    const style = styles[piece.start + start]!
    let end = start
    while (end < text.length && styles[piece.start + end] === style) end++
    // Edges are measured as prefixes of the whole piece, so a change of colour doesn't alter the
    // spacing between letters. The last run ends exactly at the width of the piece.
    const endX = end === text.length ? width : measurePrefix(text, end, span, measurer)
    const { color, underline, strikethrough } = spans[style]!
    runs.push({
      text: text.slice(start, end),
      start: piece.start + start - lineStart,
      offsetX: piece.offsetX + (rtl ? width - endX : startX),
      width: endX - startX,
      rtl,
      cssFont: span.cssFont,
      font: fontRequestOf(span),
      fontSize: span.fontSize,
      letterSpacing: span.letterSpacing,
      textCombineUpright: span.textCombineUpright,
      color,
      ...(underline && { underline }),
      ...(strikethrough && { strikethrough }),
      top: 0,
      lineHeightPx: 0,
      ...(span.lineBoxFont && { lineBoxFont: span.lineBoxFont }),
      ...(span.upright && { vertical: { upright: true, baselineX: 0, cellBaseline: 0 } }),
    })
    startX = endX
    start = end
  }
  return rtl ? runs.reverse() : runs
}

interface LineBox {
  above: number
  below: number
}

type BoxFont = Pick<TextRun, 'cssFont' | 'fontSize' | 'lineBoxFont'>

/**
 * Lines up the baselines of all runs and makes the line as high as its largest reach above and
 * below.
 */
function placeOnLine(
  runs: readonly TextRun[],
  first: ResolvedSpan,
  lineHeight: number,
  measurer: TextMeasurer,
): LineBox {
  const boxes: LineBox[] = []
  // Without runs the first span is measured, so an empty line keeps its height.
  for (const run of runs.length > 0 ? runs : [first]) {
    const box = halfLeadingBox(run, lineHeight, measurer.fontMetrics(run.cssFont))
    boxes.push(box)
    // This font can make the line higher, but the top of the run still follows from its own font.
    if (run.lineBoxFont) {
      boxes.push(halfLeadingBox(run.lineBoxFont, lineHeight, measurer.fontMetrics(run.lineBoxFont.cssFont)))
    }
  }
  const above = Math.max(...boxes.map((box) => box.above))
  // Each top is the distance that brings the baseline down to the shared one: a run reaching 20
  // above, in a line that reaches 40, starts at 20.
  for (const run of runs) {
    run.top = above - halfLeadingBox(run, lineHeight, measurer.fontMetrics(run.cssFont)).above
    run.lineHeightPx = run.fontSize * lineHeight
  }
  return { above, below: Math.max(...boxes.map((box) => box.below)) }
}

function halfLeadingBox(
  { fontSize }: { fontSize: number },
  lineHeight: number,
  { ascent, descent }: FontMetrics,
): LineBox {
  // Size 20 at line height 1.5 is 30; an ascent of 15 and a descent of 5 leave 10, so 5 goes to
  // each side and the box is 20 above and 10 below. A tight line height makes this negative, and
  // the box is then smaller than the letters.
  const halfLeading = (fontSize * lineHeight - (ascent + descent)) / 2
  return { above: ascent + halfLeading, below: descent + halfLeading }
}

/**
 * Centres runs on the axis of the column instead of a baseline, so both sides are equally wide.
 */
function placeInColumn(
  runs: readonly TextRun[],
  first: ResolvedSpan,
  lineHeight: number,
  measurer: TextMeasurer,
): LineBox {
  const sizeOf = (font: BoxFont) => Math.max(font.fontSize, font.lineBoxFont?.fontSize ?? 0)
  // The largest size sets the column: 40 at line height 1.5 gives 30 to each side, and a run of
  // 20, itself 30 wide, starts at 15.
  const half = (Math.max(...(runs.length > 0 ? runs : [first]).map(sizeOf)) * lineHeight) / 2
  for (const run of runs) {
    const { ascent, descent, ideographic } = measurer.fontMetrics(run.cssFont)
    // Read before run.vertical is replaced below.
    const upright = run.vertical?.upright === true
    run.lineHeightPx = run.fontSize * lineHeight
    run.top = half - run.lineHeightPx / 2
    // The baseline is set off so that the middle between ascent and descent meets the axis: 15 and
    // 5 give -5. Only upright runs get clusters, which justifyLine later uses to avoid cutting
    // through one.
    run.vertical = {
      upright,
      baselineX: (descent - ascent) / 2,
      cellBaseline: run.fontSize - (ideographic ?? IDEOGRAPHIC_DEPTH_EM * run.fontSize),
      ...(upright && { clusters: splitClustersForColumns(run.text, run.textCombineUpright) }),
    }
  }
  return { above: half, below: half }
}
