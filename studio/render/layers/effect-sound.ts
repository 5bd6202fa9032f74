/*
 * Feeds analysed audio to the effects of a layer that declare a use for it. A request without such
 * effects returns unchanged, before items or keyframes are gathered.
 */
import { applyAudioAnalysis } from '@/audio/analysis/effect-audio'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry } from '@/document/records'
import type { LayerRenderRequest, LayerStack } from '../records'

/** The layer's effects with what those among them that draw a sound are to draw. */
export async function hearEffectSounds(
  request: LayerRenderRequest,
  { frame, getItems, rctx }: LayerStack,
): Promise<LayerRenderRequest> {
  const { effects, layerEffects } = request
  if (![...effects, ...layerEffects].some(drawsSound)) return request
  const items = getItems()
  // Keyframes of all the stack's items, not just of this layer; items without any add nothing.
  const keyframes = items.flatMap(({ id }) => rctx.getCurrentKeyframes(id) ?? [])
  const context = { items, frame, fps: rctx.canvasSettings.fps, keyframes }
  // `Promise.all` keeps the order of the effects, whichever analysis ends first.
  const hear = (entries: readonly EffectEntry[]) =>
    Promise.all(entries.map((entry) => applyAudioAnalysis(entry, context)))
  return { ...request, effects: await hear(effects), layerEffects: await hear(layerEffects) }
}

function drawsSound({ effect }: EffectEntry): boolean {
  return getGpuEffect(effect.gpuEffectType)?.audio !== undefined
}
