/*
 * Turns a text preset and the user's options into what gets written on a text item: animators,
 * keyframe lanes for their selectors, text changes and a caret. A stagger selector carries its
 * timing in itself, while sweep, fill and step selectors are ranges moved by keys. Fill and step
 * run the same stagger timing to learn when each unit starts, so all of them follow the same
 * options. Lanes find their animator through its id and the selector's id, which must therefore
 * agree on both sides.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { clampUnit } from '@/base/clamp'
import { newId } from '@/base/ids'
import { mapTuple } from '@/base/map-tuple'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type {
  Keyframe,
  KeyframeLane,
  PresetApplyOptions,
  PresetSource,
  TextAnimator,
  TextAnimatorProperties,
  TextItem,
  TextSelector,
} from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { decodeChangesForAnimator } from './decode-changes'
import type { AnimatorDefinition, AnimatorPreset, TextPresetApplication } from './records'
import { type StaggerSelector, staggerTiming, textLines } from './text-units'

export interface TextPresetContext {
  fps: number
  /**
   * Part of every animator id, so two applications with the same value would share ids and lanes.
   */
  applicationId: string
  /** The preset's when left out. */
  name?: string
}

/** Percent of the text that the band of a sweep covers. */
const SWEEP_WIDTH = 25
/** The share of a clip that an entrance or exit takes by itself, so that the text can be read. */
const LARGEST_SHARE = 0.5

/**
 * Presets give these as multiples of the font size, so they must be scaled before use; properties
 * not listed here are copied unchanged.
 */
const LENGTHS = [
  'position',
  'positionZ',
  'blur',
  'tracking',
  'strokeWidth',
  'anchorPoint',
  'anchorPointZ',
] as const satisfies readonly (keyof TextAnimatorProperties)[]

export function applyAnimatorTextPreset(
  preset: AnimatorPreset,
  item: TextItem,
  options: PresetApplyOptions,
  context: TextPresetContext,
): TextPresetApplication {
  const { fps, applicationId, name = preset.name } = context
  const source = presetSourceOf(preset, options, applicationId)
  const keys: KeyframeLane[] = []
  const animators = preset.animators.map((definition, at): TextAnimator => {
    const id = presetAnimatorId(applicationId, at)
    const { selector } = definition
    if (selector === 'sweep' || selector === 'fill' || selector === 'step') {
      // The middle parts must match the animator id and the id that selectorOf gives the range.
      const property = `textAnimator:${id}:selector:${selector}:${KEYED_FIELD[selector]}`
      keys.push({
        property,
        keyframes: buildSelectorKeys(preset, selector, item, options, fps).map((key) => ({ ...key, source })),
      })
    }
    return {
      id,
      name,
      enabled: true,
      properties: animatorProperties(
        preset,
        definition,
        item.fontSize ?? textDefaults.fontSize,
        intensityOf(options),
      ),
      selectors: [selectorOf(preset, definition, options, fps)],
      source,
    }
  })
  // Only the first animator drives the decoding, and a preset without animators gets none.
  const textChanges =
    preset.decode && animators[0] && decodeChangesForAnimator(item, animators[0], options.seed ?? 0, fps)
  // Lanes, text changes and caret are left out when there are none. For the caret, the options
  // override the preset, and the source is set last so that neither can replace it.
  return {
    animators,
    ...(keys.length > 0 && { keys }),
    ...(textChanges && { textChanges }),
    ...(preset.caret && { caret: { ...preset.caret, ...options.caret, source } }),
  }
}

/** The mark on everything that one application writes. */
export function presetSourceOf(
  preset: { id: string; library: 'text' | 'motion' },
  options: PresetApplyOptions,
  applicationId: string,
): PresetSource {
  return { applicationId, presetId: preset.id, library: preset.library, options }
}

export function intensityOf({ intensity = 1 }: PresetApplyOptions): number {
  // Held between 0 and 2, with 1 when left out: 3 becomes 2, and −1 becomes 0.
  return Math.min(2, Math.max(0, intensity))
}

/** Letters that a lane key cannot hold are replaced. */
export function presetAnimatorId(applicationId: string, index: number): string {
  // A colon separates the parts of a lane key, so it may not occur in the id: "a:b" at index 0
  // becomes "preset-a-b-1".
  return `preset-${applicationId.replace(/[^A-Za-z0-9_.-]/g, '-')}-${index + 1}`
}

