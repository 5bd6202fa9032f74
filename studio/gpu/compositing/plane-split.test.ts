/*
 * Checks the order and the cutting of planes with small cards set at chosen depths before the
 * viewer. The source number travels with a card into its pieces, so most checks compare lists of
 * sources from back to front. Points, cards on one plane, crossings and the cap have cases of
 * their own.
 */
import { describe, expect, it } from 'vitest'
import type { Vector3 } from '@/base/matrix4'
import { splitPlanes } from './plane-split'

/** A square of 2 x 2 around the view axis, turned about the vertical axis. */
function card(depth: number, degrees = 0, source = 0) {
  const turn = (degrees * Math.PI) / 180
  const corners = [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ] as const
  // At 60 degrees the corner at x = 1 moves to x = 0.5 and 0.87 deeper, the one at x = -1 as much
  // nearer.
  const points = corners.map(([x, y]): Vector3 => [x * Math.cos(turn), y, depth + x * Math.sin(turn)])
  return { points, source }
}

describe('splitPlanes', () => {
  it('lists planes back to front, whatever their order and winding', () => {
    const near = card(5, 0, 1)
    // Reversed corners flip the plane's normal and the sign of its offset, which must not swap
    // near and far.
    const far = { points: card(9).points.toReversed(), source: 2 }
    for (const polygons of [
      [near, far],
      [far, near],
    ]) {
      expect(splitPlanes(polygons, 0.001).fragments.map((piece) => piece.source)).toEqual([2, 1])
    }
    // Cards on the same plane keep the order they came in, so the later one is drawn on top.
    const twins = [card(5, 0, 1), card(5, 0, 2)]
    expect(splitPlanes(twins, 0.001).fragments.map((piece) => piece.source)).toEqual([1, 2])
  })

  it('places single points among the planes without cutting them', () => {
    // The wide floor's middle is nearer than the point that stands on it.
    const floor: Vector3[] = [
      [-9, 1, 1],
      [9, 1, 1],
      [9, 1, 20],
      [-9, 1, 20],
    ]
    const standing = (z: number, source: number) => ({ points: [[0, 0, z] as Vector3], source })
    const polygons = [standing(15, 1), { points: floor, source: 2 }, standing(4, 3), card(8, 0, 4)]
    const { fragments } = splitPlanes(polygons, 0.001)
    const order = fragments.map(({ source }) => source)
    expect(order.filter((source) => source !== 2)).toEqual([1, 4, 3])
    // The floor's mean depth is 10.5, so sorting by depth would put it after the point at 15. All
    // the others lie on the viewer's side of it, which makes it first.
    expect(order[0]).toBe(2)
    expect(splitPlanes([standing(4, 1), standing(9, 2)], 0.001).fragments[0]!.source).toBe(2)
  })

  it('cuts crossing planes, the far piece below and the near one above', () => {
    // The first card is the dividing plane and stays whole. The turned one is cut at x = 0 into
    // pieces with mean depths of about 5.43 and 4.57, around the 5 of the other.
    const { fragments, capped } = splitPlanes([card(5, 0, 1), card(5, 60, 2)], 0.001)
    expect(capped).toBe(false)
    expect(fragments.map(({ source, whole }) => [source, whole])).toEqual([
      [2, false],
      [1, true],
      [2, false],
    ])
    const meanDepths = fragments.map(
      ({ points }) => points.reduce((sum, [, , z]) => sum + z, 0) / points.length,
    )
    expect(meanDepths).toEqual(meanDepths.toSorted((a, b) => b - a))
    for (const { points } of fragments) expect(points).toHaveLength(4)
  })

  it('orders as many planes as it takes, in any order', () => {
    // As many cards as the default cap allows: no cuts are left over, and none are needed.
    const depths = Array.from({ length: 4096 }, (_, index) => 5 + index)
    for (const order of [depths, depths.toReversed()]) {
      const { fragments, capped } = splitPlanes(
        order.map((depth) => card(depth, 0, depth)),
        0.001,
      )
      expect(capped).toBe(false)
      expect(fragments.map(({ source }) => source)).toEqual(depths.toReversed())
    }
  })

  it('drops what has no area and leaves all whole beyond the cap', () => {
    const line = {
      points: [
        [0, 0, 1],
        [1, 1, 2],
        [2, 2, 3],
      ] as Vector3[],
      source: 3,
    }
    const crossing = [card(5, 0, 1), line, card(5.5, 60, 2)]
    expect(splitPlanes(crossing, 0.001).fragments).toHaveLength(3)
    // With a cap of 2 the first cut exceeds it; with 1 the two cards already do. Either way they
    // return uncut, 5.5 before 5.
    for (const cap of [2, 1]) {
      const { fragments, capped } = splitPlanes(crossing, 0.001, cap)
      expect([capped, fragments.map(({ source, whole }) => [source, whole])]).toEqual([
        true,
        [
          [2, true],
          [1, true],
        ],
      ])
    }
  })
})
