import type { Rect } from '@/base/geometry'
import { endsOf } from '@/base/known-entries'

/** Its place is that of its centre. */
export interface PlacedBox extends Rect {
  id: string
}

/** Two boxes have nothing between them to move. */
export const FEWEST_DISTRIBUTED = 3
/** px. */
const SAME_PLACE = 0.01

/** New centres on one axis that leave equal gaps between the boxes; the first and the last stay. */
export function distributeEvenly(boxes: readonly PlacedBox[], axis: 'x' | 'y'): Map<string, number> {
  const centres = new Map<string, number>()
  if (boxes.length < FEWEST_DISTRIBUTED) return centres
  const sizeOf = (box: PlacedBox) => (axis === 'x' ? box.width : box.height)
  const inOrder = boxes.toSorted((a, b) => a[axis] - b[axis])
  const [first, last] = endsOf(inOrder)
  const start = first[axis] - sizeOf(first) / 2
  const span = last[axis] + sizeOf(last) / 2 - start
  const gap = (span - inOrder.reduce((sum, box) => sum + sizeOf(box), 0)) / (inOrder.length - 1)
  let edge = start + sizeOf(first)
  for (const box of inOrder.slice(1, -1)) {
    const centre = edge + gap + sizeOf(box) / 2
    if (Math.abs(centre - box[axis]) > SAME_PLACE) centres.set(box.id, centre)
    edge = centre + sizeOf(box) / 2
  }
  return centres
}
