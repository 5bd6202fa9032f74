import type { CanvasSettings } from '@/animation/records'
import type { Point, Quad, Rect } from '@/base/geometry'
import type { CornerPin, TimelineItem } from '@/document/records'
import { isCornerPinActive, scaleCornerPins } from '@/document/values/corner-pin'
import { computeCroppedPlacement } from '@/document/values/crop'
import { activeLayerStyles } from '@/document/values/layer-styles'
import { outputScale } from '@/document/values/output-scale'
import type { LayerDrawRequest } from '../records'

/** In the order of a quad. */
export const PIN_CORNERS = ['topLeft', 'topRight', 'bottomRight', 'bottomLeft'] as const

/** Where the corners of a pinned picture go, px of the layer's upright box; null without an active pin. */
export function pinnedQuad(
  { item, transform }: Pick<LayerDrawRequest, 'item' | 'transform'>,
  canvas: CanvasSettings,
): Quad | null {
  const { cornerPin } = item
  if (!isCornerPinActive(cornerPin)) return null
  return quadOf(pinnedRegion(item, transform), cornerPin, outputScale(canvas))
}

/** Without a pin the corners of the region itself. `scale`: px of the region for one px that is stored. */
export function quadOf(
  { x, y, width, height }: Rect,
  cornerPin?: CornerPin,
  scale: Point = { x: 1, y: 1 },
): Quad {
  const pins = scaleCornerPins(cornerPin, width / scale.x, height / scale.y)
  const corner = (name: (typeof PIN_CORNERS)[number], left: number, top: number) => ({
    x: left + (pins?.[name].x ?? 0) * scale.x,
    y: top + (pins?.[name].y ?? 0) * scale.y,
  })
  return [
    corner('topLeft', x, y),
    corner('topRight', x + width, y),
    corner('bottomRight', x + width, y + height),
    corner('bottomLeft', x, y + height),
  ]
}

/** What the pins hold: the whole picture of a medium, which may leave room in its box, else the box. */
export function pinnedRegion(
  item: LayerDrawRequest['item'],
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
