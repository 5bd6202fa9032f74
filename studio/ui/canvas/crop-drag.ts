import { radians } from '@/animation/values/box-matrix'
import type { Point, Size } from '@/base/geometry'
import type { Crop, ItemTransform } from '@/document/records'
import { normalizeCrop } from '@/document/values/crop'

export type CropEdge = 'left' | 'right' | 'top' | 'bottom'

/** So much of the picture always stays. */
const SMALLEST_SHARE = 0.01

const OPPOSITE: Record<CropEdge, CropEdge> = { left: 'right', right: 'left', top: 'bottom', bottom: 'top' }

type Flips = Pick<ItemTransform, 'flipHorizontal' | 'flipVertical'>

/** Between the edges of the source and those that a flipped layer shows: the same both ways. */
export function mirrorCrop(crop: Crop | undefined, flips: Flips = {}): Required<Crop> {
  const edges = normalizeCrop(crop)
  return {
    ...edges,
    left: edges[mirrorEdge('left', flips)],
    right: edges[mirrorEdge('right', flips)],
    top: edges[mirrorEdge('top', flips)],
    bottom: edges[mirrorEdge('bottom', flips)],
  }
}

export function mirrorEdge(edge: CropEdge, { flipHorizontal, flipVertical }: Flips = {}): CropEdge {
  const isFlipped = edge === 'left' || edge === 'right' ? flipHorizontal : flipVertical
  return isFlipped ? OPPOSITE[edge] : edge
}

/** The crop with one edge dragged along, in whole pixels of the source. */
export function computeCropEdgeDrag({
  edge,
  startCrop,
  startPoint,
  currentPoint,
  rotation,
  mediaRect,
  sourceDimension,
}: {
  edge: CropEdge
  startCrop?: Crop
  /** px of the canvas. */
  startPoint: Point
  currentPoint: Point
  /** Degrees. */
  rotation: number
  /** The whole source as it is shown. */
  mediaRect: Size
  /** The source's width for the left and right edges, else its height. */
  sourceDimension: number
}): Required<Crop> {
  const crop = normalizeCrop(startCrop)
  const isSideways = edge === 'left' || edge === 'right'
  const length = isSideways ? mediaRect.width : mediaRect.height
  if (!isPositive(length) || !isPositive(sourceDimension)) return crop
  const turn = radians(rotation)
  const x = currentPoint.x - startPoint.x
  const y = currentPoint.y - startPoint.y
  const way = isSideways ? x * Math.cos(turn) + y * Math.sin(turn) : -x * Math.sin(turn) + y * Math.cos(turn)
  const inward = edge === 'left' || edge === 'top' ? way : -way
  const room = 1 - crop[OPPOSITE[edge]]
  const pixels = within(crop[edge] * length + inward, Math.max(0, (room - SMALLEST_SHARE) * length))
  const sourcePixels = Math.round((pixels / length) * sourceDimension)
  const mostPixels = Math.max(0, Math.floor(room * sourceDimension) - 1)
  return { ...crop, [edge]: within(sourcePixels, mostPixels) / sourceDimension }
}

function within(value: number, highest: number): number {
  return Math.max(0, Math.min(highest, value))
}

function isPositive(value: number): boolean {
  return Number.isFinite(value) && value > 0
}
