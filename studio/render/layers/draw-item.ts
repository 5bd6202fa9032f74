import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Rect } from '@/base/geometry'
import { isCornerPinActive } from '@/document/values/corner-pin'
import { isBody } from '@/scene3d/extrusion/solid-notices'
import { resolveLayer3DPlacement } from '@/scene3d/placement/layer-placement'
import type { LayerDrawRequest, RenderItem } from '../records'
import { buildItemDrawRequest } from './draw-request'
import { clippingGroupsOf, clipToGroupBoxes } from './group-box'
import { itemScreenBounds } from './item-bounds'
import { drawWithMotionBlur } from './motion-blur'
import { drawInScene } from './scene-drawing'
import { drawStyledItem } from './styled-item'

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
  await pauseAfterSlice()
  const request = buildItemDrawRequest(item, transform, frame, rctx, {
    sourceFrameOffset,
    renderSpan,
    masksAbove,
    options,
  })
  await reportInk(request)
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

/** To whoever observes; every way to draw a layer tells it once. */
export async function reportInk(request: LayerDrawRequest): Promise<void> {
  if (!inkObserver) return
  const { canvasPool: pool, canvasSettings } = request.rctx
  const { width, height } = canvasSettings
  const { canvas, ctx } = pool.acquire({ width, height })
  try {
    await drawItemRequest(ctx, request)
    inkObserver(canvas, itemScreenBounds(request))
  } finally {
    pool.release(canvas)
  }
}

/** The first way that fits the layer. */
async function drawItemRequest(target: Canvas2D, request: LayerDrawRequest): Promise<void> {
  const { item, transform, rctx } = request
  const placement = resolveLayer3DPlacement(request)
  if (placement && rctx.layerDrawing) {
    const isAlone = isBody(item) && !rctx.scene3dCapture
    if (isAlone && (await rctx.layerDrawing.drawBody(target, item))) return
    await drawInScene(target, request, placement)
    return
  }
  const isMoving = item.motionBlur && !rctx.isRenderingTransition && !isCornerPinActive(item.cornerPin)
  if (isMoving && (await drawWithMotionBlur(target, request))) return
  await drawStyledItem(target, request, transform.opacity)
}
