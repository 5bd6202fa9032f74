/*
 * Carries out the edits to keyframes that the editor offers, each as one undoable step. A command
 * first drops what it may not touch, namely items that are gone or on locked tracks and keys that
 * would land in a transition, and returns early when nothing is left. Only then does it open a
 * history command, inside which all writes to the keyframes store take place. Locked items are
 * passed over silently, while keys refused for their frame are logged. Values for speed keys are
 * brought into range just before they are written.
 */
import { numericProperty } from '@quobrix/agent-core/catalogue/properties'
import { isVectorProperty, VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import { cutKeyframesAtTrim } from '@/animation/values/lane-edits'
import { groupBy } from '@/base/group-by'
import { createLogger } from '@/base/logger'
import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore, type NewVectorKeyframe } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { isOutsideTransitionRegion } from '@/document/core/transition-repair'
import type { ItemKeyframes, Keyframe, VectorKeyframe, VectorLane, VectorProperty } from '@/document/records'
import { hasTimeRemapKeys } from '../clips/time-lanes'
import type { DiscreteKeyEntry, KeyEntry, KeyframeRef } from '../records'
import { editableItem } from './editable-item'

const log = createLogger('Timeline')

/**
 * Holds only the fields to change; a frame among them makes the update a move, which is checked
 * against transitions.
 */
type KeyUpdate = KeyframeRef & { updates: Partial<Keyframe> }

/** Answers the id of the key now on that frame; empty when it may not stand there. */
export function addKeyframe(
  itemId: string,
  property: string,
  frame: number,
  value: number | string,
  easing?: Keyframe['easing'],
): string {
  if (!editableItem(itemId)) return ''
  const entry: KeyEntry = { itemId, property, frame, value, easing }
  // Asked before the history command opens, so a refused key leaves no step behind.
  const refusal = findKeyRefusal(entry)
  if (refusal) {
    log.warn(refusal.message, refusal.details)
    return ''
  }
  return runHistoryCommand(
    'ADD_KEYFRAME',
    () => KeyframesStore.getState()._addKeyframes([cleanEntry(entry)])[0] ?? '',
    { itemId, property, frame },
  )
}

/** Keys that may not stand where they should are left out. */
export function addKeyframes(entries: readonly KeyEntry[]): string[] {
  const editable = entries.filter((entry) => editableItem(entry.itemId))
  if (editable.length === 0) return []
  // Leaves out keys inside a transition as well as those that do not fit the time remap state of
  // their clip.
  const valid = editable.filter((entry) => !findKeyRefusal(entry))
  const originalCount = entries.length
  if (valid.length === 0) {
    log.warn('All keyframes blocked by transition regions', { originalCount })
    return []
  }
  // Measured against the editable keys, so a list that lost only keys on locked tracks gives no
  // warning. The logged original count does include those.
  if (valid.length < editable.length) {
    log.warn('Some keyframes blocked by transition regions', { originalCount, validCount: valid.length })
  }
  return runHistoryCommand(
    'ADD_KEYFRAMES',
    () => KeyframesStore.getState()._addKeyframes(valid.map(cleanEntry)),
    { count: valid.length },
  )
}

export function updateKeyframe(
  itemId: string,
  property: string,
  keyframeId: string,
  updates: Partial<Keyframe>,
): void {
  updateKeyframes([{ itemId, property, keyframeId, updates }])
}

/** A key never moves into a transition; one that stands there takes new values and easings. */
export function updateKeyframes(updates: readonly KeyUpdate[]): void {
  // Each update is judged by itself. One that names a frame inside a transition is dropped whole,
  // together with any value or easing it carries, even if the key already stands on that frame.
  const kept = updates.filter((update) => {
    const { itemId, property, keyframeId } = update
    if (!editableItem(itemId)) return false
    const { frame } = update.updates
    if (frame === undefined || isOutsideTransitionRegion(itemId, frame)) return true
    log.warn('Cannot move keyframe into transition region', { itemId, property, keyframeId, frame })
    return false
  })
  if (kept.length === 0) return
  runHistoryCommand(
    'UPDATE_KEYFRAMES',
    () => KeyframesStore.getState()._updateKeyframes(kept.map(cleanUpdate)),
    {
      count: kept.length,
    },
  )
}

