import { discretePropertyDefinition } from '@quobrix/agent-core/catalogue/discrete-properties'
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import type { Size } from '@/base/geometry'
import { newId } from '@/base/ids'
import type {
  DiscreteValue,
  EffectEntry,
  ItemKeyframes,
  ItemTransform,
  LayerBehaviour,
  PresetApplyOptions,
  PresetSource,
  TextItem,
  TimelineItem,
} from '@/document/records'
import { animatablePropertiesOf } from '../properties/animatable-properties'
import { isVectorProperty, VECTOR_COMPONENTS } from '../properties/vector-components'
import { fittedTransform } from '../values/fitted-transform'
import { baseValueOf, valueAtFrame } from '../values/interpolation'
import { laneIndexOf } from '../values/lane-index'
import { animateTransform } from '../values/transform-values'
import {
  applyAnimatorTextPreset,
  intensityOf,
  presetSourceOf,
  type TextPresetContext,
} from './animator-presets'
import { textMotionEffect } from './catalogue'
import { foldVectorKeys, inOrder, planBehaviours, planEffect, withinLimits } from './planned-parts'
import type {
  GeneratedEffectKey,
  GeneratedKey,
  MotionLook,
  MotionScene,
  NewBehaviour,
  PlannedKey,
  PresetEffect,
  PresetPlan,
  PresetSlot,
  PresetWindow,
  TextPreset,
  TextPresetApplication,
} from './records'
import { restFrameOf } from './relative-values'

export function presetApplyContext(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  setting: Pick<PresetContext, 'applicationId' | 'fps' | 'frame' | 'oppositeSlotUsed'>,
): PresetContext {
  const { fps, frame: canvas } = setting
  const base = fittedTransform(item, canvas)
  const index = keyframes && laneIndexOf(keyframes)
  let offered: Set<string> | undefined
  const restOf = memoizeWindow((window) => keyframes && withoutWindow(keyframes, window))
  return {
    ...setting,
    base,
    restAt: (frame, window) => animateTransform(base, restOf(window), frame, fps),
    poseAt: (frame) => animateTransform(base, keyframes, frame, fps),
    vectorLanes: {
      position: index?.vectors.has('position') ?? false,
      scale: index?.vectors.has('scale') ?? false,
    },
    restValueAt(property, frame, window) {
      const own =
        baseValueOf(item, property, { ...canvas, fps }) ?? propertyDefinition(property)?.defaultValue
      const value = typeof own === 'object' ? 0 : (own ?? 0)
      const rest = restOf(window)
      const keys = rest && laneIndexOf(rest).lanes.get(property)?.keyframes
      return keys ? valueAtFrame(property, keys, frame, value, undefined, fps) : value
    },
    offers(setting) {
      offered ??= new Set(animatablePropertiesOf(item))
      return (
        offered.has(setting) || discretePropertyDefinition(setting)?.appliesTo.includes(item.type) === true
      )
    },
    keysScalar: (property) => index?.lanes.has(property) ?? false,
    durationInFrames: item.durationInFrames,
  }
}

/** Where each frame of a look stands in the clip. Looks at its two ends meet in its middle at most. */
export function presetRetimer(
  slot: PresetSlot,
  natural: PresetWindow,
  options: Pick<PresetApplyOptions, 'atFrame' | 'durationFrames'>,
  { durationInFrames, oppositeSlotUsed }: Pick<PresetContext, 'durationInFrames' | 'oppositeSlotUsed'>,
): (frame: number) => number {
  const last = Math.max(0, durationInFrames - 1)
  const middle = Math.ceil(last / 2)
  const length = natural.to - natural.from
  const factor = (room: number) =>
    length === 0 ? 0 : Math.min(options.durationFrames ?? length, Math.max(0, room)) / length
  const at = options.atFrame ?? 0
  switch (slot) {
    case 'out': {
      const end = Math.min(last, Math.max(0, last - at))
      const pace = factor(oppositeSlotUsed ? end - middle : end)
      return (frame) => Math.round(end - (natural.to - frame) * pace)
    }
    case 'in':
    case 'emphasis': {
      const start = Math.min(last, Math.max(0, at))
      const pace = factor((slot === 'in' && oppositeSlotUsed ? middle - 1 : last) - start)
      return (frame) => Math.round(start + (frame - natural.from) * pace)
    }
    default:
      return (frame) => frame
  }
}

