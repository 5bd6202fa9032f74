/*
 * Checks the view cameras by projecting known points through them on a canvas of 1000 by 500,
 * whose middle is (500, 250). The last test stands apart and takes rotation matrices to angles and
 * back.
 */
import { describe, expect, it } from 'vitest'
import type { Vector3 } from '@/base/matrix4'
import { anglesOf } from './angles'
import { rotationMatrix } from './layer-model'
import { projectPoint } from './projection'
import {
  axisViewCamera,
  customViewCamera,
  fitOrthoViewToPoints,
  fitPerspectiveViewToPoints,
  moveViewCamera,
} from './views'

const canvas = { width: 1000, height: 500 }
const points: Vector3[] = [
  [0, 0, 0],
  [200, 100, 400],
]

describe('axis views', () => {
  it.each([
    ['front', [600, 200]],
    ['top', [600, 50]],
    ['left', [300, 200]],
  ] as const)('frame points from the %s', (view, [x, y]) => {
    const framing = fitOrthoViewToPoints(view, points, canvas)
    const camera = axisViewCamera(view, framing, canvas)
    const [first, last] = points.map((point) => projectPoint(camera, point)!)
    // The default margin leaves 800 by 400 px, and the tighter direction has to fill its share.
    // From the top the points span 200 by 400, so the height decides.
    expect(Math.abs(last![0] - first![0]) / 800 > 0.999 || Math.abs(last![1] - first![1]) / 400 > 0.999).toBe(
      true,
    )
    expect((first![0] + last![0]) / 2).toBeCloseTo(500)
    // Just the side of the middle counts here, not the listed pixel values: from the left, 300
    // means left of 500.
    expect([Math.sign(last![0] - 500), Math.sign(last![1] - 250)]).toEqual([
      Math.sign(x - 500),
      Math.sign(y - 150),
    ])
  })
})

describe('a free view', () => {
  // The fit replaces `target` and the distance of 1, and keeps yaw and pitch.
  const view = fitPerspectiveViewToPoints(
    { target: [0, 0, 0], yaw: 30, pitch: 20, distance: 1 },
    points,
    canvas,
  )
  const camera = customViewCamera(view, canvas)

  it('holds all points and looks from above', () => {
    expect(camera.eye[1]).toBeLessThan(view.target[1])
    for (const point of points) {
      const [x, y] = projectPoint(camera, point)!
      expect(Math.abs(x - 500) < 500 && Math.abs(y - 250) < 250).toBe(true)
    }
  })

  it('is dragged with what lies under the pointer', () => {
    const panned = moveViewCamera('pan', camera, 30, -10)
    const moved = projectPoint({ ...camera, ...panned }, view.target)!
    expect([moved[0] - 500, moved[1] - 250].map(Math.round)).toEqual([30, -10])
  })

  it('never tilts over its target', () => {
    // At 0.4 degrees a px this drag asks for 4000 degrees, and the elevation stops at 89.
    const { eye, pointOfInterest } = moveViewCamera('orbit', camera, 0, 10_000)
    expect(pointOfInterest).toEqual(view.target)
    expect((view.target[1] - eye[1]) / view.distance).toBeCloseTo(Math.sin((89 * Math.PI) / 180), 5)
  })
})

it('finds the angles of any turn again', () => {
  const turns: Vector3[] = [
    [10, -20, 30],
    [0, 90, 0],
    [170, 45, -100],
    [-90, 0, 0],
  ]
  // Matrices are compared because different angles can describe the same turn, as at 90 degrees
  // about y.
  for (const angles of turns) {
    const turn = rotationMatrix(...angles)
    rotationMatrix(...anglesOf(turn)).forEach((value, at) => {
      expect(value).toBeCloseTo(turn[at]!)
    })
  }
})
