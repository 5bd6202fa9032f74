/*
 * Gives the effects of a clip their parameter values at a frame, and samples the way of an
 * animated point as text. For the values, each effect is checked for parameters that are keyed,
 * driven or pulsed; only those are evaluated, and an entry is copied only if one differs from what
 * is stored. Which parameters move is worked out once per keyframe container and remembered. The
 * trail reads its keys directly and takes no part in pulses or drivers.
 */
import { effectPropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { EffectEntry, EffectValues, ItemKeyframes } from '@/document/records'
import { effectParamNumber } from '@/document/values/effect-params'
import type { ExpressionContext } from '../records'
import type { BeatPulse } from '../values/beat-pulse'
import { type EffectMoment, effectParamValueAt } from '../values/effect-values'
import { withSession } from '../values/evaluate-item'
import { evaluateLane, propertyKeysOf } from '../values/interpolation'
import { laneIndexOf } from '../values/lane-index'

/**
 * Reached at a span of 1023.75 frames; beyond that the samples lie further apart instead of
 * growing in number.
 */
const MAX_TRAIL_SAMPLES = 4096
const TRAIL_SAMPLES_PER_FRAME = 4

/** Every parameter at its value at a frame of the clip, beat pulses included; the same list when nothing moves. */
export function applyAnimatedEffectParams(
  effects: readonly EffectEntry[],
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
  context?: ExpressionContext,
): readonly EffectEntry[] {
  if (effects.length === 0 || (!keyframes && !effects.some((entry) => entry.audioPulse?.enabled))) {
    return effects
  }
  // Wrapped once for the whole list, so that all effects of this call share one session.
  const moment = { keyframes, frame, fps, context: context && withSession(context) }
  const next = effects.map((entry) => effectAt(entry, moment))
  // `effectAt` hands back the same entry when nothing changed, so comparing by identity is enough.
  return next.every((entry, at) => entry === effects[at]) ? effects : next
}

/** The way of an animated point up to the frame as "x,y;x,y"; null when it is not keyed. */
export function sampleEffectPointTrail(
  entry: EffectEntry,
  params: { x: string; y: string; length?: string },
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
): string | null {
  const { gpuEffectType, params: stored } = entry.effect
  const keysOf = (param: string) =>
    propertyKeysOf(keyframes, effectPropertyKey(gpuEffectType, entry.id, param))
  const numberOf = (param: string) => effectParamNumber(gpuEffectType, stored, param)
  const x = { keys: keysOf(params.x), rest: numberOf(params.x) ?? 0.5 }
  const y = { keys: keysOf(params.y), rest: numberOf(params.y) ?? 0.5 }
  if (x.keys.length + y.keys.length === 0) return null

  // A length that is missing, unreadable or 0 means the whole way from frame 0.
  const length = (params.length && numberOf(params.length)) || 0
  const start = length > 0 ? Math.max(0, frame - length) : 0
  const span = Math.max(frame - start, 0)
  const count = Math.min(Math.floor(span * TRAIL_SAMPLES_PER_FRAME) + 1, MAX_TRAIL_SAMPLES)
  return Array.from({ length: count }, (_, at) => {
    // A single sample would divide 0 by 0, so it takes the frame itself. With more, the first
    // falls on `start` and the last on the end of the span.
    const time = count === 1 ? frame : start + (span * at) / (count - 1)
    return [x, y].map(({ keys, rest }) => evaluateLane(keys, time, rest, fps).toFixed(4)).join(',')
  }).join(';')
}

function effectAt(entry: EffectEntry, moment: EffectMoment): EffectEntry {
  const moving = moment.keyframes && movingParamsOf(moment.keyframes).get(entry.id)
  const pulsed = entry.audioPulse?.enabled ? PULSED_PARAMS : undefined
  if (!moving && !pulsed) return entry
  const { params } = entry.effect
  let next: EffectValues | undefined
  // The set lets a parameter that is both keyed and pulsed be evaluated once.
  for (const param of new Set([...(moving ?? []), ...(pulsed ?? [])])) {
    const value = effectParamValueAt(entry, param, moment)
    // Null leaves the stored setting alone. A value is also written when the entry doesn't store
    // the parameter yet, even if it equals the default.
    if (value === null || (Object.hasOwn(params, param) && params[param] === value)) continue
    // Copied at the first difference, so the stored parameters are never written to.
    next ??= { ...params }
    next[param] = value
  }
  return next ? { ...entry, effect: { ...entry.effect, params: next } } : entry
}

const PULSED_PARAMS = ['strength', 'chroma', 'phase', 'glowColor'] satisfies (keyof BeatPulse)[]

/**
 * Keyed by the container object and released along with it. A container changed in place would
 * keep its old answer, so an edit has to produce a new object.
 */
const movingParams = new WeakMap<ItemKeyframes, ReadonlyMap<string, readonly string[]>>()

/** The parameters that have keys or are driven, by effect id. */
function movingParamsOf(keyframes: ItemKeyframes): ReadonlyMap<string, readonly string[]> {
  const known = movingParams.get(keyframes)
  if (known) return known
  const { lanes, driven } = laneIndexOf(keyframes)
  const byEffect = new Map<string, string[]>()
  // A parameter may have keys and a driver at once; the set keeps it from being listed twice.
  for (const property of new Set([...lanes.keys(), ...driven])) {
    const key = property.startsWith('effect:') ? parsePropertyKey(property) : null
    if (key?.kind !== 'effect') continue
    const params = byEffect.get(key.effectId)
    if (params) params.push(key.param)
    else byEffect.set(key.effectId, [key.param])
  }
  movingParams.set(keyframes, byEffect)
  return byEffect
}
