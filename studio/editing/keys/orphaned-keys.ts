/*
 * Clears the animation of parts that a layer has lost, looking at its number lanes and its three
 * kinds of drivers. The layer must already be stored without the part when this is called, because
 * the check reads the layer from the store. Vector and stepped lanes are carried over as they are.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { propertyAccess } from '@/animation/properties/property-access'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'

/**
 * Takes away what moves the text animators, puppet pins, repeater and morph that a layer no longer has: the next one
 * of the same name would move by it.
 */
export function removeOrphanedKeys(itemId: string): void {
  const item = ItemsStore.getState().itemById.get(itemId)
  const container = KeyframesStore.getState().getKeyframesForItem(itemId)
  if (!item || !container) return
  const kept = withoutOrphans(item, container)
  // The same object comes back when there are no orphans, so this comparison avoids an empty undo
  // step.
  if (kept === container) return
  runHistoryCommand('REMOVE_KEYFRAMES', () => KeyframesStore.getState().setItemKeyframes(kept), {
    itemId,
  })
}

function withoutOrphans(item: TimelineItem, container: ItemKeyframes): ItemKeyframes {
  const { properties, propertyLinks = [], expressions = [], behaviours = [] } = container
  const moved = [
    ...properties.map(({ property }) => property),
    ...[...propertyLinks, ...expressions, ...behaviours].map(({ targetProperty }) => targetProperty),
  ]
  const orphans = new Set(moved.filter((property) => isOrphaned(item, property)))
  if (orphans.size === 0) return container
  const staysDriven = ({ targetProperty }: { targetProperty: string }) => !orphans.has(targetProperty)
  // Driver lists that the container lacks stay absent and are not added as empty ones.
  return {
    ...container,
    properties: properties.filter(({ property }) => !orphans.has(property)),
    ...(container.propertyLinks && { propertyLinks: propertyLinks.filter(staysDriven) }),
    ...(container.expressions && { expressions: expressions.filter(staysDriven) }),
    ...(container.behaviours && { behaviours: behaviours.filter(staysDriven) }),
  }
}

function isOrphaned(item: TimelineItem, property: string): boolean {
  if (property === 'morphProgress') return !item.shapeMorph
  const parsed = parsePropertyKey(property)
  switch (parsed?.kind) {
    case 'textAnimator':
    case 'settingField':
      // No value to read on the layer means the animator or field is gone.
      return propertyAccess(property)?.read(item) === undefined
    case 'puppetPin':
      // Also true for a layer without any puppet.
      return !item.puppet?.pins.some(({ id }) => id === parsed.pinId)
    // Other properties, and names that cannot be parsed, are kept.
    default:
      return false
  }
}
