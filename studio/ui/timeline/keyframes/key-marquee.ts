import type { PointerEvent as ReactPointerEvent } from 'react'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { KeyframeEditorStore } from './editor-store'

const DRAG_THRESHOLD_PX = 3

/** Pressed beside the keys: a frame selects those that it holds, a plain click none; with Shift more. */
export function startKeyMarquee(press: ReactPointerEvent<HTMLElement>, frame: HTMLElement): void {
  if (press.button !== 0) return
  const pane = press.currentTarget
  const keys = [...pane.querySelectorAll<HTMLElement>('[data-motion-keyframe-id]:not(:disabled)')]
  const origin = pane.getBoundingClientRect()
  const startScroll = pane.scrollTop
  const { selectedIds, selectKeys } = KeyframeEditorStore.getState()
  const kept = press.shiftKey ? [...selectedIds] : []
  let touched: string[] = []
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
        key.dataset.marqueeSelected = String(isInside || kept.includes(key.dataset.motionKeyframeId!))
        if (isInside) touched.push(key.dataset.motionKeyframeId!)
      }
    },
    end: () => selectKeys([...kept, ...touched]),
    leave() {
      frame.style.display = 'none'
      for (const key of keys) delete key.dataset.marqueeSelected
    },
  })
}
