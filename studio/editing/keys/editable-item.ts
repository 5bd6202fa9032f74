import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import type { TimelineItem } from '@/document/records'

/** For edits that take no linked clips along: nothing when the item is gone or its track is locked. */
export function editableItem(itemId: string): TimelineItem | undefined {
  const item = ItemsStore.getState().itemById.get(itemId)
  return item && !isTrackLocked(item.trackId) ? item : undefined
}
