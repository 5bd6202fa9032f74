/*
 * Turns pointer drags and arrow keys into a hue and an amount. Both go through moveBy, which
 * shifts the puck from its last place, keeps it within the rim and reports the tint live; finish
 * then ends the gesture with one commit or one cancel. Until then the place is held twice, in a
 * ref for the handlers and in state for drawing. Afterwards the props decide again where the puck
 * is.
 */
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import type { Point } from '@/base/geometry'
import { startPointerDrag } from '@/base/pointer-drag'
import { useTranslate } from '@/ui/kit/use-translate'
import './color-wheel.css'
import { puckOfTint, tintOfPuck, type WheelTint } from './wheel-geometry'

interface ColorWheelProps extends WheelTint {
  label: string
  /** While the puck is moved; a commit or a cancel follows. */
  onLiveChange(tint: WheelTint): void
  onCommit(tint: WheelTint): void
  onCancel(): void
  onReset(): void
}

const KEY_STEP = 0.02
const DRAG_THRESHOLD_PX = 2
const DIRECTIONS: Partial<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

/** Pulls the picture toward a hue. The puck follows the pointer from wherever it is pressed, with Alt at a tenth. */
export function ColorWheel({ label, hue, amount, ...handlers }: ColorWheelProps) {
  const { onLiveChange, onCommit, onCancel, onReset } = handlers
  const translate = useTranslate()
  /** Kept apart from the values, whose rounding would hold up slow moves. */
  const [moved, setMoved] = useState<Point | null>(null)
  // Several moves can come before the next render, and each must build on the one before it.
  const latest = useRef<Point | null>(null)
  const puck = moved ?? puckOfTint({ hue, amount })

  const moveBy = (x: number, y: number) => {
    const from = latest.current ?? puckOfTint({ hue, amount })
    const next = withinRim({ x: from.x + x, y: from.y + y })
    latest.current = next
    setMoved(next)
    onLiveChange(tintOfPuck(next, hue))
  }
  const finish = (isKept: boolean) => {
    const last = latest.current
    // Emptied before the callbacks, so a blur that follows a release finds nothing left to commit.
    latest.current = null
    setMoved(null)
    if (last && isKept) onCommit(tintOfPuck(last, hue))
    else if (last) onCancel()
  }

  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    const radius = event.currentTarget.clientWidth / 2
    let { clientX, clientY } = event
    startPointerDrag(event, {
      threshold: DRAG_THRESHOLD_PX,
      holder: event.currentTarget,
      everyMove(now) {
        // On a wheel with a radius of 80 px, 8 px move the puck by 0.1, or by 0.01 with Alt.
        const reach = radius * (now.altKey ? 10 : 1)
        moveBy((now.clientX - clientX) / reach, (now.clientY - clientY) / reach)
        // Measured from move to move, so pressing Alt halfway does not make the puck jump.
        clientX = now.clientX
        clientY = now.clientY
      },
      end: () => finish(true),
      cancel: () => finish(false),
    })
  }
  const pressKey = (event: KeyboardEvent) => {
    const direction = DIRECTIONS[event.key]
    const isReset = event.key === 'Delete' || event.key === 'Backspace'
    if (!direction && !isReset && event.key !== 'Escape') return
    // With no move under way Escape is left to whoever else listens.
    if (event.key === 'Escape' && !latest.current) return
    event.preventDefault()
    event.stopPropagation()
    // Delete drops an open move before the reset, or the release of the arrow key would commit it
    // afterwards.
    if (!direction) finish(false)
    if (isReset) onReset()
    const step = KEY_STEP * (event.shiftKey ? 5 : event.altKey ? 0.1 : 1)
    if (direction) moveBy(direction.x * step, direction.y * step)
  }

  const shown = tintOfPuck(puck, hue)
  return (
    <div
      className="quobrix-color-wheel"
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(100 * shown.amount)}
      aria-valuetext={translate('editor.colorPanel.wheelValue', {
        hue: Math.round(shown.hue),
        amount: Math.round(100 * shown.amount),
      })}
      onPointerDown={press}
      onDoubleClick={onReset}
      onKeyDown={pressKey}
      onKeyUp={(event) => DIRECTIONS[event.key] && finish(true)}
      onBlur={() => finish(true)}
    >
      <i style={{ left: `${50 + 50 * puck.x}%`, top: `${50 + 50 * puck.y}%` }} />
    </div>
  )
}

function withinRim({ x, y }: Point): Point {
  // Inside the rim the divisor is 1 and nothing changes; 1.2, 1.6 has length 2 and becomes 0.6,
  // 0.8, in the same direction.
  const reach = Math.max(1, Math.hypot(x, y))
  return { x: x / reach, y: y / reach }
}
