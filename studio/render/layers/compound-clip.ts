import type { RenderSpan } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import type { CompositionItem, ItemTransform } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { drawMediaFitted } from '@/media/frames/draw-media'
import { composeFrameLayers } from '../frame/compose-frame'
import { openCompositionStack } from '../frame/layer-stack'
import { planLayerTasks } from '../frame/layer-tasks'
import { compositionFrameAt, subCompositionRenderData } from '../frame/nested-compositions'
import type { RenderContext } from '../records'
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

  const { uniform } = outputScale(canvas)
  const surface = pool.acquire({
    width: Math.max(1, Math.round(data.width * uniform)),
    height: Math.max(1, Math.round(data.height * uniform)),
  })
  try {
    const { width, height } = surface.canvas
    const inner = {
      ...rctx,
      compositionStack: new Set([...compositionStack, compositionId]),
      scene3dCapture: undefined,
      graphicBackground: undefined,
    }
    const stack = withGroupLayers(openCompositionStack(data, innerFrame, { width, height }, inner))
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
