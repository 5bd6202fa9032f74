import type { PointerEvent, ReactNode } from 'react'
import { boxMatrixOf, placePoint } from '@/animation/values/box-matrix'
import type { Rect } from '@/base/geometry'
import type { ItemTransform } from '@/document/records'
import type { CropEdge } from './crop-drag'
import { boxStyle } from './gizmo-box'
import { type CompassSide, type OverlayView, overlayViewScale, rotatedResizeCursor } from './overlay-mapping'

export type FrameHandle = CompassSide | 'rotate'

const CORNERS: readonly CompassSide[] = ['nw', 'ne', 'se', 'sw']
const EDGE_OF_SIDE = { n: 'top', e: 'right', s: 'bottom', w: 'left' } as const satisfies Record<
  string,
  CropEdge
>
/** px of the screen. On shorter sides a handle would cover the corners. */
const SHORTEST_SIDE_WITH_HANDLE = 32
/** px of the screen from the top edge, as in the style sheet. */
const TURN_HANDLE_DISTANCE = 24
/** px of the screen beside the picture, past which the preview cuts a handle off. */
const ROOM_BESIDE_PICTURE = 10

interface LayerFrameProps {
  itemId: string
  name?: string
  transform: ItemTransform
  view: OverlayView
  /** It has no handles then. */
  isLocked: boolean
  /** The sides that can be stretched. */
  sides: readonly ('n' | 'e' | 's' | 'w')[]
  /** What shows of a cropped picture, px of the canvas from the corner of the box; its edges can be dragged. */
  cropRect: Rect | null
  onHandlePress(handle: FrameHandle, event: PointerEvent<HTMLElement>): void
  onCropPress?(edge: CropEdge, event: PointerEvent<HTMLElement>): void
  children?: ReactNode
}

/** The frame around the selected layer with its handles. */
export function LayerFrame({
  itemId,
  name = 'layer-frame',
  transform,
  view,
  isLocked,
  sides,
  cropRect,
  onHandlePress,
  onCropPress,
  children,
}: LayerFrameProps) {
  const scale = overlayViewScale(view)
  const hasRoom = (side: string) =>
    (side === 'n' || side === 's' ? transform.width : transform.height) * scale >= SHORTEST_SIDE_WITH_HANDLE
  const handle = (side: CompassSide) => (
    <div
      key={side}
      data-handle={side}
      style={{ cursor: rotatedResizeCursor(side, transform.rotation) }}
      onPointerDown={(event) => pressed(event) && onHandlePress(side, event)}
    />
  )
  const frame = { 'data-gizmo': name, 'data-item-id': itemId, style: boxStyle(transform, view) }
  if (isLocked) return <div className="quobrix-layer-frame" {...frame} />
  return (
    <div className="quobrix-layer-frame" {...frame}>
      <div
        data-handle="rotate"
        data-inside={isTurnHandleCutOff(transform, view) || undefined}
        onPointerDown={(event) => pressed(event) && onHandlePress('rotate', event)}
      />
      {cropRect && (
        <div
          className="quobrix-crop-frame"
          style={{
            left: cropRect.x * scale,
            top: cropRect.y * scale,
            width: cropRect.width * scale,
            height: cropRect.height * scale,
          }}
        >
          {(['n', 'e', 's', 'w'] as const).filter(hasRoom).map((side) => (
            <div
              key={side}
              data-crop-edge={EDGE_OF_SIDE[side]}
              style={{ cursor: rotatedResizeCursor(side, transform.rotation) }}
              onPointerDown={(event) => pressed(event) && onCropPress?.(EDGE_OF_SIDE[side], event)}
            />
          ))}
        </div>
      )}
      {sides.filter(hasRoom).map(handle)}
      {CORNERS.map(handle)}
      {children}
    </div>
  )
}

/** Above a layer that fills the picture it would lie outside the preview. */
function isTurnHandleCutOff(transform: ItemTransform, view: OverlayView): boolean {
  const scale = overlayViewScale(view)
  const height = transform.height * scale
  if (height < 3 * TURN_HANDLE_DISTANCE) return false
  const { x, y } = placePoint(boxMatrixOf(transform), { x: 0, y: -0.5 - TURN_HANDLE_DISTANCE / height })
  const { width: pictureWidth, height: pictureHeight } = view.playerSize
  return (
    Math.abs(x * scale) > pictureWidth / 2 + ROOM_BESIDE_PICTURE ||
    Math.abs(y * scale) > pictureHeight / 2 + ROOM_BESIDE_PICTURE
  )
}

function pressed(event: PointerEvent<HTMLElement>): boolean {
  if (event.button !== 0) return false
  event.preventDefault()
  event.stopPropagation()
  return true
}
