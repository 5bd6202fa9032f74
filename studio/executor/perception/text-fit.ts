/*
 * Reports how a text layer fits its box at one frame and how readable it is, with a function that
 * finds its lines inside any placed quad. One layout supplies the word and line counts, the
 * overflow and the fonts; the painted letters are measured run by run on top of it. Texts with
 * keyed sizes are laid out again at other key frames to see whether the line count changes. All
 * measuring goes through one canvas context, made on first use and shared by the layout and the
 * ink measurements, so each ink measurement sets the context up anew.
 */
import { resolveLocalItemTransform } from '@/animation/values/item-transform'
import { boundsOfPoints, cornersOfRect, type Quad, type Rect } from '@/base/geometry'
import type { Canvas, TextItem } from '@/document/records'
import { shownTextChange, withTextChange } from '@/document/values/text-changes'
import { layoutTextItem, type TextFitReading } from '@/text/layout/item-text'
import { setTextMetricsMode } from '@/text/layout/text-layout'
import type { TextLayoutResult, TextLine, TextRun } from '@/text/records'
import type { InspectedText } from '../records'
import { colourAlpha, colourLuminance } from './css-colour'
import { type DrawnLayer, placeInQuad } from './drawn-layers'

export interface TextFit {
  text: InspectedText
  /** Where its lines lie when its box has these corners. */
  linesIn(quad: Quad): Rect
}

/** How far the drawn letters reach from their origin, px. */
interface InkExtents {
  left: number
  right: number
  ascent: number
  descent: number
}

/**
 * Gives undefined when the canvas reports an extent that isn't a finite number.
 */
type MeasureInk = (run: Pick<TextRun, 'text' | 'cssFont' | 'letterSpacing'>) => InkExtents | undefined

/** A fainter colour has no luminance of its own. */
const MIN_FILL_ALPHA = 0.01

/**
 * Only keys on these properties make reflowOf lay the text out again; other lanes are ignored.
 */
const REFLOWING_PROPERTIES = ['fontSize', 'width', 'letterSpacing', 'textPadding', 'textStyleScale']
/**
 * Each distinct key frame can cost a whole layout, so this bounds the work for heavily keyed
 * texts. Frames that are then skipped count towards it too.
 */
const MAX_REFLOW_KEYS = 8

/**
 * Undefined means not tried yet and null means that there is no context to be had; both outcomes
 * are kept, so the attempt is made once.
 */
let context: OffscreenCanvasRenderingContext2D | null | undefined

/** How a text fits its box at a frame, and how well it reads; nothing where there are no canvases. */
export function measureTextFit(layer: DrawnLayer, canvas: Canvas): TextFit | undefined {
  const measuring = measuringContext()
  if (layer.item.type !== 'text' || !measuring) return undefined
  const { item, transform, keyframes, relativeFrame } = layer
  const options = { textParentScale: canvas.textParentScale }
  const fit = layoutTextItem(item, keyframes, relativeFrame, canvas, transform, options, measuring)
  const { layout, box, style, brokenWords, words } = fit
  // Text on a path counts as horizontal here, whatever its writing mode.
  const isVertical = layout.writingMode !== 'horizontal-tb' && !layout.path
  // Turns layout px into px of the placed layer: a box laid out 400 wide and shown 200 wide gives
  // 0.5. A ratio of 0, or 0 / 0, falls back to 1.
  const scale = transform.width / box.width || 1
  // The wording shown at this frame, which may differ from the item's own text; lineFacts compares
  // its paragraphs with the laid-out lines.
  const written = withTextChange(item, shownTextChange(item, relativeFrame))
  const across = isVertical ? box.width : box.height
  // The room that a line has: a horizontal box 400 wide with a padding of 20 leaves 360. Padding
  // larger than the box would give a negative room, hence the floor of 1.
  const along = Math.max(1, (isVertical ? box.height : box.width) - 2 * style.textPadding)
  const overflow = Math.max(0, ...layout.lines.map((line) => line.width + line.indent - along))
  const ink = layout.path ? undefined : inkOf(layout, measuring)
  // Lengths measured in the layout are multiplied by the scale. With a total height of 130, a
  // padding of 20, a box 150 high and a scale of 0.5, `grewBy` is 0.5 × (130 + 40 - 150) = 10. For
  // text on a path both `grewBy` and `overflowX` are 0, and the path's own readings tell what
  // doesn't fit. Optional facts are left out rather than set to false.
  const text: InspectedText = {
    words: words.length,
    fontSizePx: fit.minFontSizePx,
    ...lineFacts(layout, written.text),
    grewBy: layout.path ? 0 : scale * Math.max(0, layout.totalHeight + 2 * style.textPadding - across),
    overflowX: layout.path ? 0 : scale * overflow,
    brokenWords,
    hiddenLines: layout.hiddenLines,
    ...(isVertical && { vertical: true }),
    ...(layout.path && { pathHidden: layout.path.hidden, pathPastEnds: layout.path.pastEnds }),
    fillLuminance: colourLuminance(style.color, MIN_FILL_ALPHA),
    ...plateOf(style.backgroundColor),
    ...(hasOutline(item, style) && { outlined: true }),
    ...(isTyped(item) && { typed: true }),
    ...(ink && !isVertical && overflowOf(ink, box, scale)),
    ...reflowOf(layer, layout.lines.length, canvas, measuring),
    families: [...new Set(layout.lines.flatMap((line) => line.runs.map((run) => run.font.family)))],
  }
  // Worked out once, so that linesIn only has to map four corners for each quad.
  const lines = cornersOfRect(linesRect(layout))
  return {
    text,
    // The result is an upright rectangle around the mapped corners, so for a rotated quad it is
    // larger than the lines themselves.
    linesIn: (quad) => boundsOfPoints(lines.map((corner) => placeInQuad(corner, box, quad))),
  }
}

