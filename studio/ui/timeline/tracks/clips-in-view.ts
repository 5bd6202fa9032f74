/*
 * Selects the clips that a lane has to show for a range of frames. The interval index finds them
 * by their stored place; the row measure adds clips of the same track whose previewed place
 * reaches into the range.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { queryIntervalIndex } from '@/document/core/interval-index'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { useTimelineRowMeasure } from '@/editing/interaction/edit-previews'
import type { FrameRange } from '@/editing/records'
import { previewedPlace } from '../clips/previewed-clip'

/** The clips of a track that show in the range, and those that a running edit brings there. */
export function useClipsInView(trackId: string, shown: FrameRange): readonly TimelineItem[] {
  const items = useStore(ItemsStore, (state) => state.itemsByTrackId.get(trackId))
  const resting = useMemo(() => queryIntervalIndex(items, shown), [items, shown])
  const editedIds = useTimelineRowMeasure((id) => {
    const item = ItemsStore.getState().itemById.get(id)
    if (item?.trackId !== trackId) return false
    const { from, durationInFrames } = previewedPlace(item)
    // Touching is not enough: a clip from 10 lasting 20 frames ends at 30 and stays out of a range
    // that starts at 30.
    return from < shown.end && from + durationInFrames > shown.start
  })
  return useMemo(() => {
    const known = new Set(resting)
    const brought = (items ?? []).filter((item) => editedIds.has(item.id) && !known.has(item))
    return brought.length > 0 ? [...resting, ...brought] : resting
  }, [items, resting, editedIds])
}
