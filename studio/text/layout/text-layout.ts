/*
 * Breaks a text item into lines for a box of a given size and gives them positions, sizes and a
 * background. Text on a path is tried first and leaves early. Other text is broken into paragraphs
 * stacked from 0, shrunk if its style asks for it, cut to the lines that show, moved by the
 * block's offset and aligned one by one. Vertical text takes the same way with width and height
 * swapped, and gets its columns only at the end. A measurer supplies the widths throughout; the
 * shared one keeps the font last set on its context between calls.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { Rect } from '@/base/geometry'
import type { TextItem } from '@/document/records'
import { firstFamilyOf, fontSizeOf, measuringFontOf, setCanvasFont } from '../fonts/css-font'
import { fontLoadGeneration } from '../fonts/load-notices'
import { projectVerticalMetrics } from '../fonts/project-faces'
import type {
  FontMetrics,
  LineRange,
  ResolvedSpan,
  ResolvedTextStyle,
  TextLayoutResult,
  TextLine,
  TextMeasurer,
  TextParagraph,
} from '../records'
import { analyzeDirections, type BidiLevels } from './bidi'
import { applyTextCaps } from './caps'
import { justifyLine } from './justify'
import { splitLetters } from './letters'
import { balanceLines, breakLines, trimmedEnd } from './line-breaker'
import { layoutLineRuns } from './line-runs'
import { paragraphsOf } from './paragraphs'
import { bandOfLines, buildTextPath } from './path-geometry'
import { placeLinesOnPath } from './path-lines'
import { measureRange } from './pieces'
import { resolveTextLayoutStyle, resolveTextSpans, scaleSpan } from './text-style'
import { applyUprightSpans } from './vertical'

interface PendingLine {
  line: TextLine
  /** The last line of its paragraph. */
  last: boolean
  paragraph: TextParagraph
  /**
   * Offsets into the paragraph's text, not into the line's.
   */
  range: LineRange
  /** Its width without white space at its end, with its indent. */
  fitWidth: number
}

/**
 * The paragraphs' style indices point into these spans, which caps and upright setting may have
 * replaced, so lines must be measured again with them and not with the spans passed in.
 */
interface LaidParagraphs {
  pending: PendingLine[]
  spans: ResolvedSpan[]
  height: number
}

/** Text on a path never wraps. */
const NO_WRAP_WIDTH = 1e9
/**
 * Each step halves the range of scales: from 0.5 to 1, nine of them leave less than 0.001 between
 * the scale taken and the one that was too large.
 */
const SHRINK_STEPS = 9
/** px that sums of widths may be off by. */
const ROUNDING = 0.01

/** Lines, columns or path text in a box of this size; never throws on what the text holds. */
export function layoutText(
  item: TextItem,
  boxWidth: number,
  boxHeight: number,
  measurer: TextMeasurer,
): TextLayoutResult {
  const style = resolveTextLayoutStyle(item)
  // The cache lives for this one call, so metrics read before a font has loaded don't outlast it.
  const metrics = withCachedMetrics(measurer)
  const onPath = layoutTextOnPath(item, style, boxWidth, boxHeight, metrics)
  if (onPath) return onPath

  const isVertical = style.writingMode !== 'horizontal-tb'
  // A column's lines run down the box, so its height limits their length and its width limits how
  // many fit.
  const [lineLength, crossLength] = isVertical ? [boxHeight, boxWidth] : [boxWidth, boxHeight]
  // Padding may take up more than the box: a length of 20 with a padding of 12 would leave -4, and
  // lines are broken at 1 instead.
  const available = Math.max(1, lineLength - 2 * style.textPadding)
  const availableCross = crossLength - 2 * style.textPadding
  const spans = resolveTextSpans(item)
  const layoutAt = (scale: number) =>
    layoutParagraphs(
      item,
      style,
      available,
      metrics,
      spans.map((span) => scaleSpan(span, scale)),
    )
  // Height alone is not enough: a scale at which a word had to be broken, or a line is still too
  // wide, counts as not fitting.
  const fits = (laid: LaidParagraphs) =>
    laid.height <= availableCross + ROUNDING &&
    laid.pending.length <= (style.maxLines ?? Infinity) &&
    laid.pending.every((line) => !line.line.brokenWord && line.fitWidth <= available + ROUNDING)
  const { scale: fitScale, laid } =
    style.textFit === 'shrink'
      ? shrinkToFit(layoutAt, fits, smallestScale(spans, style.minFontSize))
      : { scale: 1, laid: layoutAt(1) }

  const shownCount = countShownLines(laid.pending, style, availableCross)
  const shown = laid.pending.slice(0, shownCount)
  const lastShown = shown.at(-1)
  // The dots appear only where lines are hidden. Marking the cut line as last keeps justification
  // from stretching it, and its fitting width is taken anew because its text has changed.
  if (lastShown && shownCount < laid.pending.length && style.textOverflow === 'ellipsis') {
    const line = ellipsizeLine(lastShown, laid.spans, style, available, metrics)
    shown[shown.length - 1] = { ...lastShown, line, last: true, fitWidth: line.width + line.indent }
  }
  const blockHeight = blockEnd(shown)
  const offset = blockOffset(style, crossLength, blockHeight)
  const lines = shown.map((pending) => alignLine(moveAcross(pending, offset), style, available, metrics))
  // Without lines these are Infinity and -Infinity, which is why the background below is left out
  // then.
  const block = {
    start: Math.min(...lines.map((line) => line.visibleStart)),
    end: Math.max(...lines.map((line) => line.visibleEnd)),
  }
  const result: TextLayoutResult = {
    lines: lines.map(({ line }) => line),
    totalHeight: blockHeight,
    ...(lines.length > 0 && {
      background: {
        x: block.start - style.textPadding,
        y: offset - style.textPadding,
        width: block.end - block.start + 2 * style.textPadding,
        height: blockHeight + 2 * style.textPadding,
      },
    }),
    fitScale,
    hiddenLines: laid.pending.length - shownCount,
    writingMode: style.writingMode,
  }
  return isVertical ? turnIntoColumns(result, boxWidth) : result
}

