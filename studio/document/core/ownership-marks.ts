/*
 * Compares the items and keyframes from before an edit with those now in the stores and records on
 * agent-made items which field groups differ. Fields and animation are compared apart, then
 * recordManualEdits turns both lists into the new ownership. Trims and changes of pace need more
 * care, because they rewrite fields and keys that nobody touched directly; for them the comparison
 * first takes out what follows from the new timing. The caller must keep the earlier arrays from
 * before the edit and call only for edits made by hand, since nothing here asks who made them.
 */
import type { ItemKeyframes, TimelineItem } from '../records'
import { patchItem } from './item-patch'
import { ItemsStore } from './items-store'
import { propertyTracks } from './keyframe-lanes'
import { KeyframesStore } from './keyframes-store'
import { startLater } from './later-starts'
import { changedFieldGroups, fieldGroupOf, recordManualEdits, splitAnimationByGroup } from './ownership'
import { useTimelineStore } from './timeline-store'

/** Marks what was changed by hand on the items that the agent made. */
export function refreshAgentOwnership(previous: {
  items: readonly TimelineItem[]
  keyframes: readonly ItemKeyframes[]
}): void {
  const { items, itemById, _updateItems } = ItemsStore.getState()
  const { keyframes, keyframesByItemId } = KeyframesStore.getState()
  // Compares by reference, which is enough because an edit puts new arrays into the stores.
  if (previous.items === items && previous.keyframes === keyframes) return
  // Starts from the earlier items, so a layer that this very edit added is not marked: it has no
  // earlier state to differ from.
  const agentMade = previous.items.filter((item) => item.ownership?.madeByAgent)
  if (agentMade.length === 0) return
  const earlierKeyframes =
    previous.keyframes === keyframes
      ? keyframesByItemId
      : new Map(previous.keyframes.map((container) => [container.itemId, container]))
  _updateItems(
    agentMade.flatMap((before) => {
      const after = itemById.get(before.id)
      // The item was deleted, or no longer counts as the agent's.
      if (!after?.ownership?.madeByAgent) return []
      const keyframesBefore = earlierKeyframes.get(before.id)
      const keyframesAfter = keyframesByItemId.get(before.id)
      // A mere move changes only `from`, which is not in TIMING, so it takes the plain comparison.
      const isRetimed = TIMING.some((field) => before[field] !== after[field])
      const fields = isRetimed ? fieldsChangedBeside(before, after) : changedFieldGroups(before, after)
      const animated = changedAnimation(keyframesBefore, keyframesAfter, isRetimed)
      if (fields.length === 0 && animated.length === 0) return []
      const edit = { before, after, keyframesBefore, keyframesAfter }
      const ownership = recordManualEdits(after.ownership, edit, fields, animated)
      // An unchanged record is not written again, so the item stays the same object.
      const isSame = JSON.stringify(ownership) === JSON.stringify(after.ownership)
      return isSame ? [] : [[before.id, { ownership }] as const]
    }),
  )
}

const TIMING = ['durationInFrames', 'ageAtStart', 'speed'] as const

/** What a cut takes away with the end of a layer. */
const CLOSING_FIELDS: ReadonlySet<string> = new Set([
  ...['fadeOut', 'audioFadeOut', 'textMotion', 'textAnimators', 'embeddedAudioMuted'],
])

/** Without those that a trim or a cut writes by itself. */
function fieldsChangedBeside(before: TimelineItem, after: TimelineItem): string[] {
  // How much later in its own time the layer now starts: an ageAtStart from 10 to 25 gives 15, and
  // a start pulled back gives a negative number.
  const passed = (after.ageAtStart ?? 0) - (before.ageAtStart ?? 0)
  // Trims the earlier item by the same amount and compares that with the result. What the trim
  // itself writes is then equal on both sides, and only further changes remain.
  const trimmed = startLater(before, passed, useTimelineStore.getState().fps, 'trim')
  const isShorter = after.durationInFrames < before.durationInFrames
  // From 100 frames to 60, a lost fadeOut counts as part of the cut. On a layer that kept or
  // gained length, the same loss is an edit by hand.
  return changedFieldGroups(withoutChangeTimes(trimmed), withoutChangeTimes(after)).filter(
    (group) => !(isShorter && CLOSING_FIELDS.has(group)),
  )
}

/** New words and states stay with the film when time comes or goes under them. */
function withoutChangeTimes(item: TimelineItem): TimelineItem {
  // With each frame set to 0, only the content and order of the changes are compared, not their
  // times.
  const atStart = <Change extends { frame: number }>(change: Change): Change => ({ ...change, frame: 0 })
  const { groupStates } = item
  return patchItem(item, {
    ...(item.type === 'text' && item.textChanges && { textChanges: item.textChanges.map(atStart) }),
    ...(groupStates && { groupStates: { ...groupStates, changes: groupStates.changes.map(atStart) } }),
  })
}

/**
 * The field groups whose keys or drivers differ. On a layer that was trimmed or paced, keys that only moved, or went with
 * their time, make no difference.
 */
function changedAnimation(
  before: ItemKeyframes | undefined,
  after: ItemKeyframes | undefined,
  isRetimed: boolean,
): string[] {
  if (before === after) return []
  const earlier = animatedParts(before)
  const later = animatedParts(after)
  // Lanes and drivers are compared as objects, so a rewritten lane counts as changed even when its
  // content is equal. It appears twice, as the old and the new object, and the set below merges
  // the two.
  const changed = [...earlier, ...later].filter(([part]) => !(earlier.has(part) && later.has(part)))
  const groups = [...new Set(changed.flatMap(([, property]) => fieldGroupOf(property)))]
  if (!isRetimed) return groups
  const lanes = [...propertyTracks(after), ...(after?.discreteProperties ?? [])]
  // The ids of the keys that still exist. A key missing here is taken to have gone with its time.
  const left = new Set(lanes.flatMap(({ keyframes }) => keyframes.map(({ id }) => id)))
  // Writes a group's animation as text, without the lost keys and with times set to 0. If a trim
  // by 30 drops a key at 0 and moves one from 40 to 10, both sides show the second key at 0 and
  // match. A new value or an added key still makes them differ.
  const untimed = (container: ItemKeyframes | undefined, group: string) =>
    JSON.stringify(splitAnimationByGroup(container, group), (field, value) => {
      if (field === 'keyframes') return value.filter(({ id }: { id: string }) => left.has(id))
      return MOVED.has(field) ? 0 : value
    })
  return groups.filter((group) => untimed(before, group) !== untimed(after, group))
}

const MOVED: ReadonlySet<string> = new Set(['frame', 'temporalEase'])

/** Lanes, links and expressions with the property that each animates. */
function animatedParts(container: ItemKeyframes | undefined): Map<object, string> {
  // Without a container the map is empty, so animation that appears or vanishes as a whole counts
  // as changed in all its parts.
  const { properties = [], vectorProperties = [], discreteProperties = [] } = container ?? {}
  const { propertyLinks = [], expressions = [] } = container ?? {}
  return new Map<object, string>([
    ...[...properties, ...vectorProperties, ...discreteProperties].map(
      (lane) => [lane, lane.property] as const,
    ),
    ...[...propertyLinks, ...expressions].map((driver) => [driver, driver.targetProperty] as const),
  ])
}
