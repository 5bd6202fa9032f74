/*
 * Works out once, for a given list of items, which group encloses each drawn item and which layers
 * each group holds. The result answers from maps filled here, so it has to be built anew after
 * items, visibility or order change.
 */
import type { TimelineItem } from '../records'
import { enclosingGroup, isGroupController } from './item-rules'

export interface DrawingGroups {
  groupOf(itemId: string): TimelineItem | undefined
  /** Bottom first. */
  layersOf(groupId: string): readonly TimelineItem[]
}

/** Who draws inside which group; null without groups. */
export function drawingGroups(
  items: readonly TimelineItem[],
  {
    isDrawn,
    isGroupDrawn,
    orderOf,
  }: {
    isDrawn(item: TimelineItem): boolean
    isGroupDrawn(group: TimelineItem): boolean
    orderOf(item: TimelineItem): number
  },
): DrawingGroups | null {
  if (!items.some(isGroupController)) return null
  const itemById = new Map(items.map((item) => [item.id, item]))
  const groupByItem = new Map<string, TimelineItem>()
  const layersByGroup = new Map<string, TimelineItem[]>()
  for (const item of items) {
    // An item that is not drawn gets no group and is missing from its group's layers.
    const group = isDrawn(item) && enclosingGroup(item, itemById, isGroupDrawn)
    if (!group) continue
    groupByItem.set(item.id, group)
    const layers = layersByGroup.get(group.id)
    if (layers) layers.push(item)
    else layersByGroup.set(group.id, [item])
  }
  // The highest order comes first, as the bottom layer: 0, 2, 1 becomes 2, 1, 0.
  for (const layers of layersByGroup.values()) layers.sort((a, b) => orderOf(b) - orderOf(a))
  return {
    groupOf: (itemId) => groupByItem.get(itemId),
    layersOf: (groupId) => layersByGroup.get(groupId) ?? [],
  }
}