/** Paragraphs broken into lines that stand below each other from 0. */
function layoutParagraphs(
  item: TextItem,
  style: ResolvedTextStyle,
  availableWidth: number,
  measurer: TextMeasurer,
  resolvedSpans: readonly ResolvedSpan[] = resolveTextSpans(item),
): LaidParagraphs {
  const isVertical = style.writingMode !== 'horizontal-tb'
  const capitals = applyTextCaps(paragraphsOf(resolvedSpans, item.spanLayout), resolvedSpans)
  // The upright step works on the text that caps have already changed, and the spans it returns
  // belong to its paragraphs.
  const { paragraphs, spans } = isVertical
    ? applyUprightSpans(capitals.paragraphs, capitals.spans, style)
    : capitals
  const pending: PendingLine[] = []
  let height = 0
  // Each paragraph comes back with tops from 0 and is moved below those before it. After two lines
  // of 24 and a spacing of 10, the next paragraph starts at 58; no spacing follows the last.
  for (const [at, paragraph] of paragraphs.entries()) {
    if (at > 0) height += style.paragraphSpacing
    const lines = layoutParagraph(item, paragraph, spans, style, availableWidth, measurer)
    for (const { line } of lines) {
      line.top += height
      line.baselineY += height
    }
    const last = lines.at(-1)?.line
    if (last) height = last.top + last.lineHeightPx
    pending.push(...lines)
  }
  return { pending, spans, height }
}

/** Null without a path, without lines or for a path of no length. */
function layoutTextOnPath(
  item: TextItem,
  style: ResolvedTextStyle,
  boxWidth: number,
  boxHeight: number,
  measurer: TextMeasurer,
): TextLayoutResult | null {
  if (!item.textPath) return null
  // An indent or columns would have no meaning along a curve. Shrinking and the limit on lines are
  // not applied here either, so the result reports a scale of 1 and no hidden lines.
  const straight = { ...style, textIndent: 0, writingMode: 'horizontal-tb' as const }
  const { pending, height } = layoutParagraphs(item, straight, NO_WRAP_WIDTH, measurer)
  if (pending.length === 0) return null
  const lines = pending.map(({ line }) => line)
  const upright = item.textPath.upright === true
  const path = buildTextPath(item.textPath, style, boxWidth, boxHeight, bandOfLines(lines, upright))
  if (!path) return null
  // The offset is stored in percent of the path's length: 25 on a path of 400 moves the text by
  // 100.
  const placed = placeLinesOnPath(
    lines,
    path.table,
    {
      align: style.textAlign,
      offset: ((item.textPathOffset ?? 0) / 100) * path.table.length,
      upright,
    },
    measurer,
  )
  return {
    lines: placed.lines,
    totalHeight: path.height ?? height,
    fitScale: 1,
    hiddenLines: 0,
    writingMode: 'horizontal-tb',
    path: { ...placed.path, geometry: path.geometry },
  }
}

