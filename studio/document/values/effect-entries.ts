import type { EffectEntry } from '../records'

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
    frameRate: Math.min(60, Math.max(1, numberOr(frameRate, 8))),
    phase: Math.min(1, Math.max(0, numberOr(phase, 0))),
    anchorOffset: Math.round(numberOr(posterizeAnchorOffset, 0)),
  }
}

function numberOr(value: unknown, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
