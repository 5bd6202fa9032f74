/*
 * Judges extruded solids by measuring them instead of comparing stored vertices: whether the
 * surface closes, what volume it holds and how far the bevel reaches in. Helpers draw the rings,
 * build the mesh with a common convex bevel unless a test passes its own, and sum the volume. The
 * builder's refusals are tested on it directly, as the helper throws on them.
 */
import { describe, expect, it } from 'vitest'
import { seededRandom } from '@/base/seeded-random'
import type { Extrusion } from '@/document/records'
import { buildExtrudedMesh } from './extruded-mesh'
import { checkMeshClosure } from './mesh-closure'
import type { Ring } from './outline'

/**
 * Runs clockwise on a screen where y points down; reversed, the same box serves as a hole.
 */
const box = (left: number, top: number, right: number, bottom: number): Ring => [
  { x: left, y: top },
  { x: right, y: top },
  { x: right, y: bottom },
  { x: left, y: bottom },
]
const circle = (x: number, y: number, radius: number, turn = 1): Ring =>
  Array.from({ length: 40 }, (_, at) => {
    // 40 steps of π/20 make one full turn, and the last point stops a step short of the first, so
    // none is doubled. A `turn` of -1 runs the other way.
    const angle = (turn * at * Math.PI) / 20
    return { x: x + radius * Math.cos(angle), y: y + radius * Math.sin(angle) }
  })

const bevelled: Extrusion = { depth: 30, bevelStyle: 'convex', bevelDepth: 4 }

function build(rings: Ring[], spec: Extrusion = bevelled, rule?: 'evenodd') {
  const result = buildExtrudedMesh({ rings, spec, rule })
  if (!result.ok) throw new Error(result.reason)
  return result
}

/**
 * Sums the signed tetrahedra between the origin and each triangle, each a sixth of a determinant.
 * What lies outside the solid cancels out only if the surface is closed.
 */
const volumeOf = ({ positions, indices }: { positions: Float32Array; indices: Uint32Array }) => {
  let volume = 0
  const corner = (at: number) => [0, 1, 2].map((axis) => positions[indices[at]! * 3 + axis]!) as number[]
  for (let at = 0; at < indices.length; at += 3) {
    const [a, b, c] = [corner(at), corner(at + 1), corner(at + 2)] as [number[], number[], number[]]
    volume +=
      a[0]! * (b[1]! * c[2]! - b[2]! * c[1]!) -
      a[1]! * (b[0]! * c[2]! - b[2]! * c[0]!) +
      a[2]! * (b[0]! * c[1]! - b[1]! * c[0]!)
  }
  return volume / 6
}

