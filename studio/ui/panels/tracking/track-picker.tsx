import { type PointerEvent, useEffect, useRef, useState } from 'react'
import type { Point, Rect } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { CanvasEditingStore } from '@/render/gizmos/canvas-editing-store'
import { clientToCanvasPoint, type OverlayView, overlayViewScale } from '@/render/gizmos/overlay-mapping'
import { useTranslate } from '@/ui/kit/use-translate'
import { trackOnClip } from './footage-actions'
import './track-picker.css'

/** px of the canvas. A smaller box is a click that slipped. */
const SMALLEST_BOX = 8

/** Lies over the picture while something in it is chosen to be tracked. */
export function TrackPicker(view: OverlayView) {
  const editing = useStore(CanvasEditingStore, (state) => state.editing)
  return editing?.kind === 'trackPick' ? (
    <PickOverlay
      key={`${editing.itemId} ${editing.pick}`}
      clipId={editing.itemId}
      pick={editing.pick}
      view={view}
    />
  ) : null
}

function PickOverlay({ clipId, pick, view }: { clipId: string; pick: 'point' | 'box'; view: OverlayView }) {
  const translate = useTranslate()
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
    const { width, height } = view.projectSize
    const drawn = boxBetween(start.current, placeOf(event))
    start.current = null
    setBox(null)
    if (pick === 'box' && Math.min(drawn.width, drawn.height) < SMALLEST_BOX) return
    stopEditing()
    const place = { x: drawn.x - width / 2, y: drawn.y - height / 2 }
    if (pick === 'point') void trackOnClip(clipId, 'point', place)
    else void trackOnClip(clipId, 'object', { ...drawn, ...place })
  }
  return (
    <button
      ref={overlay}
      type="button"
      className="quobrix-track-picker"
      aria-label={translate(pick === 'point' ? 'editor.trackFollow.picking' : 'tracking.drawBox')}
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
      <span>{translate(pick === 'point' ? 'editor.trackFollow.picking' : 'tracking.drawBox')}</span>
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
