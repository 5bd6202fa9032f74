import { applyAnimatedEffectParams } from '@/animation/drivers/effect-parameters'
import { expressionContextForFrame } from '@/animation/values/expression-context'
import type { Canvas2D } from '@/base/canvas-pool'
import { matteSourceItemAt } from '@/document/core/matte-sources'
import type { EffectEntry, TimelineItem } from '@/document/records'
import { itemEvaluationFrame } from '../frame/frame-state'
import type { DrawOptions, LayerRenderRequest, LayerResult, LayerStack, RenderContext } from '../records'
import { itemAtFrame } from './draw-request'
import { applyMasksAndEffects, type PictureOf, reportUndrawnEffects } from './layer-effects'
import { layerInputIds, withLayerInputs } from './layer-inputs'
import { applyLayerMattes, applyTrackMatteOnGpu } from './layer-mattes'
import { resolveRenderTransform } from './layer-values'
import { masksWhileDrawing } from './pinned-quad'
import { masksAbove } from './shape-masks'

export interface LayerOptions extends DrawOptions {
  /** The picture may stay on the GPU. */
  takesTexture?: boolean
}

/** A layer's values, effects and masks at the stack's frame. */
export function resolveLayerRenderRequest(
  layer: TimelineItem,
  trackOrder: number,
  stack: LayerStack,
): LayerRenderRequest {
  const { rctx, frame } = stack
  const { canvasSettings: canvas } = rctx
  const item = rctx.getCurrentItem(layer)
  const effects = effectsOf(item, rctx)
  const renderFrame = itemEvaluationFrame({ from: item.from, effects }, frame, canvas.fps)
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const own = effectsAt(item, effects, renderFrame, rctx)
  const above = adjustmentEffectsAbove(trackOrder, stack)
  return {
    item,
    transform: resolveRenderTransform(item, keyframes, renderFrame, canvas, undefined, frame),
    effects: item.threeD ? above : [...own, ...above],
    layerEffects: item.threeD ? own : [],
    masks: masksAbove(stack.activeMasks, trackOrder),
    renderFrame,
  }
}

/**
 * One layer with all its effects. Without a target the answer is the picture with its canvases or its texture, which the
 * caller gives back.
 */
export async function renderLayerTask(
  request: LayerRenderRequest,
  target: Canvas2D | null,
  rctx: RenderContext,
  { pictureOf, takesTexture, ...drawOptions }: LayerOptions & { pictureOf?: PictureOf } = {},
): Promise<LayerResult | null> {
  const onGpu = takesTexture && (await rctx.renderOnGpu(request, rctx, drawOptions, pictureOf))
  if (onGpu) return onGpu
  const { item, transform, effects, layerEffects, masks, renderFrame, renderSpan } = request
  const { canvasPool: pool, canvasSettings: canvas } = rctx
  const drawn = pool.acquire({ width: canvas.width, height: canvas.height })
  const held = new Set([drawn.canvas])
  try {
    await rctx.renderItem(drawn.ctx, item, transform, renderFrame, rctx, 0, renderSpan, masks, {
      ...drawOptions,
      layerEffects,
    })
    const isCut = masks.length > 0 && masksWhileDrawing(itemAtFrame(item, renderFrame, rctx))
    const left = isCut ? [] : masks
    const finished = await applyMasksAndEffects(drawn.canvas, left, effects, renderFrame, rctx, pictureOf)
    for (const canvas of finished.poolCanvases) held.add(canvas)
    if (finished.lacksEffects) rctx.reportLeftOut(item.id, 'Its GPU effects could not be drawn.')
    if (!target) {
      const { source } = finished
      const poolCanvases = source === drawn.canvas ? [source] : finished.poolCanvases
      for (const canvas of poolCanvases) held.delete(canvas)
      return { source, poolCanvases }
    }
    target.drawImage(finished.source, 0, 0)
    return null
  } finally {
    for (const canvas of held) pool.release(canvas)
  }
}

/** The same for a layer of a stack, with its mattes and the pictures of other layers that its effects read. */
export function renderStackLayer(
  layer: TimelineItem,
  trackOrder: number,
  stack: LayerStack,
  options: LayerOptions = {},
): Promise<LayerResult | null> {
  return renderWithMattes(resolveLayerRenderRequest(layer, trackOrder, stack), stack, options)
}

export async function renderWithMattes(
  request: LayerRenderRequest,
  stack: LayerStack,
  options: LayerOptions,
): Promise<LayerResult | null> {
  const { item } = request
  const { trackMatte, occlusion } = item
  // A subject is shaped on canvases.
  const takesTexture = options.takesTexture && !occlusion
  const result = await renderWithInputs(request, stack, { ...options, takesTexture })
  if (!result || !(trackMatte || occlusion)) return result
  const { gpuTexture } = result
  if (gpuTexture && trackMatte) {
    return applyTrackMatteOnGpu({ ...result, gpuTexture }, { ...item, trackMatte }, stack, renderStackLayer)
  }
  if (!result.source) return result
  try {
    await applyLayerMattes(result.source, item, stack, renderStackLayer)
    return result
  } catch (error) {
    for (const canvas of result.poolCanvases) stack.rctx.canvasPool.release(canvas)
    throw error
  }
}

/** The layer with its effects, which may read the pictures of other layers. */
function renderWithInputs(
  request: LayerRenderRequest,
  stack: LayerStack,
  options: LayerOptions,
): Promise<LayerResult | null> {
  const { item: layer, effects } = request
  const ids = layerInputIds(effects)
  if (ids.length === 0) return renderLayerTask(request, null, stack.rctx, options)
  const { layerInputChain: outer = [] } = stack.rctx
  const layerInputChain = outer.at(-1) === layer.id ? outer : [...outer, layer.id]
  const rctx = { ...stack.rctx, layerInputChain }
  return withLayerInputs(
    ids,
    rctx,
    async (id, inputContext) => {
      const input = matteSourceItemAt(stack.getItems(), id, stack.frame)
      const inner = { ...stack, rctx: inputContext }
      return input ? renderStackLayer(input, stack.getTrackOrder(input.id), inner) : null
    },
    (pictureOf) => renderLayerTask(request, null, rctx, { ...options, pictureOf }),
  )
}

/** What the adjustment layers above a track do to it. */
export function adjustmentEffectsAbove(
  trackOrder: number,
  { adjustmentLayers, rctx, frame }: LayerStack,
): EffectEntry[] {
  return adjustmentLayers
    .filter((adjustment) => adjustment.trackOrder < trackOrder)
    .flatMap(({ layer }) => {
      const item = rctx.getCurrentItem(layer)
      return effectsAt(item, effectsOf(item, rctx), frame, rctx)
    })
}

/** What is being tried out in the inspector shows instead of what is stored. */
function effectsOf(item: TimelineItem, rctx: RenderContext): EffectEntry[] {
  const tried = rctx.renderMode === 'preview' ? rctx.getPreviewEffectsOverride?.(item.id) : undefined
  return tried ?? item.effects ?? []
}

function effectsAt(
  item: TimelineItem,
  effects: readonly EffectEntry[],
  frame: number,
  rctx: RenderContext,
): readonly EffectEntry[] {
  const { canvasSettings: canvas } = rctx
  const enabled = effects.filter((entry) => entry.enabled !== false)
  reportUndrawnEffects(item, enabled, rctx)
  return applyAnimatedEffectParams(
    enabled,
    rctx.getCurrentKeyframes(item.id),
    frame - item.from,
    canvas.fps,
    expressionContextForFrame(canvas, frame),
  )
}
