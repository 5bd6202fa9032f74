import { hasOnly } from '@/document/core/picture-traits'
import { isAtRest } from '@/document/values/resting-transform'
import { buildItemDrawRequest } from '../layers/draw-request'
import { withGroupLayers } from '../layers/group-layers'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { layerTraits } from '../layers/layer-traits'
import type { LayerRenderRequest, LayerStack } from '../records'
import { ADDS_NOTHING } from './collapsed-runs'
import { type FrameStep, isPlainLayer, type LayerStep, planFrameSteps } from './frame-steps'
import type { CompositionStack } from './layer-stack'
import { openNestedStack } from './nested-stack'

/** A step of a frame with the layers that it lies among. */
export interface StackedStep {
  step: FrameStep
  stack: LayerStack
}

/** In place of compound clips that show as they are, what is drawn inside them. */
export async function openClips(steps: readonly FrameStep[], stack: LayerStack): Promise<StackedStep[]> {
  const opened = await Promise.all(
    steps.map(async (step) => {
      if (step.type !== 'item' || step.item.type !== 'composition') return [{ step, stack }]
      return openClip(step, stack, resolveLayerRenderRequest(step.item, step.trackOrder, stack))
    }),
  )
  return opened.flat()
}

/** The same for a single clip, which may stand in a transition. */
export async function openClip(
  step: LayerStep,
  stack: LayerStack,
  request: LayerRenderRequest,
): Promise<StackedStep[]> {
  const inside = layersShownBy(step, stack, request)
  return inside ? openClips(await planFrameSteps(inside), inside.stack) : [{ step, stack }]
}

/** Null for any other step. */
function layersShownBy(
  step: LayerStep,
  stack: LayerStack,
  { renderSpan, renderFrame, ...request }: LayerRenderRequest,
): CompositionStack | null {
  if (step.readsBelow || !isPlainLayer(step, stack)) return null
  const { rctx } = stack
  const { width, height } = rctx.canvasSettings
  const { item, transform, frame } = buildItemDrawRequest(request.item, request.transform, renderFrame, rctx)
  if (item.type !== 'composition' || !hasOnly(layerTraits(item, rctx), ADDS_NOTHING)) return null
  if (!isAtRest({ ...item.transform, ...transform }, { width, height })) return null
  const nested = openNestedStack(item, frame, rctx, renderSpan)
  if (nested?.size.width !== width || nested.size.height !== height) return null
  return withGroupLayers(nested.composition)
}
