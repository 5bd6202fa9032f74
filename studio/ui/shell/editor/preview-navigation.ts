/*
 * Turns wheel and middle-button input on the stage into zooming and scrolling. When the zoom
 * changes, the store's listener notes which point of the picture lies under the pointer, or in the
 * middle of the stage, while the old size is still laid out. Once the new `scale` is rendered, a
 * layout effect scrolls that point back to its place before anything is painted.
 */
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import type { Point } from '@/base/geometry'
import { startPointerDrag } from '@/base/pointer-drag'
import { PlaybackStore } from '@/document/core/playback-store'
import { stepPreviewZoom } from '@/render/preview/preview-zoom'

/** px of the wheel for one step; a notch turns further, a pinch less. */
const WHEEL_STEP = 40

/**
 * With Control or Command the wheel zooms at the pointer, and the middle button drags a large picture about. Zoomed
 * otherwise, the picture keeps its middle in view.
 */
export function usePreviewNavigation(stage: RefObject<HTMLElement>, scale: number): void {
  // Set only while a wheel step calls `zoom`, so the store's listener can tell it from a zoom made
  // elsewhere, for which it stays null.
  const pointer = useRef<Point | null>(null)
  /** A place of the window, and what share of the picture lies there. */
  const held = useRef<{ at: Point; share: Point } | null>(null)
  // An effect event sees the latest `scale`, so the listeners need not be attached again at each
  // zoom.
  const zoom = useEffectEvent((direction: 'in' | 'out') => stepPreviewZoom(direction, scale))

  useEffect(() => {
    const { current: area } = stage
    const stop = new AbortController()
    const { signal } = stop
    // Adds up small turns: three of -15 make -45 and zoom in by one step. A single turn of 120 is
    // also one step, as the sum then starts again at 0.
    let turned = 0
    const roll = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return
      event.preventDefault()
      turned += event.deltaY
      if (Math.abs(turned) < WHEEL_STEP) return
      pointer.current = { x: event.clientX, y: event.clientY }
      zoom(turned < 0 ? 'in' : 'out')
      pointer.current = null
      turned = 0
    }
    const pan = (press: PointerEvent) => {
      if (press.button !== 1) return
      // The scroll position at the press; each move is reckoned from it, so errors don't add up.
      const { scrollLeft, scrollTop } = area
      startPointerDrag(press, {
        move: ({ clientX, clientY }) =>
          area.scrollTo(scrollLeft + press.clientX - clientX, scrollTop + press.clientY - clientY),
      })
    }
    const keepFromScrolling = (press: MouseEvent) => press.button === 1 && press.preventDefault()
    // `passive: false` lets `roll` call `preventDefault`; otherwise the browser would zoom the
    // whole page.
    area.addEventListener('wheel', roll, { signal, passive: false })
    area.addEventListener('pointerdown', pan, { signal })
    area.addEventListener('mousedown', keepFromScrolling, { signal })
    const release = PlaybackStore.subscribe((now, before) => {
      if (now.zoom !== before.zoom) held.current = holdPicture(area, pointer.current)
    })
    return () => {
      stop.abort()
      release()
    }
  }, [stage])

  useLayoutEffect(() => {
    const { current: area } = stage
    const picture = area.firstElementChild?.getBoundingClientRect()
    // With a scale of 0 the held point is kept for a later run.
    if (!held.current || !picture || scale === 0) return
    const { at, share } = held.current
    held.current = null
    // If the point was a quarter across at 200 and the picture now starts at 100 and is 800 wide,
    // it lies at 300, so the stage scrolls by 100.
    area.scrollBy(
      picture.left + share.x * picture.width - at.x,
      picture.top + share.y * picture.height - at.y,
    )
  }, [stage, scale])
}

function holdPicture(area: HTMLElement, pointer: Point | null): { at: Point; share: Point } | null {
  const picture = area.firstElementChild?.getBoundingClientRect()
  if (!picture) return null
  const { left, top, width, height } = area.getBoundingClientRect()
  const at = pointer ?? { x: left + width / 2, y: top + height / 2 }
  const share = { x: (at.x - picture.left) / picture.width, y: (at.y - picture.top) / picture.height }
  return { at, share }
}