/** The properties with every length multiplied, as a text of another size needs them. */
export function scaleAnimatorLengths(
  properties: TextAnimatorProperties,
  factor: number,
): TextAnimatorProperties {
  // Absent lengths yield no entry, so the result gains no undefined keys. Pairs and triples are
  // scaled part by part.
  const scaled = LENGTHS.flatMap((key) => {
    const value = properties[key]
    if (value === undefined) return []
    return [[key, typeof value === 'number' ? value * factor : value.map((part) => part * factor)]]
  })
  return { ...properties, ...Object.fromEntries(scaled) }
}

/** Whether a keyed field of an animator is a length. */
export function isAnimatorLength(field: string): boolean {
  // Keyed fields can address one axis, so "positionX" is matched as "position"; "positionZ" is
  // listed under its own name.
  return LENGTHS.some((key) => key === field.replace(/[XY]$/, '') || key === field)
}

function buildStaggerSelector(
  preset: AnimatorPreset,
  definition: AnimatorDefinition,
  options: PresetApplyOptions,
  fps: number,
): StaggerSelector {
  const { timing, slot, basedOn } = preset
  const easing = definition.easing ?? timing.easing
  const order = options.order ?? timing.order
  // Once the user sets a duration or a stagger, an entrance or exit may fill the whole clip
  // instead of half of it.
  const isTimed = options.durationFrames !== undefined || options.staggerFrames !== undefined
  const isEdge = slot === 'in' || slot === 'out'
  // Negative delays and starts are raised to 0. Only the "in" slot runs inwards; "out" is also
  // anchored to the end of the clip. Slots other than these two get no fitWithin at all.
  return {
    id: 'stagger',
    type: 'stagger',
    mode: 'add',
    basedOn: options.basedOn ?? basedOn,
    delayFrames: Math.max(0, options.staggerFrames ?? secondsToFrames(timing.staggerSeconds, fps)),
    durationFrames: unitDuration(preset, options, fps),
    startFrame: Math.max(0, options.atFrame ?? 0),
    easing: easing.type,
    easingConfig: easing,
    order,
    ...(order === 'random' && { randomSeed: options.seed ?? 0 }),
    direction: slot === 'in' ? 'in' : 'out',
    ...(slot === 'out' && { anchor: 'end' as const }),
    ...(isEdge && { fitWithin: isTimed ? 1 : LARGEST_SHARE }),
  }
}

/** The keys that lead a selector through the text. */
export function buildSelectorKeys(
  preset: AnimatorPreset,
  mode: keyof typeof KEYED_FIELD,
  item: TextItem,
  options: PresetApplyOptions,
  fps: number,
): Keyframe[] {
  const duration = unitDuration(preset, options, fps)
  if (mode === 'sweep') {
    // The band is 25 wide, so an offset of −25 covers −25 to 0, just before the text, and 100
    // covers 100 to 125, just past it. The duration is at least 1, so the two keys never share a
    // frame.
    const start = Math.max(0, options.atFrame ?? 0)
    const { easing } = preset.timing
    return [
      { id: newId(), frame: start, value: -SWEEP_WIDTH, easing: easing.type, easingConfig: easing },
      { id: newId(), frame: start + duration, value: 100, easing: 'linear' },
    ]
  }
  const starts = unitStarts(preset, item, options, fps)
  // Held keys make the selector jump from unit to unit instead of sliding between them.
  const key = (frame: number, value: number): Keyframe => ({ id: newId(), frame, value, easing: 'hold' })
  // Keeps one key per frame. With starts at 0, 5 and 5, fill gets 1 at frame 0 and 3 at frame 5,
  // counting units in order of time; step gets 0 and then 2, the unit's own place in the text.
  const reached = new Map<number, number>()
  for (const [count, { frame, unit }] of starts.entries()) {
    reached.set(frame, mode === 'fill' ? count + 1 : unit)
  }
  const keys = [...reached].map(([frame, value]) => key(frame, value))
  // Until the first unit starts, fill must cover nothing and step must stand before the text.
  if ((starts[0]?.frame ?? 0) > 0) keys.unshift(key(0, mode === 'fill' ? 0 : -1))
  // Step leaves the text once the last unit has had its time: three units at 0, 5 and 10 with a
  // duration of 5 add the value 3 at frame 15. Without any starts, end lies past the clip and no
  // key is added. Fill needs no such key, as its last value is held.
  const end = (starts.at(-1)?.frame ?? item.durationInFrames) + duration
  if (mode === 'step' && end < item.durationInFrames) keys.push(key(end, starts.length))
  return keys
}

/** The field of a selector that its keys move. */
const KEYED_FIELD = { sweep: 'offset', fill: 'end', step: 'offset' } as const

