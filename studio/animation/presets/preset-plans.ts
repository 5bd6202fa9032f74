/*
 * Works out what a preset would write onto a layer, as plans and parts that are returned without
 * changing the layer. `presetApplyContext` wraps the layer in reading functions; the planners take
 * the natural frames of a look, fit them into the clip with `presetRetimer`, read the layer's rest
 * around that window and then build keys, effects and behaviours against it. Built-in and saved
 * motion presets share this path but differ in where their keys come from. `meetApplications`
 * compares a finished plan with looks already present, and text presets and text motion slots have
 * their own branches.
 */
import { discretePropertyDefinition } from '@quobrix/agent-core/catalogue/discrete-properties'
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { newId } from '@/base/ids'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type {
  ItemKeyframes,
  ItemTransform,
  KeyframeLane,
  PresetApplyOptions,
  PresetSource,
  TextItem,
  TimelineItem,
} from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { animatablePropertiesOf } from '../properties/animatable-properties'
import { isVectorProperty, VECTOR_COMPONENTS } from '../properties/vector-components'
import { fittedTransform } from '../values/fitted-transform'
import { baseValueOf, valueAtFrame } from '../values/interpolation'
import { laneIndexOf } from '../values/lane-index'
import { animateTransform } from '../values/transform-values'
import {
  applyAnimatorTextPreset,
  intensityOf,
  isAnimatorLength,
  presetAnimatorId,
  presetSourceOf,
  scaleAnimatorLengths,
  type TextPresetContext,
} from './animator-presets'
import { textMotionEffect } from './catalogue'
import { foldVectorKeys, inOrder, planBehaviours, planEffect, withinLimits } from './planned-parts'
import type {
  MotionLook,
  MotionScene,
  PlannedKey,
  PresetContext,
  PresetPlan,
  PresetSlot,
  PresetWindow,
  SavedMotion,
  SavedPreset,
  SavedPresetPlan,
  SlotPreset,
  TextMotionSlotName,
  TextPreset,
  TextPresetApplication,
} from './records'
import { restFrameOf, scaleEaseSpeeds } from './relative-values'
import { restoreEffects, restoreLanes, restoreSwitches, type SavedPlacement } from './saved-motion'
import { placeMotionSlot, slotTiming } from './slot-timing'

export function presetApplyContext(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  setting: Pick<PresetContext, 'applicationId' | 'fps' | 'frame' | 'oppositeSlotUsed' | 'room'>,
): PresetContext {
  const { fps, frame: canvas } = setting
  const base = fittedTransform(item, canvas)
  const index = keyframes && laneIndexOf(keyframes)
  let offered: Set<string> | undefined
  // Keys inside the window do not count towards the rest, because the new look would otherwise be
  // measured against the very motion that it covers.
  const restOf = memoizeWindow((window) => keyframes && withoutWindow(keyframes, window))
  return {
    ...setting,
    base,
    restAt: (frame, window) => animateTransform(base, restOf(window), frame, fps),
    // Reads all keys, unlike `restAt`; used for looks that have no window.
    poseAt: (frame) => animateTransform(base, keyframes, frame, fps),
    vectorLanes: {
      position: index?.vectors.has('position') ?? false,
      scale: index?.vectors.has('scale') ?? false,
    },
    restValueAt(property, frame, window) {
      // The item's own value comes first, then the catalogue default, then 0. A value that is an
      // object has no single number and also counts as 0.
      const own =
        baseValueOf(item, property, { ...canvas, fps }) ?? propertyDefinition(property)?.defaultValue
      const value = typeof own === 'object' ? 0 : (own ?? 0)
      const rest = restOf(window)
      const keys = rest && laneIndexOf(rest).lanes.get(property)?.keyframes
      // Keys outside the window win over the item's own value, which remains the answer for a
      // property without a lane.
      return keys ? valueAtFrame(property, keys, frame, value, fps) : value
    },
    offers(setting) {
      // Built on the first question and kept for the life of the context, so a context must not
      // outlive a change of the item.
      offered ??= new Set(animatablePropertiesOf(item))
      return (
        offered.has(setting) || discretePropertyDefinition(setting)?.appliesTo.includes(item.type) === true
      )
    },
    keysScalar: (property) => index?.lanes.has(property) ?? false,
    durationInFrames: item.durationInFrames,
  }
}

