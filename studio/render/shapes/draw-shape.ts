/*
 * Paints a vector shape onto a 2D canvas. The outline is built once in px of the box, and each
 * repeater copy replays the same stack of paints over it under its own matrix and opacity. Fills
 * use only the closed part of the outline, while strokes follow all of it, either through the
 * canvas's own stroking or as filled areas when the width tapers. A copy that is partly
 * transparent and has several paints goes through a pooled scratch canvas first. The paint helpers
 * set whatever fill and line styles they need on the shared context, so none may count on styles
 * left by the one before.
 */
import type { Canvas2D, CanvasPool } from '@/base/canvas-pool'
import type { Point, Size } from '@/base/geometry'
import { endsOf } from '@/base/known-entries'
import type { ExtraFill, ExtraStroke, ShapeItem, ShapePath } from '@/document/records'
import { gradientFillOf } from '@/document/values/paint'
import { outlineStrokeForExtrusion } from '@/scene3d/extrusion/stroke-outline'
import { fillPathWithGradient, fillPathWithImageCover } from './gradient-fill'
import { shapeOutlinePaths } from './operated-outline'
import { type PathPoint, pathFromVertices, type SampledPolyline, sampleVertices } from './path-sampling'
import { type ShapeCopy, shapeCopies } from './repeater'
import { dashPatternOf, isTrimmed, type StrokeFields, strokePieces } from './stroke-pieces'
import { hasTaper, taperScaleAt } from './taper'

/**
 * Ends of a tapered line closer than this count as one point, which absorbs rounding in the
 * sampled places.
 */
const SAME_PLACE_PX = 1e-3

/** In px of the shape's box. */
export interface ShapeOutline {
  paths: readonly ShapePath[]
  path: Path2D
  /** Its closed parts; null when it has none. */
  area: Path2D | null
}

/**
 * The pool lends the scratch canvas for copies that fade as a whole; other copies never touch it.
 */
export interface ShapePaints {
  pool: CanvasPool
  /** Of the layer, by which its outline may wiggle. */
  seconds: number
  /** Fills the shape in place of its own fill. */
  picture?: CanvasImageSource
}

/**
 * The fields that the shape's own fill and an extra fill share, so that drawFill can serve both.
 */
type FillFields = Pick<ShapeItem, 'fillColor' | 'fillType' | 'gradientStops' | 'fillRule'>

/** Draws the shape with its box's corner at the context's origin. */
export function drawShape(context: Canvas2D, shape: ShapeItem, box: Size, paints: ShapePaints): void {
  drawShapeCopies(context, buildShapeOutline(shape, box, paints.seconds), shape, box, paints)
}

export function buildShapeOutline(shape: ShapeItem, box: Size, seconds: number): ShapeOutline {
  const paths = shapeOutlinePaths(shape, box, seconds)
  const closed = paths.filter((path) => path.closed)
  const path = pathOf(paths)
  // When all paths are closed, one Path2D serves for both strokes and fills. With no paths at all
  // the empty path is reused too, and the next line still turns the area into null.
  const area = closed.length === paths.length ? path : pathOf(closed)
  return { paths, path, area: closed.length > 0 ? area : null }
}

/** How many paints lie over each other in one copy; with several, fading them one by one would show. */
export function countPaints(shape: ShapeItem): number {
  // A missing flag counts as on, as in drawShapePaints. This counts what is switched on, not what
  // leaves a mark: the fill of an open outline counts too, which at worst costs a scratch canvas.
  const isOn = ({ enabled }: { enabled?: boolean }) => enabled !== false
  return (
    Number(shape.fillEnabled !== false) +
    Number(hasStroke(shape)) +
    (shape.extraFills ?? []).filter(isOn).length +
    (shape.extraStrokes ?? []).filter(isOn).length
  )
}

/**
 * The switch alone is not enough: a missing width counts as 0 and means no stroke. As a type guard
 * it also lets callers pass the shape on with a known width.
 */
export function hasStroke(shape: ShapeItem): shape is ShapeItem & { strokeWidth: number } {
  const { strokeEnabled, strokeWidth = 0 } = shape
  return strokeEnabled !== false && strokeWidth > 0
}

