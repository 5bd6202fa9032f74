import type { Point, Size } from '@/base/geometry'
import type { CornerPin } from '../records'

type CornerOffsets = Pick<CornerPin, 'topLeft' | 'topRight' | 'bottomRight' | 'bottomLeft'>

/** The part of a layer that holds its picture, with the margin drawn around it, in px of the layer. */
export interface LayerRegion {
  left: number
  top: number
  width: number
  height: number
  pad: number
  /** What reaches past the box is as wide at any size. */
  constantExtensions: boolean
}

/** A reference size below this tells nothing. */
const NO_SIZE = 1e-6

/** Whether a corner is moved; text is then not fitted again. */
export function isCornerPinActive(cornerPin?: CornerPin): boolean {
  if (!cornerPin) return false
  const { topLeft, topRight, bottomRight, bottomLeft } = cornerPin
  return [topLeft, topRight, bottomRight, bottomLeft].some(({ x, y }) => x !== 0 || y !== 0)
}

/** The offsets for the layer's present size; null without an active pin. */
export function scaleCornerPins(
  cornerPin: CornerPin | undefined,
  width: number,
  height: number,
): CornerOffsets | null {
  if (!cornerPin || !isCornerPinActive(cornerPin)) return null
  const { topLeft, topRight, bottomRight, bottomLeft, referenceWidth, referenceHeight } = cornerPin
  const scaleX = referenceWidth > NO_SIZE ? width / referenceWidth : 1
  const scaleY = referenceHeight > NO_SIZE ? height / referenceHeight : 1
  const scale = ({ x, y }: Point) => ({ x: x * scaleX, y: y * scaleY })
  return {
    topLeft: scale(topLeft),
    topRight: scale(topRight),
    bottomRight: scale(bottomRight),
    bottomLeft: scale(bottomLeft),
  }
}

/** The region at another size of the layer; an overhang that is constant keeps its width. */
export function renderExtentsFor(region: LayerRegion, from: Size, to: Size): LayerRegion {
  if (region.constantExtensions) {
    return {
      ...region,
      width: region.width + to.width - from.width,
      height: region.height + to.height - from.height,
    }
  }
  const scaleX = from.width > 0 ? to.width / from.width : 1
  const scaleY = from.height > 0 ? to.height / from.height : 1
  const { pad } = region
  return {
    ...region,
    left: (region.left + pad) * scaleX - pad,
    top: (region.top + pad) * scaleY - pad,
    width: Math.max(0, region.width - 2 * pad) * scaleX + 2 * pad,
    height: Math.max(0, region.height - 2 * pad) * scaleY + 2 * pad,
  }
}
