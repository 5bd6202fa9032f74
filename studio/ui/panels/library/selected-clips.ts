/*
 * Answers the selected clips in timeline order, as a plain read for commands and as a hook for
 * components. Both resolve the selected ids through ItemsStore and share one sort.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { pressedOfLinked } from '@/document/core/linked-clips'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem, Track } from '@/document/records'

/** In timeline order: by start, then from the top. */
export function selectedClips(): TimelineItem[] {
  const { itemById, tracks } = ItemsStore.getState()
  return inTimelineOrder(SelectionStore.getState().selectedItemIds, itemById, tracks)
}

export function useSelectedClips(): readonly TimelineItem[] {
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  // Sorting builds a new array, so the result is kept until one of the three inputs changes.
  return useMemo(() => inTimelineOrder(selectedIds, itemById, tracks), [selectedIds, itemById, tracks])
}

function inTimelineOrder(
  ids: readonly string[],
  itemById: ReadonlyMap<string, TimelineItem>,
  tracks: readonly Track[],
): TimelineItem[] {
  const orders = new Map(tracks.map(({ id, order }) => [id, order]))
  const orderOf = (item: TimelineItem) => orders.get(item.trackId) ?? 0
  // Ids without an item are left out. Two clips that both start at frame 50, on tracks of order 0
  // and 1, come out in that order.
  return pressedOfLinked(ids.flatMap((id) => itemById.get(id) ?? [])).sort(
    (a, b) => a.from - b.from || orderOf(a) - orderOf(b),
  )
}