function drawShapeCopies(
  context: Canvas2D,
  outline: ShapeOutline,
  shape: ShapeItem,
  box: Size,
  paints: ShapePaints,
): void {
  // With a fill and a stroke at opacity 0.5, fading each by itself would let the fill shine
  // through the inner half of the stroke.
  const fadesAsOne = countPaints(shape) > 1
  for (const copy of shapeCopies(shape.shapeRepeater, box)) {
    if (copy.opacity === 0) continue
    const draw = (target: Canvas2D) => drawShapePaints(target, outline, shape, box, paints.picture)
    if (copy.opacity < 1 && fadesAsOne) drawCopyAsOne(context, copy, paints.pool, draw)
    else drawCopy(context, copy, copy.opacity, draw)
  }
}

function drawCopy(
  context: Canvas2D,
  { matrix }: ShapeCopy,
  opacity: number,
  draw: (context: Canvas2D) => void,
): void {
  context.save()
  context.transform(matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f)
  // Multiplied rather than set, so that an opacity the caller has put on the context still counts.
  context.globalAlpha *= opacity
  draw(context)
  context.restore()
}

function drawCopyAsOne(
  context: Canvas2D,
  copy: ShapeCopy,
  pool: CanvasPool,
  draw: (context: Canvas2D) => void,
): void {
  // As large as the target in pixels, so that the scratch can be laid back one to one.
  const { width, height } = context.canvas
  const scratch = pool.acquire({ width, height })
  try {
    // The scratch takes over the target's transform, so each pixel lands where it would have
    // landed directly.
    scratch.ctx.setTransform(context.getTransform())
    // Drawn at full opacity here; the copy's own opacity is applied once, when the finished
    // picture is laid down.
    drawCopy(scratch.ctx, copy, 1, draw)
    context.save()
    // The scratch already holds canvas pixels. With the transform still on, the copy would be
    // moved and scaled twice.
    context.resetTransform()
    context.globalAlpha *= copy.opacity
    context.drawImage(scratch.canvas, 0, 0)
    context.restore()
  } finally {
    // In a finally block, so the canvas goes back to the pool even when drawing throws.
    pool.release(scratch.canvas)
  }
}

/** From the strokes behind the fill to the main stroke. */
function drawShapePaints(
  context: Canvas2D,
  outline: ShapeOutline,
  shape: ShapeItem,
  box: Size,
  picture: CanvasImageSource | undefined,
): void {
  const { fillRule, extraFills = [], extraStrokes = [] } = shape
  // Runs over the extra strokes once for each side of the fill; a stroke that doesn't say where it
  // belongs goes in front.
  const strokes = (behind: boolean) => {
    for (const stroke of extraStrokes) {
      if (stroke.enabled === false || (stroke.behindFill ?? false) !== behind) continue
      withOpacity(context, stroke.opacity, () => drawStroke(context, outline, extraStrokeOf(shape, stroke)))
    }
  }
  strokes(true)
  // The picture replaces only this fill, so switching the fill off hides the picture as well, and
  // extra fills keep their own paint.
  if (outline.area && shape.fillEnabled !== false) drawFill(context, outline.area, shape, box, picture)
  for (const fill of extraFills) {
    if (fill.enabled === false || !outline.area) continue
    // Taken out as a constant because the null check on outline.area does not carry over into the
    // callback.
    const { area } = outline
    withOpacity(context, fill.opacity, () => drawFill(context, area, extraFillOf(fill, fillRule), box))
  }
  strokes(false)
  if (hasStroke(shape)) drawStroke(context, outline, shape)
}

function drawFill(
  context: Canvas2D,
  area: Path2D,
  fill: FillFields,
  box: Size,
  picture?: CanvasImageSource,
): void {
  // A picture wins over a gradient, and a gradient over the plain colour. With none of them
  // nothing is painted.
  const rule = fill.fillRule ?? 'nonzero'
  const gradient = gradientFillOf(fill)
  if (picture) fillPathWithImageCover(context, area, rule, picture, box)
  else if (gradient) fillPathWithGradient(context, area, rule, gradient, box)
  else if (fill.fillColor) {
    context.fillStyle = fill.fillColor
    context.fill(area, rule)
  }
}

type OutlinePoint = Point & { halfWidth: number }

/** What a stroke of changing width covers, to be filled by its turns. A loop has no ends where both are as wide. */
function taperedOutline(pieces: readonly (readonly PathPoint[])[], stroke: StrokeFields) {
  return pieces.flatMap((points) => {
    // The width is halved because the outline reaches to both sides of the line: a stroke of 8 at
    // a scale of 0.5 is 4 wide, so its halfWidth is 2.
    const line = points.map(({ x, y, progress }) => ({
      x,
      y,
      halfWidth: ((stroke.strokeWidth ?? 0) * taperScaleAt(progress, stroke)) / 2,
    }))
    // The smallest loop has three corners and the first one repeated, hence more than 3 points.
    return outlineStrokeForExtrusion(line, line.length > 3 && areJoined(...endsOf(line)), stroke)
  })
}

