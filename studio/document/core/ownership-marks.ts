import type { ItemKeyframes, TimelineItem } from '../records'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { changedFieldGroups, fieldGroupOf, recordManualEdits } from './ownership'

/** Marks what was changed by hand on the items that the agent made. */
export function refreshAgentOwnership(previous: {
  items: readonly TimelineItem[]
  keyframes: readonly ItemKeyframes[]
}): void {
  const { items, itemById, _updateItems } = ItemsStore.getState()
  const { keyframes, keyframesByItemId } = KeyframesStore.getState()
  if (previous.items === items && previous.keyframes === keyframes) return
  const agentMade = previous.items.filter((item) => item.ownership?.madeByAgent)
  if (agentMade.length === 0) return
  const earlierKeyframes =
    previous.keyframes === keyframes
      ? keyframesByItemId
      : new Map(previous.keyframes.map((container) => [container.itemId, container]))
  _updateItems(
    agentMade.flatMap((before) => {
      const after = itemById.get(before.id)
      if (!after?.ownership?.madeByAgent) return []
      const keyframesBefore = earlierKeyframes.get(before.id)
      const keyframesAfter = keyframesByItemId.get(before.id)
      const fields = changedFieldGroups(before, after)
      const animated = changedAnimation(keyframesBefore, keyframesAfter)
      if (fields.length === 0 && animated.length === 0) return []
      const edit = { before, after, keyframesBefore, keyframesAfter }
      const ownership = recordManualEdits(after.ownership, edit, fields, animated)
      const isSame = JSON.stringify(ownership) === JSON.stringify(after.ownership)
      return isSame ? [] : [[before.id, { ownership }] as const]
    }),
  )
}

/** The field groups whose keys or drivers differ. */
function changedAnimation(before: ItemKeyframes | undefined, after: ItemKeyframes | undefined): string[] {
  if (before === after) return []
  const earlier = animatedParts(before)
  const later = animatedParts(after)
  const changed = [...earlier, ...later].filter(([part]) => !(earlier.has(part) && later.has(part)))
  return [...new Set(changed.flatMap(([, property]) => fieldGroupOf(property)))]
}

/** Lanes, links and expressions with the property that each animates. */
function animatedParts(container: ItemKeyframes | undefined): Map<object, string> {
  const { properties = [], vectorProperties = [], discreteProperties = [] } = container ?? {}
  const { propertyLinks = [], expressions = [] } = container ?? {}
  return new Map<object, string>([
    ...[...properties, ...vectorProperties, ...discreteProperties].map(
      (lane) => [lane, lane.property] as const,
    ),
    ...[...propertyLinks, ...expressions].map((driver) => [driver, driver.targetProperty] as const),
  ])
}
