import type { PointerEvent as ReactPointerEvent } from 'react'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { KeyframeEditorStore } from './editor-store'

const DRAG_THRESHOLD_PX = 3

export function startKeyMarquee(press: ReactPointerEvent<HTMLElement>, frame: HTMLElement): void {
  const { selectedIds, selectKeys } = KeyframeEditorStore.getState()
  const idOf = (key: HTMLElement) => key.dataset.motionKeyframeId!
  startMarquee(press, frame, {
    isSelected: (key) => selectedIds.has(idOf(key)),
    select: (keys) => selectKeys(keys.map(idOf)),
  })
}

/** Pressed beside the keys: a frame selects those that it holds, a plain click none; with Shift more. */
export function startMarquee(
  press: ReactPointerEvent<HTMLElement>,
  frame: HTMLElement,
  selection: { isSelected(key: HTMLElement): boolean; select(keys: HTMLElement[]): void },
): void {
  if (press.button !== 0) return
  const pane = press.currentTarget
  const keys = [...pane.querySelectorAll<HTMLElement>('[data-motion-keyframe-id]:not(:disabled)')]
  const origin = pane.getBoundingClientRect()
  const startScroll = pane.scrollTop
  const kept = new Set(press.shiftKey ? keys.filter(selection.isSelected) : [])
  let touched: HTMLElement[] = []
  let isDrawn = false

  startTimelineDrag(press.pointerId, {
    move({ clientX, clientY }) {
      isDrawn ||= Math.hypot(clientX - press.clientX, clientY - press.clientY) >= DRAG_THRESHOLD_PX
      if (!isDrawn) return
      const startY = press.clientY + startScroll - pane.scrollTop
      const [left, right] = [Math.min(press.clientX, clientX), Math.max(press.clientX, clientX)]
      const [top, bottom] = [Math.min(startY, clientY), Math.max(startY, clientY)]
      Object.assign(frame.style, {
        display: 'block',
        translate: `${left - origin.left}px ${top - origin.top + pane.scrollTop}px`,
        width: `${right - left}px`,
        height: `${bottom - top}px`,
      })
      touched = []
      for (const key of keys) {
        const box = key.getBoundingClientRect()
        const [x, y] = [box.left + box.width / 2, box.top + box.height / 2]
        const isInside = x >= left && x <= right && y >= top && y <= bottom
        key.dataset.marqueeSelected = String(isInside || kept.has(key))
        if (isInside) touched.push(key)
      }
    },
    end: () => selection.select([...kept, ...touched]),
    leave() {
      frame.style.display = 'none'
      for (const key of keys) delete key.dataset.marqueeSelected
    },
  })
}
