import type { Point, Size } from '@/base/geometry'
import { patchItem } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'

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
