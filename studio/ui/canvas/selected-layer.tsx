/*
 * Connects the frame around one selected layer with the drags that turn, resize or crop it. Each
 * render works out the crop at the current frame and passes it to croppedLayerOf. Its result
 * decides which handles there are: a layer with a crop rectangle gets no stretched sides, and null
 * brings them back. The same result is what a crop drag starts from.
 */
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { useStore } from '@/base/use-store'
import { getItemIntrinsicSize } from '@/document/core/item-rules'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import type { Crop, ItemTransform, ItemType, TimelineItem } from '@/document/records'
import { computeCroppedPlacement } from '@/document/values/crop'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { mirrorCrop } from './crop-drag'
import { beginCropEdgeDrag, type CroppedLayer } from './crop-edge-drag'
import { evaluationFrameOf } from './gizmo-transforms'
import { beginLayerResize, beginLayerTurn, type GizmoStage } from './layer-drags'
import { LayerFrame } from './layer-frame'
import type { OverlayView } from './overlay-mapping'

const CROPPED_TYPES: ReadonlySet<ItemType> = new Set(['video', 'image', 'composition'])

interface SelectedLayerProps {
  item: TimelineItem
  transform: ItemTransform
  view: OverlayView
  /** Of the timeline. */
  frame: number
  /**
   * Called at the press of a handle, not while rendering, so the stage is as fresh as the drag.
   */
  openStage(): GizmoStage
}

/** The handles of one layer: pictures are cropped by their edges, other layers stretched. */
export function SelectedLayer({ item, transform, view, frame, openStage }: SelectedLayerProps) {
  const keyframes = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  // A crop that is being tried out wins over the evaluated one, so the handles follow it before it
  // is stored.
  const triedCrop = useStore(PreviewOverrideStore, ({ preview }) => preview[item.id]?.crop)
  const moment = evaluationFrameOf(item, frame)
  const { fps } = openTimelineCanvas()
  // Values are evaluated in frames from the item's start: moment 130 of an item from 100 is frame
  // 30.
  const crop = triedCrop ?? evaluateItemAtFrame(item, keyframes, moment - item.from, fps).crop
  const cropped = croppedLayerOf(item, transform, crop)
  const isLocked = isTrackLocked(item.trackId)
  return (
    <LayerFrame
      itemId={item.id}
      transform={transform}
      view={view}
      isLocked={isLocked}
      sides={cropped ? [] : stretchedSides(item)}
      cropRect={cropped?.cropRect ?? null}
      onHandlePress={(handle, { nativeEvent }) => {
        if (handle === 'rotate') beginLayerTurn(nativeEvent, item, openStage())
        else beginLayerResize(nativeEvent, item, handle, openStage())
      }}
      onCropPress={(edge, { nativeEvent }) => {
        if (cropped) beginCropEdgeDrag(edge, nativeEvent, cropped, moment, openStage().view)
      }}
    />
  )
}

/** Null where there is no picture whose size is known. */
function croppedLayerOf(item: TimelineItem, transform: ItemTransform, storedCrop: Crop | undefined) {
  // Other types and pictures of unknown size both end here, and are then stretched by their sides.
  const sourceSize = CROPPED_TYPES.has(item.type) ? getItemIntrinsicSize(item) : null
  if (!sourceSize) return null
  const { width, height, rotation } = transform
  // Mirrored before the placement is computed, so that the rectangles and the crop handed to the
  // drag agree.
  const crop = mirrorCrop(storedCrop, item.transform)
  const placement = computeCroppedPlacement(sourceSize.width, sourceSize.height, width, height, crop)
  // The turn comes from the transform passed in, not from the one stored in the item.
  const layer: CroppedLayer = { item, crop, rotation, mediaRect: placement.mediaRect, sourceSize }
  return { ...layer, cropRect: placement.cropViewportRect }
}

/** A text is as high as its lines, unless its box is fixed. */
function stretchedSides({ type, textFit }: TimelineItem): readonly ('n' | 'e' | 's' | 'w')[] {
  // A missing textFit counts as grow, which leaves only the left and right sides to pull.
  const isGrown = type === 'text' && (textFit ?? 'grow') === 'grow'
  return isGrown ? ['e', 'w'] : ['n', 'e', 's', 'w']
}
