/*
 * Begins the drag of a medium and gives it the marks of the source monitor. The drag is described
 * twice: as JSON in the event, without the range, and as the payload of setMediaDragPayload, with
 * it.
 */
import type { DragEvent } from 'react'
import { setMediaDragPayload } from '@/editing/interaction/media-drag'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import type { MediaMetadata } from '@/storage/records'
import { toDraggedAsset } from '../media/media-drag-out'
import { toDroppedMedia } from '../media/place-at-playhead'
import { FALLBACK_SOURCE_FPS } from './source-timing'

/** The marked range on its way to the timeline. */
export function startRangeDrag({ dataTransfer }: DragEvent, media: MediaMetadata): void {
  // Read once as the drag begins, so later marks do not change it.
  const { inPoint, outPoint } = SourceMonitorStore.getState()
  // An unset mark is passed as undefined, while a mark at frame 0 is kept, as ?? replaces only
  // null and undefined.
  const range = {
    sourceStart: inPoint ?? undefined,
    sourceEnd: outPoint ?? undefined,
    fallbackSourceFps: FALLBACK_SOURCE_FPS,
  }
  dataTransfer.effectAllowed = 'copy'
  dataTransfer.setData('application/json', JSON.stringify({ type: 'media-item', ...toDraggedAsset(media) }))
  setMediaDragPayload({
    type: 'media-items',
    items: toDroppedMedia([media]).map((dropped) => ({ ...dropped, range })),
  })
}
