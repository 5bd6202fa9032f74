/*
 * Ties clips into link groups and frees them again, each as one undoable command. Both edits first
 * widen the given ids to whole groups, then check for something to do and for locks, and only then
 * write the group id and the muting of embedded sound together and select the clips. A refusal
 * leaves the stores untouched.
 */
import { newId } from '@/base/ids'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import {
  expandToLinkGroups,
  linkedAudioItemOf,
  linkedGroupMembers,
  playedSourceOf,
} from '@/document/core/linked-clips'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import type { Outcome } from '../records'
import { lockRefusal } from '../refusals'
import { idsOf } from './item-ids'

/** True when linking these clips would change the grouping. */
export function canLinkItems(items: readonly TimelineItem[], itemIds: readonly string[]): boolean {
  const present = new Set(idsOf(items))
  // Unknown ids drop out and repeated ones collapse, so at least two different existing clips are
  // needed.
  const [first, ...others] = new Set(itemIds.filter((id) => present.has(id)))
  if (first === undefined || others.length === 0) return false
  // One clip outside the first one's group is enough: a linked pair alone gives false, the pair
  // with a third clip true.
  const together = new Set(linkedGroupMembers(items, first).map((item) => item.id))
  return others.some((id) => !together.has(id))
}

/** One fresh group for the clips and their old groups; selects them. */
export function linkItems(itemIds: readonly string[]): Outcome {
  const linked = groupsOf(itemIds)
  const ids = idsOf(linked)
  if (!canLinkItems(ItemsStore.getState().items, itemIds)) return { ok: false, reason: 'linked' }
  const locked = lockRefusal(ids)
  if (locked) return locked
  runHistoryCommand(
    'LINK_ITEMS',
    () => {
      const linkedGroupId = newId()
      // Sources played by the audio clips of all the groups being joined, not just of the clips
      // that were asked for.
      const heard = new Set(linked.filter(({ type }) => type === 'audio').map(playedSourceOf))
      ItemsStore.getState()._updateItems(
        linked.map((item) => {
          // Only its own sound gives a silent picture its voice back: another recorder's replaces it.
          const source = item.type === 'audio' ? undefined : playedSourceOf(item)
          const hasSound = source !== undefined && heard.has(source)
          return [item.id, { linkedGroupId, ...(hasSound && { embeddedAudioMuted: undefined }) }]
        }),
      )
      SelectionStore.getState().selectItems(ids)
    },
    { ids },
  )
  return { ok: true }
}

/** Each clip of the groups stands alone; a picture leaves its sound to the audio clip that was linked with it. */
export function unlinkItems(itemIds: readonly string[]): Outcome {
  const { items } = ItemsStore.getState()
  // The member count catches pairs that have no group id but still count as linked.
  const unlinked = groupsOf(itemIds).filter(
    (item) => item.linkedGroupId || linkedGroupMembers(items, item.id).length > 1,
  )
  const ids = idsOf(unlinked)
  if (unlinked.length === 0) return { ok: false, reason: 'not-linked' }
  const locked = lockRefusal(ids)
  if (locked) return locked
  runHistoryCommand(
    'UNLINK_ITEMS',
    () => {
      ItemsStore.getState()._updateItems(
        unlinked.map((item) => {
          // The items were read before the command, so the links can still be looked up here while
          // they are being dissolved.
          const leavesSound = item.type !== 'audio' && linkedAudioItemOf(items, item) !== undefined
          // Its own id makes a group of one; with no id at all, an old pair would go on counting
          // as linked.
          return [item.id, { linkedGroupId: item.id, ...(leavesSound && { embeddedAudioMuted: true }) }]
        }),
      )
      SelectionStore.getState().selectItems(ids)
    },
    { ids },
  )
  return { ok: true }
}

function groupsOf(itemIds: readonly string[]): TimelineItem[] {
  const { items, itemById } = ItemsStore.getState()
  return expandToLinkGroups(items, itemIds).flatMap((id) => itemById.get(id) ?? [])
}