function plateOf(colour: string | undefined): Pick<InspectedText, 'plate'> {
  const luminance = colourLuminance(colour, MIN_FILL_ALPHA)
  // A missing luminance means no plate. The `!` relies on a luminance being given only when there
  // is a colour.
  return luminance === undefined ? {} : { plate: { luminance, cover: colourAlpha(colour!) } }
}

function lineFacts(
  { lines, path }: TextLayoutResult,
  written: string,
): Pick<InspectedText, 'lines' | 'lastLineWords' | 'deliberateLastLine'> {
  const last = lines.at(-1)?.text.trim() ?? ''
  const paragraphs = written.trim().split('\n')
  // With "Big news\nToday" a last line "Today" was broken by the writer, not by the box. If the
  // last paragraph wraps, its final line is only a part of it and the two don't match.
  const isOwnParagraph = paragraphs.length > 1 && paragraphs.at(-1)?.trim() === last
  return {
    lines: path ? 1 : lines.length,
    lastLineWords: last ? last.split(/\s+/).length : 0,
    ...(isOwnParagraph && { deliberateLastLine: true }),
  }
}

function hasOutline({ layerStyles }: TextItem, { stroke }: TextFitReading['style']): boolean {
  const layerStroke = layerStyles?.stroke
  // A stroke of the text's own needs a width above 0, whereas a layer stroke counts unless it is
  // switched off explicitly; a missing `enabled` means on.
  return (stroke?.width ?? 0) > 0 || (layerStroke !== undefined && layerStroke.enabled !== false)
}

function isTyped({ textCaret, textMotion, textAnimators = [] }: TextItem): boolean {
  // Any one sign is enough: a caret, an entrance by character, or an enabled animator that
  // staggers by characters.
  return (
    textCaret !== undefined ||
    textMotion?.in?.unit === 'character' ||
    textAnimators.some(({ enabled, selectors }) => {
      return enabled && selectors.some(({ type, basedOn }) => type === 'stagger' && /^char/.test(basedOn))
    })
  )
}

function inkOf({ lines }: TextLayoutResult, measuring: OffscreenCanvasRenderingContext2D): Rect | undefined {
  const measure = inkMeasurer(measuring)
  const boxes = lines.flatMap((line) => line.runs.flatMap((run) => measureInkBox(line, run, measure) ?? []))
  // A text of blanks or upright runs has no boxes; undefined then keeps `paintOverflow` out of the
  // result.
  return boxes.length > 0 ? boundsOfPoints(boxes.flatMap(cornersOfRect)) : undefined
}

/** How far the letters reach out of the text's own box. */
function overflowOf(
  ink: Rect,
  box: { width: number; height: number },
  scale: number,
): Pick<InspectedText, 'paintOverflow'> {
  // Ink from x = -3 and 410 wide in a box of 400 reaches 3 px out on the left and -3 + 410 - 400 =
  // 7 px on the right, before scaling.
  const paintOverflow = {
    left: Math.max(0, -ink.x) * scale,
    top: Math.max(0, -ink.y) * scale,
    right: Math.max(0, ink.x + ink.width - box.width) * scale,
    bottom: Math.max(0, ink.y + ink.height - box.height) * scale,
  }
  return Object.values(paintOverflow).some((pixels) => pixels > 0) ? { paintOverflow } : {}
}

