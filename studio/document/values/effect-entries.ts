import { isRecord } from '@quobrix/agent-core/plain-data'
import type { EffectEntry } from '../records'
import { numberOr } from './stored-fields'

/** How a layer's time steps; the offset counts timeline frames. */
export interface PosterizeTime {
  frameRate: number
  phase: number
  anchorOffset: number
}

export function isValidEffectEntry(value: unknown): value is EffectEntry {
  if (!isRecord(value) || typeof value.id !== 'string' || !value.id || !isRecord(value.effect)) return false
  const { type, gpuEffectType, params } = value.effect
  return (
    type === 'gpu-effect' &&
    typeof gpuEffectType === 'string' &&
    gpuEffectType !== '' &&
    isRecord(params) &&
    Object.values(params).every((param) => ['number', 'boolean', 'string'].includes(typeof param))
  )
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
