/*
 * Turns a press on a marker's flag into a drag. Pointer moves and edge scrolling both feed one
 * local function, which shifts the flag by a CSS translate and keeps the frame it would land on.
 * The document is written at most once, on release; leaving stops the scroll and clears the
 * translate.
 */
import type { PointerEvent } from 'react'
import { parentOf } from '@/base/known-elements'
import { moveMarker } from '@/document/core/marker-commands'
import { SelectionStore } from '@/document/core/selection-store'
import type { Marker } from '@/document/records'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { startEdgeScroll } from '../viewport/edge-scroll'
import { frameToPixels, pixelsToFrame } from '../viewport/scale'
import { timelineView } from '../viewport/timeline-view'

const DRAG_THRESHOLD_PX = 3

/** Selects the marker and lets it go with the pointer; its new frame is written on release. */
export function startMarkerDrag(
  press: PointerEvent<HTMLElement>,
  marker: Marker,
  snap: (frame: number, length: number) => { snappedFrame: number },
): void {
  if (press.button !== 0) return
  press.stopPropagation()
  SelectionStore.getState().selectMarker(marker.id)
  const flag = parentOf(press.currentTarget)
  // Measured in scrolled content, so that 100 px of scrolling under a still pointer count as a
  // distance of 100.
  const startX = press.clientX + timelineView().scrollLeft
  let frame = marker.frame
  let hasMoved = false

  const move = ({ clientX }: { clientX: number }) => {
    const distance = clientX + timelineView().scrollLeft - startX
    // Latches: once the pointer has gone 3 px the drag stays on, even when it returns to its
    // start.
    hasMoved ||= Math.abs(distance) >= DRAG_THRESHOLD_PX
    if (!hasMoved) return
    const wanted = Math.max(0, marker.frame + Math.round(pixelsToFrame(distance)))
    frame = Math.max(0, Math.round(snap(wanted, marker.durationInFrames ?? 0).snappedFrame))
    flag.style.translate = `${frameToPixels(frame - marker.frame)}px`
  }
  const edges = startEdgeScroll(move)
  startTimelineDrag(press.pointerId, {
    move(event) {
      move(event)
      if (hasMoved) edges.follow(event)
    },
    end() {
      if (frame !== marker.frame) moveMarker(marker.id, frame)
    },
    leave() {
      edges.stop()
      flag.style.translate = ''
    },
  })
}
