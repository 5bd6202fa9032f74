/*
 * Provides the handle for a track's height and the drag that it starts. The handle only passes its
 * events on; startTrackResize does the work, showing each height by inline style and writing it to
 * the track once, at the end.
 */
import type { MouseEvent, PointerEvent } from 'react'
import type { Track } from '@/document/records'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { useTranslate } from '@/ui/kit/use-translate'
import { resizeTrack, TRACK_HEIGHT } from './track-commands'

interface ResizeHandleProps {
  onPress(event: PointerEvent<HTMLElement>): void
  onDoubleClick(event: MouseEvent<HTMLElement>): void
}

export function TrackResizeHandle({ onPress, onDoubleClick }: ResizeHandleProps) {
  const translate = useTranslate()
  return (
    <button
      type="button"
      className="quobrix-track-resize"
      tabIndex={-1}
      aria-label={translate('timeline.trackRow.resizeTrackHeight')}
      onPointerDown={onPress}
      onDoubleClick={onDoubleClick}
    />
  )
}

/** Header and lane follow the pointer by their style; the height is written on release. */
export function startTrackResize(press: PointerEvent<HTMLElement>, track: Track): void {
  if (press.button !== 0) return
  // Keeps the press from React handlers on the elements around the handle.
  press.stopPropagation()
  // Collected once at the press: each element that carries the track's id is resized together.
  const rows = document.querySelectorAll<HTMLElement>(`[data-track-id="${track.id}"]`)
  let height = track.height
  // The height that leave puts back: the starting one until end replaces it, so a drag that is
  // broken off leaves the rows as they were.
  let settled = track.height
  const showHeight = (px: number) => {
    for (const row of rows) row.style.height = `${px}px`
  }
  startTimelineDrag(press.pointerId, {
    move({ clientY }) {
      // Measured from the press and not from the last move, so rounding doesn't add up. A track of
      // 60 pressed at 200 and dragged to 215.4 becomes 75, if the limits allow it.
      const wanted = Math.round(track.height + clientY - press.clientY)
      height = Math.max(TRACK_HEIGHT.min, Math.min(TRACK_HEIGHT.max, wanted))
      showHeight(height)
    },
    end() {
      settled = height
      resizeTrack(track.id, height)
    },
    leave: () => showHeight(settled),
  })
}
