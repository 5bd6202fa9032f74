import type { Point } from '@/base/geometry'
import { takeNudge } from './layer-press'

interface CanvasKnobProps {
  /** px of the overlay. */
  at: Point
  /** How it looks. */
  kind: 'key' | 'handle' | 'vertex' | 'centre' | 'turn'
  /** What it is, for the keyboard and for those who hear the page. */
  label: string
  name: string
  isSelected?: boolean
  cursor?: string
  onPress(press: PointerEvent): void
  /** An arrow key moves it by so many px of the canvas. */
  onNudge?(way: Point): void
  onKeyDown?(event: React.KeyboardEvent<HTMLElement>): void
  onDoubleClick?(): void
}

/** A point on the canvas that the pointer or the arrow keys move. */
export function CanvasKnob({
  at,
  kind,
  label,
  name,
  isSelected = false,
  cursor,
  onPress,
  onNudge,
  onKeyDown,
  onDoubleClick,
}: CanvasKnobProps) {
  return (
    <button
      type="button"
      className="quobrix-knob"
      data-kind={kind}
      data-knob={name}
      data-selected={isSelected || undefined}
      aria-label={label}
      style={{ left: at.x, top: at.y, cursor }}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        event.preventDefault()
        event.stopPropagation()
        onPress(event.nativeEvent)
      }}
      // The keys stay with the editor.
      onMouseDown={(event) => event.preventDefault()}
      onKeyDown={(event) => {
        const way = onNudge && takeNudge(event)
        if (way) onNudge(way)
        else onKeyDown?.(event)
      }}
      onDoubleClick={(event) => {
        event.stopPropagation()
        onDoubleClick?.()
      }}
    />
  )
}
