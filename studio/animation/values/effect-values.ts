/*
 * Works out the value of one effect parameter at a frame, for rendering settings and for
 * expressions that refer to them. `effectParamValueAt` starts from the stored setting and lets a
 * beat pulse replace it, or else the keyframe lane and then the driver.
 * `readEffectParamForExpression` finds the effect and parameter by name or number, asks the same
 * function and turns the answer into a number. Lookups of unknown effects or parameters give
 * undefined or null inside, and become errors only on the expression path.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry, EffectParamSpec, ItemKeyframes } from '@/document/records'
import {
  completeEffectParams,
  effectParamColor,
  effectParamNumber,
  isAnimatableEffectParam,
} from '@/document/values/effect-params'
import type { SessionContext } from '../records'
import { type BeatPulse, beatPulseAt } from './beat-pulse'
import { evaluateLane, interpolateColorKeyframes } from './interpolation'
import { laneIndexOf } from './lane-index'
import { driveValue } from './property-values'

export type EffectParamValue = number | string | boolean

/** A frame of the clip with all that may move its effects; without a context keys and pulses only. */
export interface EffectMoment {
  keyframes?: ItemKeyframes
  frame: number
  fps: number
  context?: SessionContext
}

/** Whether the inspector shows the parameter under the entry's other settings. */
export function isEffectParamVisible(entry: EffectEntry, param: string): boolean {
  const { gpuEffectType, params } = entry.effect
  const visibleWhen = paramSpecOf(entry, param)?.visibleWhen
  // A parameter that does not act is hidden too, even if its own `visibleWhen` would show it.
  return (
    isEffectParamActing(entry, param) &&
    (!visibleWhen || visibleWhen(completeEffectParams(gpuEffectType, params)))
  )
}

/** One that changes nothing under the entry's other settings stands still. */
export function isEffectParamActing(entry: EffectEntry, param: string): boolean {
  const { gpuEffectType, params } = entry.effect
  const actsWhen = paramSpecOf(entry, param)?.actsWhen
  return !actsWhen || actsWhen(completeEffectParams(gpuEffectType, params))
}

/** Null without such a parameter. */
export function effectParamValueAt(
  entry: EffectEntry,
  param: string,
  { keyframes, frame, fps, context }: EffectMoment,
): EffectParamValue | null {
  const spec = paramSpecOf(entry, param)
  if (!spec) return null
  const { gpuEffectType, params } = entry.effect
  const isColor = spec.type === 'color'
  // Types other than colour and number return here, so pulses, keys and drivers do not reach them.
  if (!isColor && spec.type !== 'number') return Object.hasOwn(params, param) ? params[param]! : spec.default
  const stored = isColor
    ? effectParamColor(gpuEffectType, params, param)
    : effectParamNumber(gpuEffectType, params, param)
  if (
    stored === null ||
    !isAnimatableEffectParam(gpuEffectType, param) ||
    !isEffectParamActing(entry, param)
  ) {
    return stored
  }
  // A pulse that covers this parameter wins over keys and drivers, as the function returns right
  // after it.
  const pulsed = beatPulseAt(entry.audioPulse, frame)?.[param as keyof BeatPulse]
  // Pulsed colours are plain numbers. The padding keeps leading zeros: 255 is `ff` and becomes
  // `#0000ff`.
  if (pulsed !== undefined) return isColor ? `#${pulsed.toString(16).padStart(6, '0')}` : pulsed
  if (!keyframes) return stored

  const index = laneIndexOf(keyframes)
  const key = effectPropertyKey(gpuEffectType, entry.id, param)
  const lane = index.lanes.get(key)
  // Colours end here and are not passed on to `driveValue`.
  if (typeof stored === 'string') {
    return lane ? interpolateColorKeyframes(lane.keyframes, frame, stored, lane.colorInterpolation) : stored
  }
  const value = lane ? evaluateLane(lane.keyframes, frame, stored, fps) : stored
  // The driver receives the keyed value as its base, and runs even where the parameter has no
  // lane.
  return context && index.driven.has(key) ? driveValue(keyframes.itemId, key, value, context) : value
}

/** A setting of an effect as an expression names it; throws a sentence where there is no such number. */
export function readEffectParamForExpression(
  context: SessionContext,
  itemId: string,
  effect: string | number,
  param: string | number,
  timelineFrame: number,
): number {
  const item = context.getItem(itemId)
  const entry = item && entryNamed(item.effects ?? [], effect)
  const definition = entry && getGpuEffect(entry.effect.gpuEffectType)
  if (!item || !definition) throw new Error(`The layer has no effect “${effect}”`)
  const keys = Object.keys(definition.params)
  // Numbers count from 1, so 1 is the first key and 0 finds nothing. An exact key goes before a
  // label, which is compared without regard to case.
  const key =
    typeof param === 'number'
      ? keys[param - 1]
      : (keys.find((name) => name === param) ??
        keys.find((name) => sameName(definition.params[name]!.label, param)))
  const spec = key === undefined ? undefined : definition.params[key]
  if (key === undefined || !spec) throw new Error(`${definition.name} has no parameter “${param}”`)

  // Keys are looked up by frames of the clip: timeline frame 130 on an item that starts at 100 is
  // frame 30. The context is copied with the asked frame, so the caller's own stays as it was.
  const value = effectParamValueAt(entry, key, {
    keyframes: context.getKeyframes(itemId),
    frame: timelineFrame - item.from,
    fps: context.canvas.fps,
    context: { ...context, globalFrame: timelineFrame },
  })
  if (spec.type === 'boolean') return value ? 1 : 0
  // The position of the chosen option counted from 1; a value that is not among the options gives
  // 0.
  if (spec.type === 'select') return (spec.options ?? []).findIndex((option) => option.value === value) + 1
  if (typeof value === 'number') return value
  throw new Error(`${definition.name}: “${spec.label}” is not a number expressions can read`)
}

function entryNamed(effects: readonly EffectEntry[], effect: string | number): EffectEntry | undefined {
  // Entries without a registered effect are dropped before counting, so they do not shift the
  // numbers, and the `!` below relies on it.
  const known = effects.filter((entry) => getGpuEffect(entry.effect.gpuEffectType))
  if (typeof effect === 'number') return known[effect - 1]
  // Ids and types are tried on the whole list before display names, so a name cannot hide an exact
  // match further down.
  return (
    known.find((entry) => entry.id === effect || entry.effect.gpuEffectType === effect) ??
    known.find((entry) => sameName(getGpuEffect(entry.effect.gpuEffectType)!.name, effect))
  )
}

function paramSpecOf(entry: EffectEntry, param: string): EffectParamSpec | undefined {
  // The own-property check keeps names such as `constructor` from finding something inherited.
  const params = getGpuEffect(entry.effect.gpuEffectType)?.params
  return params && Object.hasOwn(params, param) ? params[param] : undefined
}

function sameName(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase()
}
