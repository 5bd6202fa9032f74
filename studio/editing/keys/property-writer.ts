import { propertyAccess } from '@/animation/properties/property-access'
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import type { Lane } from '@/animation/records'
import { baseValueOf, interpolateLane, propertyKeysOf } from '@/animation/values/interpolation'
import { updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { PropertyValue } from '../records'
import { isAutoKeyed } from './auto-keyframes'
import { openTimelineCanvas } from './evaluation-context'
import {
  addKeyframe,
  addVectorKeyframe,
  setDiscreteKeyframes,
  updateKeyframe,
  updateVectorKeyframe,
} from './keyframe-commands'
import { findKeyframeLane } from './lanes'

/** Keys the value when the property has keys, else sets the item's own. */
export function writePropertyAtFrame(
  item: TimelineItem,
  property: string,
  value: PropertyValue,
  timelineFrame: number,
): void {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const lane =
    findKeyframeLane(keyframes, property) ?? (property === 'z' ? depthLaneOf(keyframes) : undefined)
  if (lane?.kind === 'discrete') {
    setDiscreteKeyframes([{ itemId: item.id, property, frame: frameInClip(item, timelineFrame), value }])
  } else if (lane?.kind === 'vector') {
    writeVectorComponent(item, lane, property, Number(value), frameInClip(item, timelineFrame))
  } else if (typeof value !== 'boolean' && (lane || isAutoKeyed(item.id, property))) {
    writeLaneKeyframe(item, property, value, timelineFrame)
  } else {
    writeOwnValue(item.id, property, value)
  }
}

/** Sets a key, even where the property has none yet. */
export function writeLaneKeyframe(
  item: TimelineItem,
  property: string,
  value: number | string,
  timelineFrame: number,
): void {
  const frame = frameInClip(item, timelineFrame)
  const keys = propertyKeysOf(KeyframesStore.getState().getKeyframesForItem(item.id), property)
  const existing = keys.find((key) => key.frame === frame)
  if (existing) updateKeyframe(item.id, property, existing.id, { value })
  else addKeyframe(item.id, property, frame, value)
}

/** The lane of the place, when its keys carry the depth too. */
function depthLaneOf(keyframes: ItemKeyframes | undefined): Lane | undefined {
  const lane = findKeyframeLane(keyframes, 'position')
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
  const canvas = openTimelineCanvas()
  // Sizes are set in px, the scale is keyed in percent of them.
  const unit = property === 'scale' ? Number(baseValueOf(item, component, canvas)) / 100 || 1 : 1
  const axis = component === 'z' ? 'z' : component === VECTOR_COMPONENTS[property][0] ? 'x' : 'y'
  const existing = keyframes.find((key) => key.frame === frame && !key.roving)
  const shown = existing?.value ?? interpolateLane(property, keyframes, frame, { x: 0, y: 0 }, canvas.fps)
  const next = { ...shown, [axis]: value / unit }
  if (existing) updateVectorKeyframe(item.id, property, existing.id, { value: next })
  else addVectorKeyframe(item.id, property, { frame, value: next })
}

/** Changes the value of the clip itself, and no key. */
export function writeOwnValue(itemId: string, property: string, value: PropertyValue): void {
  const item = ItemsStore.getState().itemById.get(itemId)
  const next = item && propertyAccess(property)?.write(item, value)
  if (!item || !next || next === item) return
  const fields = (Object.keys({ ...item, ...next }) as (keyof TimelineItem)[]).filter(
    (field) => next[field] !== item[field],
  )
  updateItem(itemId, Object.fromEntries(fields.map((field) => [field, next[field]])) as ItemPatch)
}

/** With the playhead beside the clip, its nearest frame is the one that shows. */
function frameInClip(item: TimelineItem, timelineFrame: number): number {
  return Math.max(0, Math.min(item.durationInFrames - 1, timelineFrame - item.from))
}