/** In order of time; of units that start together the last one counts. */
function unitStarts(
  preset: AnimatorPreset,
  item: TextItem,
  options: PresetApplyOptions,
  fps: number,
): { frame: number; unit: number }[] {
  // No easing is given here, so the preset's own applies; the properties play no part in the
  // timing.
  const selector = buildStaggerSelector(preset, { properties: {}, selector: 'stagger' }, options, fps)
  const { starts } = staggerTiming(selector, textLines(item.text), item.durationInFrames)
  // Frames given by the user replace the computed ones. Extras are cut off, and units beyond a
  // shorter list get no start.
  const frames = options.unitFrames?.slice(0, starts.length) ?? starts
  // The unit is noted before sorting, since an order other than reading order separates time from
  // place. Ties go by unit, so the highest one is written last and wins.
  return frames
    .map((frame, unit) => ({ frame: Math.max(0, Math.round(frame)), unit }))
    .sort((a, b) => a.frame - b.frame || a.unit - b.unit)
}

function unitDuration(
  { timing }: AnimatorPreset,
  { durationFrames }: PresetApplyOptions,
  fps: number,
): number {
  // At least one frame, even when the options ask for 0.
  return Math.max(1, durationFrames ?? secondsToFrames(timing.durationSeconds, fps))
}

function selectorOf(
  preset: AnimatorPreset,
  definition: AnimatorDefinition,
  options: PresetApplyOptions,
  fps: number,
): TextSelector {
  const { selector } = definition
  if (selector === 'stagger') return buildStaggerSelector(preset, definition, options, fps)
  const head = { mode: 'add' as const, basedOn: options.basedOn ?? preset.basedOn }
  if (typeof selector === 'object') {
    // The selector's own fields may override the shared head, but not the fixed ones that follow
    // it.
    return {
      ...head,
      ...selector,
      id: 'wiggle',
      type: 'wiggly',
      maxAmount: 100,
      temporalPhase: 0,
      spatialPhase: 0,
      lockDimensions: false,
      randomSeed: options.seed ?? 0,
    }
  }
  const isSweep = selector === 'sweep'
  // The range starts out selecting nothing, in line with the first keys: sweep waits at −25, fill
  // has its end at 0, and step is one unit wide at −1. Indexed ranges are square so that a unit is
  // either in or out.
  return {
    ...head,
    id: selector,
    type: 'range',
    units: isSweep ? 'percentage' : 'index',
    start: 0,
    end: isSweep ? SWEEP_WIDTH : selector === 'step' ? 1 : 0,
    offset: isSweep ? -SWEEP_WIDTH : selector === 'step' ? -1 : 0,
    amount: 100,
    shape: isSweep ? 'smooth' : 'square',
    smoothness: 100,
    easeHigh: 0,
    easeLow: 0,
  }
}

/** The strength scales how far letters move, never whether a text comes in or goes. */
function animatorProperties(
  { slot }: AnimatorPreset,
  { properties }: AnimatorDefinition,
  fontSize: number,
  intensity: number,
): TextAnimatorProperties {
  // Pulls out whatever must not be scaled as a plain length. The anchor point is among them
  // because the pivot follows the font size alone, whatever the strength.
  const {
    scale,
    rotation,
    rotationX,
    rotationY,
    skew,
    opacity,
    fillColor,
    fillAlpha = 1,
    anchorPoint,
    ...rest
  } = properties
  const isFade = slot === 'in' || slot === 'out'
  const turn = (degrees: number | undefined) => (degrees === undefined ? undefined : degrees * intensity)
  // At a font size of 40 and a strength of 2, a length of 0.5 becomes 40. Scale moves away from
  // 100, so 80 at 1.5 becomes 70, and it stops at 0. Opacity 0.4 at 0.5 becomes 0.7, except in
  // entrances and exits, which keep theirs. An alpha is written only along with a fill colour.
  return withoutGaps({
    ...scaleAnimatorLengths(rest, fontSize * intensity),
    anchorPoint: anchorPoint && mapTuple(anchorPoint, (part) => part * fontSize),
    scale: scale && mapTuple(scale, (percent) => Math.max(0, 100 + (percent - 100) * intensity)),
    rotation: turn(rotation),
    rotationX: turn(rotationX),
    rotationY: turn(rotationY),
    skew: turn(skew),
    opacity: opacity === undefined || isFade ? opacity : clampUnit(1 + (opacity - 1) * intensity),
    fillColor,
    fillAlpha: fillColor ? Math.min(1, fillAlpha * intensity) : undefined,
  })
}
