import { groupBy } from '@/base/group-by'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { resolveTracks } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'

/** What is linked with these clips and lies beside them, on the given tracks. */
export function linkedBeside(
  clips: readonly TimelineItem[],
  trackIds: readonly string[],
): readonly TimelineItem[] {
  const { itemsByTrackId } = ItemsStore.getState()
  const companions = trackIds
    .flatMap((id) => itemsByTrackId.get(id) ?? [])
    .filter((item) => item.linkedGroupId)
  if (companions.length === 0) return companions
  const linked = groupBy(clips, ({ linkedGroupId }) => linkedGroupId)
  return companions.filter((item) =>
    linked
      .get(item.linkedGroupId)
      ?.some((clip) => clip !== item && clip.from < itemEnd(item) && item.from < itemEnd(clip)),
  )
}

/** The tracks besides these that are open, or the locked ones. */
export function otherTrackIds(trackIds: readonly string[], { locked }: { locked: boolean }): string[] {
  const own = new Set(trackIds)
  return resolveTracks(ItemsStore.getState().tracks)
    .filter((track) => track.locked === locked && !own.has(track.id))
    .map(({ id }) => id)
}
