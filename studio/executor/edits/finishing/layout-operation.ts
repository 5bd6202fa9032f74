/*
 * Places still, upright layer boxes on the canvas by aligning, scaling or distributing them. Check
 * first makes sure that each layer has a usable box and nothing else that moves or reshapes it,
 * then computes the arrangement for its refusals alone. Apply computes it again and writes the
 * transforms. Positions are offsets from the canvas centre to the box centre, so x 0 and y 0
 * centre a layer.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import type { Size } from '@/base/geometry'
import { endsOf } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import { updateItems } from '@/document/core/item-commands'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { refuseInvalid } from '../../core/errors'
import { distinctLayers, layersName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'

type LayoutMode = Extract<FinishingOperation, { type: 'layout' }>['mode']

/** px, of either side of a layer. */
const LARGEST_SIDE = 32_768
/**
 * A keyframe lane on one of these properties makes the layer count as animated, and layout then
 * refuses it.
 */
const PLACING_PROPERTIES = ['x', 'y', 'width', 'height', 'rotation', 'layerScale']

export const LAYOUT_OPERATIONS: FamiliesOf<FinishingOperation> = {
  layout: {
    // The boxes must be checked before they are arranged, because arrangedBoxes assumes that every
    // layer has a transform.
    check({ itemIds, mode }, _, canvas) {
      const layers = distinctLayers(itemIds)
      for (const layer of layers) checkBox(layer)
      // The outermost two layers keep their places, so with fewer than three there is nothing to
      // move. The limit also keeps the step from being divided by zero for a single layer.
      if (mode.startsWith('distribute') && layers.length < 3) {
        refuseInvalid('Distribution moves the layers between the first and the last: name at least 3.')
      }
      arrangedBoxes(layers, mode, canvas)
    },
    describe: ({ itemIds, mode }) => `Lay out ${layersName(itemIds)}: ${mode.replaceAll('_', ' ')}`,
    apply({ itemIds, mode }, canvas) {
      const boxes = arrangedBoxes(distinctLayers(itemIds), mode, canvas)
      updateItems(boxes.map(([id, transform]) => [id, { transform }]))
    },
  },
}

function checkBox(layer: TimelineItem): void {
  const { transform, transformParent, cornerPin, crop, motionLayers = [], motionModifiers = [] } = layer
  // A missing side fails isSide as well, since comparisons with undefined are false.
  if (!transform || ![transform.width, transform.height].every(isSide)) {
    refuseInvalid('Layout requires explicit nonempty boxes. Set the layer dimensions first.')
  }
  const keyframes = KeyframesStore.getState().getKeyframesForItem(layer.id)
  const isAnimated =
    motionLayers.length + motionModifiers.length > 0 ||
    PLACING_PROPERTIES.some((property) => findKeyframeLane(keyframes, property))
  // The first obstacle in this order is the one reported; a layer with several shows the next
  // after the first is resolved. A rotation of 0 is falsy and does not count.
  const obstacle = [
    transformParent && 'follows another layer: lay that one out, or detach this one with set_parent',
    cornerPin && 'has a corner pin',
    crop && 'is cropped',
    transform.rotation && 'is turned',
    isAnimated && 'is animated',
  ].find(Boolean)
  if (!obstacle) return
  refuseInvalid(
    `Layout places still, upright boxes, but ${quoteOutside(layer.label)} ${obstacle}. Set its x and y instead.`,
  )
}

function arrangedBoxes(
  layers: readonly TimelineItem[],
  mode: LayoutMode,
  canvas: Size,
): [itemId: string, transform: ItemTransform][] {
  const boxes = layers.map(({ id, transform }) => ({ id, transform: transform! }))
  if (mode !== 'distribute_horizontal' && mode !== 'distribute_vertical') {
    return boxes.map(({ id, transform }) => [id, { ...transform, ...placeBox(transform, mode, canvas) }])
  }
  const axis = mode === 'distribute_horizontal' ? 'x' : 'y'
  // Order follows position on the axis, not the order of the ids in the request. Sorting a copy
  // leaves the boxes as they were, and layers at equal positions keep their relative order.
  const inOrder = boxes.toSorted((a, b) => a.transform[axis] - b.transform[axis])
  const [first, last] = mapTuple(endsOf(inOrder), ({ transform }) => transform[axis])
  // Positions are spaced evenly, whatever the sizes of the boxes. For x values -300, 50 and 100
  // the step is (100 + 300) / 2 = 200, which gives -300, -100 and 100.
  const step = (last - first) / (inOrder.length - 1)
  return inOrder.map(({ id, transform }, at) => [id, { ...transform, [axis]: first + at * step }])
}

function placeBox(
  { width, height }: Size,
  mode: Exclude<LayoutMode, `distribute_${string}`>,
  canvas: Size,
): Partial<ItemTransform> {
  switch (mode) {
    case 'fit':
    case 'fill': {
      // The smaller factor keeps the whole box inside the canvas, the larger one covers it. A 400
      // by 300 box on a 1920 by 1080 canvas has factors 4.8 and 3.6: fit gives 1440 by 1080, fill
      // 1920 by 1440.
      const factors = [canvas.width / width, canvas.height / height]
      const factor = mode === 'fit' ? Math.min(...factors) : Math.max(...factors)
      const size = { width: width * factor, height: height * factor }
      if (isSide(size.width) && isSide(size.height)) return { x: 0, y: 0, ...size }
      return refuseInvalid(
        'This layout would exceed the native layer size limit. Use a smaller box or a different fit mode.',
      )
    }
    case 'center':
      return { x: 0, y: 0 }
    case 'left':
      // Only one axis is returned, so the caller's spread keeps the other. A box 400 wide on a
      // 1920 canvas gets x -760, which puts its left edge at -960, the canvas edge.
      return { x: (width - canvas.width) / 2 }
    case 'right':
      return { x: (canvas.width - width) / 2 }
    case 'top':
      return { y: (height - canvas.height) / 2 }
    case 'bottom':
      return { y: (canvas.height - height) / 2 }
  }
}

/**
 * Zero, negative and NaN lengths fail, and the upper limit itself is allowed.
 */
function isSide(length: number): boolean {
  return length > 0 && length <= LARGEST_SIDE
}
