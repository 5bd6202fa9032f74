import type { Rect, Size } from '@/base/geometry'
import { ItemsStore } from '@/document/core/items-store'
import type { Crop, TimelineItem } from '@/document/records'
import { writePropertyAtFrame } from '@/editing/keys/property-writer'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { type CropEdge, computeCropEdgeDrag, mirrorCrop, mirrorEdge } from './crop-drag'
import { startFrameThrottledDrag } from './drag-sessions'
import { clientToCanvasPoint, type OverlayView } from './overlay-mapping'

const PROPERTY_OF_EDGE = {
  left: 'cropLeft',
  right: 'cropRight',
  top: 'cropTop',
  bottom: 'cropBottom',
} as const
/** Of the source. */
const SAME_CROP = 1e-6

export interface CroppedLayer {
  item: TimelineItem
  /** As it shows now, keys and flips included. */
  crop: Required<Crop>
  /** Degrees on the canvas. */
  rotation: number
  /** The whole source as it is shown, px of the canvas. */
  mediaRect: Rect
  sourceSize: Size
}

/** Drags one edge of a layer's crop from a press on its handle; one undo step at the end. */
export function beginCropEdgeDrag(
  edge: CropEdge,
  press: PointerEvent,
  { item, crop: startCrop, rotation, mediaRect, sourceSize }: CroppedLayer,
  frame: number,
  view: OverlayView,
): () => void {
  press.preventDefault()
  press.stopPropagation()
  const startPoint = clientToCanvasPoint(press.clientX, press.clientY, view)
  const sourceDimension = edge === 'left' || edge === 'right' ? sourceSize.width : sourceSize.height
  const earlier = PreviewOverrideStore.getState().preview[item.id] ?? null
  const restore = () => PreviewOverrideStore.getState().setItemPreview(item.id, earlier)
  // The page keeps the cursor of the pressed edge.
  if (press.target instanceof Element) press.target.setPointerCapture(press.pointerId)
  let shown = startCrop
  return startFrameThrottledDrag(press, view, {
    move(currentPoint) {
      shown = computeCropEdgeDrag({
        edge,
        startCrop,
        startPoint,
        currentPoint,
        rotation,
        mediaRect,
        sourceDimension,
      })
      PreviewOverrideStore.getState().setItemPreview(item.id, {
        ...earlier,
        crop: mirrorCrop(shown, item.transform),
      })
    },
    commit() {
      const current = ItemsStore.getState().itemById.get(item.id)
      const hasMoved = Math.abs(shown[edge] - startCrop[edge]) > SAME_CROP
      const sourcePixels = Math.round(shown[edge] * sourceDimension)
      const property = PROPERTY_OF_EDGE[mirrorEdge(edge, item.transform)]
      if (current && hasMoved) writePropertyAtFrame(current, property, sourcePixels, frame)
      restore()
    },
    cancel: restore,
  })
}
