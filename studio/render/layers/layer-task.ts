/*
 * Resolves what a layer looks like at a frame and then renders it. The first step gathers the
 * item, its transform, masks and effects, with those of adjustment layers appended, into a
 * request. The second tries the GPU if the caller takes a texture, and otherwise draws on a pooled
 * canvas, applies what masks and effects remain, and either paints the target or hands the picture
 * over. Canvases that aren't handed over go back to the pool, also after an error.
 */
import { applyAnimatedEffectParams, sampleEffectPointTrail } from '@/animation/drivers/effect-parameters'
import type { CanvasSettings } from '@/animation/records'
import { expressionContextForFrame } from '@/animation/values/expression-context'
import type { Canvas2D } from '@/base/canvas-pool'
import { newReason } from '@/base/text-error'
import { getGpuEffect } from '@/document/core/effect-registry'
import { layerAge } from '@/document/core/later-starts'
import type { EffectEntry, EffectValues, TimelineItem } from '@/document/records'
import { itemEvaluationFrame } from '../frame/frame-state'
import type { DrawOptions, LayerRenderRequest, LayerResult, LayerStack, RenderContext } from '../records'
import { itemAtFrame } from './draw-request'
import { actsOnFrame } from './frame-effects'
import { applyMasksAndEffects, type PictureOf, reportUndrawnEffects } from './layer-effects'
import { effectsOf } from './layer-traits'
import { resolveRenderTransform } from './layer-values'
import { masksWhileDrawing } from './pinned-quad'
import { masksAbove } from './shape-masks'
import { shownSpan } from './shown-span'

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
  // The effects in use replace the stored ones here, so one that is only being previewed can
  // change the evaluation frame too.
  const renderFrame = itemEvaluationFrame({ ...item, effects }, frame, canvas.fps)
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const own = effectsAt(item, effects, renderFrame, rctx)
  // Sampled at the stack's frame rather than at renderFrame, so a layer whose own time is held
  // doesn't hold the adjustments above it.
  const above = adjustmentEffectsAbove(trackOrder, stack)
  // For a 3D item, its own effects are split: those that act on the frame stay in effects, the
  // rest go to layerEffects and are passed to the drawing of the item. The transform takes
  // renderFrame for its values and the plain frame for its fades.
  return {
    item,
    transform: resolveRenderTransform(item, keyframes, renderFrame, canvas, undefined, frame),
    effects: [...(item.threeD ? own.filter(actsOnFrame) : own), ...above],
    layerEffects: item.threeD ? own.filter((entry) => !actsOnFrame(entry)) : [],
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
  // A falsy answer from the GPU path falls through to the canvas path below.
  const onGpu = takesTexture && (await rctx.renderOnGpu(request, rctx, drawOptions, pictureOf))
  if (onGpu) return onGpu
  const { item, transform, effects, layerEffects, masks, renderFrame, renderSpan } = request
  const { canvasPool: pool, canvasSettings: canvas } = rctx
  const drawn = pool.acquire({ width: canvas.width, height: canvas.height })
  // Canvases that this call still has to release. Being a set, it releases a canvas once even if
  // it is also listed among the finished ones.
  const held = new Set([drawn.canvas])
  try {
    await rctx.renderItem(drawn.ctx, item, transform, renderFrame, rctx, 0, renderSpan, masks, {
      ...drawOptions,
      layerEffects,
    })
    const isCut = masks.length > 0 && masksWhileDrawing(itemAtFrame(item, renderFrame, rctx))
    // Masks already cut during drawing must not be applied a second time.
    const left = isCut ? [] : masks
    const finished = await applyMasksAndEffects(drawn.canvas, left, effects, renderFrame, rctx, pictureOf)
    for (const canvas of finished.poolCanvases) held.add(canvas)
    if (finished.lacksEffects) rctx.reportLeftOut(item.id, newReason('errors.effectsUndrawn'))
    if (!target) {
      const { source } = finished
      // If the source is still the first canvas, only that one is handed over and other pooled
      // canvases are released below. Otherwise the caller gets all the finished ones. Taking them
      // out of the held set keeps the pool from reusing a picture that the caller still reads.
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

/**
 * A lower track order lies above: an adjustment on track 1 affects a layer on track 2, but not one
 * on track 1.
 */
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

function effectsAt(
  item: TimelineItem,
  effects: readonly EffectEntry[],
  frame: number,
  rctx: RenderContext,
): readonly EffectEntry[] {
  const { canvasSettings: canvas } = rctx
  // An entry without the flag counts as enabled.
  const enabled = effects.filter((entry) => entry.enabled !== false)
  reportUndrawnEffects(item, enabled, rctx)
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const clipFrame = frame - item.from
  const animated = applyAnimatedEffectParams(
    enabled,
    keyframes,
    clipFrame,
    canvas.fps,
    expressionContextForFrame(canvas, frame),
  )
  return animated.map((entry) => {
    const trail = getGpuEffect(entry.effect.gpuEffectType)?.trail
    if (!trail) return withShaderMoment(entry, item, frame, canvas)
    const way = sampleEffectPointTrail(entry, trail, keyframes, clipFrame, canvas.fps)
    // Without a sampled trail the entry keeps its animated parameters as they are.
    return way === null ? entry : withParams(entry, { trail: way })
  })
}

/** Custom shaders read where in their layer the frame lies, beside the time of the composition. */
function withShaderMoment(
  entry: EffectEntry,
  item: TimelineItem,
  frame: number,
  canvas: CanvasSettings,
): EffectEntry {
  if (!getGpuEffect(entry.effect.gpuEffectType)?.custom) return entry
  const { from, durationInFrames } = shownSpan(item, canvas)
  // Progress runs over the shown span: from 10 with 60 frames, frame 40 gives 0.5 and the last
  // frame, 69, gives 59/60. The lower limit of 1 avoids dividing by zero.
  const moment = {
    fxFps: canvas.fps,
    fxLayerTime: layerAge(item, frame) / canvas.fps,
    fxProgress: (frame - from) / Math.max(1, durationInFrames),
  }
  return withParams(entry, moment)
}

function withParams(entry: EffectEntry, params: EffectValues): EffectEntry {
  // Copies at each level, so the entry passed in stays unchanged; added parameters win over those
  // of the same name.
  return { ...entry, effect: { ...entry.effect, params: { ...entry.effect.params, ...params } } }
}