/** Keys of numbers, colours and vectors; for stepped ones see `removeDiscreteKeyframes`. */
export function removeKeyframes(keys: readonly KeyframeRef[]): void {
  const gone = keys.filter((key) => editableItem(key.itemId))
  if (gone.length === 0) return
  runHistoryCommand(
    'REMOVE_KEYFRAMES',
    () => {
      const { _removeKeyframes, _replaceLaneKeyframes, getKeyframesForItem } = KeyframesStore.getState()
      // Vector keys are held back here, since they live in lanes of their own that the loop below
      // rewrites.
      _removeKeyframes(gone.filter((key) => !isVectorProperty(key.property)))
      // Grouping lets a lane that loses several keys be written once. Lanes of numbers and colours
      // come up here too, but find no vector lane and are skipped.
      for (const { itemId, property, keyframeIds } of groupByLane(gone)) {
        const lane = getKeyframesForItem(itemId)?.vectorProperties?.find(
          (entry) => entry.property === property,
        )
        if (!lane) continue
        const keyframes = lane.keyframes.filter((key) => !keyframeIds.includes(key.id))
        _replaceLaneKeyframes(itemId, { kind: 'vector', property: lane.property, keyframes })
      }
    },
    { count: gone.length },
  )
}

/** Whatever the kind of the lane. */
export function removeKeyframesForProperty(itemId: string, property: string): void {
  clearLanes([{ itemId, property }])
}

/** All keys of these lanes, in one write for thousands of clips. */
export function clearLanes(lanes: readonly Omit<KeyframeRef, 'keyframeId'>[]): void {
  const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
  // Grouped by item because a whole container is written back: two lanes of one clip, cleared from
  // separate copies, would each bring back the keys of the other.
  const cleared = Array.from(
    groupBy(lanes, ({ itemId }) => itemId),
    ([itemId, ofItem]) => {
      const container = editableItem(itemId) && getKeyframesForItem(itemId)
      const properties = new Set(ofItem.map(({ property }) => property))
      return container && withoutKeys(container, properties)
    },
  ).filter((container) => container !== undefined)
  // Reached when the lanes are already empty or their items are locked or gone; no step is
  // recorded then.
  if (cleared.length === 0) return
  // Counts the lanes asked for, including those that had no keys to lose.
  runHistoryCommand('REMOVE_KEYFRAMES_FOR_PROPERTY', () => setItemKeyframes(...cleared), {
    count: lanes.length,
  })
}

/** Adds or replaces the key on that frame; empty when it may not stand there. */
export function addVectorKeyframe(itemId: string, property: VectorProperty, key: NewVectorKeyframe): string {
  if (!editableItem(itemId)) return ''
  const { frame } = key
  // The time remap rules concern number lanes only, so the transition is the one thing to check
  // for a vector.
  if (!isOutsideTransitionRegion(itemId, frame)) {
    log.warn('Cannot add keyframe in transition region', { itemId, property, frame })
    return ''
  }
  return runHistoryCommand(
    'ADD_VECTOR_KEYFRAME',
    () => KeyframesStore.getState()._upsertVectorKeyframe(itemId, property, key),
    { itemId, property, frame },
  )
}

export function updateVectorKeyframe(
  itemId: string,
  property: VectorProperty,
  keyframeId: string,
  updates: Partial<VectorKeyframe>,
): void {
  if (!editableItem(itemId)) return
  const { frame } = updates
  // Updates without a frame pass, so a key that stands in a transition can still change its value
  // or easing there.
  if (frame !== undefined && !isOutsideTransitionRegion(itemId, frame)) {
    log.warn('Cannot move vector keyframe into transition region', { itemId, property, keyframeId, frame })
    return
  }
  runHistoryCommand(
    'UPDATE_VECTOR_KEYFRAME',
    () => KeyframesStore.getState()._updateVectorKeyframe(itemId, property, keyframeId, updates),
    { itemId, property, keyframeId },
  )
}

