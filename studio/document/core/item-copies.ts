import { newId } from '@/base/ids'
import type { GroupStates, Rig, TimelineItem } from '../records'
import { normalizeTimelineItem, remapItemReferences } from './item-rules'

export interface ItemPlacement {
  from: number
  trackId: string
}

/**
 * Copies of the items at their places; those without a place are left out. What was of one origin or linked
 * before is so again among the copies, and references between the copied items lead to the copies.
 */
export function copyItems(
  items: readonly TimelineItem[],
  placements: readonly ItemPlacement[],
): TimelineItem[] {
  const idOfCopy = new Map<string, string>()
  const renewed = new Map<string, string>()
  const renew = (id: string) => {
    const next = renewed.get(id) ?? newId()
    renewed.set(id, next)
    return next
  }

  const copies = items.flatMap((item, at) => {
    const placement = placements[at]
    if (!placement) return []
    const id = newId()
    idOfCopy.set(item.id, id)
    const copy: TimelineItem = {
      ...item,
      id,
      from: placement.from,
      trackId: placement.trackId,
      originId: renew(item.originId ?? item.id),
    }
    if (item.linkedGroupId) copy.linkedGroupId = renew(item.linkedGroupId)
    return [normalizeTimelineItem(copy)]
  })
  return copies.map((copy) => remapItemReferences(remapBonds(copy, idOfCopy), idOfCopy))
}

function remapBonds(copy: TimelineItem, idOfCopy: ReadonlyMap<string, string>): TimelineItem {
  const next = { ...copy }
  const parentId = copy.transformParent && idOfCopy.get(copy.transformParent.parentItemId)
  if (copy.transformParent && parentId)
    next.transformParent = { ...copy.transformParent, parentItemId: parentId }
  if (copy.rig) next.rig = remapRig(copy.rig, idOfCopy)
  if (next.groupStates) next.groupStates = remapGroupStates(next.groupStates, idOfCopy)
  return next
}

function remapRig(rig: Rig, idOfCopy: ReadonlyMap<string, string>): Rig {
  const follow = (id: string) => idOfCopy.get(id) ?? id
  return {
    ...rig,
    ...(rig.parents && {
      parents: rig.parents.map((parent) => ({
        ...parent,
        binding: { ...parent.binding, parentItemId: follow(parent.binding.parentItemId) },
      })),
    }),
    ...(rig.ik && {
      ik: { ...rig.ik, tipItemId: follow(rig.ik.tipItemId), targetItemId: follow(rig.ik.targetItemId) },
    }),
  }
}

function remapGroupStates(groupStates: GroupStates, idOfCopy: ReadonlyMap<string, string>): GroupStates {
  return {
    ...groupStates,
    states: groupStates.states.map((state) => ({
      ...state,
      layers: Object.fromEntries(
        Object.entries(state.layers).map(([itemId, layer]) => [idOfCopy.get(itemId) ?? itemId, layer]),
      ),
    })),
  }
}
