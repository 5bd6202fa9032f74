/*
 * Turns the animation of a clip into preset content that no longer depends on its frame rate, size
 * or resting place. `carriedMotionOf` picks the lanes and behaviours that can go along and counts
 * the rest, `detectSlot` judges from the window of those lanes what kind of look they make, and
 * `capturePresetFromClip` converts them. The slot must be settled before the capture, because it
 * decides the frame from which times count and the rest value that values are read against. Text
 * animators take a path of their own, with lengths measured in font sizes.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { Size } from '@/base/geometry'
import type { LaneKeyframes } from '@/document/core/keyframes-store'
import type {
  ItemKeyframes,
  ItemTransform,
  Keyframe,
  LayerBehaviour,
  TextItem,
  TimelineItem,
  VectorKeyframe,
} from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { isAnimatorLength, scaleAnimatorLengths } from './animator-presets'
import { lanesOf } from './layer-lanes'
import type { PresetSlot, PresetWindow, SavedKey, SavedMotion, SavedText } from './records'
import {
  readingOf,
  readRelative,
  readVector,
  restValueOf,
  scaleEaseSpeeds,
  scaleTangents,
  vectorReadingOf,
} from './relative-values'

export interface CaptureContext {
  fps: number
  frame: Size
  /** The clip without its keys. */
  base: ItemTransform
}

/** The animation of a clip that a preset can take, and how much of it cannot go along. */
export interface CarriedMotion {
  lanes: LaneKeyframes[]
  behaviours: LayerBehaviour[]
  /**
   * The first two count keys, not lanes; the third counts behaviours. Lanes that `neverTaken`
   * rules out appear in none of them.
   */
  left: { groupStates: number; layerSettings: number; linkedBehaviours: number }
}

/** With picked keys only those, and no behaviours. */
export function carriedMotionOf(
  keyframes: ItemKeyframes | undefined,
  pickedKeys: readonly string[] | undefined,
): CarriedMotion {
  // Undefined takes every key, but an empty list makes an empty set and takes none.
  const picked = pickedKeys && new Set(pickedKeys)
  const left = { groupStates: 0, layerSettings: 0, linkedBehaviours: 0 }
  const lanes = lanesOf(keyframes).flatMap((lane): LaneKeyframes[] => {
    if (neverTaken(lane.property)) return []
    const keys = (lane.keyframes as Keyframe[]).filter(({ id }) => !picked || picked.has(id))
    // Keys whose source has a `kind` are left behind as group states. A lane of five keys with two
    // such adds 2 to `groupStates`; if the lane cannot be carried, the other 3 go to
    // `layerSettings`.
    const own = keys.filter(({ source }) => !source || !('kind' in source))
    left.groupStates += keys.length - own.length
    if (own.length === 0) return []
    if (canCarry(lane)) return [{ ...lane, keyframes: own } as LaneKeyframes]
    left.layerSettings += own.length
    return []
  })
  const behaviours = (picked ? undefined : keyframes?.behaviours) ?? []
  const free = behaviours.filter((behaviour) => !readsOtherLayer(behaviour))
  left.linkedBehaviours = behaviours.length - free.length
  return { lanes, behaviours: free, left }
}

/** Where in a clip the keys play, as far as they tell. */
export function detectSlot(
  window: PresetWindow | null,
  durationInFrames: number,
  isPicked: boolean,
): PresetSlot {
  if (!window) return 'loop'
  // At least 1, so that a clip of one frame does not divide by zero.
  const last = Math.max(1, durationInFrames - 1)
  const start = window.from / last
  const end = window.to / last
  // Both ends are tested before either one, or a look over the whole clip might pass for less. On
  // 101 frames, keys at 5–95 are a span, 0–18 an entrance, 80–100 an exit and 0–70 an emphasis.
  if (start <= 0.1 && end >= 0.9) return 'span'
  if (start <= 0.1 && end <= 0.5) return 'in'
  if (start >= 0.5 && end >= 0.9) return 'out'
  // A lone key in the middle is an emphasis only if it was picked; otherwise it counts as an
  // entrance.
  return isPicked || window.to > window.from ? 'emphasis' : 'in'
}

