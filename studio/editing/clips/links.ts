import { newId } from '@/base/ids'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups, linkedAudioItemOf, linkedGroupMembers } from '@/document/core/linked-clips'
import { refusesEdit } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { idsOf } from './item-ids'

/** True when linking these clips would change the grouping. */
export function canLinkItems(items: readonly TimelineItem[], itemIds: readonly string[]): boolean {
  const present = new Set(idsOf(items))
  const [first, ...others] = new Set(itemIds.filter((id) => present.has(id)))
  if (first === undefined || others.length === 0) return false
  const together = new Set(linkedGroupMembers(items, first).map((item) => item.id))
  return others.some((id) => !together.has(id))
}

/** One fresh group for the clips and their old groups; selects them. False when nothing was linked. */
export function linkItems(itemIds: readonly string[]): boolean {
  const linked = groupsOf(itemIds)
  const ids = idsOf(linked)
  if (!canLinkItems(ItemsStore.getState().items, itemIds) || refusesEdit(ids)) return false
  return runHistoryCommand(
    'LINK_ITEMS',
    () => {
      const linkedGroupId = newId()
      ItemsStore.getState()._updateItems(
        linked.map((item) => [
          item.id,
          { linkedGroupId, ...(item.type !== 'audio' && { embeddedAudioMuted: undefined }) },
        ]),
      )
      SelectionStore.getState().selectItems(ids)
      return true
    },
    { ids },
  )
}

/** Each clip of the groups stands alone; a picture leaves its sound to the audio clip that was linked with it. */
export function unlinkItems(itemIds: readonly string[]): void {
  const { items } = ItemsStore.getState()
  const unlinked = groupsOf(itemIds).filter(
    (item) => item.linkedGroupId || linkedGroupMembers(items, item.id).length > 1,
  )
  const ids = idsOf(unlinked)
  if (unlinked.length === 0 || refusesEdit(ids)) return
  runHistoryCommand(
    'UNLINK_ITEMS',
    () => {
      ItemsStore.getState()._updateItems(
        unlinked.map((item) => {
          const leavesSound = item.type !== 'audio' && linkedAudioItemOf(items, item) !== undefined
          return [item.id, { linkedGroupId: item.id, ...(leavesSound && { embeddedAudioMuted: true }) }]
        }),
      )
      SelectionStore.getState().selectItems(ids)
    },
    { ids },
  )
}

function groupsOf(itemIds: readonly string[]): TimelineItem[] {
  const { items, itemById } = ItemsStore.getState()
  return expandToLinkGroups(items, itemIds).flatMap((id) => itemById.get(id) ?? [])
}
