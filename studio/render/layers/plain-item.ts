/*
 * Draws one flat layer onto a target canvas, either directly or through a pooled surface of the
 * same size. The detour is taken when the layer has masks of its own, draws as one, or fades with
 * paints that overlap: content goes onto the surface at full opacity, is cut by the masks, and is
 * laid down once with the opacity. Mask pictures that repeat are kept in planeSurfaces under a key
 * of their geometry, while lastLooks tells whether a look has been seen before.
 */
import { IDENTITY, multiply } from '@/animation/values/box-matrix'
import { type Canvas2D, createRenderCanvasContext, drawInTurn } from '@/base/canvas-pool'
import type { Matrix2D } from '@/base/geometry'
import type { Mask } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import type { LayerDrawRequest } from '../records'
import { countPaints } from '../shapes/draw-shape'
import { compositeCanvas } from './composite-canvas'
import { drawsAsOne } from './group-box'
import { renderItemContent } from './item-content'
import { drawItemMasks, layerMaskPlan, type MaskPlan } from './item-masks'
import { applyLayerTransform, boxOnCanvas, layerTurn } from './layer-placement'
import type { MaskGeometry } from './mask-path'
import { numberOf } from './surface-cache'

/** The layer in its place, cut by its own masks. */
export async function drawPlainItem(
  target: Canvas2D,
  request: LayerDrawRequest,
  opacity: number,
): Promise<void> {
  const { item, rctx } = request
  const masks = layerMaskPlan(item.masks)
  if (!masks && !drawsAsOne(item) && !fadesAsOne(request, opacity)) {
    await drawContent(target, request, opacity)
    return
  }
  const { width, height } = target.canvas
  const surface = rctx.canvasPool.acquire({ width, height })
  try {
    // The surface takes over the target's transform, so content lands on the same pixels as it
    // would on the target. That is why the copy below is drawn with the transform reset.
    surface.ctx.setTransform(target.getTransform())
    // Full opacity here, because the fade is applied once to the finished picture. Passing it in
    // both places would show a layer of 0.5 at 0.25.
    await drawContent(surface.ctx, request, 1)
    if (masks) await cutByOwnMasks(surface.ctx, masks, request)
    await drawInTurn(surface.canvas)
    target.save()
    target.resetTransform()
    target.globalAlpha *= opacity
    target.drawImage(surface.canvas, 0, 0)
    target.restore()
  } finally {
    rctx.canvasPool.release(surface.canvas)
  }
}

/** What the masks of a layer looked like when they were last drawn. */
const lastLooks = new WeakMap<readonly Mask[], string>()

/** Masks that stand still are kept from the second frame on. */
async function cutByOwnMasks(
  target: OffscreenCanvasRenderingContext2D,
  plan: MaskPlan,
  request: LayerDrawRequest,
): Promise<void> {
  const { item, rctx } = request
  const { width, height } = target.canvas
  const masks = item.masks!
  const geometry = ownMaskGeometry(request, target.getTransform())
  // Another place, turn or size of the layer gives another key, so a kept picture is used only
  // where it fits pixel for pixel.
  const look = JSON.stringify(['own masks', numberOf(masks), geometry, width, height])
  const kept = rctx.planeSurfaces?.get(look)
  if (kept) {
    compositeCanvas(target, kept, 'destination-in')
    return
  }
  // The first frame with a look only remembers it, the second draws it into a canvas to keep, and
  // the third finds it above. Masks that move have a new look each frame and so don't fill the
  // cache.
  if (rctx.planeSurfaces && lastLooks.get(masks) === look) {
    // Not from the pool, since the cache holds this canvas beyond the call.
    const own = createRenderCanvasContext(new OffscreenCanvas(width, height), rctx.canvasSettings)
    await drawItemMasks(own, plan, geometry, rctx)
    compositeCanvas(target, own.canvas, 'destination-in')
    rctx.planeSurfaces.put(look, own.canvas, `own masks ${item.id}`)
    return
  }
  lastLooks.set(masks, look)
  const { canvas, ctx } = rctx.canvasPool.acquire({ width, height })
  try {
    await drawItemMasks(ctx, plan, geometry, rctx)
    compositeCanvas(target, canvas, 'destination-in')
  } finally {
    rctx.canvasPool.release(canvas)
  }
}

/** Drawn one by one, the faded paints of a layer would show through each other. */
function fadesAsOne({ item }: LayerDrawRequest, opacity: number): boolean {
  // Two paints at 0.5 that overlap would cover 0.75 there instead of 0.5, hence one fade for the
  // whole layer.
  if (opacity === 1) return false
  if (item.type === 'subtitle') return true
  if (item.type === 'text') return Boolean(item.stroke || item.textShadow || item.backgroundColor)
  return item.type === 'shape' && countPaints(item) > 1
}

async function drawContent(context: Canvas2D, request: LayerDrawRequest, opacity: number): Promise<void> {
  const { item, transform, rctx, options } = request
  const { canvasSettings: canvas } = rctx
  context.save()
  try {
    context.globalAlpha *= opacity
    // Finer filters let light above white ring.
    context.imageSmoothingQuality = canvas.hdrPeak > 1 ? 'medium' : 'high'
    applyLayerTransform(context, item, transform, canvas)
    if (transform.cornerRadius && transform.cornerRadius > 0) {
      const box = boxOnCanvas(transform, canvas)
      context.beginPath()
      context.roundRect(box.x, box.y, box.width, box.height, transform.cornerRadius)
      context.clip()
    }
    await renderItemContent(context, request)
  } finally {
    context.restore()
  }
  // Comes after the restore, so the layers of a group get neither the transform nor the corner
  // clip of this item. No opacity is lost, as such an item takes the surface and arrives here with
  // 1.
  if (!drawsAsOne(item)) return
  if (options.deepKnockoutOnly) await rctx.drawGroupDeepLayers?.(context, item, rctx)
  else await rctx.drawGroupLayers?.(context, item, rctx)
}

/** Where a layer's own masks lie on a canvas with this transform. */
export function ownMaskGeometry(
  { item, transform, rctx }: LayerDrawRequest,
  onCanvas: Matrix2D,
): MaskGeometry {
  const { canvasSettings: canvas } = rctx
  const { x, y, width, height } = boxOnCanvas(transform, canvas)
  const placement = multiply(layerTurn(item, transform, canvas), { ...IDENTITY, e: x, f: y })
  const matrix = multiply(onCanvas, placement)
  // The root of the determinant is the mean scale: a stretch of 4 by 1 gives 2. The absolute value
  // keeps it real for a mirrored layer.
  const scale = Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c))
  return { width, height, matrix, pixelScale: scale * outputScale(canvas).uniform }
}
