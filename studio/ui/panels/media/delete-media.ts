/*
 * Deletes media from the library and then removes the clips that use them from the timelines. The
 * order matters: a failed deletion ends in a notice and leaves the clips alone, so none is lost
 * while its medium still exists.
 */
import { drawLater } from '@/base/late-views'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { removeItemsFromTimeline } from '@/document/compositions/composition-rules'
import { changeEveryTimelineForGood } from '@/document/compositions/every-timeline'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

/** The clips go with their media for good, but not when those could not be deleted. */
export async function deleteMediaWithClips(mediaIds: readonly string[]): Promise<void> {
  try {
    await MediaLibraryStore.getState().deleteMediaBatch(mediaIds)
  } catch (error) {
    notices.error(errorText(error as Error))
    return
  }
  const deleted = new Set(mediaIds)
  drawLater(() =>
    changeEveryTimelineForGood('REMOVE_PROJECT_ITEMS', (timeline) => {
      // Items without a `mediaId` belong to no medium and stay.
      const clips = timeline.items.filter(({ mediaId }) => mediaId && deleted.has(mediaId))
      return removeItemsFromTimeline(timeline, new Set(clips.map(({ id }) => id)))
    }),
  )
}