/** The line cut at a letter so that it ends in "…" and still fits. */
function ellipsizeLine(
  { paragraph, range, line }: Pick<PendingLine, 'paragraph' | 'range' | 'line'>,
  spans: readonly ResolvedSpan[],
  style: ResolvedTextStyle,
  availableWidth: number,
  measurer: TextMeasurer,
): TextLine {
  const room = Math.max(1, availableWidth - line.indent)
  // The dots take the style of the letter before the cut, but never of one from the line above.
  const styleAt = (offset: number) => {
    const own = paragraph.styles[Math.max(range.start, offset - 1)] ?? paragraph.span
    // In a column the dots stand below each other.
    return isSetUpright(style) ? own : (spans[own]!.turnedSpan ?? own)
  }
  // The text is kept from the paragraph's start, so that the range's offsets still hold. White
  // space before the dots goes, and one style is added for the single character of "…", which
  // keeps styles and text equally long.
  const cutAt = (end: number): TextParagraph => {
    const trimmed = trimmedEnd(paragraph.text, range.start, end)
    return {
      ...paragraph,
      text: `${paragraph.text.slice(0, trimmed)}…`,
      styles: [...paragraph.styles.slice(0, trimmed), styleAt(trimmed)],
    }
  }
  const widthOf = (cut: TextParagraph) => measureRange(cut, spans, measurer)(range.start, cut.text.length)
  // Only the ends of whole letters are tried as cuts.
  const ends = splitLetters(paragraph.text.slice(range.start, range.end)).map(
    (letter) => range.start + letter.index + letter.text.length,
  )
  // Bisects for the longest cut that fits: `low` is the last index known to fit, `high` the first
  // known to be too wide. With five letters of which three fit, it tries 2, then 3, and stops with
  // `low` at 2. If `low` stays -1, the dots stand alone, even where they are too wide themselves.
  let low = -1
  let high = ends.length
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (widthOf(cutAt(ends[middle]!)) <= room) low = middle
    else high = middle
  }
  const cut = cutAt(ends[low] ?? range.start)
  const vertical = style.writingMode !== 'horizontal-tb'
  // The cut may have removed the letters that decided the direction, so the line's own is passed
  // on as the base.
  const bidi = isSetUpright(style) ? null : analyzeDirections(cut.text, line.rtl ? 'rtl' : 'ltr')
  const cutLine = layoutLineRuns(
    cut,
    spans,
    bidi,
    { start: range.start, end: cut.text.length },
    { lineHeight: style.lineHeight, indent: line.indent, rtl: line.rtl, vertical },
    measurer,
  )
  // The new line counts its baseline from its own top. The block's offset is still to come for
  // this line as for the others.
  return { ...cutLine, top: line.top, baselineY: line.top + cutLine.baselineY }
}

/** Text has the same widths at any scale only without the rounding of its letters to pixels. */
export function setTextMetricsMode(context: Canvas2D): void {
  context.fontKerning = 'normal'
  context.textRendering = 'geometricPrecision'
}

/** Measures by a context, whose font it changes; `measure` takes over the widths where it is given. */
export function createCanvasTextMeasurer(
  context: Canvas2D,
  measure?: (text: string, letterSpacing: number) => number,
): TextMeasurer {
  setTextMetricsMode(context)
  // Setting the font is skipped while neither its name nor the load generation has changed. The
  // generation matters because the same name can mean another face once a font has loaded. Nothing
  // else may set this context's font, or widths would be measured in the wrong one.
  let current = { cssFont: '', generation: 0 }
  const setFont = (cssFont: string) => {
    const generation = fontLoadGeneration()
    if (current.cssFont === cssFont && current.generation === generation) return
    setCanvasFont(context, cssFont)
    current = { cssFont, generation }
  }
  return {
    measure(text, cssFont, letterSpacing) {
      if (measure) {
        // A given `measure` gets the font at its real size and the spacing unscaled, since its
        // result is not scaled back.
        setFont(cssFont)
        return measure(text, letterSpacing)
      }
      const { font, scale } = measuringFontOf(cssFont)
      setFont(font)
      // The width is multiplied by the scale afterwards, so the spacing is divided by it first: 2
      // px at a scale of 0.5 is set as 4 and counts as 2 again.
      context.letterSpacing = `${letterSpacing / scale}px`
      return context.measureText(text).width * scale
    },
    fontMetrics(cssFont) {
      const { font, scale } = measuringFontOf(cssFont)
      setFont(font)
      const measured = context.measureText('Hg')
      const size = fontSizeOf(cssFont)
      // A metric that is missing or 0 falls back to a share of the size: at 50 px, a descent of 10
      // and an ascent of 40.
      const descent = measured.fontBoundingBoxDescent * scale || 0.2 * size
      // Negated so that it counts downwards like the descent. At 50 px the two must differ by more
      // than 1 px for the value to be kept.
      const ideographic = -measured.ideographicBaseline * scale
      // Browsers answer with the descent when they don't know it, which is far too deep in Japanese fonts.
      const isKnown = Number.isFinite(ideographic) && Math.abs(ideographic - descent) > 0.02 * size
      return {
        ascent: measured.fontBoundingBoxAscent * scale || 0.8 * size,
        descent,
        ...(isKnown && { ideographic }),
      }
    },
    verticalGlyphMetrics(cluster, cssFont, fontSize) {
      // The origin is in font units: 880 of 1000 units at 20 px give a baseline at 17.6. Without
      // project metrics for the cluster, the empty answer is passed on.
      const metrics = projectVerticalMetrics(firstFamilyOf(cssFont), cluster)
      return metrics && { cellBaseline: (metrics.originY / metrics.unitsPerEm) * fontSize }
    },
  }
}

