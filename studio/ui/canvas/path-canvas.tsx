/*
 * Lays one focusable canvas over the picture, paints the edited path on it and turns pointer
 * events into places and hits. It keeps only the hovered handle itself; the path, selection and
 * marquee come from the parent, which decides what a press, double click or key does. Painting and
 * hit testing both count px of the overlay from the picture's corner, so the margin has to be
 * added in one and taken off in the other.
 */
import { type KeyboardEvent, useLayoutEffect, useState } from 'react'
import { onCanvasesLost } from '@/base/canvas-loss'
import type { Point } from '@/base/geometry'
import { useElement } from '@/base/use-element'
import type { OverlayView } from './overlay-mapping'
import { drawEditedPath, hitTestPathHandles, type PathHit, type ShownPath } from './path-drawing'

/** px around the picture, where vertices may lie too. */
const MARGIN = 40
/**
 * Wider than the drawn knobs, so a near miss still takes hold; edges of the path are found with
 * the same reach.
 */
export const HIT_RADIUS = 9

interface PathCanvasProps {
  path: Omit<ShownPath, 'hovered'>
  /** A moved layer takes its path along. */
  itemId?: string
  view: OverlayView
  label: string
  /** A frame that is being drawn, px of the overlay. */
  marquee?: { from: Point; to: Point } | null
  /** Points are px of the overlay. */
  onPress(press: PointerEvent, at: Point, hit: PathHit | null): void
  onDoubleClick(at: Point, hit: PathHit | null): void
  onKeyDown(event: KeyboardEvent<HTMLElement>): void
}

/** Takes the whole picture while a path is drawn or edited; the keys go to the path, too. */
export function PathCanvas({
  path,
  itemId,
  view,
  label,
  marquee,
  onPress,
  onDoubleClick,
  onKeyDown,
}: PathCanvasProps) {
  const canvas = useElement<HTMLCanvasElement>()
  const [hovered, setHovered] = useState<PathHit | null>(null)
  const width = view.playerSize.width + 2 * MARGIN
  const height = view.playerSize.height + 2 * MARGIN

  // Takes the focus once on mounting, so keys work before the first press.
  useLayoutEffect(() => canvas.current?.focus({ preventScroll: true }), [])
  // Has no dependency list, so it repaints after each render, whatever changed. The function
  // returned by onCanvasesLost serves as the cleanup before the next run.
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    const paint = () => {
      const { devicePixelRatio: ratio } = window
      // Setting the size clears the canvas and resets its state, so the transform has to follow
      // it. Zero then lies at the picture's corner, 40 px in, and drawing stays sharp on dense
      // screens.
      context.canvas.width = Math.round(width * ratio)
      context.canvas.height = Math.round(height * ratio)
      context.setTransform(ratio, 0, 0, ratio, MARGIN * ratio, MARGIN * ratio)
      drawEditedPath(context, { ...path, hovered })
      if (marquee) drawMarquee(context, marquee)
    }
    paint()
    return onCanvasesLost(paint)
  })

  const placeOf = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const { left, top } = canvas.current.getBoundingClientRect()
    // With the canvas at 60 in the window, a pointer at 110 is 110 - 60 - 40 = 10 px into the
    // picture.
    return { x: clientX - left - MARGIN, y: clientY - top - MARGIN }
  }
  const hitAt = (point: Point) => hitTestPathHandles(path, point, HIT_RADIUS)
  return (
    <canvas
      ref={canvas}
      className="quobrix-path-canvas"
      data-gizmo="path"
      data-item-id={itemId}
      aria-label={label}
      tabIndex={0}
      style={{ left: -MARGIN, top: -MARGIN, width, height, cursor: hovered ? 'pointer' : 'crosshair' }}
      onPointerDown={(event) => {
        // Other buttons are left to bubble; the main one is stopped here, so elements further up
        // do not act on the same press.
        if (event.button !== 0) return
        event.preventDefault()
        event.stopPropagation()
        event.currentTarget.focus({ preventScroll: true })
        const at = placeOf(event)
        onPress(event.nativeEvent, at, hitAt(at))
      }}
      onPointerMove={(event) => {
        // While a button is held the hover rests, so a drag past other points does not light them
        // up.
        if (event.buttons !== 0) return
        const hit = hitAt(placeOf(event))
        // Returning the last object for an equal hit lets React skip the render, and with it the
        // repaint.
        setHovered((last) => (last?.index === hit?.index && last?.type === hit?.type ? last : hit))
      }}
      onPointerLeave={() => setHovered(null)}
      onDoubleClick={(event) => {
        event.stopPropagation()
        const at = placeOf(event)
        onDoubleClick(at, hitAt(at))
      }}
      onKeyDown={onKeyDown}
    />
  )
}

function drawMarquee(context: CanvasRenderingContext2D, { from, to }: { from: Point; to: Point }): void {
  // Width or height is negative when dragging up or left; canvas rectangles cover the same area
  // then.
  const rect = [from.x, from.y, to.x - from.x, to.y - from.y] as const
  context.fillStyle = 'rgba(34, 211, 238, 0.12)'
  context.strokeStyle = '#22d3ee'
  context.lineWidth = 1
  context.fillRect(...rect)
  context.strokeRect(...rect)
}
