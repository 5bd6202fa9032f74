/*
 * Turns shape layers into masks on the canvas and cuts pictures with them. `shapeMaskRecord`
 * resolves a shape at its moment into a path with its feather, opacity and inversion, and
 * `masksAbove` picks the records that matter for a track. `applyLayerMasks` clips by the paths
 * where hard edges suffice; otherwise `cutByMask` multiplies the alpha of a copy by one mask after
 * another.
 */
import type { CanvasSettings } from '@/animation/records'
import { IDENTITY, multiply } from '@/animation/values/box-matrix'
import type { Canvas2D, CanvasPool } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import { layerAge } from '@/document/core/later-starts'
import type { ItemTransform, ShapeItem, ShapePath } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import type { ActiveShapeMask, ShapeMaskRecord } from '../records'
import { buildShapeOutline, linesPath } from '../shapes/draw-shape'
import { sampleVertices } from '../shapes/path-sampling'
import { authoredBox, boxOnCanvas, layerTurn } from './layer-placement'
import { pinnedQuad } from './pinned-quad'
import { cornerPinHomography, mapThrough, type QuadMap } from './quad-warp'
import { isStill, numberOf } from './surface-cache'

/** A mask layer as it cuts what lies below it. */
export function shapeMaskRecord(
  { shape, transform, trackOrder }: ActiveShapeMask,
  canvas: CanvasSettings,
): ShapeMaskRecord {
  // Feather counts for 'alpha' masks alone. The two opacities multiply: a `maskOpacity` of 50 on a
  // layer at 0.5 lets 0.25 through.
  const { maskType = 'clip', maskOpacity = 100, maskFeather = 0 } = shape
  const { uniform } = outputScale(canvas)
  const { opacity, ...place } = transform
  // Goes into `look` because the path depends on the canvas's size too, so equal shapes on
  // different canvases must not compare as equal.
  const surface = [canvas.width, canvas.height, canvas.logicalWidth, canvas.logicalHeight]
  return {
    itemId: shape.id,
    trackOrder,
    look: isStill(shape) ? JSON.stringify([numberOf(shape), opacity, place, surface]) : null,
    path: maskPathOnCanvas(shape, transform, canvas),
    type: maskType,
    inverted: shape.maskInvert === true,
    feather: maskType === 'alpha' ? maskFeather * uniform : 0,
    opacity: clampUnit(maskOpacity / 100) * clampUnit(transform.opacity),
  }
}

function maskPathOnCanvas(shape: ShapeItem, transform: ItemTransform, canvas: CanvasSettings): Path2D {
  // Frames are counted from `startFrame`: 2 s at 30 fps with a start of 45 gives 60 - 45 = 15.
  const filmFrame = (canvas.effectTimeSeconds ?? 0) * canvas.fps
  const seconds = layerAge(shape, filmFrame - (canvas.startFrame ?? 0)) / canvas.fps
  const box = authoredBox(transform, canvas)
  const outline = buildShapeOutline(shape, box, seconds)
  const corner = boxOnCanvas(transform, canvas)
  // The right-hand matrix acts first: the outline moves to its corner, then the layer's turn
  // applies.
  const placement = multiply(layerTurn(shape, transform, canvas), { ...IDENTITY, e: corner.x, f: corner.y })
  const quad = pinnedQuad({ item: shape, transform }, canvas)
  const { x, y } = outputScale(canvas)
  const path = new Path2D()
  // The output scale is put in for an unpinned outline only; a pinned one gets its size from the
  // mapping of `box` onto `quad`.
  if (quad) path.addPath(pinnedPath(outline.paths, cornerPinHomography(box, quad)), placement)
  else path.addPath(outline.path, multiply(placement, { ...IDENTITY, a: x, d: y }))
  return path
}

