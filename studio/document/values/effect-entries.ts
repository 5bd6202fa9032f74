import type { EffectEntry } from '../records'
import { readEffect } from '../records/effects'
import { numberOr } from './stored-fields'

/** How a layer's time steps; the offset counts timeline frames. */
export interface PosterizeTime {
  frameRate: number
  phase: number
  anchorOffset: number
}

export function isValidEffectEntry(value: unknown): value is EffectEntry {
  return readEffect(value) !== undefined
}

/** Of the first posterize effect that is on; null without one. */
export function normalizePosterizeTime(effects: readonly EffectEntry[] | undefined): PosterizeTime | null {
  const entry = effects?.find(
    ({ enabled, effect }) => enabled !== false && effect.gpuEffectType === 'gpu-posterize-time',
  )
  if (!entry) return null
  const { frameRate, phase, posterizeAnchorOffset } = entry.effect.params
  return {
    frameRate: numberOr(frameRate, 8, [1, 60]),
    phase: numberOr(phase, 0, [0, 1]),
    anchorOffset: Math.round(numberOr(posterizeAnchorOffset, 0)),
  }
}
