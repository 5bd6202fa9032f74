/*
 * Selects keys by drawing a frame over them. startKeyMarquee ties the drag to the editor's
 * selection by key names, while startMarqueeOverKeys works on buttons and leaves their meaning to
 * the caller. The buttons are marked during the drag, and the selection is set at its end. A
 * button for several keys must have been registered through standFor, or keyframeIdsOf reads the
 * single name written on it.
 */
import type { PointerEvent as ReactPointerEvent } from 'react'
import { dataOf } from '@/base/known-elements'
import { startPointerDrag } from '@/base/pointer-drag'
import { KeyframeEditorStore } from './editor-store'

const DRAG_THRESHOLD_PX = 3

export function startKeyMarquee(press: ReactPointerEvent<HTMLElement>, frame: HTMLElement): void {
  const { selectedIds, selectKeys } = KeyframeEditorStore.getState()
  // Keys beside the view have no button.
  const kept = press.shiftKey ? selectedIds : []
  startMarqueeOverKeys(press, frame, {
    // A button for several keys counts as selected when all of them are.
    isSelected: (key) => keyframeIdsOf(key).every((id) => selectedIds.has(id)),
    select: (keys) => selectKeys([...new Set([...kept, ...keys.flatMap(keyframeIdsOf)])]),
  })
}

/** Of the buttons that stand for several keys: too many to be written on them. */
const clusters = new WeakMap<HTMLElement, readonly string[]>()

/** For the `ref` of a key's button. */
export function standFor(ids: readonly string[]) {
  return (key: HTMLElement | null) => void (key && clusters.set(key, ids))
}

export function keyframeIdsOf(key: HTMLElement): readonly string[] {
  return clusters.get(key) ?? [dataOf(key, 'motionKeyframeId')]
}

/** Pressed beside the keys: a frame selects those that it holds, a plain click none; with Shift more. */
export function startMarqueeOverKeys(
  press: ReactPointerEvent<HTMLElement>,
  frame: HTMLElement,
  selection: { isSelected(key: HTMLElement): boolean; select(keys: HTMLElement[]): void },
): void {
  if (press.button !== 0) return
  const pane = press.currentTarget
  // Gathered once at the press; disabled buttons stay out.
  const keys = [...pane.querySelectorAll<HTMLElement>('[data-motion-keyframe-id]:not(:disabled)')]
  const origin = pane.getBoundingClientRect()
  const startScroll = pane.scrollTop
  const kept = new Set(press.shiftKey ? keys.filter(selection.isSelected) : [])
  let touched: HTMLElement[] = []
  const select = () => selection.select([...kept, ...touched])

  startPointerDrag(press, {
    threshold: DRAG_THRESHOLD_PX,
    move({ clientX, clientY }) {
      // The start sticks to the content: pressed at 300 and scrolled down by 40, it lies at 260.
      const startY = press.clientY + startScroll - pane.scrollTop
      const [left, right] = [Math.min(press.clientX, clientX), Math.max(press.clientX, clientX)]
      const [top, bottom] = [Math.min(startY, clientY), Math.max(startY, clientY)]
      Object.assign(frame.style, {
        display: 'block',
        translate: `${left - origin.left}px ${top - origin.top + pane.scrollTop}px`,
        width: `${right - left}px`,
        height: `${bottom - top}px`,
      })
      // Built anew with each move, so keys the frame has left drop out.
      touched = []
      for (const key of keys) {
        const box = key.getBoundingClientRect()
        // The centre decides, not an overlap at the edge.
        const [x, y] = [box.left + box.width / 2, box.top + box.height / 2]
        const isInside = x >= left && x <= right && y >= top && y <= bottom
        key.dataset.marqueeSelected = String(isInside || kept.has(key))
        if (isInside) touched.push(key)
      }
    },
    end: select,
    click: select,
    // The marks go, as the selection shows from here on.
    leave() {
      frame.style.display = 'none'
      for (const key of keys) delete key.dataset.marqueeSelected
    },
  })
}