/** A perspective leaves straight lines straight, so the corners of a fine polygon tell where they go. */
function pinnedPath(paths: readonly ShapePath[], pins: QuadMap): Path2D {
  // Curves become points before they are mapped, as a perspective doesn't carry a Bézier curve
  // over by its control points alone.
  const lines = paths.map(({ vertices, closed }) =>
    sampleVertices(vertices, 1, 1, closed).points.map(({ x, y }) => mapThrough(pins, x, y)),
  )
  return linesPath(lines, true)
}

/** Those that cut layers on a track: a mask never cuts its own. */
export function masksAbove(masks: readonly ShapeMaskRecord[], trackOrder: number): ShapeMaskRecord[] {
  return masks.filter((mask) => mask.trackOrder < trackOrder)
}

/** Draws a picture of the target's size where every mask lets it through. */
export function applyLayerMasks(
  target: Canvas2D,
  source: OffscreenCanvas,
  masks: readonly ShapeMaskRecord[],
  pool: CanvasPool,
): void {
  // True for an empty list as well, which draws the source uncut. Clips add up, so only what lies
  // inside all paths remains.
  if (masks.every(isPlainClip)) {
    target.save()
    for (const { path } of masks) target.clip(path)
    target.drawImage(source, 0, 0)
    target.restore()
    return
  }
  const { width, height } = source
  // The cutting happens on a copy, since 'destination-in' on the target would also erase what is
  // already drawn there.
  const cut = pool.acquire({ width, height })
  try {
    cut.ctx.drawImage(source, 0, 0)
    for (const mask of masks) cutByMask(cut.ctx, mask, pool)
    target.drawImage(cut.canvas, 0, 0)
  } finally {
    pool.release(cut.canvas)
  }
}

/** Sharp and white where the mask lets a layer through, on all of the canvas. */
export function fillMask(
  context: OffscreenCanvasRenderingContext2D,
  { path, inverted, opacity }: Pick<ShapeMaskRecord, 'path' | 'inverted' | 'opacity'>,
): void {
  context.fillStyle = '#ffffff'
  context.globalAlpha = opacity
  // Fills everything, then takes the path out. The transform is reset so that the fill reaches the
  // edges even where the caller has shifted the context. Alpha returns to 1 before the path is
  // removed: at an opacity of 0.4, removing with 0.4 would leave 0.24 inside instead of nothing.
  if (inverted) {
    context.save()
    context.resetTransform()
    context.fillRect(0, 0, context.canvas.width, context.canvas.height)
    context.restore()
    context.globalAlpha = 1
    context.globalCompositeOperation = 'destination-out'
  }
  context.fill(path)
}

function isPlainClip({ type, opacity, inverted }: ShapeMaskRecord): boolean {
  return type === 'clip' && opacity === 1 && !inverted
}

export function cutByMask(
  context: OffscreenCanvasRenderingContext2D,
  mask: ShapeMaskRecord,
  pool: CanvasPool,
): void {
  const { width, height } = context.canvas
  // The blur takes in what lies past the frame.
  const margin = mask.feather > 0 ? Math.ceil(3 * mask.feather) + 1 : 0
  // A feather of 4 gives a margin of 13, so a mask for 100 px is drawn 126 wide and shifted back
  // by 13 below.
  const size = { width: width + 2 * margin, height: height + 2 * margin }
  const drawn = pool.acquire(size)
  const soft = pool.acquire({ width, height })
  try {
    drawn.ctx.translate(margin, margin)
    fillMask(drawn.ctx, mask)
    soft.ctx.filter = mask.feather > 0 ? `blur(${mask.feather}px)` : 'none'
    soft.ctx.drawImage(drawn.canvas, -margin, -margin)
    // Keeps the picture in proportion to the mask's alpha, so two masks at 0.5 leave 0.25. The
    // mode is put back for the next drawing.
    context.globalCompositeOperation = 'destination-in'
    context.drawImage(soft.canvas, 0, 0)
    context.globalCompositeOperation = 'source-over'
  } finally {
    pool.release(drawn.canvas)
    pool.release(soft.canvas)
  }
}