/** A text whose sizes are keyed breaks its lines anew from frame to frame. */
function reflowOf(
  { item, keyframes, relativeFrame }: DrawnLayer,
  lines: number,
  canvas: Canvas,
  measuring: OffscreenCanvasRenderingContext2D,
): Pick<InspectedText, 'reflow'> {
  if (item.type !== 'text' || !keyframes) return {}
  const keyed = keyframes.properties.filter((lane) => REFLOWING_PROPERTIES.includes(lane.property))
  // Keys of several properties at one frame need only one layout, and rounding merges fractional
  // keys with their whole frame.
  const frames = new Set(keyed.flatMap((lane) => lane.keyframes.map((key) => Math.round(key.frame))))
  for (const frame of [...frames].slice(0, MAX_REFLOW_KEYS)) {
    // The current frame is already counted in `lines`, and frames outside the clip are not shown:
    // a duration of 60 covers 0 to 59.
    if (frame === relativeFrame || frame < 0 || frame >= item.durationInFrames) continue
    const box = resolveLocalItemTransform(item, { canvas, relativeFrame: frame, keyframes })
    const { layout } = layoutTextItem(item, keyframes, frame, canvas, box, {}, measuring)
    if (layout.lines.length !== lines) {
      // Stops at the first difference in the order of the keys. The frame is moved to timeline
      // time: key 20 of a clip from 100 is reported as 120.
      return { reflow: { lines: layout.lines.length, frame: item.from + frame } }
    }
  }
  return {}
}

function linesRect({ lines, writingMode, path }: TextLayoutResult): Rect {
  const isVertical = writingMode !== 'horizontal-tb' && !path
  const boxes = lines.flatMap((line) =>
    path ? pathBox(line) : [isVertical ? columnBox(line) : lineBox(line)],
  )
  return boxes.length > 0 ? boundsOfPoints(boxes.flatMap(cornersOfRect)) : { x: 0, y: 0, width: 0, height: 0 }
}

function lineBox({ startX, width, top, lineHeightPx }: TextLine): Rect {
  return { x: startX, y: top, width, height: lineHeightPx }
}

function columnBox({ startX, width, columnX = 0, lineHeightPx }: TextLine): Rect {
  // The axes trade places: `startX` and `width` run down the column, and `columnX` is its centre.
  // A centre of 100 with a line height of 40 gives x = 80.
  return { x: columnX - lineHeightPx / 2, y: startX, width: lineHeightPx, height: width }
}

function pathBox({ onPath, fontSize }: TextLine): Rect[] {
  // One square of the font size for each cluster, centred on its point and standing above it. It
  // is an estimate that leaves out how the cluster is turned along the path.
  return (onPath?.clusters ?? []).map(({ point }) => ({
    x: point.x - fontSize / 2,
    y: point.y - fontSize,
    width: fontSize,
    height: fontSize,
  }))
}

function measuringContext(): OffscreenCanvasRenderingContext2D | null {
  if (context === undefined) {
    context = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')
  }
  return context
}

function inkMeasurer(context: OffscreenCanvasRenderingContext2D): MeasureInk {
  setTextMetricsMode(context)
  return ({ text, cssFont, letterSpacing }) => {
    // The context keeps its settings between calls and the layout uses it too, so all four are set
    // for each run. Left alignment and the alphabetic baseline make the extents count from the
    // run's start and baseline, as measureInkBox expects.
    context.font = cssFont
    context.letterSpacing = `${letterSpacing}px`
    context.textAlign = 'left'
    context.textBaseline = 'alphabetic'
    const measured = context.measureText(text)
    const extents = {
      left: measured.actualBoundingBoxLeft,
      right: measured.actualBoundingBoxRight,
      ascent: measured.actualBoundingBoxAscent,
      descent: measured.actualBoundingBoxDescent,
    }
    return Object.values(extents).every(Number.isFinite) ? extents : undefined
  }
}

/** The letters of one run as they are painted, in px of the text's box; nothing for blank and upright runs. */
function measureInkBox(line: TextLine, run: TextRun, measure: MeasureInk): Rect | undefined {
  if (run.vertical || !run.text.trim()) return undefined
  const extents = measure(run)
  if (!extents) return undefined
  const start = line.startX + run.offsetX
  // The run's width includes spacing after its last letter, which isn't ink: 100 wide with a
  // spacing of 4 ends 96 after the start.
  const end = start + Math.max(0, run.width - run.letterSpacing)
  const left = start - extents.left
  const right = start + extents.right
  // Right-to-left runs take the wider of the painted extent and the run's own span, on both sides.
  const x = run.rtl ? Math.min(start, left) : left
  const y = line.baselineY - extents.ascent
  return {
    x,
    y,
    width: (run.rtl ? Math.max(end, right) : right) - x,
    height: extents.ascent + extents.descent,
  }
}