/**
 * Where each frame of a look stands in the clip: between its transitions, unless the request names a frame. Looks at its
 * two ends meet in its middle at most.
 */
export function presetRetimer(
  slot: PresetSlot,
  natural: PresetWindow,
  options: Pick<PresetApplyOptions, 'atFrame' | 'durationFrames'>,
  {
    durationInFrames,
    oppositeSlotUsed,
    room,
  }: Pick<PresetContext, 'durationInFrames' | 'oppositeSlotUsed' | 'room'>,
): (frame: number) => number {
  const end = Math.max(0, durationInFrames - 1)
  const { from: first, to: last } = room ?? { from: 0, to: end }
  // With frames 0–99 this is 50: an exit beside an entrance gets 50–99 and the entrance 0–49.
  const middle = first + Math.ceil((last - first) / 2)
  const length = natural.to - natural.from
  // How much a look is stretched, limited by the frames it has. A natural length of 20 with 40
  // asked for and 99 free gives 2; with only 10 free it gives 0.5. A look of no length gets 0,
  // which puts its keys on one frame and avoids dividing by zero.
  const factor = (frames: number) =>
    length === 0 ? 0 : Math.min(options.durationFrames ?? length, Math.max(0, frames)) / length
  const { atFrame } = options
  switch (slot) {
    case 'out': {
      // For an exit `atFrame` counts back from the last frame: 10 on a clip of 100 stops it at 89.
      // A named frame is held within the clip, not within the room between transitions.
      const stop = atFrame === undefined ? last : Math.min(end, Math.max(0, end - atFrame))
      const pace = factor(stop - (oppositeSlotUsed ? middle : first))
      // Measured back from the stop, so the last key lands on it exactly and rounding shows at the
      // start of the look.
      return (frame) => Math.round(stop - (natural.to - frame) * pace)
    }
    case 'in':
    case 'emphasis': {
      const start = atFrame === undefined ? first : Math.min(end, Math.max(0, atFrame))
      // One frame short of the middle, so that an entrance and an exit do not both key it.
      const pace = factor((slot === 'in' && oppositeSlotUsed ? middle - 1 : last) - start)
      return (frame) => Math.round(start + (frame - natural.from) * pace)
    }
    case 'span': {
      // A span keeps its own times and is only cut to the room, whatever the options say. Natural
      // frames 0–99 in a room of 10–89 start at 10 with a pace of 79/99.
      const from = Math.max(first, natural.from)
      const pace = length === 0 ? 0 : Math.max(0, Math.min(last, natural.to) - from) / length
      return (frame) => Math.round(from + (frame - natural.from) * pace)
    }
    default:
      // Loops keep their natural frames; neither the options nor the room move them.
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
  // A modifier has no keys to place, so it leaves before any timing and always fits.
  if (preset.engine === 'modifier') return { ...nothing, modifier: preset.modifier }

  const source = presetSourceOf(preset, options, context.applicationId)
  const intensity = intensityOf(options)
  const sceneOf = (pose: ItemTransform): MotionScene => ({
    pose,
    frame: context.frame,
    durationInFrames: context.durationInFrames,
    fps: context.fps,
  })
  // The look is built twice. The rest depends on the window and the window on the frames of the
  // keys, so a draft in the plain pose supplies the frames first. This needs looks whose key
  // frames do not change with the pose.
  const draft = sceneOf(context.base)
  const natural = windowOf([...(preset.keys?.(draft) ?? []), ...(preset.effect?.keys(draft) ?? [])])
  const retime = natural ? presetRetimer(slot, natural, options, context) : (frame: number) => frame
  const window = natural && { from: retime(natural.from), to: retime(natural.to) }
  // Rest is read with the keys of the window taken out. A look of behaviours alone has no window
  // and takes the pose at frame 0.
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
  // Sorted first, then turned into point keys where the layer already keeps position or scale as a
  // vector lane, so that no second, scalar lane arises beside it.
  const folded = foldVectorKeys(inOrder(keys), context)
  const effect =
    preset.effect &&
    planEffect(preset.effect, preset.effect.keys(scene), { slot, retime, intensity, source, context })
  // A look with keys or an effect needs a window of at least one frame's length, or its start and
  // end would fall together. One with behaviours alone always fits.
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
  /**
   * Both ends are frames that carry a key, so the span includes them.
   */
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
  // Without a window the plan writes no keys and displaces nothing.
  if (!window) return { replace, squeeze }
  for (const { id, slot, settings: moved, from, to } of existing) {
    // Both a shared frame and a shared setting are needed: a fade and a slide on x may overlap
    // freely.
    const meets = from <= window.to && to >= window.from && [...moved].some((entry) => settings.has(entry))
    if (!meets) continue
    // Only an entrance meeting an exit, or the reverse, can give way. An entrance at 0–40 that
    // meets an exit from 30 is left 0–29.
    const left =
      slot === 'in' && plan.slot === 'out'
        ? { from, to: window.from - 1 }
        : slot === 'out' && plan.slot === 'in'
          ? { from: window.to + 1, to }
          : null
    // What remains must still span two frames; an entrance pressed to 0–0 is replaced instead.
    if (left && left.to > left.from) squeeze.push({ id, ...left })
    else replace.push(id)
  }
  return { replace, squeeze }
}

/** An emphasis waits for the looks that bring its settings in. */
export function emphasisStart(
  properties: readonly string[],
  existing: readonly ExistingApplication[],
): { atFrame?: number } {
  const entrances = existing.filter(
    ({ slot, settings }) => slot === 'in' && [...settings].some((setting) => properties.includes(setting)),
  )
  // One frame after the latest of these entrances: ends at 18 and 24 give 25. Without any,
  // `atFrame` stays absent and the default timing applies.
  return entrances.length > 0 ? { atFrame: Math.max(...entrances.map(({ to }) => to)) + 1 } : {}
}

export function settingsOfPlan(plan: PresetPlan): string[] {
  const lanes = [...plan.keys, ...plan.vectorKeys].map(({ property }) => property)
  return [...new Set(lanes.flatMap(settingsOfProperty))]
}

/** The single settings that a lane stands for: a point has two. */
export function settingsOfProperty(property: string): string[] {
  // The components are copied, so callers cannot change the shared table through the result.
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
    : applyTextMotionSlotPreset(preset, options)
}

function applyTextMotionSlotPreset(
  { slot, legacyId }: SlotPreset,
  options: PresetApplyOptions,
): TextPresetApplication {
  // Such a preset adds no animators; its effect goes under `legacy`, together with the slot that
  // it is meant for.
  return { animators: [], legacy: { slot, effect: textMotionEffect(legacyId, options) } }
}

function windowOf(keys: readonly { frame: number }[]): PresetWindow | null {
  // The minimum of an empty list would be Infinity, so no keys give null and callers skip the
  // timing.
  if (keys.length === 0) return null
  const frames = keys.map((key) => key.frame)
  return { from: Math.min(...frames), to: Math.max(...frames) }
}

/** The last look at a window serves the next one: many values are read with the same. */
function memoizeWindow<Value>(read: (window: PresetWindow) => Value): (window: PresetWindow) => Value {
  let known: { from: number; to: number; value: Value } | undefined
  return (window) => {
    // Windows are compared by their numbers, not as objects. On the first call the left test is
    // already true, so `known.to` is not read while `known` is undefined.
    if (known?.from !== window.from || known.to !== window.to) known = { ...window, value: read(window) }
    return known.value
  }
}

function withoutWindow(keyframes: ItemKeyframes, { from, to }: PresetWindow): ItemKeyframes {
  // The ends of the window belong to it, so keys on them go too. Lanes stay in place even when
  // emptied, and the input is left as it was.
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
  // Scaled like the rest, a fade from 0 at intensity 0.5 would start at 1 + (0 - 1) * 0.5 = 0.5,
  // and the layer would pop in half visible.
  if (property === 'opacity' && (slot === 'in' || slot === 'out')) return value
  // Intensity scales the distance from rest: with x at 100, a key at -900 and 0.5 the result is
  // -400. A property that the pose lacks starts from its own value and is not scaled.
  const start = rest[property as 'x'] ?? value
  return withinLimits(property, start + (value - start) * intensity)
}

/** A saved preset of the relative form on a layer like the one it came from, or on quite another. */
export function applySavedMotionPreset(
  preset: SavedPreset,
  options: PresetApplyOptions,
  context: PresetContext,
): SavedPresetPlan {
  const { slot, entry } = preset
  if (entry.capture !== 'relative' || entry.content.kind !== 'motion') {
    throw new Error(`${preset.id} is not a saved motion preset`)
  }
  // Done before the timing, so that lanes the layer cannot take do not stretch the window.
  const { content, skipped } = fitToLayer(entry.content, context)
  const source = presetSourceOf(preset, options, context.applicationId)
  const intensity = intensityOf(options)

  const frameOf = (key: { t: number }) => secondsToFrames(key.t, context.fps)
  const { lanes, vectorLanes, discreteLanes, effectLanes, behaviours } = content
  // Lanes of all four kinds share one window and are retimed together, which keeps them in step
  // with each other.
  const natural = windowOf(
    [...lanes, ...vectorLanes, ...discreteLanes, ...effectLanes].flatMap((lane) =>
      lane.keys.map((key) => ({ frame: frameOf(key) })),
    ),
  )
  // A stretch of its own clip is a moment of another one.
  const placed = slot === 'span' ? 'emphasis' : slot
  const retime = natural ? presetRetimer(placed, natural, options, context) : (frame: number) => frame
  const window = natural && { from: retime(natural.from), to: retime(natural.to) }
  const naturalLength = natural ? natural.to - natural.from : 0
  const length = window ? window.to - window.from : 0
  // Passed to the three restore functions, so that they place keys alike. `timeScale` tells how
  // far the look was stretched: 20 natural frames laid over 40 give 2. Where either length is 0 it
  // is 1, which also avoids dividing by zero.
  const placement: SavedPlacement = {
    slot: placed,
    window: window ?? { from: 0, to: 0 },
    frameOf: (key) => retime(frameOf(key)),
    timeScale: naturalLength > 0 && length > 0 ? length / naturalLength : 1,
    intensity,
    source,
  }
  const restored = restoreLanes(content, placement, context)
  const folded = foldVectorKeys(inOrder(restored.keys), context)
  const { effects, keys: effectKeys } = restoreEffects(content, placement, context)
  // A saved look whose keys all stand on one frame fits as it is. Only one that had a length and
  // lost it all in this clip does not.
  return {
    slot: placed,
    fits: natural === null || length > 0 || naturalLength === 0,
    window,
    keys: [...folded.keys, ...inOrder(effectKeys)],
    vectorKeys: [...restored.vectorKeys, ...folded.vectorKeys],
    behaviours: planBehaviours(behaviours, source, intensity, context),
    effects,
    discreteKeys: restoreSwitches(content, placement, context),
    skipped,
  }
}

/** A saved text preset in the size of the text that takes it. */
export function applySavedTextPreset(
  preset: SavedPreset,
  item: TextItem,
  { applicationId, fps }: TextPresetContext,
): TextPresetApplication {
  const { entry, slot } = preset
  if (entry.capture !== 'relative' || entry.content.kind !== 'text') {
    throw new Error(`${preset.id} is not a saved text preset`)
  }
  const { content } = entry
  const fontSize = item.fontSize ?? textDefaults.fontSize
  const source: PresetSource = { applicationId, presetId: preset.id, library: 'text' }
  // Ids are made from the application and the position, so the lanes below can name their
  // animator. Saved lengths are in font sizes and become those of this text.
  const animators = content.animators.map((animator, at) => ({
    ...animator,
    id: presetAnimatorId(applicationId, at),
    properties: scaleAnimatorLengths(animator.properties, fontSize),
    source,
  }))
  // Must agree with the anchor used at capture: exits count back from the last frame, the rest
  // from the first.
  const anchor = slot === 'out' ? Math.max(0, item.durationInFrames - 1) : 0
  const keys = content.lanes.map(({ animator, selector, field, keys: saved }): KeyframeLane => {
    const target = animators[animator]!
    const unit = selector === undefined && isAnimatorLength(field) ? fontSize : 1
    // Selectors keep their saved ids, and the lane finds its own by position. Lanes on the
    // animator itself have no selector part in their name.
    const place = selector === undefined ? '' : `selector:${target.selectors[selector]!.id}:`
    return {
      property: `textAnimator:${target.id}:${place}${field}`,
      keyframes: saved.map(({ t, value, temporalEase, spatial: _spatial, ...key }) => ({
        ...key,
        id: newId(),
        frame: anchor + secondsToFrames(t, fps),
        value: typeof value === 'number' ? value * unit : value,
        ...(temporalEase && { temporalEase: scaleEaseSpeeds(temporalEase, unit) }),
        source,
      })),
    }
  })
  return {
    animators,
    ...(keys.length > 0 && { keys }),
    ...(content.caret && { caret: { ...content.caret, source } }),
  }
}

export interface TextMotionPlacement {
  slot: TextMotionSlotName
  presetId: string
  /** Of the timeline, as the other frames; `toFrame` is the first one after it. */
  fromFrame: number
  toFrame: number
  clipFromFrame: number
  clipToFrame: number
  unitCount: number
  /** Frames that one unit moves. */
  durationFrames: number
  offsetFrames: number
}

/** Where the looks of a text play; a counter has no letters to move. */
export function layoutTextMotionSlots(item: TextItem): TextMotionPlacement[] {
  const { textMotion, from, durationInFrames } = item
  if (!textMotion || item.textCounter) return []
  // The first frame after the clip, in timeline frames like `from`.
  const end = from + durationInFrames
  const edge = (slot: 'in' | 'out') => {
    const effect = textMotion[slot]
    if (!effect) return undefined
    const { length } = slotTiming(effect, item)
    const place = placeMotionSlot(slot, effect, length, durationInFrames)
    // The slot is placed within the clip, so `from` is added to get timeline frames.
    return { start: from + place.start, end: from + place.start + place.length, offset: place.offset }
  }
  const placements: TextMotionPlacement[] = []
  /** Other pieces of a text that was cut show the rest of a look. */
  const add = (slot: TextMotionSlotName, start: number, stop: number, offsetFrames = 0) => {
    const effect = textMotion[slot]
    // Cut to the clip. A stretch with nothing left, or a slot without an effect, adds no
    // placement.
    const [fromFrame, toFrame] = [Math.max(from, start), Math.min(end, stop)]
    if (!effect || toFrame <= fromFrame) return
    const { presetId, durationFrames } = effect
    const { unitCount } = slotTiming(effect, item)
    const clip = { clipFromFrame: from, clipToFrame: end }
    placements.push({ slot, presetId, fromFrame, toFrame, ...clip, unitCount, durationFrames, offsetFrames })
  }
  const entrance = edge('in')
  const exit = edge('out')
  if (entrance) add('in', entrance.start, entrance.end, entrance.offset)
  // The loop fills what entrance and exit leave: in a clip of 0–100 with an entrance to 30 and an
  // exit from 80 it plays 30–80. If the two touch, it is dropped.
  add('loop', entrance?.end ?? from, exit?.start ?? end)
  if (exit) add('out', exit.start, exit.end, exit.offset)
  return placements
}

/** The saved content without what the layer has no setting for. */
function fitToLayer(
  content: SavedMotion,
  context: PresetContext,
): { content: SavedMotion; skipped: string[] } {
  const skipped = new Set<string>()
  const fits = (property: string) => {
    // A lane needs all of its settings. Where a layer offers x but not y, a position lane goes as
    // a whole, and only y is reported as skipped.
    const missing = settingsOfProperty(property).filter((setting) => !context.offers(setting))
    for (const setting of missing) skipped.add(setting)
    return missing.length === 0
  }
  // Effects and their lanes pass unfiltered: the preset brings the effects along, so they need no
  // setting on the layer.
  const fitting = {
    ...content,
    lanes: content.lanes.filter(({ property }) => fits(property)),
    vectorLanes: content.vectorLanes.filter(({ property }) => fits(property)),
    discreteLanes: content.discreteLanes.filter(({ property }) => fits(property)),
    behaviours: content.behaviours.filter(({ targetProperty }) => fits(targetProperty)),
  }
  return { content: fitting, skipped: [...skipped] }
}
