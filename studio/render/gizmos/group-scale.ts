import type { Point, Size } from '@/base/geometry'
import { patchItem } from '@/document/core/item-patch'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { SMALLEST_BOX } from './box-drags'

/** Several layers as their drag began. */
export interface GroupScaleState {
  /** px of the canvas. */
  groupCenter: Point
  /** From the group's centre to that of the layer's box. */
  itemOffsets: ReadonlyMap<string, Point>
  itemTransforms: ReadonlyMap<string, ItemTransform>
}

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

/** The item with its middle at a point of the canvas, or as near as its box has room; too large, it begins at the edge. */
export function clampBoxInsideCanvas(item: TimelineItem, point: Point, canvas: Size): TimelineItem {
  const { transform } = item
  if (!transform) return item
  const place = (at: number, length: number, room: number) =>
    Math.max(length / 2, Math.min(at, Math.max(length / 2, room - length / 2))) - room / 2
  return patchItem(item, {
    transform: {
      ...transform,
      x: place(point.x, transform.width || canvas.width, canvas.width),
      y: place(point.y, transform.height || canvas.height, canvas.height),
    },
  })
}
