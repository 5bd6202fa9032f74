import type { EffectEntry } from '@/document/records'
import { VIDEO_DENOISE_EFFECT_ID } from '@/effects/time/video-denoise'
import { layerInputIds } from './layer-inputs'

/** Posterize Time is none of them: it holds the frame that the layer's values are taken from. */
const TIME_EFFECTS: ReadonlySet<string> = new Set([
  'gpu-echo',
  'gpu-time-displacement',
  'gpu-pixel-motion-blur',
  VIDEO_DENOISE_EFFECT_ID,
])

/** It is made from other frames of the layer than the one being drawn. */
export function isTimeEffect({ effect }: EffectEntry): boolean {
  return TIME_EFFECTS.has(effect.gpuEffectType)
}

/** It takes a layer in its place on the frame, even in 3D: the other pictures that it reads are as large as that. */
export function actsOnFrame(entry: EffectEntry): boolean {
  return entry.enabled !== false && (isTimeEffect(entry) || layerInputIds([entry]).length > 0)
}
