import { IDENTITY, multiply } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Rect } from '@/base/geometry'
import { outputScale } from '@/document/values/output-scale'
import type { ItemDrawRequest, RenderItem } from '../records'
import { countPaints } from '../shapes/draw-shape'
import { buildItemDrawRequest } from './draw-request'
import { clippingGroupsOf, clipToGroupBoxes, drawsAsOne } from './group-box'
import { itemScreenBounds } from './item-bounds'
import { renderItemContent } from './item-content'
import { applyItemMasks, layerMaskPlan, type MaskPlan } from './item-masks'
import { applyLayerTransform, boxOnCanvas, layerTurn } from './layer-placement'

type LayerInkObserver = (layer: OffscreenCanvas, bounds: Rect | null) => void

let inkObserver: LayerInkObserver | null = null

/** Told of every layer drawn on this page and of the pixels that it claims to keep to; null for no one. */
export function observeLayerInk(observer: LayerInkObserver | null): void {
  inkObserver = observer
}

/** Draws any layer, cut by its own masks and by the groups around it. */
export const renderItem: RenderItem = async (
  target,
  item,
  transform,
  frame,
  rctx,
  sourceFrameOffset,
  renderSpan,
  masksAbove,
  options,
) => {
  const request = buildItemDrawRequest(item, transform, frame, rctx, {
    sourceFrameOffset,
    renderSpan,
    masksAbove,
    options,
  })
  if (inkObserver) await showInk(request, inkObserver)
  const groups = clippingGroupsOf(item, rctx.canvasSettings)
  if (groups.length === 0) {
    await drawItemRequest(target, request)
    return
  }
  target.save()
  try {
    clipToGroupBoxes(target, groups, frame, rctx)
    await drawItemRequest(target, request)
  } finally {
    target.restore()
  }
}

async function showInk(request: ItemDrawRequest, observer: LayerInkObserver): Promise<void> {
  const { canvasPool: pool, canvasSettings } = request.rctx
  const { width, height } = canvasSettings
  const { canvas, ctx } = pool.acquire({ width, height })
  try {
    await drawItemRequest(ctx, request)
    observer(canvas, itemScreenBounds(request))
  } finally {
    pool.release(canvas)
  }
}

/** The first way that fits the layer. */
async function drawItemRequest(target: Canvas2D, request: ItemDrawRequest): Promise<void> {
  const { item, transform } = request
  const masks = layerMaskPlan(item.masks)
  if (masks || drawsAsOne(item) || fadesAsOne(request)) await drawItemAsOne(target, request, masks)
  else await drawItemPlain(target, request, transform.opacity)
}

/** Drawn one by one, the faded paints of a shape would show through each other. */
function fadesAsOne({ item, transform }: ItemDrawRequest): boolean {
  return item.type === 'shape' && transform.opacity < 1 && countPaints(item) > 1
}

/** On a surface of its own, which then fades as a whole. */
async function drawItemAsOne(
  target: Canvas2D,
  request: ItemDrawRequest,
  masks: MaskPlan | null,
): Promise<void> {
  const { rctx, transform } = request
  const { width, height } = target.canvas
  const surface = rctx.canvasPool.acquire({ width, height })
  try {
    surface.ctx.setTransform(target.getTransform())
    await drawItemPlain(surface.ctx, request, 1)
    if (masks) await applyOwnMasks(surface.ctx, request, masks)
    target.save()
    target.resetTransform()
    target.globalAlpha *= transform.opacity
    target.drawImage(surface.canvas, 0, 0)
    target.restore()
  } finally {
    rctx.canvasPool.release(surface.canvas)
  }
}

async function drawItemPlain(context: Canvas2D, request: ItemDrawRequest, opacity: number): Promise<void> {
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
