/*
 * Renders one layer of a stack to a canvas or a texture, fetching what its effects and mattes need
 * from other layers and frames. The request passes inward through nested stages, and each finishes
 * the result on its way back out. Inputs and mattes come in through `renderStackLayer` again, so
 * the rendering is recursive, and `layerInputChain` carries the ids of the layers being rendered.
 * Canvases in `poolCanvases` belong to whoever receives the result.
 */
import { applyAudioAnalysis } from '@/audio/analysis/effect-audio'
import { newReason } from '@/base/text-error'
import { getGpuEffect } from '@/document/core/effect-registry'
import { matteSourceItemAt } from '@/document/core/matte-sources'
import type { EffectEntry, TimelineItem } from '@/document/records'
import { releaseLayerResult } from '../frame/layer-composition'
import type { LayerRenderRequest, LayerResult, LayerStack } from '../records'
import { isTimeEffect } from './frame-effects'
import type { PictureOf } from './layer-effects'
import { layerInputIds, withLayerInputs } from './layer-inputs'
import { applyLayerMattes, applyTrackMatteOnGpu } from './layer-mattes'
import { renderLayerAtFrame } from './layer-moments'
import { type LayerOptions, renderLayerTask, resolveLayerRenderRequest } from './layer-task'
import { drawsSoftly } from './soft-layers'
import { runTimeEffects } from './time-effects'

const SOUND_MISSING = newReason('errors.effectSoundMissing')

/**
 * A layer of a stack with all that is on it. Each function below hands on to the next: mattes go on last, before them
 * effects that need other frames, then those that read other layers; `renderLayerTask` does the rest.
 */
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
  // Comes first because it replaces both effect lists, which the later stages read.
  const heard = await hearEffectSounds(request, stack)
  const result = await renderWithInputs(heard, stack, { ...options, takesTexture })
  if (!result || !(trackMatte || occlusion)) return result
  const { gpuTexture } = result
  // With an occlusion no texture was asked for above, so this branch deals with a track matte
  // alone.
  if (gpuTexture && trackMatte) {
    return applyTrackMatteOnGpu({ ...result, gpuTexture }, { ...item, trackMatte }, stack, renderStackLayer)
  }
  if (!result.source) return result
  try {
    // Cuts the source in place, which is why the same result is returned.
    await applyLayerMattes(result.source, item, stack, renderStackLayer)
    return result
  } catch (error) {
    // After a throw the caller has no result from which to release these canvases.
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
  if (ids.length === 0) return renderOverTime(request, stack, options)
  const { layerInputChain: outer = [] } = stack.rctx
  // A layer that already ends the chain isn't added twice: for layer b, [a] becomes [a, b], and
  // [a, b] stays as it is.
  const layerInputChain = outer.at(-1) === layer.id ? outer : [...outer, layer.id]
  const rctx = { ...stack.rctx, layerInputChain }
  return withLayerInputs(
    ids,
    rctx,
    async (id, inputContext) => {
      const input = matteSourceItemAt(stack.getItems(), id, stack.frame)
      const inner = { ...stack, rctx: inputContext }
      // An input that isn't found at this frame gives null. The outer options aren't passed on, so
      // an input is not asked for as a texture.
      return input ? renderStackLayer(input, stack.getTrackOrder(input.id), inner) : null
    },
    (pictureOf) => renderOverTime(request, { ...stack, rctx }, { ...options, pictureOf }),
  )
}

/** The layer with its effects, of which some need other frames of it; those act last. */
async function renderOverTime(
  request: LayerRenderRequest,
  stack: LayerStack,
  options: LayerOptions & { pictureOf?: PictureOf },
): Promise<LayerResult | null> {
  const timeEffects = request.effects.filter(isTimeEffect)
  if (timeEffects.length === 0) return renderLayerTask(request, null, stack.rctx, options)
  // This request is also what `runTimeEffects` gets for other frames; with the time effects still
  // in it, they would act on their own input.
  const plain = { ...request, effects: request.effects.filter((entry) => !isTimeEffect(entry)) }
  // `takesTexture` is dropped because the time effects start from the canvas in `drawn.source`.
  const { takesTexture, ...moment } = options
  // Half floats go onto the GPU by their pixels, which takes long.
  const isDeep = drawsSoftly(request.item) || stack.rctx.canvasSettings.hdrPeak > 1
  const rctx = isDeep ? stack.rctx : { ...stack.rctx, canvasPool: stack.rctx.uploadPool }
  const inner = { ...stack, rctx }
  const drawn = await renderLayerAtFrame(stack.frame, plain, inner, moment)
  if (!drawn?.source) return drawn
  try {
    const timed = await runTimeEffects(drawn.source, timeEffects, plain, inner, moment)
    // This result must own its canvases, as `drawn` is released below in either case.
    if (timed) return timed
    const { width, height } = drawn.source
    // Without a result from the time effects the plain picture stands, as a copy that outlives the
    // release of `drawn`.
    const copy = rctx.canvasPool.acquire({ width, height })
    copy.ctx.drawImage(drawn.source, 0, 0)
    return { source: copy.canvas, poolCanvases: [copy.canvas] }
  } finally {
    // Has to be the `rctx` that drew it, whose pool may be the upload pool.
    releaseLayerResult(drawn, rctx)
  }
}

/** The layer's effects with what those among them that draw a sound are to draw. */
async function hearEffectSounds(
  request: LayerRenderRequest,
  { frame, getItems, rctx }: LayerStack,
): Promise<LayerRenderRequest> {
  const { effects, layerEffects } = request
  // Most of the work below is spared for a layer whose effects draw no sound, and the request
  // stays the same object.
  if (![...effects, ...layerEffects].some(drawsSound)) return request
  const items = getItems()
  // Keyframes of all items are gathered, since an effect can name another layer as its sound.
  const keyframes = items.flatMap(({ id }) => rctx.getCurrentKeyframes(id) ?? [])
  const context = { items, frame, fps: rctx.canvasSettings.fps, keyframes }
  const hear = (entries: readonly EffectEntry[]) =>
    Promise.all(
      entries.map(async (entry) => {
        const heard = await applyAudioAnalysis(entry, context)
        // Getting the same entry back means that no sound was applied. That is reported only if
        // the effect is on and names a layer; one with no layer chosen stays quiet.
        if (heard === entry && namesSound(entry)) rctx.reportLeftOut(request.item.id, SOUND_MISSING)
        return heard
      }),
    )
  return { ...request, effects: await hear(effects), layerEffects: await hear(layerEffects) }
}

function namesSound({ effect, enabled }: EffectEntry): boolean {
  const layer = getGpuEffect(effect.gpuEffectType)?.audio?.layer
  // A missing `enabled` counts as on.
  return enabled !== false && layer !== undefined && Boolean(effect.params[layer])
}

function drawsSound({ effect }: EffectEntry): boolean {
  return getGpuEffect(effect.gpuEffectType)?.audio !== undefined
}
