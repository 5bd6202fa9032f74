/*
 * Writes property values at a frame of the timeline and chooses for each whether it becomes a key
 * or a value of the item itself. The lane of the property decides: discrete and vector lanes are
 * keyed one write at a time, other keys are collected for one add and one update, and the rest
 * goes to the items as one patch each. Timeline frames become frames of the clip before a key is
 * set. Own values build on the item in ItemsStore, not on the one that was passed in.
 */
import { propertyAccess } from '@/animation/properties/property-access'
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import type { Lane } from '@/animation/records'
import { baseValueOf, interpolateLane, propertyKeysOf } from '@/animation/values/interpolation'
import { lookUp } from '@/base/known-entries'
import { updateItems } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { PropertyValue } from '../records'
import { isAutoKeyed } from './auto-keyframes'
import { openTimelineCanvas } from './evaluation-context'
import {
  addKeyframes,
  addVectorKeyframe,
  setDiscreteKeyframes,
  updateKeyframes,
  updateVectorKeyframe,
} from './keyframe-commands'
import { findKeyframeLane } from './lanes'

export interface PropertyWrite {
  item: TimelineItem
  property: string
  value: PropertyValue
}

/** Keys the value when the property has keys, else sets the item's own. */
export function writePropertyAtFrame(
  item: TimelineItem,
  property: string,
  value: PropertyValue,
  timelineFrame: number,
): void {
  writePropertiesAtFrame([{ item, property, value }], timelineFrame)
}

/** The same for thousands of items at once. */
export function writePropertiesAtFrame(writes: readonly PropertyWrite[], timelineFrame: number): void {
  const keyed: PropertyWrite[] = []
  const unkeyed: PropertyWrite[] = []
  for (const write of writes) {
    const { item, property, value } = write
    // Read anew for each write: x and y of one position lane may follow each other, and the second
    // has to build on the key that the first has set.
    const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
    const lane =
      findKeyframeLane(keyframes, property) ?? (property === 'z' ? depthLaneOf(keyframes) : undefined)
    if (lane?.kind === 'discrete') {
      setDiscreteKeyframes([{ itemId: item.id, property, frame: frameInClip(item, timelineFrame), value }])
    } else if (lane?.kind === 'vector') {
      writeVectorComponent(item, lane, property, Number(value), frameInClip(item, timelineFrame))
    } else if (typeof value !== 'boolean' && (lane || isAutoKeyed(item.id, property))) {
      // A property without keys gets here too when it is auto-keyed. Booleans do not, as these
      // lanes take numbers and strings; without a discrete or vector lane they become the item's
      // own value.
      keyed.push(write)
    } else {
      unkeyed.push(write)
    }
  }
  writeLaneKeyframes(keyed, timelineFrame)
  writeOwnValues(unkeyed)
}

/** Sets a key, even where the property has none yet. */
export function writeLaneKeyframe(
  item: TimelineItem,
  property: string,
  value: number | string,
  timelineFrame: number,
): void {
  writeLaneKeyframes([{ item, property, value }], timelineFrame)
}

/**
 * A frame holds one key of a property: where the lane has one on exactly this frame its value is
 * replaced, else a key is added. The cast below relies on callers to pass no booleans.
 */
export function writeLaneKeyframes(writes: readonly PropertyWrite[], timelineFrame: number): void {
  const { getKeyframesForItem } = KeyframesStore.getState()
  const places = writes.map(({ item, property, value }) => {
    const frame = frameInClip(item, timelineFrame)
    const keys = propertyKeysOf(getKeyframesForItem(item.id), property)
    const keyframeId = keys.find((key) => key.frame === frame)?.id
    return { itemId: item.id, property, frame, value: value as number | string, keyframeId }
  })
  addKeyframes(places.filter(({ keyframeId }) => keyframeId === undefined))
  updateKeyframes(
    places.flatMap(({ itemId, property, value, keyframeId }) =>
      keyframeId === undefined ? [] : [{ itemId, property, keyframeId, updates: { value } }],
    ),
  )
}

/** The lane of the place, when its keys carry the depth too. */
function depthLaneOf(keyframes: ItemKeyframes | undefined): Lane | undefined {
  const lane = findKeyframeLane(keyframes, 'position')
  // One key with a depth is enough for the whole lane to count.
  return lane?.kind === 'vector' && lane.keyframes.some(({ value }) => value.z !== undefined)
    ? lane
    : undefined
}

function writeVectorComponent(
  item: TimelineItem,
  { property, keyframes }: Extract<Lane, { kind: 'vector' }>,
  component: string,
  value: number,
  frame: number,
): void {
  // The canvas serves twice: for the item's base size and for the frame rate of the interpolation.
  const canvas = openTimelineCanvas()
  // Sizes are set in px, the scale is keyed in percent of them.
  const unit = property === 'scale' ? Number(baseValueOf(item, component, canvas)) / 100 || 1 : 1
  const axis = component === 'z' ? 'z' : component === VECTOR_COMPONENTS[property][0] ? 'x' : 'y'
  // A roving key on this frame does not count as existing, so a key is added instead of changing
  // that one.
  const existing = keyframes.find((key) => key.frame === frame && !key.roving)
  // Between keys the value shown at this frame is the start, so that writing x leaves y where it
  // is seen now.
  const shown = existing?.value ?? interpolateLane(property, keyframes, frame, { x: 0, y: 0 }, canvas.fps)
  // With a base width of 400 the unit is 4, and a width of 600 is keyed as 150 percent. A base of
  // 0 falls back to a unit of 1.
  const next = { ...shown, [axis]: value / unit }
  if (existing) updateVectorKeyframe(item.id, property, existing.id, { value: next })
  else addVectorKeyframe(item.id, property, { frame, value: next })
}

/** Changes the value of the clip itself, and no key. */
export function writeOwnValue(itemId: string, property: string, value: PropertyValue): void {
  const item = ItemsStore.getState().itemById.get(itemId)
  if (item) writeOwnValues([{ item, property, value }])
}

function writeOwnValues(writes: readonly PropertyWrite[]): void {
  const { itemById } = ItemsStore.getState()
  // Holds the result so far for each item: width and then height of one item end up in a single
  // patch, the second write starting from the first one's result.
  const changed = new Map<string, TimelineItem>()
  for (const { item, property, value } of writes) {
    const current = changed.get(item.id) ?? itemById.get(item.id)
    const next = current && propertyAccess(property)?.write(current, value)
    // An unknown item, a property without access and a write that returns the same object all
    // leave the item out.
    if (next && next !== current) changed.set(item.id, next)
  }
  updateItems(Array.from(changed, ([id, next]) => [id, changedFields(lookUp(itemById, id), next)]))
}

/**
 * Compares the top fields by identity, so a changed transform goes into the patch whole. A field
 * that `next` no longer has is named with undefined, since leaving it out would hide its removal.
 */
function changedFields(item: TimelineItem, next: TimelineItem): ItemPatch {
  const patch: Record<string, unknown> = {}
  for (const field in next) {
    const value = next[field as keyof TimelineItem]
    if (value !== item[field as keyof TimelineItem]) patch[field] = value
  }
  for (const field in item) if (!(field in next)) patch[field] = undefined
  return patch
}

/** With the playhead beside the clip, its nearest frame is the one that shows. */
function frameInClip(item: TimelineItem, timelineFrame: number): number {
  // For a clip from frame 100 that lasts 50 frames, frame 120 gives 20, frame 80 gives 0 and frame
  // 200 gives 49, the last one it has.
  return Math.max(0, Math.min(item.durationInFrames - 1, timelineFrame - item.from))
}