describe('buildExtrudedMesh', () => {
  it.each<[string, Ring[], Extrusion, 'evenodd'?]>([
    ['a box', [box(0, 0, 100, 50)], { depth: 30 }],
    ['a box drawn the other way round', [[...box(0, 0, 100, 50)].reverse()], bevelled],
    ['a ring', [circle(50, 50, 40), circle(50, 50, 20, -1)], { ...bevelled, bevelStyle: 'concave' }],
    ['a corner that closes up within the bevel', [[...box(0, 0, 100, 50), { x: 0, y: 49 }]], bevelled],
    ['overlapping strokes of a letter', [box(0, 0, 100, 30), box(40, 10, 60, 90)], bevelled],
    [
      'a bevel over the whole depth',
      [circle(0, 0, 50)],
      { ...bevelled, bevelStyle: 'angular', bevelDepth: 20 },
    ],
  ])('closes %s', (_, rings, spec, rule) => {
    const { mesh } = build(rings, spec, rule)
    expect(checkMeshClosure(mesh)).toMatchObject({ openEdges: 0, nonManifoldEdges: 0, misorientedEdges: 0 })
    // A solid that is inside out throughout closes just as well, but its volume comes out
    // negative.
    expect(volumeOf(mesh)).toBeGreaterThan(0)
  })

  it('fills by winding or by turns', () => {
    const rings = [box(0, 0, 20, 10), box(10, 0, 30, 10)]
    // The boxes share x 10 to 20, so their union is 30 × 10 = 300; by turns the shared 100 drops
    // out and 200 is left.
    expect(volumeOf(build(rings, { depth: 1 }).mesh)).toBeCloseTo(300)
    expect(volumeOf(build(rings, { depth: 1 }, 'evenodd').mesh)).toBeCloseTo(200)
    // The inner box runs against the outer one, so the winding cancels there: 900 - 100 = 800.
    const letter = [box(0, 0, 30, 30), [...box(10, 10, 20, 20)].reverse()]
    expect(volumeOf(build(letter, { depth: 1 }).mesh)).toBeCloseTo(800)
  })

  it('narrows a bevel where the outline is too thin for it', () => {
    // 5 px leave 2.5 to either side, less than the bevel's 4.
    expect(build([box(0, 0, 100, 5)]).isBevelClamped).toBe(true)
    // Half the depth already limits this bevel to 15, which fits into a height of 50; that limit
    // does not count as clamping.
    expect(build([box(0, 0, 100, 50)], { ...bevelled, bevelDepth: 40 }).isBevelClamped).toBe(false)
    const { mesh } = build([box(0, 0, 100, 5)])
    expect(checkMeshClosure(mesh).openEdges).toBe(0)
  })

  it('narrows a bevel nowhere else', () => {
    // Two squares of 60 px, joined by a bar only 5 px high.
    const barbell = [box(0, 0, 60, 60), box(50, 28, 110, 33), box(100, 0, 160, 60)]
    const { mesh, isBevelClamped } = build(barbell)
    expect(isBevelClamped).toBe(true)
    expect(checkMeshClosure(mesh)).toMatchObject({ openEdges: 0, misorientedEdges: 0 })
    const front = Array.from({ length: mesh.positions.length / 3 }, (_, at) => at * 3)
      .filter((at) => mesh.positions[at + 2] === 0)
      .map((at) => [mesh.positions[at]!, mesh.positions[at + 1]!] as const)
    // The squares keep the whole bevel: 0 + 4 on the left, 60 - 4 at the bottom.
    expect(Math.min(...front.map(([x]) => x))).toBeCloseTo(4)
    expect(Math.max(...front.map(([, y]) => y))).toBeCloseTo(56)
    const onBar = front.filter(([x]) => x > 75 && x < 85).map(([, y]) => y)
    expect(Math.min(...onBar)).toBeGreaterThan(28)
    expect(Math.max(...onBar)).toBeLessThan(33)
    // The bar's front is narrower than the bar, but must not shrink to a line.
    expect(Math.max(...onBar)).toBeGreaterThan(Math.min(...onBar))
  })

  it('keeps the bevel beside sharp corners, and closes where its points have met', () => {
    // A V, whose notch ends 9 px above its foot.
    const left = [0, 0, 12, 0, 30, 51, 35, 67, 39, 78]
    const half = left.flatMap((x, at) => (at % 2 === 0 ? [{ x, y: left[at + 1]! }] : []))
    // Mirrored about x = 39. The last point lies on that axis and is left out, or it would come
    // twice.
    const right = half.slice(0, -1).map(({ x, y }) => ({ x: 78 - x, y }))
    const letter = [...half, ...right.reverse(), { x: 46, y: 87 }, { x: 32, y: 87 }]
    const { mesh, isBevelClamped } = build([letter])
    expect(isBevelClamped).toBe(false)
    expect(checkMeshClosure(mesh).openEdges).toBe(0)
    const random = seededRandom(7)
    for (let outline = 0; outline < 60; outline++) {
      // Nine points at random can make rings that cross themselves, with very sharp corners.
      const ring = Array.from({ length: 9 }, () => ({ x: random() * 200, y: random() * 200 }))
      expect(checkMeshClosure(build([ring]).mesh)).toMatchObject({ openEdges: 0, misorientedEdges: 0 })
    }
  })

  it('leaves outlines flat that would take too long', () => {
    // 4400 points are few enough, but 1100 rings are more than the 1024 allowed.
    const dust = Array.from({ length: 1100 }, (_, at) => box(at * 2, 0, at * 2 + 1, 1))
    const fine = Array.from({ length: 61_000 }, (_, at) => ({ x: at, y: at % 2 }))
    const reasonOf = (rings: Ring[]) => buildExtrudedMesh({ rings, spec: bevelled })
    expect(reasonOf(dust)).toEqual({ ok: false, reason: 'outline_too_complex' })
    expect(reasonOf([fine])).toEqual({ ok: false, reason: 'too_many_points' })
  })
})