export function windowOfLanes(lanes: readonly LaneKeyframes[]): PresetWindow | null {
  const frames = lanes.flatMap((lane) => lane.keyframes.map(({ frame }) => frame))
  return frames.length > 0 ? { from: Math.min(...frames), to: Math.max(...frames) } : null
}

/** The keys with times in seconds and values read against the clip. */
export function capturePresetFromClip(
  item: TimelineItem,
  { lanes, behaviours }: CarriedMotion,
  slot: PresetSlot,
  { fps, frame }: CaptureContext,
): SavedMotion {
  // Without keys the window shrinks to the anchor, so behaviours can still be captured alone.
  const anchor = anchorFrameOf(slot, item.durationInFrames, windowOfLanes(lanes)?.from)
  const window = windowOfLanes(lanes) ?? { from: anchor, to: anchor }
  const content: SavedMotion = {
    kind: 'motion',
    lanes: [],
    vectorLanes: [],
    discreteLanes: [],
    effects: [],
    effectLanes: [],
    behaviours: behaviours.map(({ presetSource: _presetSource, ...behaviour }) => behaviour),
  }
  // Times before the anchor are negative: for an exit on 100 frames at 30 fps the anchor is 99, so
  // a key at frame 69 is stored at -1 second.
  const timeOf = (key: { frame: number }) => (key.frame - anchor) / fps
  // Effect id to its index in `content.effects`. Several lanes of one effect thus share a single
  // entry, and the saved lanes refer to it by index instead of by id.
  const effectAt = new Map<string, number>()
  for (const lane of lanes) {
    if (lane.kind === 'discrete') {
      const keys = lane.keyframes.map((key) => ({ t: timeOf(key), value: key.value }))
      content.discreteLanes.push({ property: lane.property, keys })
    } else if (lane.kind === 'vector') {
      // Points are objects, so they need a comparison by component. The assertion holds for lanes
      // from `carriedMotionOf`, which drops those without keys.
      const rest = restValueOf(lane.keyframes, slot, window, isSamePoint)!
      const reading = vectorReadingOf(lane.property, rest, frame)
      const keys = lane.keyframes.map((key) => ({
        ...easedKey(key, timeOf(key), reading.x.unit),
        value: readVector(key.value, reading),
        ...(lane.property === 'position' &&
          key.spatial && {
            spatial: scaleTangents(key.spatial, 1 / reading.x.unit, 1 / reading.y.unit),
          }),
      }))
      content.vectorLanes.push({ property: lane.property, keys })
    } else {
      const parsed = parsePropertyKey(lane.property)
      if (parsed?.kind === 'effect') {
        const entry = item.effects?.find(({ id }) => id === parsed.effectId)
        // A lane whose effect is no longer on the item has nothing to refer to and is dropped.
        if (!entry) continue
        const effect = effectAt.get(entry.id) ?? content.effects.length
        if (!effectAt.has(entry.id)) {
          const { gpuEffectType, params } = entry.effect
          content.effects.push({ gpuEffectType, params: { ...params } })
          effectAt.set(entry.id, effect)
        }
        // Effect parameters keep their absolute values, hence the unit of 1; they are not read
        // against a rest value.
        const keys = lane.keyframes.map((key) => ({ ...easedKey(key, timeOf(key), 1), value: key.value }))
        content.effectLanes.push({ effect, param: parsed.param, keys })
        continue
      }
      const rest = Number(restValueOf(lane.keyframes, slot, window))
      const reading = readingOf(lane.property, rest, frame)
      const keys = lane.keyframes.map((key) => ({
        ...easedKey(key, timeOf(key), reading.unit),
        value: typeof key.value === 'number' ? readRelative(key.value, reading) : key.value,
      }))
      content.lanes.push({ property: lane.property, keys })
    }
  }
  return content
}

