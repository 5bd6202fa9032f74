/*
 * Outlines each selected layer and draws one frame around them all, with a handle at each corner.
 * The group's box is worked out in px of the canvas from the transforms passed in, and multiplied
 * by the scale of the view for the screen. A press on a corner hands the items and that box to the
 * group scaling, which takes over the gesture.
 */
import { firstOf, lookUp } from '@/base/known-entries'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { boxStyle } from './gizmo-box'
import { beginGroupScale, type GizmoStage, groupBoxOf } from './layer-drags'
import { type OverlayView, overlayViewScale, rotatedResizeCursor } from './overlay-mapping'

const CORNERS = ['nw', 'ne', 'se', 'sw'] as const

interface GroupFrameProps {
  items: readonly TimelineItem[]
  transforms: ReadonlyMap<string, ItemTransform>
  view: OverlayView
  openStage(): GizmoStage
}

/** The frame around several selected layers, which its corners scale together. */
export function GroupFrame({ items, transforms, view, openStage }: GroupFrameProps) {
  const scale = overlayViewScale(view)
  const group = groupBoxOf(
    items.map(({ id }) => lookUp(transforms, id)),
    view,
  )
  return (
    <>
      {items.map(({ id }) => (
        <div
          key={id}
          className="quobrix-layer-outline"
          data-item-id={id}
          style={boxStyle(lookUp(transforms, id), view)}
        />
      ))}
      <div
        className="quobrix-layer-frame"
        data-gizmo="group-frame"
        data-item-id={firstOf(items).id}
        style={{
          left: group.x * scale,
          top: group.y * scale,
          width: group.width * scale,
          height: group.height * scale,
        }}
      >
        {CORNERS.map((side) => (
          <div
            key={side}
            data-handle={side}
            style={{ cursor: rotatedResizeCursor(side, 0) }}
            onPointerDown={({ button, nativeEvent }) => {
              if (button !== 0) return
              nativeEvent.preventDefault()
              // Keeps the press from handlers further up, which could take it for one on the
              // canvas.
              nativeEvent.stopPropagation()
              // The stage is opened at the press, while the box is the one last rendered, in px of
              // the canvas and not yet scaled.
              beginGroupScale(nativeEvent, items, group, openStage())
            }}
          />
        ))}
      </div>
    </>
  )
}
