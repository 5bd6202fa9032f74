import type { RenderSpan } from '@/animation/records'
import { itemSourceFrameAt } from '@/animation/values/source-time'
import type { Canvas2D } from '@/base/canvas-pool'
import { applyCompositionControlValues } from '@/document/compositions/control-values'
import type { CompositionItem, ItemTransform } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { drawMediaFitted } from '@/media/frames/draw-media'
import { composeFrameLayers } from '../frame/compose-frame'
import { openCompositionStack } from '../frame/layer-stack'
import { planLayerTasks } from '../frame/layer-tasks'
import type { CompositionRenderData, RenderContext } from '../records'
import { withGroupLayers } from './group-layers'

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

/** The composition with the clip's own control values in its layers; kept while neither changes. */
export function subCompositionRenderData(
  item: CompositionItem,
  { subCompRenderData, instanceSubCompRenderDataCache: instances }: RenderContext,
): CompositionRenderData | null {
  const source = subCompRenderData.get(item.compositionId)
  const overrides = item.compositionControlOverrides
  if (!source || !overrides) return source ?? null
  const known = instances.get(item.id)
  if (known?.source === source && known.overrides === overrides) return known.resolved
  const resolved = withControlValues(source, overrides)
  instances.set(item.id, { source, overrides, resolved })
  return resolved
}

/** The frame of the composition that the clip shows; null outside it. */
export function compositionFrameAt(
  item: CompositionItem,
  frame: number,
  { fps, durationInFrames }: CompositionRenderData,
  rctx: RenderContext,
  renderSpan?: RenderSpan,
): number | null {
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const inner = itemSourceFrameAt(item, frame, rctx.fps, fps, renderSpan, keyframes, durationInFrames)
  return inner >= 0 && inner < durationInFrames ? inner : null
}

function withControlValues(
  source: CompositionRenderData,
  overrides: Record<string, string>,
): CompositionRenderData {
  const items = [...source.itemsById.values()]
  const controls = source.compositionControls?.controls ?? []
  const changed = applyCompositionControlValues(items, controls, overrides)
  if (changed === items) return source
  const itemsById = new Map(changed.map((item) => [item.id, item]))
  const current = <Item extends { id: string }>(list: readonly Item[]) =>
    list.map((item) => (itemsById.get(item.id) as Item | undefined) ?? item)
  return {
    ...source,
    itemsById,
    sortedTracks: source.sortedTracks.map((track) => ({ ...track, items: current(track.items) })),
    expressionItems: current(source.expressionItems),
  }
}
