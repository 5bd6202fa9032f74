import type { Point, Rect } from '@/base/geometry'
import type { TimelineItem } from '@/document/records'
import { isCornerPinActive, scaleCornerPins } from '@/document/values/corner-pin'
import { computeCroppedPlacement } from '@/document/values/crop'
import { activeLayerStyles } from '@/document/values/layer-styles'
import type { ItemDrawRequest } from '../records'

/** Clockwise from the top left. */
export type Quad = readonly [Point, Point, Point, Point]

/** Where the corners of a pinned picture go, px of the layer's upright box; null without an active pin. */
export function pinnedQuad({ item, transform }: Pick<ItemDrawRequest, 'item' | 'transform'>): Quad | null {
  const region = pinnedRegion(item, transform)
  const pins = scaleCornerPins(item.cornerPin, region.width, region.height)
  if (!pins) return null
  const { x, y, width, height } = region
  const corner = (left: number, top: number, offset: Point) => ({ x: left + offset.x, y: top + offset.y })
  return [
    corner(x, y, pins.topLeft),
    corner(x + width, y, pins.topRight),
    corner(x + width, y + height, pins.bottomRight),
    corner(x, y + height, pins.bottomLeft),
  ]
}

/** What the pins hold: the whole picture of a medium, which may leave room in its box, else the box. */
export function pinnedRegion(
  item: ItemDrawRequest['item'],
  { width, height }: { width: number; height: number },
): Rect {
  const isMedium = item.type === 'image' || item.type === 'video' || item.type === 'graphic'
  const { sourceWidth, sourceHeight } = item
  if (!isMedium || !sourceWidth || !sourceHeight) return { x: 0, y: 0, width, height }
  return computeCroppedPlacement(sourceWidth, sourceHeight, width, height, item.crop).mediaRect
}

/** Whether the masks above a layer cut it before it is warped. */
export function masksWhileDrawing({ cornerPin, layerStyles }: TimelineItem): boolean {
  return isCornerPinActive(cornerPin) && activeLayerStyles(layerStyles) === null
}
