import { notices } from '@/base/notices'
import {
  allCompositions,
  getTimelineForComposition,
  removeProjectItems,
} from '@/document/compositions/compositions'
import type { TimelineItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

/** The clips on all timelines that show or play one of these media. */
export function clipsUsing(mediaIds: readonly string[]): TimelineItem[] {
  const wanted = new Set(mediaIds)
  const timelines = [getTimelineForComposition(null), ...allCompositions()]
  const clips = timelines.flatMap(({ items }) =>
    items.filter(({ mediaId }) => mediaId && wanted.has(mediaId)),
  )
  return [...new Map(clips.map((clip) => [clip.id, clip])).values()]
}

/** The clips go with their media, but not when those could not be deleted. */
export async function deleteMediaWithClips(mediaIds: readonly string[]): Promise<void> {
  const clipIds = clipsUsing(mediaIds).map(({ id }) => id)
  try {
    await MediaLibraryStore.getState().deleteMediaBatch(mediaIds)
  } catch (error) {
    notices.error((error as Error).message)
    return
  }
  if (clipIds.length > 0) removeProjectItems(clipIds)
}