let shared: TextMeasurer | null = null

/** One measurer over a canvas of a pixel; null where there are no canvases. */
export function sharedTextMeasurer(): TextMeasurer | null {
  // Null stands for "not made yet" as well, so a call that got no context is followed by a new
  // try.
  if (shared || typeof OffscreenCanvas === 'undefined') return shared
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  shared = context && createCanvasTextMeasurer(context)
  return shared
}

function layoutParagraph(
  item: TextItem,
  paragraph: TextParagraph,
  spans: readonly ResolvedSpan[],
  style: ResolvedTextStyle,
  availableWidth: number,
  measurer: TextMeasurer,
): PendingLine[] {
  const { text } = paragraph
  // Upright columns have no direction analysis, and count as running from left to right.
  const bidi: BidiLevels | null = isSetUpright(style) ? null : analyzeDirections(text, item.textDirection)
  const rtl = bidi?.isRtl ?? false
  const measure = measureRange(paragraph, spans, measurer)
  // Only the first line gives up room for the indent; a negative indent makes it longer.
  const firstWidth = Math.max(1, availableWidth - style.textIndent)
  const breakInto = style.textWrap === 'balance' ? balanceLines : breakLines
  const ranges = breakInto(text, measure, firstWidth, availableWidth)
  let top = 0
  return ranges.map((range, at) => {
    const options = {
      lineHeight: style.lineHeight,
      indent: at === 0 ? style.textIndent : 0,
      rtl,
      vertical: style.writingMode !== 'horizontal-tb',
    }
    const line = layoutLineRuns(paragraph, spans, bidi, range, options, measurer)
    const visibleEnd = trimmedEnd(text, range.start, range.end)
    // Measured again only where white space ends the line, so that hanging space neither makes a
    // line too wide nor shifts its alignment.
    const width = visibleEnd === range.end ? line.width : measure(range.start, visibleEnd)
    line.brokenWord = range.brokenWord
    line.top = top
    line.baselineY += top
    top += line.lineHeightPx
    return { line, last: at === ranges.length - 1, paragraph, range, fitWidth: width + options.indent }
  })
}

function isSetUpright(style: ResolvedTextStyle): boolean {
  return style.writingMode !== 'horizontal-tb' && style.textOrientation === 'upright'
}

/** The size below which no text that is larger now may go. */
function smallestScale(spans: readonly ResolvedSpan[], minFontSize: number): number {
  // Spans already at or below the minimum don't limit the scale, though they shrink along. For
  // sizes 40, 20 and 8 with a minimum of 10 it is 10 / 20 = 0.5; with no larger span it is 1, and
  // nothing shrinks.
  const sizes = spans.map((span) => span.fontSize).filter((size) => size > minFontSize)
  return sizes.length > 0 ? minFontSize / Math.min(...sizes) : 1
}

function shrinkToFit(
  layoutAt: (scale: number) => LaidParagraphs,
  fits: (laid: LaidParagraphs) => boolean,
  smallest: number,
): { scale: number; laid: LaidParagraphs } {
  const whole = layoutAt(1)
  if (fits(whole) || smallest >= 1) return { scale: 1, laid: whole }
  // The smallest scale is returned even if it doesn't fit; the lines that are too many are hidden
  // later.
  let best = { scale: smallest, laid: layoutAt(smallest) }
  if (!fits(best.laid)) return best
  let tooLarge = 1
  // `best` fits from here on, and `tooLarge` does not. From 0.5, the first try is 0.75; if it
  // fits, 0.875 follows, and if that fails, 0.8125.
  for (let step = 0; step < SHRINK_STEPS; step++) {
    const scale = (best.scale + tooLarge) / 2
    const laid = layoutAt(scale)
    if (fits(laid)) best = { scale, laid }
    else tooLarge = scale
  }
  return best
}

