import type { RenderSpan } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import type { CompositionItem, ItemTransform, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { drawMediaFitted } from '@/media/frames/draw-media'
import { isFlatCompositionItem } from '../frame/collapsed-runs'
import { composeAsLight, composeFrameLayers } from '../frame/compose-frame'
import { type CompositionStack, openCompositionStack } from '../frame/layer-stack'
import { planLayerTasks } from '../frame/layer-tasks'
import { compositionFrameAt, subCompositionRenderData } from '../frame/nested-compositions'
import type { ComposedLight, CompositionRenderData, LayerRenderRequest, RenderContext } from '../records'
import { itemAtFrame } from './draw-request'
import { clippingGroupsOf } from './group-box'
import { withGroupLayers } from './group-layers'

export { subCompositionRenderData }

const MAX_NESTING = 64

/** Draws the composition inside the clip into the clip's upright box. */
export async function renderCompositionItem(
  target: Canvas2D,
  item: CompositionItem,
  transform: ItemTransform,
  frame: number,
  rctx: RenderContext,
  renderSpan?: RenderSpan,
  /** Only these of its layers. */
  collapsedLayers?: ReadonlySet<string>,
): Promise<void> {
  const { compositionStack, canvasPool: pool, canvasSettings: canvas } = rctx
  const { compositionId } = item
  if (compositionStack.has(compositionId) || compositionStack.size >= MAX_NESTING) return
  const data = subCompositionRenderData(item, rctx)
  if (!data) {
    if (rctx.strictMedia) throw new Error('A composition source is missing for visual evidence.')
    rctx.reportLeftOut(item.id, 'Its composition is missing.')
    return
  }
  const innerFrame = compositionFrameAt(item, frame, data, rctx, renderSpan)
  if (innerFrame === null) return

  const scale = outputScale(canvas).uniform * Math.max(1, rctx.magnification ?? 1)
  const surface = pool.acquire({
    width: Math.max(1, Math.round(data.width * scale)),
    height: Math.max(1, Math.round(data.height * scale)),
  })
  try {
    const { width, height } = surface.canvas
    const stack = openNestedStack(item, data, innerFrame, { width, height }, rctx)
    const tasks = await planLayerTasks(stack, collapsedLayers)
    const composition = await composeFrameLayers({ stack: stack.stack, tasks }, surface.ctx)
    composition.release()
    drawMediaFitted(target, surface.canvas, width, height, transform, canvas, item.crop, {
      pool,
      fit: 'fill',
    })
  } finally {
    pool.release(surface.canvas)
  }
}

/** For a clip that fills the frame and adds nothing of its own; the light of its composition joins the frame's. */
export async function renderSubCompositionOnGpu(
  { item, transform, effects, masks, renderFrame, renderSpan }: LayerRenderRequest,
  rctx: RenderContext,
): Promise<ComposedLight | null> {
  const { canvasSettings: canvas, compositionStack } = rctx
  const { colorBlending, width, height } = canvas
  if (item.type !== 'composition' || colorBlending !== 'linear' || effects.length + masks.length > 0)
    return null
  const shown = itemAtFrame(item, renderFrame, rctx)
  const data = subCompositionRenderData(item, rctx)
  const isPlain = isFlatCompositionItem(shown, rctx) && clippingGroupsOf(item, canvas).length === 0
  if (!data || !isPlain || !fillsFrame(shown, transform, canvas)) return null
  const { uniform } = outputScale(canvas)
  const isSameSize =
    Math.round(data.width * uniform) === width && Math.round(data.height * uniform) === height
  const isOpen = compositionStack.has(item.compositionId) || compositionStack.size >= MAX_NESTING
  const frame = compositionFrameAt(item, renderFrame, data, rctx, renderSpan)
  if (!isSameSize || isOpen || frame === null) return null
  const stack = openNestedStack(item, data, frame, { width, height }, rctx)
  const composition = await composeAsLight({ stack: stack.stack, tasks: await planLayerTasks(stack) })
  if (!composition) return null
  return {
    texture: composition.composed(),
    opacity: transform.opacity,
    release: () => composition.release(),
  }
}

function openNestedStack(
  { compositionId }: CompositionItem,
  data: CompositionRenderData,
  frame: number,
  size: Size,
  rctx: RenderContext,
): CompositionStack {
  const inner = {
    ...rctx,
    compositionStack: new Set([...rctx.compositionStack, compositionId]),
    scene3dCapture: undefined,
    graphicBackground: undefined,
    magnification: undefined,
  }
  return withGroupLayers(openCompositionStack(data, frame, size, inner))
}

function fillsFrame({ transform: stored }: TimelineItem, transform: ItemTransform, canvas: Size): boolean {
  const { x, y, width, height, rotation, skew = 0, cornerRadius = 0 } = transform
  const isUpright = rotation === 0 && skew === 0 && !stored?.flipHorizontal && !stored?.flipVertical
  const misses = [x, y, width - canvas.width, height - canvas.height]
  return isUpright && cornerRadius === 0 && misses.every((miss) => Math.abs(miss) < 1e-3)
}