/** Nothing for a text without animators. */
export function captureTextPresetContent(
  item: TextItem,
  keyframes: ItemKeyframes | undefined,
  slot: PresetSlot,
  fps: number,
): SavedText | undefined {
  const animators = item.textAnimators ?? []
  if (animators.length === 0) return undefined
  const fontSize = item.fontSize ?? textDefaults.fontSize
  const anchor = anchorFrameOf(slot, item.durationInFrames, 0)
  const lanes = (keyframes?.properties ?? []).flatMap((lane): SavedText['lanes'] => {
    const parsed = parsePropertyKey(lane.property)
    if (parsed?.kind !== 'textAnimator' || lane.keyframes.length === 0) return []
    const { animatorId, selectorId, field } = parsed
    // Animators and selectors are saved by position, since the animators get new ids when the
    // preset is applied. A lane that names a missing one is dropped; a lane without a selector
    // passes with -1.
    const animator = animators.findIndex(({ id }) => id === animatorId)
    const selector = animators[animator]?.selectors.findIndex(({ id }) => id === selectorId) ?? -1
    if (animator < 0 || (selectorId && selector < 0)) return []
    // Lengths are stored in font sizes: 40 at size 80 becomes 0.5, which makes 20 on a text of
    // size 40. Selector fields are not scaled.
    const unit = !selectorId && isAnimatorLength(field) ? fontSize : 1
    const keys = lane.keyframes.map((key) => ({
      ...easedKey(key, (key.frame - anchor) / fps, unit),
      value: Number(key.value) / unit,
    }))
    return [{ animator, ...(selectorId && { selector }), field, keys }]
  })
  const { source: _source, ...caret } = item.textCaret ?? {}
  return {
    kind: 'text',
    animators: animators.map(({ source: _own, ...animator }) => ({
      ...animator,
      properties: scaleAnimatorLengths(animator.properties, 1 / fontSize),
    })),
    lanes,
    ...(item.textCaret && { caret: caret as SavedText['caret'] }),
  }
}

/** The frame from which the times of a look count. */
function anchorFrameOf(slot: PresetSlot, durationInFrames: number, firstFrame = 0): number {
  // Entrances count from the first frame and exits from the last, so they keep to their end in a
  // clip of another length. Other slots count from their first key.
  if (slot === 'in') return 0
  return slot === 'out' ? Math.max(0, durationInFrames - 1) : firstFrame
}

/** Time lanes belong to a source, animator lanes to the text that a text preset takes whole. */
function neverTaken(property: string): boolean {
  // A property that cannot be parsed is never taken either.
  const kind = parsePropertyKey(property)?.kind
  return !kind || kind === 'textAnimator' || property === 'timeRemap' || property === 'speedRamp'
}

function canCarry({ kind, property }: LaneKeyframes): boolean {
  if (kind === 'vector') return property !== 'anchor'
  if (kind === 'discrete') return !property.endsWith('AssetId')
  const form = parsePropertyKey(property)?.kind
  return form === 'number' || form === 'color' || form === 'effect'
}

function readsOtherLayer(behaviour: LayerBehaviour): boolean {
  // A follow-path is left behind in every case, the others only if they name a source item.
  return behaviour.type === 'follow-path' || ('sourceItemId' in behaviour && Boolean(behaviour.sourceItemId))
}

function easedKey(
  { easing, easingConfig, temporalEase }: Keyframe | VectorKeyframe,
  t: number,
  unit: number,
): Omit<SavedKey<never>, 'value'> {
  // Ease speeds are divided by the same unit as the values, or the curve would change its shape
  // when the preset meets another size.
  return {
    t,
    easing,
    ...(easingConfig && { easingConfig }),
    ...(temporalEase && { temporalEase: scaleEaseSpeeds(temporalEase, 1 / unit) }),
  }
}

function isSamePoint(a: VectorKeyframe['value'], b: VectorKeyframe['value']): boolean {
  // A missing `z` equals another missing one, but not 0.
  return a.x === b.x && a.y === b.y && a.z === b.z
}