/** Only whole lines count as fitting; the first one always shows. */
function countShownLines(
  pending: readonly PendingLine[],
  style: ResolvedTextStyle,
  availableCross: number,
): number {
  const allowed = Math.min(pending.length, style.maxLines ?? Infinity)
  // Growing text ignores the box's height, but still keeps to the limit on lines.
  if (style.textFit === 'grow') return allowed
  let count = Math.min(1, allowed)
  // With lines of 24 in a height of 50, two end at 48 and show, while a third would end at 72.
  while (count < allowed && blockEnd(pending.slice(0, count + 1)) <= availableCross + ROUNDING) count++
  return count
}

function blockEnd(pending: readonly PendingLine[]): number {
  const last = pending.at(-1)?.line
  return last ? last.top + last.lineHeightPx : 0
}

function blockOffset(style: ResolvedTextStyle, crossLength: number, blockHeight: number): number {
  if (style.verticalAlign === 'top') return style.textPadding
  // Negative where the block is higher than the box; centred text then runs over equally on both
  // sides. A block of 60 in 100 starts at 20 centred, and at 32 at the bottom with a padding of 8.
  const free = crossLength - blockHeight
  return style.verticalAlign === 'bottom' ? free - style.textPadding : free / 2
}

/**
 * Runs count their tops from their line until here and from the box afterwards, so a line may pass
 * through this only once.
 */
function moveAcross(pending: PendingLine, offset: number): PendingLine {
  const { line } = pending
  const top = line.top + offset
  return {
    ...pending,
    line: {
      ...line,
      top,
      baselineY: line.baselineY + offset,
      runs: line.runs.map((run) => ({ ...run, top: run.top + top })),
    },
  }
}

const ALIGN_SHARE = { left: 0, center: 0.5, right: 1 }

function alignLine(
  { line, last, fitWidth }: PendingLine,
  style: ResolvedTextStyle,
  available: number,
  measurer: TextMeasurer,
): { line: TextLine; visibleStart: number; visibleEnd: number } {
  const { indent, rtl } = line
  const indentBefore = rtl ? 0 : indent
  if (style.textAlign === 'justify' && !last) {
    const target = available - indent
    const stretched = justifyLine(line, target, measurer)
    // Getting the same object back means that nothing was stretched, and the line is aligned like
    // an unjustified one.
    if (stretched !== line) {
      const startX = style.textPadding + indentBefore
      return { line: { ...stretched, startX }, visibleStart: startX, visibleEnd: startX + target }
    }
  }
  const share = style.textAlign === 'justify' ? (rtl ? 1 : 0) : ALIGN_SHARE[style.textAlign]
  const visibleWidth = fitWidth - indent
  // The indent takes part in the free space. With 200 available, a padding of 10, an indent of 20
  // and 100 of visible text, a centred line starts at 10 + 40 + 20 = 70; from right to left it
  // starts at 50, with the indent on its right.
  const visibleStart = style.textPadding + (available - fitWidth) * share + indentBefore
  // White space at the end of a line from right to left hangs over on its left.
  const startX = visibleStart - (rtl ? line.width - visibleWidth : 0)
  return { line: { ...line, startX }, visibleStart, visibleEnd: visibleStart + visibleWidth }
}

/**
 * Swaps the background's axes, while the lines keep their own coordinates and gain the centre of
 * their column. In a box 300 wide, a line with top 20 and height 40 has its centre at 40, or at
 * 260 when columns run from the right.
 */
function turnIntoColumns(result: TextLayoutResult, boxWidth: number): TextLayoutResult {
  const fromRight = result.writingMode === 'vertical-rl'
  const { background } = result
  const turned: Rect | undefined = background && {
    x: fromRight ? boxWidth - background.y - background.height : background.y,
    y: background.x,
    width: background.height,
    height: background.width,
  }
  return {
    ...result,
    ...(turned && { background: turned }),
    lines: result.lines.map((line) => {
      const centre = line.top + line.lineHeightPx / 2
      return { ...line, columnX: fromRight ? boxWidth - centre : centre }
    }),
  }
}

function withCachedMetrics(measurer: TextMeasurer): TextMeasurer {
  const metrics = new Map<string, FontMetrics>()
  // The spread copies only own properties, so the measurer must be a plain object and not an
  // instance with methods on its class.
  return {
    ...measurer,
    fontMetrics(cssFont) {
      const known = metrics.get(cssFont) ?? measurer.fontMetrics(cssFont)
      metrics.set(cssFont, known)
      return known
    },
  }
}
