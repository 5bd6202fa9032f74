import { IDENTITY, multiply } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import { outputScale } from '@/document/values/output-scale'
import type { ItemDrawRequest } from '../records'
import { countPaints } from '../shapes/draw-shape'
import { drawsAsOne } from './group-box'
import { renderItemContent } from './item-content'
import { applyItemMasks, layerMaskPlan, type MaskPlan } from './item-masks'
import { applyLayerTransform, boxOnCanvas, layerTurn } from './layer-placement'

/** The layer in its place, cut by its own masks. */
export async function drawPlainItem(
  target: Canvas2D,
  request: ItemDrawRequest,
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
    surface.ctx.setTransform(target.getTransform())
    await drawContent(surface.ctx, request, 1)
    if (masks) await applyOwnMasks(surface.ctx, request, masks)
    target.save()
    target.resetTransform()
    target.globalAlpha *= opacity
    target.drawImage(surface.canvas, 0, 0)
    target.restore()
  } finally {
    rctx.canvasPool.release(surface.canvas)
  }
}

/** Drawn one by one, the faded paints of a shape would show through each other. */
function fadesAsOne({ item }: ItemDrawRequest, opacity: number): boolean {
  return item.type === 'shape' && opacity < 1 && countPaints(item) > 1
}

async function drawContent(context: Canvas2D, request: ItemDrawRequest, opacity: number): Promise<void> {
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
  if (!drawsAsOne(item)) return
  if (options.deepKnockoutOnly) await rctx.drawGroupDeepLayers?.(context, item, rctx)
  else await rctx.drawGroupLayers?.(context, item, rctx)
}

async function applyOwnMasks(
  context: OffscreenCanvasRenderingContext2D,
  { item, transform, rctx }: ItemDrawRequest,
  masks: MaskPlan,
): Promise<void> {
  const { canvasSettings: canvas } = rctx
  const { x, y, width, height } = boxOnCanvas(transform, canvas)
  const onCanvas = multiply(layerTurn(item, transform, canvas), { ...IDENTITY, e: x, f: y })
  const matrix = multiply(context.getTransform(), onCanvas)
  const scale = Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c))
  await applyItemMasks(
    context,
    masks,
    { width, height, matrix, pixelScale: scale * outputScale(canvas).uniform },
    rctx,
  )
}
