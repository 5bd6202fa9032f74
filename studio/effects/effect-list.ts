import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry } from '@/document/records'
import { effectLayerIds, effectParamsAtScale } from '@/document/values/effect-params'
import type { EffectChainEntry } from './records'

/**
 * The enabled effects as the chain takes them, from entries whose parameters are resolved at the frame.
 * `scale` is the render's size over the authored one; `layerOf` gives the pictures that effects read as inputs.
 */
export function buildGpuEffectList(
  entries: readonly EffectEntry[],
  timeSeconds: number,
  scale = 1,
  layerOf?: (itemId: string) => CanvasImageSource | undefined,
): EffectChainEntry[] {
  return entries.flatMap((entry) => {
    const { gpuEffectType: type, params } = entry.effect
    const definition = getGpuEffect(type)
    if (entry.enabled === false || !definition) return []
    const layers = effectLayerIds(definition, params).map((id) => layerOf?.(id))
    return {
      id: entry.id,
      type,
      name: type,
      enabled: true,
      params: effectParamsAtScale(definition, params, scale),
      timeSeconds,
      ...(definition.layerInput ? { layer: layers[0] } : layers.length > 0 && { layers }),
    }
  })
}