function areJoined(first: OutlinePoint, last: OutlinePoint): boolean {
  const isSamePlace = Math.hypot(last.x - first.x, last.y - first.y) < SAME_PLACE_PX
  // A loop that starts thin and ends thick must keep its two ends, even though they meet in one
  // place.
  return isSamePlace && first.halfWidth === last.halfWidth
}

/** The canvas draws plain and dashed strokes itself, and trimmed ones from their pieces. */
function drawStroke(context: Canvas2D, { paths, path }: ShapeOutline, stroke: StrokeFields): void {
  const { strokeColor = '#000000', strokeWidth = 0 } = stroke
  // Canvas ignores a lineWidth of 0 and would stroke with the width set before. Written this way
  // round, the test also stops NaN.
  if (!(strokeWidth > 0)) return
  // Checked ahead of trimming, since a canvas stroke has a single width: the pieces become areas
  // that are filled in the stroke's colour.
  if (hasTaper(stroke)) {
    context.fillStyle = strokeColor
    context.fill(linesPath(taperedOutline(strokePieces(paths.map(linesOf), stroke), stroke), true))
    return
  }
  context.strokeStyle = strokeColor
  context.lineWidth = strokeWidth
  context.lineCap = stroke.strokeLineCap ?? 'butt'
  context.lineJoin = stroke.strokeLineJoin ?? 'miter'
  // Set each time, as canvas itself would start from 10.
  context.miterLimit = stroke.strokeMiterLimit ?? 4
  if (isTrimmed(stroke)) {
    // A pattern still set on the context would break up the pieces.
    context.setLineDash([])
    context.stroke(linesPath(strokePieces(paths.map(linesOf), stroke), false))
    return
  }
  const dashes = dashPatternOf(stroke)
  context.setLineDash(dashes ? [...dashes.lengths] : [])
  context.lineDashOffset = dashes?.phase ?? 0
  context.stroke(path)
  // There is no save and restore around this, so the pattern is cleared for whoever strokes next.
  // The offset may stay, as it does nothing without a pattern.
  context.setLineDash([])
}

/**
 * The scales are 1 because the outline is in px already.
 */
function linesOf({ vertices, closed }: ShapePath): SampledPolyline {
  return sampleVertices(vertices, 1, 1, closed)
}

function pathOf(paths: readonly ShapePath[]): Path2D {
  // All contours go into one Path2D, since a fill rule can only cut holes among contours that are
  // filled together.
  return new Path2D(paths.map(({ vertices, closed }) => pathFromVertices(vertices, 1, 1, closed)).join(' '))
}

export function linesPath(lines: readonly (readonly { x: number; y: number }[])[], closed: boolean): Path2D {
  const path = new Path2D()
  for (const [first, ...others] of lines) {
    // An empty line has no first point to move to.
    if (!first) continue
    path.moveTo(first.x, first.y)
    for (const { x, y } of others) path.lineTo(x, y)
    // Areas to be filled are closed; stroked pieces stay open, so that their caps show.
    if (closed) path.closePath()
  }
  return path
}

/**
 * The extra fill takes the shape's rule, so it leaves the same holes open as the main fill.
 */
function extraFillOf({ color, ...gradient }: ExtraFill, fillRule: ShapeItem['fillRule']): FillFields {
  return { ...gradient, fillColor: color, fillRule }
}

/**
 * What is not replaced here, such as cap, join and miter limit, comes from the main stroke. The
 * second and third dash are cleared, or the main stroke's pattern would mix with the extra one's.
 */
function extraStrokeOf(shape: ShapeItem, { color, width, dash, gap, dashOffset }: ExtraStroke): StrokeFields {
  return {
    ...shape,
    strokeColor: color,
    strokeWidth: width,
    strokeDash: dash,
    strokeGap: gap,
    strokeDashOffset: dashOffset,
    strokeDash2: undefined,
    strokeDash3: undefined,
  }
}

/**
 * Only the alpha is put back afterwards; the styles that draw sets stay on the context.
 */
function withOpacity(context: Canvas2D, opacity = 1, draw: () => void): void {
  const alpha = context.globalAlpha
  context.globalAlpha = alpha * opacity
  draw()
  context.globalAlpha = alpha
}
