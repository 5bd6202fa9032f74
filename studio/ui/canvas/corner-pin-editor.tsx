/*
 * Draws the quad that a layer's corner pin makes and turns drags and nudges of its corners into
 * new pin offsets. The quad follows the preview override while there is one, else the pin
 * evaluated at the frame, and a mapping carries it from the layer's box to the screen. The way
 * back runs through pulled, which starts from the stored pin and the pointer's absolute place, so
 * the moves of one drag never add up. A drag hands its trial pins to startPropertyDrag and writes
 * on commit; a nudge writes at once.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import type { Point } from '@/base/geometry'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { CornerPin, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { writePropertyAtFrame } from '@/editing/keys/property-writer'
import { PIN_CORNERS, pinnedRegion, quadOf } from '@/render/layers/pinned-quad'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { CanvasKnob } from './canvas-knob'
import { useEditingKeys } from './editing-keys'
import type { GizmoScene } from './gizmo-scene'
import { useGizmoWorldTransform } from './gizmo-transforms'
import { layerBoxMapping } from './layer-mapping'
import { type OverlayView, overlayViewScale } from './overlay-mapping'
import { startPropertyDrag } from './property-drag'
import { sceneLayerMapping } from './scene-layer-mapping'

interface CornerPinEditorProps {
  item: TimelineItem
  /** Where a 3D layer stands. */
  gizmoScene: GizmoScene | null
  /** Of the timeline. */
  frame: number
  view: OverlayView
  openView(): OverlayView
}

/** The four corners of a picture, each pulled to where it belongs, until Enter or Escape. */
export function CornerPinEditor({ item, gizmoScene, frame, view, openView }: CornerPinEditorProps) {
  const keyframes = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  const tried = useStore(PreviewOverrideStore, ({ preview }) => preview[item.id]?.properties?.cornerPin)
  const { transform } = useGizmoWorldTransform(item, frame)
  useEditingKeys()
  // Evaluation counts frames from the start of the item, hence the subtraction.
  const stored = evaluateItemAtFrame(item, keyframes, frame - item.from, openTimelineCanvas().fps)
  // A 3D layer is mapped as a flat box as long as there is no scene for it.
  const mapping =
    item.threeD && gizmoScene ? sceneLayerMapping(gizmoScene, item, view) : layerBoxMapping(transform, view)
  const { width, height } = transform
  const region = pinnedRegion(stored, transform)
  const corners = quadOf(region, tried ?? stored.cornerPin)
  // The corners are px of the layer's box, while the mapping takes fractions of it.
  const shown = corners.map(({ x, y }) => mapping.toScreen([x / width, y / height]))
  const scale = overlayViewScale(view)

  /** The pin with one corner at a point of the canvas. */
  const pulled = (index: number, point: Point): CornerPin => {
    // The mapping works in px of the screen, so the canvas point is scaled first; the result is a
    // fraction of the layer's box.
    const [x, y] = mapping.toLayer({ x: point.x * scale, y: point.y * scale })
    const rest = quadOf(region)[index]!
    const pin = stored.cornerPin ?? AT_REST
    const { referenceWidth, referenceHeight } = pin
    // Offsets are kept in px of the reference size, so they are converted from the region's
    // present size. With a reference width of 1920 and a region 960 wide, a corner 48 px right of
    // its rest is stored as 96. A reference of 0 leaves px as they are.
    const offset = {
      x: rounded((x * width - rest.x) * (referenceWidth ? referenceWidth / region.width : 1)),
      y: rounded((y * height - rest.y) * (referenceHeight ? referenceHeight / region.height : 1)),
    }
    return { ...pin, [PIN_CORNERS[index]!]: offset }
  }
  // Both axes go into one undo step, and only the two values of the pulled corner are written.
  const store = (index: number, pin: CornerPin) => {
    const corner = PIN_CORNERS[index]!
    runHistoryCommand('UPDATE_ITEM', () => {
      for (const axis of ['x', 'y'] as const) {
        // Read anew for each axis, because writing x may have replaced the item in the store.
        const current = ItemsStore.getState().itemById.get(item.id)
        const property = `cornerPin${capitalized(corner)}${axis.toUpperCase()}`
        if (current) writePropertyAtFrame(current, property, pin[corner][axis], frame)
      }
    })
  }
  return (
    <>
      <svg className="quobrix-canvas-lines" data-gizmo="corner-pin" aria-hidden="true">
        <path d={`M${shown.map(({ x, y }) => `${x} ${y}`).join('L')}Z`} />
      </svg>
      {PIN_CORNERS.map((corner, index) => {
        const at = shown[index]!
        const onCanvas = { x: at.x / scale, y: at.y / scale }
        return (
          <CanvasKnob
            key={corner}
            kind="vertex"
            name={corner}
            at={at}
            label={translate(`editor.cornerPin.${corner}`)}
            onPress={(press) => {
              // Stays null until the first move, so a press without a drag stores nothing.
              let pin: CornerPin | null = null
              startPropertyDrag(press, openView(), item.id, {
                move(point) {
                  pin = pulled(index, point)
                  return { cornerPin: pin }
                },
                commit: () => pin && store(index, pin),
              })
            }}
            onNudge={(way) => store(index, pulled(index, { x: onCanvas.x + way.x, y: onCanvas.y + way.y }))}
          />
        )
      })}
    </>
  )
}

const NO_OFFSET = { x: 0, y: 0 }
/**
 * Stands in for a missing pin; its zero references make pulled keep plain px. The corners share
 * one object, so a pin must be copied with a new corner, not changed in place.
 */
const AT_REST: CornerPin = {
  topLeft: NO_OFFSET,
  topRight: NO_OFFSET,
  bottomRight: NO_OFFSET,
  bottomLeft: NO_OFFSET,
  referenceWidth: 0,
  referenceHeight: 0,
}

/**
 * To tenths of a px: 12.34 becomes 12.3.
 */
function rounded(offset: number): number {
  return Math.round(offset * 10) / 10
}
