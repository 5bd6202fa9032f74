import { type PointerEvent, useEffect, useRef, useState } from 'react'
import type { Point, Rect } from '@/base/geometry'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { clientToCanvasPoint, type OverlayView, overlayViewScale } from '@/ui/canvas/overlay-mapping'
import './pick-overlay.css'

/** px of the canvas. A smaller box is a click that slipped. */
const SMALLEST_BOX = 8

interface PickOverlayProps {
  pick: 'point' | 'box'
  /** What is to be done, shown over the picture. */
  label: string
  view: OverlayView
  /** px of the canvas from its top left corner; a point has no size. */
  onPick(drawn: Rect): void
}

/** Takes a point or a box of the picture, and ends the editing on the canvas with it. */
export function PickOverlay({ pick, label, view, onPick }: PickOverlayProps) {
  const overlay = useRef<HTMLButtonElement>(null)
  const start = useRef<Point | null>(null)
  const [box, setBox] = useState<Rect | null>(null)
  const scale = overlayViewScale(view)
  const { stopEditing } = CanvasEditingStore.getState()

  useEffect(() => overlay.current?.focus(), [])

  const placeOf = ({ clientX, clientY, currentTarget }: PointerEvent<HTMLElement>): Point => {
    const { left, top } = currentTarget.getBoundingClientRect()
    return clientToCanvasPoint(clientX, clientY, { ...view, origin: { x: left, y: top } })
  }
  const finish = (event: PointerEvent<HTMLElement>) => {
    if (!start.current) return
    const drawn = boxBetween(start.current, placeOf(event))
    start.current = null
    setBox(null)
    if (pick === 'box' && Math.min(drawn.width, drawn.height) < SMALLEST_BOX) return
    stopEditing()
    onPick(drawn)
  }
  return (
    <button
      ref={overlay}
      type="button"
      className="quobrix-pick-overlay"
      aria-label={label}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        start.current = placeOf(event)
      }}
      onPointerMove={(event) => {
        if (start.current && pick === 'box') setBox(boxBetween(start.current, placeOf(event)))
      }}
      onPointerUp={finish}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.stopPropagation()
        stopEditing()
      }}
    >
      <span>{label}</span>
      {box && (
        <i
          style={{
            left: box.x * scale,
            top: box.y * scale,
            width: box.width * scale,
            height: box.height * scale,
          }}
        />
      )}
    </button>
  )
}

function boxBetween(one: Point, other: Point): Rect {
  return {
    x: Math.min(one.x, other.x),
    y: Math.min(one.y, other.y),
    width: Math.abs(one.x - other.x),
    height: Math.abs(one.y - other.y),
  }
}