/** Replaces the two lanes of its numbers by one vector lane. */
export function promoteTransformToVector(itemId: string, lane: VectorLane): void {
  if (!editableItem(itemId)) return
  runHistoryCommand(
    'PROMOTE_TRANSFORM_TO_VECTOR',
    () => {
      const { _replaceScalarPropertiesWithVectorProperty, getKeyframesForItem, setItemKeyframes } =
        KeyframesStore.getState()
      // The table names the number lanes that the vector stands for, as `x` belongs to `position`;
      // those are the ones replaced.
      _replaceScalarPropertiesWithVectorProperty(itemId, lane, VECTOR_COMPONENTS[lane.property])
      // Read after the replacement on purpose: a container fetched earlier would still hold the
      // number lanes, and writing it back below would undo the change.
      const container = getKeyframesForItem(itemId)
      // Otherwise the property would have a vector lane and still be listed as separated into its
      // numbers.
      if (!container?.separatedVectorProperties?.includes(lane.property)) return
      const separated = container.separatedVectorProperties.filter((property) => property !== lane.property)
      setItemKeyframes({ ...container, separatedVectorProperties: separated })
    },
    { itemId, property: lane.property },
  )
}

export function setDiscreteKeyframes(entries: readonly DiscreteKeyEntry[]): string[] {
  const editable = entries.filter((entry) => editableItem(entry.itemId))
  if (editable.length === 0) return []
  // Only the frame matters for stepped keys. A list that is blocked in part loses those keys
  // without a warning; one is logged when none are left.
  const valid = editable.filter(({ itemId, frame }) => isOutsideTransitionRegion(itemId, frame))
  if (valid.length === 0) {
    log.warn('All discrete keyframes blocked by transition regions', { originalCount: entries.length })
    return []
  }
  return runHistoryCommand(
    'SET_DISCRETE_KEYFRAMES',
    () =>
      valid.flatMap(({ itemId, property, ...key }) =>
        KeyframesStore.getState()._setDiscreteKeyframes(itemId, property, [key]),
      ),
    { count: valid.length },
  )
}

export function removeDiscreteKeyframes(keys: readonly KeyframeRef[]): void {
  const gone = keys.filter((key) => editableItem(key.itemId))
  if (gone.length === 0) return
  runHistoryCommand(
    'REMOVE_DISCRETE_KEYFRAMES',
    () => {
      // One call per lane, with all of its ids together.
      for (const { itemId, property, keyframeIds } of groupByLane(gone)) {
        KeyframesStore.getState()._removeDiscreteKeyframes(itemId, property, keyframeIds)
      }
    },
    { count: gone.length },
  )
}

/** Cuts all lanes at the clip's last frame, where they keep their value; answers how many keys went. */
export function trimAnimationToBounds(itemId: string): number {
  const item = editableItem(itemId)
  const container = KeyframesStore.getState().getKeyframesForItem(itemId)
  if (!item || !container) return 0
  return runHistoryCommand(
    'TRIM_ANIMATION_TO_BOUNDS',
    () => {
      const { fps } = useTimelineStore.getState()
      // With a clip of 60 frames and keys at 39 (value 0) and 79 (value 1), the lane ends with a
      // key at 59 of value 0.5, and the count is 1.
      const { itemKeyframes, removedCount } = cutKeyframesAtTrim(container, item.durationInFrames, fps)
      // Without this check a clip that already fits would be written again and gain a needless
      // undo step.
      if (removedCount > 0) KeyframesStore.getState().setItemKeyframes(itemKeyframes)
      return removedCount
    },
    { itemId },
  )
}

