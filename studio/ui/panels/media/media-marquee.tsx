/*
 * Lets a person drag a box over the media list to select cards. `startMediaMarquee` turns pointer
 * positions into content coordinates, reports the box to the caller and writes it to a store
 * shared by the whole module, from which `MediaMarquee` draws it. Which cards are hit is left to
 * `selectBetween`.
 */
import type { PointerEvent } from 'react'
import type { Point } from '@/base/geometry'
import { startPointerDrag } from '@/base/pointer-drag'
import { createStore } from '@/base/store'
import { useStore } from '@/base/use-store'

const DRAG_THRESHOLD_PX = 3

interface MarqueeState {
  active: boolean
  /** px of the scrolling content, as the rest. */
  startX: number
  startY: number
  currentX: number
  currentY: number
}

const MediaMarqueeStore = createStore<MarqueeState>(() => ({
  active: false,
  startX: 0,
  startY: 0,
  currentX: 0,
  currentY: 0,
}))

/** The box that is drawn over the cards. */
export function MediaMarquee() {
  const { active, startX, startY, currentX, currentY } = useStore(MediaMarqueeStore, (state) => state)
  if (!active) return null
  const style = {
    left: Math.min(startX, currentX),
    top: Math.min(startY, currentY),
    width: Math.abs(currentX - startX),
    height: Math.abs(currentY - startY),
  }
  return <div className="quobrix-media-marquee" style={style} />
}

/** Has the cards selected that the box touches; a plain click beside them selects none. */
export function startMediaMarquee(
  press: PointerEvent<HTMLElement>,
  selectBetween: (from: Point, to: Point) => void,
): void {
  // Kept now because `currentTarget` holds only while the press is being dispatched, and the drag
  // goes on after that.
  const list = press.currentTarget
  // With the list's left edge at 100 and 400 px scrolled, a pointer at 150 gives x = 450. Both are
  // read afresh for each event, so the start stays with the content when the list scrolls.
  const toContent = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
    const { left, top } = list.getBoundingClientRect()
    return { x: clientX - left + list.scrollLeft, y: clientY - top + list.scrollTop }
  }
  const start = toContent(press)
  // A box without size replaces the earlier selection at once, before any drag begins.
  selectBetween(start, start)
  startPointerDrag(press, {
    threshold: DRAG_THRESHOLD_PX,
    move(event) {
      const { x, y } = toContent(event)
      MediaMarqueeStore.setState({
        active: true,
        startX: start.x,
        startY: start.y,
        currentX: x,
        currentY: y,
      })
      // A drag may go any way, so the corners are sorted: from (50, 80) to (20, 100) gives (20,
      // 80) and (50, 100).
      const from = { x: Math.min(start.x, x), y: Math.min(start.y, y) }
      const to = { x: Math.max(start.x, x), y: Math.max(start.y, y) }
      selectBetween(from, to)
    },
    leave: () => MediaMarqueeStore.setState({ active: false }),
  })
}
