/*
 * Scales several layers about the middle of their group. The state is taken once as the drag
 * begins, and each call works from it with the total factors, so repeated moves don't build on
 * each other's results.
 */
import type { Point, Size } from '@/base/geometry'
import type { ItemTransform } from '@/document/records'
import { SMALLEST_BOX } from './box-drags'

/** Several layers as their drag began. */
export interface GroupScaleState {
  /** px of the canvas. */
  groupCenter: Point
  /** From the group's centre to that of the layer's box. */
  itemOffsets: ReadonlyMap<string, Point>
  itemTransforms: ReadonlyMap<string, ItemTransform>
}

/**
 * Layers count from the middle of the canvas, the group's centre from its corner: on a canvas 640
 * wide, x 100 and a centre at 400 give an offset of 20.
 */
export function groupScaleStateOf(
  itemTransforms: ReadonlyMap<string, ItemTransform>,
  groupCenter: Point,
  canvas: Size,
): GroupScaleState {
  const itemOffsets = new Map(
    Array.from(itemTransforms, ([id, { x, y }]) => [
      id,
      { x: canvas.width / 2 + x - groupCenter.x, y: canvas.height / 2 + y - groupCenter.y },
    ]),
  )
  return { groupCenter, itemOffsets, itemTransforms }
}

/** All layers larger or smaller about the middle of their group; uniformly by the larger factor. */
export function scaleItemGroup(
  { groupCenter, itemOffsets, itemTransforms }: GroupScaleState,
  scaleX: number,
  scaleY: number,
  canvasWidth: number,
  canvasHeight: number,
  isUniform = true,
): Map<string, ItemTransform> {
  const transforms = [...itemTransforms.values()]
  const widest = Math.max(...transforms.map(({ width }) => width))
  const tallest = Math.max(...transforms.map(({ height }) => height))
  const larger = Math.max(scaleX, scaleY)
  // Stops the shrinking where the largest layer would reach the smallest box. Offsets use the same
  // factor, so a zero or negative scale can't collapse or mirror the group.
  const factorX = Math.max(isUniform ? larger : scaleX, SMALLEST_BOX / widest)
  const factorY = Math.max(isUniform ? larger : scaleY, SMALLEST_BOX / tallest)
  return new Map(
    Array.from(itemTransforms, ([id, start]) => {
      const offset = itemOffsets.get(id) ?? { x: 0, y: 0 }
      const width = Math.max(SMALLEST_BOX, start.width * factorX)
      const height = Math.max(SMALLEST_BOX, start.height * factorY)
      const { anchorX, anchorY } = start
      return [
        id,
        {
          ...start,
          x: groupCenter.x + offset.x * factorX - canvasWidth / 2,
          y: groupCenter.y + offset.y * factorY - canvasHeight / 2,
          width,
          height,
          ...(anchorX !== undefined && { anchorX: (anchorX * width) / start.width }),
          ...(anchorY !== undefined && { anchorY: (anchorY * height) / start.height }),
        },
      ]
    }),
  )
}
