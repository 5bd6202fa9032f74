import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import { prewarmDroppedAudio } from '@/audio/decode/media-elements'
import { drawLater } from '@/base/late-views'
import { type TextKey, translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { openTimelineKey } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { type DroppedMedia, reportPlacementResult } from '@/editing/clips/drop-planning'
import { type DropResult, type DropTarget, planMediaDrop } from '@/editing/clips/media-placement'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { mapWithConcurrency } from '@/storage/workspace/map-with-concurrency'
import { tellBrokenMedia } from '@/ui/panels/media/relink'

const ITEMS_AT_ONCE = 4

let lastDrop: Promise<unknown> = Promise.resolve()

/**
 * Places and selects what can be read, and tells about the rest. The text of `labelKey` names them together. The target
 * is asked for when all that was dropped before lies on the timeline, however long its files took.
 */
export async function dropMedia(
  dropped: readonly DroppedMedia[],
  dropFrame: number,
  findTarget: () => DropTarget,
  labelKey: TextKey,
): Promise<void> {
  const timeline = openTimelineKey()
  const placing = Promise.all([findReadable(dropped), lastDrop]).then(async ([readable]) => {
    if (openTimelineKey() !== timeline) return null
    const plan = () => planMediaDrop(readable, dropFrame, findTarget())
    if (readable.size > 0) {
      const before = ItemsStore.getState()
      const planned = plan()
      // Thousands hold the page long enough in each of the two.
      await pauseAfterSlice()
      if (openTimelineKey() !== timeline) return null
      const result = ItemsStore.getState() === before ? planned : plan()
      drawLater(() => placeDrop(result, readable.size, labelKey))
    }
    return readable
  })
  lastDrop = placing.catch(() => null)
  const readable = await placing
  if (readable) {
    const unreadable = dropped.filter((media) => !readable.has(media))
    await updateMediaFaults(dropped, unreadable)
  }
}

export function placeDrop(dropResult: DropResult, requestedCount: number, labelKey: TextKey): void {
  const label = translate(labelKey, { count: requestedCount })
  if (!reportPlacementResult({ dropResult, requestedCount, label })) return
  prewarmDroppedAudio(MediaLibraryStore.getState().mediaItems, dropResult.items)
  SelectionStore.getState().selectItems(dropResult.items.map((item) => item.id))
}

/** With the address of each. */
async function findReadable(dropped: readonly DroppedMedia[]): Promise<Map<DroppedMedia, string>> {
  const found = await mapWithConcurrency(dropped, ITEMS_AT_ONCE, ({ mediaId }) => resolveMediaUrl(mediaId))
  return new Map(dropped.flatMap((media, at) => (found[at] ? [[media, found[at]] as const] : [])))
}

/** Reading may have asked for a missing permission; whether a file is gone or only locked shows at a new look. */
async function updateMediaFaults(
  dropped: readonly DroppedMedia[],
  unreadable: readonly DroppedMedia[],
): Promise<void> {
  const { brokenMediaInfo, mediaById, scanMediaHealth } = MediaLibraryStore.getState()
  if (unreadable.length === 0 && !dropped.some(({ mediaId }) => mediaId in brokenMediaInfo)) return
  await scanMediaHealth()
  tellBrokenMedia(unreadable.flatMap(({ mediaId }) => mediaById[mediaId] ?? []))
}
