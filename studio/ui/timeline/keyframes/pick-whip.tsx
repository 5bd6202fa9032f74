/*
 * Follows a pointer drag from a pressed element and reports what it is released on. The hook asks
 * its caller's resolveTarget at the press and at each move, marks the element found with an
 * attribute, and keeps the line's geometry in state. At the release it calls onCommit or onReject,
 * or neither where nothing was found. PickWhipLine draws that state as a curve in a portal on the
 * body, so the hook's drag must be handed to it.
 */
import { type PointerEvent as ReactPointerEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { startPointerDrag } from '@/base/pointer-drag'
import './pick-whip.css'

interface Bounds {
  left: number
  top: number
  right: number
  bottom: number
}

/** A line from where it was picked up to the pointer, in the window. */
export interface PickWhipDrag {
  /**
   * All four are client coordinates, as pointer events and getBoundingClientRect give them.
   */
  startX: number
  startY: number
  currentX: number
  currentY: number
  /** What lies under the pointer, valid or not. */
  candidate: HTMLElement | null
  clipBounds: Bounds
  /**
   * There are three states: valid, rejected with a message, and neither, where nothing lies under
   * the pointer. Each has its own colour in the curve.
   */
  presentation: { valid: boolean; rejectionMessage: string | null }
}

/** What the pointer is over: something to take, or why it cannot be. */
export type PickWhipTarget<Target> =
  { element: HTMLElement; target: Target } | { element: HTMLElement; rejection: string }

interface PickWhipOptions<Target, Origin> {
  /** Set on what can be taken while the pointer is over it. */
  hoverAttribute: string
  rejectionHoverAttribute: string
  /**
   * Null means that there is nothing to take or to reject at this point; a release there ends the
   * drag without a callback.
   */
  resolveTarget(x: number, y: number, origin: Origin): PickWhipTarget<Target> | null
  onCommit(origin: Origin, target: Target, release: PointerEvent): void
  onReject(origin: Origin, message: string): void
}

/** Drags a line from one row to another, which it names at the release. */
export function usePickWhipDrag<Target, Origin = unknown>(options: PickWhipOptions<Target, Origin>) {
  const [drag, setDrag] = useState<PickWhipDrag | null>(null)
  // A drag outlives the render it began in. Its handlers read the options through this ref, so
  // they call the callbacks of the latest render.
  const latest = useRef(options)
  latest.current = options

  const begin = (press: ReactPointerEvent<HTMLElement>, origin: Origin) => {
    if (press.button !== 0) return
    press.preventDefault()
    press.stopPropagation()
    const { left, top, width, height } = press.currentTarget.getBoundingClientRect()
    // The line starts at the middle of the pressed element, wherever in it the press fell: a left
    // of 10 and a width of 20 give a startX of 20.
    const start = { startX: left + width / 2, startY: top + height / 2 }
    // Taken at the press and kept for the whole drag.
    const clipBounds = { left: 0, top: 0, right: innerWidth, bottom: innerHeight }
    let found: PickWhipTarget<Target> | null = null
    // The last pointer event seen, handed to onCommit. Without a move it is still the press.
    let release = press.nativeEvent

    // Both attributes come off the old element before the new one is marked, so no more than one
    // element carries a mark from this drag. Passing null only clears.
    const mark = (next: PickWhipTarget<Target> | null) => {
      const { hoverAttribute, rejectionHoverAttribute } = latest.current
      found?.element.removeAttribute(hoverAttribute)
      found?.element.removeAttribute(rejectionHoverAttribute)
      found = next
      if (next) {
        next.element.setAttribute('rejection' in next ? rejectionHoverAttribute : hoverAttribute, 'true')
      }
    }
    const show = (event: { clientX: number; clientY: number }) => {
      const { clientX: currentX, clientY: currentY } = event
      // This must come first: mark sets found, from which the message and the state below are
      // read.
      mark(latest.current.resolveTarget(currentX, currentY, origin))
      const rejectionMessage = found && 'rejection' in found ? found.rejection : null
      setDrag({
        ...start,
        currentX,
        currentY,
        candidate: found?.element ?? null,
        clipBounds,
        presentation: { valid: found !== null && rejectionMessage === null, rejectionMessage },
      })
    }
    // Shows the line and marks a target at the press, before the pointer has moved.
    show(press)
    startPointerDrag(press, {
      move(event) {
        release = event
        show(event)
      },
      end() {
        // Decided by what the last show found; nothing is looked up again at the release. The
        // leave handler clears found, so it cannot be read after that.
        if (!found) return
        if ('rejection' in found) latest.current.onReject(origin, found.rejection)
        else latest.current.onCommit(origin, found.target, release)
      },
      leave() {
        mark(null)
        setDrag(null)
      },
    })
  }
  return { drag, begin }
}

/** Over everything, without a pointer of its own. */
export function PickWhipLine({ drag }: { drag: PickWhipDrag | null }) {
  if (!drag) return null
  const { path, color, clipWidth, clipHeight } = pickWhipCurve({ ...drag, ...drag.presentation })
  return createPortal(
    <svg className="quobrix-pick-whip-line" width={clipWidth} height={clipHeight} aria-hidden="true">
      <path d={path} stroke={color} />
      <circle cx={drag.currentX} cy={drag.currentY} r={3} fill={color} />
    </svg>,
    document.body,
  )
}

function pickWhipCurve({
  startX,
  startY,
  currentX,
  currentY,
  clipBounds: { left, top, right, bottom },
  valid,
  rejectionMessage,
}: Pick<PickWhipDrag, 'startX' | 'startY' | 'currentX' | 'currentY' | 'clipBounds'> &
  PickWhipDrag['presentation']): { path: string; color: string; clipWidth: number; clipHeight: number } {
  // How far the curve's handles reach sideways, to the right from the start and to the left from
  // the pointer. Ends 200 px apart give 90; ends 40 px apart would give 18, so the minimum of 48
  // keeps the bend visible.
  const reach = Math.max(48, 0.45 * Math.abs(currentX - startX))
  return {
    path: `M ${startX} ${startY} C ${startX + reach} ${startY}, ${currentX - reach} ${currentY}, ${currentX} ${currentY}`,
    color: valid ? 'rgb(251 146 60)' : rejectionMessage ? 'rgb(248 113 113)' : 'rgb(148 163 184)',
    clipWidth: Math.max(0, right - left),
    clipHeight: Math.max(0, bottom - top),
  }
}