/** What the preset writes onto the layer of the context. */
export function planPresetApplication(
  preset: MotionLook,
  options: PresetApplyOptions,
  context: PresetContext,
): PresetPlan {
  const { slot } = preset
  const nothing: PresetPlan = {
    slot,
    fits: true,
    window: null,
    keys: [],
    vectorKeys: [],
    behaviours: [],
    effects: [],
  }
  if (preset.engine === 'modifier') return { ...nothing, modifier: preset.modifier }

  const source = presetSourceOf(preset, options, context.applicationId)
  const intensity = intensityOf(options)
  const sceneOf = (pose: ItemTransform): MotionScene => ({
    pose,
    frame: context.frame,
    durationInFrames: context.durationInFrames,
    fps: context.fps,
  })
  const draft = sceneOf(context.base)
  const natural = windowOf([...(preset.keys?.(draft) ?? []), ...(preset.effect?.keys(draft) ?? [])])
  const retime = natural ? presetRetimer(slot, natural, options, context) : (frame: number) => frame
  const window = natural && { from: retime(natural.from), to: retime(natural.to) }
  const rest = window ? context.restAt(restFrameOf(slot, window), window) : context.poseAt(0)
  const scene = sceneOf(rest)

  const keys = (preset.keys?.(scene) ?? []).map(
    ({ value, ...key }): PlannedKey => ({
      ...key,
      frame: retime(key.frame),
      value: strengthened(key.property, value, rest, slot, intensity),
      source,
    }),
  )
  const folded = foldVectorKeys(inOrder(keys), context)
  const effect =
    preset.effect &&
    planEffect(preset.effect, preset.effect.keys(scene), { slot, retime, intensity, source, context })
  return {
    ...nothing,
    fits: (!preset.keys && !preset.effect) || (window !== null && window.to > window.from),
    window,
    keys: [...folded.keys, ...(effect?.keys ?? [])],
    vectorKeys: folded.vectorKeys,
    behaviours: planBehaviours(preset.behaviours?.(scene) ?? [], source, intensity, context),
    effects: effect ? [effect.entry] : [],
  }
}

export interface ExistingApplication {
  id: string
  slot: string
  settings: ReadonlySet<string> | readonly string[]
  from: number
  to: number
}

/** Which looks on the layer must go for the new one, and which only have to end sooner or begin later. */
export function meetApplications(
  plan: PresetPlan,
  existing: readonly ExistingApplication[],
): { replace: string[]; squeeze: { id: string; from: number; to: number }[] } {
  const replace: string[] = []
  const squeeze: { id: string; from: number; to: number }[] = []
  const { window } = plan
  const settings = new Set(settingsOfPlan(plan))
  for (const { id, slot, settings: moved, from, to } of window ? existing : []) {
    const meets = from <= window!.to && to >= window!.from && [...moved].some((entry) => settings.has(entry))
    if (!meets) continue
    const left =
      slot === 'in' && plan.slot === 'out'
        ? { from, to: window!.from - 1 }
        : slot === 'out' && plan.slot === 'in'
          ? { from: window!.to + 1, to }
          : null
    if (left && left.to > left.from) squeeze.push({ id, ...left })
    else replace.push(id)
  }
  return { replace, squeeze }
}

export function settingsOfPlan(plan: PresetPlan): string[] {
  const lanes = [...plan.keys, ...plan.vectorKeys].map(({ property }) => property)
  return [...new Set(lanes.flatMap(settingsOfProperty))]
}

/** The single settings that a lane stands for: a point has two. */
export function settingsOfProperty(property: string): string[] {
  return isVectorProperty(property) ? [...VECTOR_COMPONENTS[property]] : [property]
}

/** What the preset gives the text; saved presets go to `applySavedTextPreset`. */
export function applyTextPreset(
  preset: TextPreset,
  item: TextItem,
  options: PresetApplyOptions = {},
  context: TextPresetContext,
): TextPresetApplication {
  return preset.engine === 'animators'
    ? applyAnimatorTextPreset(preset, item, options, context)
    : { animators: [], legacy: { slot: preset.slot, effect: textMotionEffect(preset.legacyId, options) } }
}

function windowOf(keys: readonly { frame: number }[]): PresetWindow | null {
  if (keys.length === 0) return null
  const frames = keys.map((key) => key.frame)
  return { from: Math.min(...frames), to: Math.max(...frames) }
}

/** The last look at a window serves the next one: many values are read with the same. */
function memoizeWindow<Value>(read: (window: PresetWindow) => Value): (window: PresetWindow) => Value {
  let known: { from: number; to: number; value: Value } | undefined
  return (window) => {
    if (known?.from !== window.from || known.to !== window.to) known = { ...window, value: read(window) }
    return known.value
  }
}

function withoutWindow(keyframes: ItemKeyframes, { from, to }: PresetWindow): ItemKeyframes {
  const outside = <Lane extends { keyframes: { frame: number }[] }>(lane: Lane): Lane => ({
    ...lane,
    keyframes: lane.keyframes.filter(({ frame }) => frame < from || frame > to),
  })
  return {
    ...keyframes,
    properties: keyframes.properties.map(outside),
    ...(keyframes.vectorProperties && { vectorProperties: keyframes.vectorProperties.map(outside) }),
  }
}

/** A look brings its layer in and out whole, however strong it is. */
function strengthened(
  property: string,
  value: number,
  rest: ItemTransform,
  slot: PresetSlot,
  intensity: number,
): number {
  if (property === 'opacity' && (slot === 'in' || slot === 'out')) return value
  const start = rest[property as 'x'] ?? value
  return withinLimits(property, start + (value - start) * intensity)
}
