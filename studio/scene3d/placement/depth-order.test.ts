/*
 * Checks how layers are ordered by depth, from polygons seen by the default camera of a 100 by 100
 * canvas: kept as stacked, reordered or cut into fragments.
 */
import { describe, expect, it } from 'vitest'
import type { Vector3 } from '@/base/matrix4'
import { defaultCamera } from '../math/layer-model'
import { orderLayersByDepth } from './depth-order'

const camera = defaultCamera({ width: 100, height: 100 })

/** Upright, from one place in the scene to another. */
const wall = ([x1, z1]: [number, number], [x2, z2]: [number, number]): Vector3[] => [
  [x1, 20, z1],
  [x2, 20, z2],
  [x2, 80, z2],
  [x1, 80, z1],
]
const card = (depth: number, left = 20) => wall([left, depth], [left + 40, depth])
const order = (...polygons: (Vector3[] | null)[]) => orderLayersByDepth(polygons, 0.01, camera)

describe('orderLayersByDepth', () => {
  it('keeps the stack where it agrees with the depth, or nothing overlaps', () => {
    expect(order(card(0), card(0), card(-10))).toEqual({ kind: 'stack' })
    // The cards span x from 0 to 40 and from 55 to 95, so their depths don't matter.
    expect(order(card(-10, 0), card(30, 55))).toEqual({ kind: 'stack' })
  })

  it('draws layers without a place first', () => {
    // After the layer without a place comes the card at 10, then the one at -10, which is nearer.
    expect(order(card(-10), null, card(10))).toEqual({ kind: 'reorder', order: [1, 2, 0] })
  })

  it('cuts layers that cross', () => {
    // The walls cross at x = 50, z = 0. Cutting one of them in two is enough, which makes three
    // pieces.
    const crossed = order(wall([20, -20], [80, 20]), wall([20, 20], [80, -20]))
    expect(crossed.kind).toBe('fragments')
    expect(crossed.kind === 'fragments' && crossed.fragments).toHaveLength(3)
  })
})
