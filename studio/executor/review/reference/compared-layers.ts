/*
 * Picks the layers of a frame that are scored against a reference and measures where they lie on
 * the canvas. The painting layers come first, then the choice by id narrows them, then the
 * survivors get an upright box. The reference is looked up and placed apart from them, and must be
 * an unrotated image.
 */
import { boundsOfPoints } from '@/base/geometry'
import type { ImageItem, TimelineItem } from '@/document/records'
import { layerQuad } from '@/render/frame/layer-bounds'
import { refuseInvalid } from '../../core/errors'
import { shownLayers } from '../../perception/drawn-layers'
import { evaluateFrame } from '../../perception/frame-evaluation'
import { placeIn3D } from '../../perception/layers-3d'
import type { LayerEdges, ReviewTimeline } from '../../records'
import type { ComparedLayer } from './records'

const COMPARE_LAYERS_MAX = 50

/** Degrees. */
const MAX_ROTATION = 0.01

/** What is scored at a frame: the chosen layers, or all that draw but the reference. */
export function comparedLayers(
  view: ReviewTimeline,
  frame: number,
  { itemIds, referenceId }: { itemIds?: readonly string[]; referenceId?: string },
): ComparedLayer[] {
  const painting = shownLayers(view, frame).filter(({ id }) => id !== referenceId)
  // An empty itemIds list is still a choice and yields no layers, while undefined takes all that
  // paint. An id given twice yields its layer once, in painting order.
  const chosen = itemIds ? painting.filter(({ id }) => itemIds.includes(id)) : painting
  if (itemIds?.some((wanted) => !chosen.some(({ id }) => id === wanted))) {
    refuseInvalid('Every itemId must be a visible layer painting at this frame.')
  }
  if (chosen.length > COMPARE_LAYERS_MAX) {
    refuseInvalid(`More than ${COMPARE_LAYERS_MAX} layers are visible. Choose itemIds to compare.`)
  }
  return chosen.map((item) => {
    const { id, label, type } = item
    return { id, label, type: type === 'controller' ? 'group' : type, box: boxOf(item, view, frame) }
  })
}

export function findReferenceLayer({ items }: ReviewTimeline, itemId: string): ImageItem {
  const layer = items.find(({ id }) => id === itemId)
  if (layer?.type === 'image') return layer
  return refuseInvalid('The reference layer must be an image layer of the open timeline.')
}

/** Where a reference layer draws its picture, canvas px. */
export function referencePlacement(layer: TimelineItem, view: ReviewTimeline, frame: number): LayerEdges {
  const { x, y, width, height, rotation } = evaluateFrame(view, frame).transformOf(layer)
  // The absolute value refuses turns either way; a full 360 is refused too, 0.005 passes.
  if (Math.abs(rotation) > MAX_ROTATION) {
    refuseInvalid('A rotated reference layer cannot be compared. Compare against its asset instead.')
  }
  // x and y run from the canvas centre to the layer centre: on a canvas 400 wide, a layer 100 wide
  // at x 20 starts at 200 + 20 - 50 = 170.
  return { left: view.width / 2 + x - width / 2, top: view.height / 2 + y - height / 2, width, height }
}

function boxOf(item: TimelineItem, view: ReviewTimeline, frame: number): LayerEdges {
  const { canvas, transformOf } = evaluateFrame(view, frame)
  // A 3D placement wins over the flat one. A turned quad is widened to the upright box around it.
  const quad = placeIn3D(item, view, frame)?.quad ?? layerQuad(item, transformOf(item), canvas)
  const { x: left, y: top, width, height } = boundsOfPoints(quad)
  return { left, top, width, height }
}
