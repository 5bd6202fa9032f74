import type { MouseEvent, PointerEvent } from 'react'
import type { Point } from '@/base/geometry'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { boxStyle, strokedBox } from './gizmo-box'
import { takeNudge } from './layer-press'
import type { OverlayView } from './overlay-mapping'

const STACKING_ORDER = 5

interface SelectableItemBoxProps {
  item: TimelineItem
  transform: ItemTransform
  view: OverlayView
  isSelected: boolean
  /** Above the boxes of other layers. */
  isRaised?: boolean
  /** Why the layer cannot be moved. */
  blockedLabel?: string
  onPress(event: PointerEvent<HTMLElement>): void
  onDoubleClick?(event: MouseEvent<HTMLElement>): void
  /** Of a selected layer that can be moved, px of the canvas. */
  onNudge?(way: Point): void
}

/** Where the pointer finds a layer on the canvas. */
export function SelectableItemBox({
  item,
  transform,
  view,
  isSelected,
  isRaised = false,
  blockedLabel,
  onPress,
  onDoubleClick,
  onNudge,
}: SelectableItemBoxProps) {
  const strokeWidth = item.type === 'shape' ? (item.strokeWidth ?? 0) : 0
  return (
    <button
      type="button"
      className="quobrix-item-box"
      style={{
        ...boxStyle(strokedBox(transform, strokeWidth), view),
        zIndex: STACKING_ORDER + Number(isRaised),
      }}
      data-gizmo="selectable-item"
      data-item-id={item.id}
      data-selected={isSelected || undefined}
      data-translate-blocked={blockedLabel && ''}
      tabIndex={isSelected && onNudge ? 0 : -1}
      aria-label={blockedLabel ?? item.label}
      title={blockedLabel}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        event.preventDefault()
        event.stopPropagation()
        onPress(event)
      }}
      onKeyDown={(event) => {
        const way = onNudge && takeNudge(event)
        if (way) onNudge(way)
      }}
      // The keys stay with the editor.
      onMouseDown={(event) => event.preventDefault()}
      onDoubleClick={(event) => {
        event.stopPropagation()
        onDoubleClick?.(event)
      }}
    />
  )
}
