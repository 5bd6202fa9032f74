import type { Point } from '@/base/geometry'
import type { CornerPin } from '../records'

type CornerOffsets = Pick<CornerPin, 'topLeft' | 'topRight' | 'bottomRight' | 'bottomLeft'>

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