/** Nothing when these lanes have none. */
function withoutKeys(container: ItemKeyframes, properties: ReadonlySet<string>): ItemKeyframes | undefined {
  let hadKeys = false
  // Empties the named lanes but keeps them in the list, and notes in `hadKeys` whether there was
  // anything to empty. Untouched lanes are passed on as the same objects.
  const clear = <Lane extends { property: string; keyframes: unknown[] }>(lanes: Lane[]): Lane[] =>
    lanes.map((lane) => {
      if (lane.keyframes.length === 0 || !properties.has(lane.property)) return lane
      hadKeys = true
      return { ...lane, keyframes: [] }
    })
  const { vectorProperties, discreteProperties } = container
  const cleared: ItemKeyframes = {
    ...container,
    properties: clear(container.properties),
    ...(vectorProperties && { vectorProperties: clear(vectorProperties) }),
    ...(discreteProperties && { discreteProperties: clear(discreteProperties) }),
  }
  // Undefined lets the caller leave the item out of the write, and skip the history step if no
  // item is left.
  return hadKeys ? cleared : undefined
}

/**
 * Answers null when the key may be added. The time remap rules come before the transition, so a
 * key that breaks both is refused with the message about the remap.
 */
function findKeyRefusal({ itemId, property, frame }: KeyEntry): { message: string; details: object } | null {
  // A clip counts as remapped by its extrapolation setting or by having remap keys; either is
  // enough. Source-time keys need this state and speed keys rule it out, so a clip takes new keys
  // of only one of the two kinds.
  const isRemapped = editableItem(itemId)?.timeRemapExtrapolation !== undefined || hasTimeRemapKeys(itemId)
  if (property === 'timeRemap' && !isRemapped) {
    return { message: 'Enable time remap before adding source-time keyframes', details: { itemId } }
  }
  if (property === 'speedRamp' && isRemapped) {
    return { message: 'Turn off time remap before adding speed-ramp keyframes', details: { itemId } }
  }
  if (isOutsideTransitionRegion(itemId, frame)) return null
  return { message: 'Cannot add keyframe in transition region', details: { itemId, property, frame } }
}

function cleanEntry(entry: KeyEntry): KeyEntry {
  return entry.property === 'speedRamp' ? { ...entry, value: cleanSpeed(entry.value) } : entry
}

function cleanUpdate(update: KeyUpdate): KeyUpdate {
  const { value } = update.updates
  // An update of only the frame or easing must pass unchanged, or cleaning the missing value would
  // overwrite the speed with the default.
  if (update.property !== 'speedRamp' || value === undefined) return update
  return { ...update, updates: { ...update.updates, value: cleanSpeed(value) } }
}

/** A clip that stood still or ran backward here would have no length in its source. */
function cleanSpeed(value: number | string): number {
  const { limits, defaultValue = 1 } = numericProperty('speedRamp')
  const speed = Number(value)
  // Within limits of 0.01 and 100, a speed of -3 becomes 0.01 and 1000 becomes 100. Text that is
  // no number, and infinity too, gives the default and not a limit.
  return Number.isFinite(speed) ? Math.min(limits[1], Math.max(limits[0], speed)) : defaultValue
}

/**
 * Gathers keys by item and property, in the order in which the lanes first appear. Two opacity
 * keys and one position key of a clip give two entries, the first with two ids.
 */
function groupByLane(
  keys: readonly KeyframeRef[],
): { itemId: string; property: string; keyframeIds: string[] }[] {
  const lanes = new Map<string, { itemId: string; property: string; keyframeIds: string[] }>()
  for (const { itemId, property, keyframeId } of keys) {
    const lane = lanes.get(`${itemId}:${property}`)
    if (lane) lane.keyframeIds.push(keyframeId)
    else lanes.set(`${itemId}:${property}`, { itemId, property, keyframeIds: [keyframeId] })
  }
  return [...lanes.values()]
}
