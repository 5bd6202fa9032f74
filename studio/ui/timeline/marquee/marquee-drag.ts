/*
 * Draws a selection frame over the tracks and selects the clips that it meets. Each pointer move
 * or edge scroll works out the frame anew, asks an interval index for the clips in each crossed
 * row, and marks them through showTouched. The selection itself is left alone until release, when
 * linked clips are added if that is enabled and the ids kept from the press are merged in.
 */
import type { PointerEvent } from 'react'
import { dataOf } from '@/base/known-elements'
import { startPointerDrag } from '@/base/pointer-drag'
import { queryIntervalIndex } from '@/document/core/interval-index'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TIMELINE_ITEM } from '@/editing/interaction/timeline-marks'
import { readTrackRows } from '@/editing/interaction/track-rows'
import { startEdgeScroll } from '../viewport/edge-scroll'
import { pixelsToFrame } from '../viewport/scale'
import { contentX } from '../viewport/timeline-view'
import { MarqueeStore } from './marquee-store'

const DRAG_THRESHOLD_PX = 3

/**
 * Pressed on an empty place of the tracks: a frame selects the clips that it touches, a plain click selects none. With
 * Shift or Control held the selection grows. The frame is drawn in the coordinates of the scrolling pane.
 */
export function startMarquee(press: PointerEvent<HTMLElement>, frame: HTMLElement): void {
  const pane = press.currentTarget
  const { tracks } = ItemsStore.getState()
  // The rows are read once, at the press, and serve the whole drag; the clips in them are read
  // afresh at each draw.
  const { rows } = readTrackRows(tracks)
  // With the pane's top at 200 and a scroll of 50, a pointer at 300 gives y = 300 - 200 + 50 =
  // 150.
  const toPane = ({ clientX, clientY }: { clientX: number; clientY: number }) => ({
    x: contentX(clientX),
    y: clientY - pane.getBoundingClientRect().top + pane.scrollTop,
  })
  const start = toPane(press)
  // Empty unless a key is held, which is why a release without a drawn frame clears the selection.
  const kept =
    press.shiftKey || press.ctrlKey || press.metaKey ? SelectionStore.getState().selectedItemIds : []
  let touched: string[] = []
  let isDrawn = false

  const draw = (event: PointerEvent | globalThis.PointerEvent) => {
    const { x, y } = toPane(event)
    isDrawn ||= Math.hypot(x - start.x, y - start.y) >= DRAG_THRESHOLD_PX
    if (!isDrawn) return
    const [left, right] = [Math.min(start.x, x), Math.max(start.x, x)]
    const [top, bottom] = [Math.min(start.y, y), Math.max(start.y, y)]
    Object.assign(frame.style, {
      display: 'block',
      transform: `translate(${left}px, ${top}px)`,
      width: `${right - left}px`,
      height: `${bottom - top}px`,
    })
    const { itemsByTrackId } = ItemsStore.getState()
    const range = { start: pixelsToFrame(left), end: pixelsToFrame(right) }
    // Both comparisons are strict. A flat frame at y 50 meets a row from 40 to 80, but a frame
    // that ends at 40 does not.
    touched = rows
      .filter((row) => row.top < bottom && row.bottom > top)
      .flatMap((row) => queryIntervalIndex(itemsByTrackId.get(row.trackId), range))
      .map((item) => item.id)
    showTouched(touched)
  }
  const edges = startEdgeScroll(draw)
  startPointerDrag(press, {
    move(event) {
      draw(event)
      if (isDrawn) edges.follow(event)
    },
    end() {
      const { items } = ItemsStore.getState()
      const { linkedSelectionEnabled } = useTimelineStore.getState()
      const ids = linkedSelectionEnabled ? expandToLinkGroups(items, touched) : touched
      // The set keeps a clip that was both selected before and touched now from being listed
      // twice.
      SelectionStore.getState().selectItems([...new Set([...kept, ...ids])])
    },
    leave() {
      edges.stop()
      frame.style.display = 'none'
      showTouched([])
    },
  })
}

/** Drawn clips are marked directly; canvases read the store. */
function showTouched(itemIds: readonly string[]): void {
  const next = new Set(itemIds)
  const { itemIds: shown } = MarqueeStore.getState()
  // Equal size and every id already shown mean the same set, so moves that change nothing skip the
  // search through the document and the write to the store.
  if (next.size === shown.size && itemIds.every((id) => shown.has(id))) return
  for (const clip of document.querySelectorAll<HTMLElement>(TIMELINE_ITEM)) {
    clip.toggleAttribute('data-marquee', next.has(dataOf(clip, 'itemId')))
  }
  MarqueeStore.setState({ itemIds: next })
}
