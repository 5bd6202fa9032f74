/*
 * Turns the stored parts of a saved motion look back into keys, point lanes, effects and discrete
 * lanes for one layer. The exported functions are independent: each takes its own part of the same
 * saved look, and all share one placement for time and source. Layer numbers and points are stored
 * as distances from rest, so they are multiplied by a unit of the receiving layer and added to its
 * own rest. Effect parameters and discrete values are copied as they stand.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type {
  DiscreteLane,
  EffectEntry,
  PresetSource,
  VectorKeyframe,
  VectorLane,
  VectorProperty,
} from '@/document/records'
import { VECTOR_COMPONENTS } from '../properties/vector-components'
import { makeId, withinLimits } from './planned-parts'
import type { PlannedKey, PresetContext, PresetSlot, PresetWindow, SavedKey, SavedMotion } from './records'
import {
  readingOf,
  restFrameOf,
  restoreRelative,
  restoreVector,
  scaleEaseSpeeds,
  scaleTangents,
  vectorReadingOf,
} from './relative-values'

/** Where and how strongly a saved look plays on a layer. */
export interface SavedPlacement {
  slot: PresetSlot
  window: PresetWindow
  /** Of the clip. */
  frameOf(key: { t: number }): number
  /** Of the length that it was saved with. */
  timeScale: number
  intensity: number
  source: PresetSource
}

/** The numbers and points of the look, read against the layer that takes it. */
export function restoreLanes(
  { lanes, vectorLanes }: SavedMotion,
  placement: SavedPlacement,
  context: PresetContext,
): { keys: PlannedKey[]; vectorKeys: VectorLane[] } {
  const { slot, window, intensity } = placement
  // For `in` the layer rests at the window's last frame, for other slots at its first. The pose is
  // read there without the keys inside the window, which would otherwise shift the rest.
  const frame = restFrameOf(slot, window)
  const pose = context.restAt(frame, window)
  const keys = lanes.flatMap(({ property, keys: saved }): PlannedKey[] => {
    // The cast only satisfies the compiler: a property that the pose lacks gives undefined and
    // falls through to `restValueAt`.
    const rest = pose[property as 'x'] ?? context.restValueAt(property, frame, window)
    const reading = readingOf(property, Number(rest), context.frame)
    // However weak a look is, it brings its layer in and out whole.
    const strength = property === 'opacity' && (slot === 'in' || slot === 'out') ? 1 : intensity
    // The strength goes into the ease speeds as well as the values, so a weaker look keeps the
    // shape of its curves. Values that are not numbers pass through unchanged.
    return saved.map((key) => ({
      ...placeKey(key, placement, reading.unit * strength),
      property,
      value:
        typeof key.value === 'number'
          ? withinLimits(property, restoreRelative(key.value, reading, strength))
          : key.value,
    }))
  })
  const vectorKeys: VectorLane[] = []
  for (const { property, keys: saved } of vectorLanes) {
    const [first, second] = VECTOR_COMPONENTS[property]
    const restOf = (component: typeof first | typeof second) => {
      // Scale points are percentages of the unkeyed size: a resting width of 1500 over a base of
      // 1000 gives 150. A missing or zero size counts as 100, which avoids dividing by zero.
      const value = pose[component] ?? 0
      const size = context.base[component]
      return property !== 'scale' ? value : size ? (value / size) * 100 : 100
    }
    const { x, y } = vectorReadingOf(property, { x: restOf(first), y: restOf(second) }, context.frame)
    const keyframes = saved.map(
      (key): VectorKeyframe => ({
        ...placeKey(key, placement, x.unit * intensity),
        id: makeId(context),
        value: restoreVector(key.value, { x, y }, intensity),
        ...(key.spatial && {
          spatial: scaleTangents(key.spatial, x.unit * intensity, y.unit * intensity),
        }),
      }),
    )
    // One component already keyed as a plain number is enough to split the whole lane, so that a
    // property is not keyed both as points and as numbers.
    if (context.keysScalar(first) || context.keysScalar(second)) {
      keys.push(...splitVectorKeys(property, keyframes, context))
    } else {
      vectorKeys.push({ property, keyframes })
    }
  }
  return { keys, vectorKeys }
}

export function restoreEffects(
  { effects, effectLanes }: SavedMotion,
  placement: SavedPlacement,
  context: PresetContext,
): { effects: EffectEntry[]; keys: PlannedKey[] } {
  // The entries come first because the property key of each effect lane contains the new id of its
  // entry.
  const entries = effects.map(
    ({ gpuEffectType, params }): EffectEntry => ({
      id: makeId(context),
      enabled: true,
      effect: { type: 'gpu-effect', gpuEffectType, params: { ...params } },
      source: placement.source,
    }),
  )
  const keys = effectLanes.flatMap(({ effect, param, keys: saved }) => {
    const entry = entries[effect]!
    const property = effectPropertyKey(entry.effect.gpuEffectType, entry.id, param)
    // Unit 1 leaves ease speeds to change with time alone; intensity does not touch effect values.
    return saved.map((key): PlannedKey => ({ ...placeKey(key, placement, 1), property, value: key.value }))
  })
  return { effects: entries, keys }
}

export function restoreSwitches(
  { discreteLanes }: SavedMotion,
  { frameOf, source }: SavedPlacement,
  context: PresetContext,
): DiscreteLane[] {
  return discreteLanes.map(({ property, keys }) => ({
    property,
    keyframes: keys.map((key) => ({ id: makeId(context), frame: frameOf(key), value: key.value, source })),
  }))
}

/** `unit` is what a saved unit comes to on the layer. */
function placeKey(key: SavedKey<unknown>, { frameOf, timeScale, source }: SavedPlacement, unit: number) {
  const { easing, easingConfig, temporalEase } = key
  // Speed is value over time, so it grows with the unit and shrinks as the look is stretched: unit
  // 2000 and time scale 2 turn a speed of 0.5 into 500.
  return {
    frame: frameOf(key),
    easing,
    ...(easingConfig && { easingConfig }),
    ...(temporalEase && { temporalEase: scaleEaseSpeeds(temporalEase, unit / timeScale) }),
    source,
  }
}

function splitVectorKeys(
  property: VectorProperty,
  keyframes: readonly VectorKeyframe[],
  context: PresetContext,
): PlannedKey[] {
  // The order of the components matters: the first takes `x`, the second `y`. A scale of 150 on a
  // base width of 1000 becomes a width of 1500. Tangents and temporal ease are not passed on.
  return VECTOR_COMPONENTS[property].flatMap((component, axis) =>
    keyframes.map(({ frame, value, easing, easingConfig, source }): PlannedKey => {
      const part = axis === 0 ? value.x : value.y
      return {
        property: component,
        frame,
        value: property === 'scale' ? (part / 100) * (context.base[component] ?? 0) : part,
        easing,
        ...(easingConfig && { easingConfig }),
        source: source as PresetSource,
      }
    }),
  )
}
