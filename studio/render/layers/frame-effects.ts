import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry } from '@/document/records'
import { layerInputIds } from './layer-inputs'

/** It is made from other frames of the layer than the one being drawn. */
export function isTimeEffect({ effect }: EffectEntry): boolean {
  return getGpuEffect(effect.gpuEffectType)?.readsFrames === true
}

/** It takes a layer in its place on the frame, even in 3D: the other pictures that it reads are as large as that. */
export function actsOnFrame(entry: EffectEntry): boolean {
  return entry.enabled !== false && (isTimeEffect(entry) || layerInputIds([entry]).length > 0)
}
