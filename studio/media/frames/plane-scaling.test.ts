/*
 * Compares scaled planes with planes computed straight from a formula at the target size. A gentle
 * slope tests `scalePlane` for enlarging, reducing and cropping, since mixing neighbours evenly
 * leaves a slope as it is; a pattern of hard black and white tests `drawPlane` where sharpening
 * could overshoot.
 */
import { expect, it } from 'vitest'
import type { Size } from '@/base/geometry'
import { drawPlane, emptyPlane, type Plane, scalePlane } from './plane-scaling'

const size = (width: number, height: number): Size => ({ width, height })

function fillPlane({ width, height }: Size, valueAt: (x: number, y: number) => number): Plane {
  const plane = emptyPlane({ width, height })
  for (let at = 0; at < plane.data.length; at++) {
    // Measured at pixel centres: in a plane 3 wide, index 4 is the point 1.5, 1.5.
    plane.data[at] = valueAt((at % width) + 0.5, Math.floor(at / width) + 0.5)
  }
  return plane
}

it.each([
  ['a tiny one that grows', size(3, 2), size(9, 7)],
  ['one column', size(1, 5), size(6, 5)],
  ['one that grows by little', size(37, 21), size(50, 23)],
  ['one that shrinks', size(61, 33), size(43, 18)],
  ['one far beyond half its size', size(203, 101), size(21, 11)],
])('scales %s as a whole and in part', (_, from, to) => {
  // Runs from 20 to 230 at most, so it fits a byte.
  const slope = (x: number, y: number) => 20 + (120 * x) / from.width + (90 * y) / from.height
  const source = fillPlane(from, slope)
  for (const part of [
    { x: 0, y: 0, width: 1, height: 1 },
    { x: 0.25, y: 0.5, width: 0.7, height: 0.5 },
  ]) {
    // Edges repeat outside the outermost centres: from 3 to 9 pixels, the first place of 0.17
    // becomes 0.5.
    const inside = (place: number, length: number) => Math.min(length - 0.5, Math.max(0.5, place * length))
    const expected = fillPlane(to, (x, y) =>
      slope(
        inside(part.x + (part.width * x) / to.width, from.width),
        inside(part.y + (part.height * y) / to.height, from.height),
      ),
    )
    const scaled = emptyPlane(to)
    scalePlane(source, scaled, part)
    const errors = scaled.data.map((value, at) => Math.abs(value - expected.data[at]!))
    expect(Math.max(...errors)).toBeLessThanOrEqual(3)
  }
})

it('keeps white and black beside a hard edge, which enlarging sharpens', () => {
  const source = fillPlane(size(16, 16), (x, y) => (x < 8 === y < 8 ? 255 : 0))
  const large = emptyPlane(size(67, 67))
  // Here the part is in pixels, not in shares of the sides as for `scalePlane`.
  drawPlane(source, large, { x: 0, y: 0, width: 16, height: 16 }, false)
  const expected = fillPlane(large, (x, y) => (x < 33.5 === y < 33.5 ? 255 : 0))
  // Leaves out pixels 29 to 37, about one source pixel to each side of the edge.
  const isNearEdge = (place: number) => Math.abs(place - 33) < 5
  // An overshoot that wrapped round in a byte would turn white nearly black and be caught here.
  const wrong = large.data.filter((value, at) => {
    const isMixed = isNearEdge(at % 67) || isNearEdge(Math.floor(at / 67))
    return !isMixed && Math.abs(value - expected.data[at]!) > 20
  })
  expect(wrong).toHaveLength(0)
})
