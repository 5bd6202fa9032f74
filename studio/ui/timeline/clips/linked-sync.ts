import { useCallback } from 'react'
import { useStore } from '@/base/use-store'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { linkedCompanionOffset, linkedGroupMembers } from '@/document/core/linked-clips'
import type { TimelineItem } from '@/document/records'
import { EditSessionStore } from './edit-session'
import { previewedClip } from './previewed-clip'

/** Frames by which the clip is out of step with its linked companion, 0 in step; null when it stands alone. */
export function linkedSyncOffset(item: TimelineItem, fps: number, placed = previewedClip): number | null {
  const { items } = ItemsStore.getState()
  if (linkedGroupMembers(items, item.id).length < 2) return null
  return linkedCompanionOffset(items, item.id, fps, placed) ?? 0
}

/** The same while clips hang on the pointer, as if they were let go; undefined while none does. */
export function useDraggedSyncOffset(item: TimelineItem, fps: number): number | null | undefined {
  return useStore(EditSessionStore, ({ lifted, liftedBy }) => {
    if (!lifted || lifted.isCopy || liftedBy === 0) return undefined
    return linkedSyncOffset(item, fps, (clip) =>
      lifted.itemIds.has(clip.id) ? patchItem(clip, { from: clip.from + liftedBy }) : previewedClip(clip),
    )
  })
}

/** The same for the clips of a lane, in their order, as they are stored: a clip under edit reads its own. */
export function useSyncOffsets(clips: readonly TimelineItem[], fps: number): (number | null)[] {
  const read = useCallback(
    () => clips.map((clip) => linkedSyncOffset(clip, fps, asStored)).join(),
    [clips, fps],
  )
  // As a text, so that the lane is drawn again only when one of them has changed.
  const offsets = useStore(ItemsStore, read).split(',')
  return offsets.map((offset) => (offset === '' ? null : Number(offset)))
}

function asStored(item: TimelineItem): TimelineItem {
  return item
}
