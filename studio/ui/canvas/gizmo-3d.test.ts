/*
 * Pins down the arithmetic of dragging, turning, scaling and picking in the 3D scene with numbers
 * that can be worked out by hand. Scene points are first projected through a camera, so a drag is
 * described in scene px while the functions get canvas points and must find the way back. Save for
 * one front view, drags and handle hits go through the same oblique camera.
 */
import { describe, expect, it } from 'vitest'
import { DEFAULT_LAYER_3D } from '@/animation/values/evaluate-item'
import type { Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { makeSolid } from '@/render/frame/frame-fixture'
import { cameraFor, defaultCamera, lookAt, rotationMatrix } from '@/scene3d/math/layer-model'
import { projectPoint } from '@/scene3d/math/projection'
import { axisViewCamera } from '@/scene3d/math/views'
import {
  type GizmoHandle,
  gizmoHandles,
  hitGizmoHandle,
  moveDragEffect,
  turnAboutAxis,
  turnDragEffect,
} from './gizmo-3d'
import { type PlacedTarget, scaleBox3D, targetAxes, turnOwnAngle, turnToAngles } from './placed-target'
import { hitPlane, hitTriangles } from './scene-picking'

const CANVAS = { width: 640, height: 360 }
const ORIGIN: Vector3 = [320, 180, 0]
const AXES = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
] as const
/**
 * The eye is off ORIGIN by 620, 280 and 900 px, so no scene axis runs along the line of sight and
 * a drag along each can be measured.
 */
const aside = cameraFor([-300, -100, -900], lookAt([-300, -100, -900], ORIGIN), 800, CANVAS)

const onCanvas = (camera: typeof aside, point: Vector3): Point => {
  const [x, y] = projectPoint(camera, point)!
  return { x, y }
}
const drag = (camera: typeof aside, handle: GizmoHandle, from: Vector3, to: Vector3, isStepped = false) => ({
  camera,
  origin: ORIGIN,
  axes: AXES,
  handle,
  isStepped,
  from: onCanvas(camera, from),
  to: onCanvas(camera, to),
})
/**
 * Checks as many entries as are expected, each to within 0.0005; further entries of the actual
 * array go unchecked.
 */
const near = (actual: readonly number[], expected: readonly number[]) => {
  for (const [at, value] of expected.entries()) expect(actual[at]).toBeCloseTo(value, 3)
}

describe('a drag', () => {
  // The last column is the move from ORIGIN. In steps of 10, 24 px along x round to 20; the floor
  // faces axis 1, so x and z change while y stays.
  it.each([
    ['along z', { kind: 'axis', axis: 2 }, [320, 180, 57], false, [0, 0, 57]],
    ['along x in steps', { kind: 'axis', axis: 0 }, [344, 180, 0], true, [20, 0, 0]],
    ['over a floor', { kind: 'plane', axis: 1 }, [300, 180, 44], false, [-20, 0, 44]],
  ] as const)('%s follows the pointer', (_, handle, to, isStepped, way) => {
    near(moveDragEffect(drag(aside, handle, ORIGIN, to, isStepped)), way)
  })

  it('along a line of sight goes nowhere', () => {
    // From the front, z points along the line of sight, so the pointer tells no place on it and
    // the distance falls back to 0.
    const { camera } = { camera: axisViewCamera('front', undefined, CANVAS) }
    expect(moveDragEffect(drag(camera, { kind: 'axis', axis: 2 }, ORIGIN, [400, 180, 0]))).toEqual([0, 0, 0])
  })

  it('about a ring turns what lies on it along, in steps when asked', () => {
    const ring = { kind: 'ring', axis: 1 } as const
    const { axis, angle } = turnDragEffect(drag(aside, ring, [420, 180, 0], [320, 180, -100]))
    expect(angle).toBeCloseTo(90)
    // The first three entries of the matrix are where the x axis ends up.
    near(turnAboutAxis(axis, angle).slice(0, 3), [0, 0, -1])
    // From (100, 0) to (5, -100) in x and z the sweep is about 87.1 degrees, and the nearest
    // multiple of 15 is 90.
    expect(turnDragEffect(drag(aside, ring, [420, 180, 0], [325, 180, -100], true)).angle).toBe(90)
  })
})

it('finds the arm, the plane and the middle of the gizmo, and none beside them', () => {
  const shapes = gizmoHandles({ camera: aside, origin: ORIGIN, axes: AXES, size: 92 }, 'move')
  // The arm's length in scene px: 92 canvas px at the eye's distance of about 1128, with a zoom of
  // 800, make about 130.
  const size = (92 * Math.hypot(620, 280, 900)) / 800
  const hitAt = (x: number, y: number, z: number) =>
    hitGizmoHandle(shapes, onCanvas(aside, [320 + x * size, 180 + y * size, z * size]), 5)
  expect(hitAt(0.8, 0, 0)).toEqual({ kind: 'axis', axis: 0 })
  expect(hitAt(0.4, 0.4, 0)).toEqual({ kind: 'plane', axis: 2 })
  // The three arms start here too, also at distance 0; the middle wins because it comes last in
  // the list.
  expect(hitAt(0, 0, 0)).toEqual({ kind: 'free' })
  expect(hitAt(-1, -1, 0)).toBeNull()
})

describe('a turned layer', () => {
  const layer3d = { ...DEFAULT_LAYER_3D, rotationX: 20, rotationY: 10, orientationY: 30 }
  const target = {
    item: makeSolid('a', ''),
    layer3d,
    rotation: 15,
    base: rotationMatrix(0, 40, 0),
  } as PlacedTarget

  it.each(['rotation', 'orientation'] as const)('takes a turn of the scene into its %s', (into) => {
    const turn = turnAboutAxis([0, 0, 1], 25)
    const angles = turnToAngles(target, turn, into)
    const after = { ...target, layer3d: { ...layer3d, ...angles }, rotation: angles.rotation ?? 15 }
    // The expected x axis is turned in the picture by hand and its z kept, which holds only if the
    // turn of the base is allowed for.
    const [x, y] = targetAxes(target)[0]
    const cos = Math.cos((25 * Math.PI) / 180)
    const sin = Math.sin((25 * Math.PI) / 180)
    near(targetAxes(after)[0], [x * cos - y * sin, x * sin + y * cos, targetAxes(target)[0][2]])
  })

  it('changes one angle alone by its own ring', () => {
    // The x ring counts the other way, 20 - 30 = -10, while the z ring adds, 15 + 30 = 45.
    expect(turnOwnAngle(target, 0, 30)).toEqual({ rotationX: -10 })
    expect(turnOwnAngle(target, 2, 30)).toEqual({ rotation: 45 })
  })
})

it('keeps the anchor in its place of a scaled box', () => {
  const box = { width: 200, height: 100, anchorX: 50 }
  // The anchor stays a quarter of the way across: 50 of 200, 100 of 400, and 0.25 of the smallest
  // width, 1.
  expect(scaleBox3D(box, 0, 2)).toEqual({ width: 400, anchorX: 100 })
  expect(scaleBox3D({ ...box, depth: 10 }, null, 0.001)).toMatchObject({
    width: 1,
    height: 1,
    depth: 1,
    anchorX: 0.25,
  })
})

it('hits planes where they are opaque, and the nearest triangle', () => {
  const ray = { origin: [5, 5, -10] as const, direction: [0, 0, 1] as const }
  const plane = {
    kind: 'plane',
    id: 'a',
    placement: rotationMatrix(0, 0, 0),
    size: { width: 8, height: 8 },
  } as const
  // The ray passes x = 5, inside 0 to 8 but outside 0 to 4, so a plane extends from its corner and
  // not from its middle.
  expect(hitPlane(ray, plane)).toBeCloseTo(10)
  expect(hitPlane(ray, { ...plane, alphaAt: () => 0 })).toBeNull()
  expect(hitPlane(ray, { ...plane, size: { width: 4, height: 8 } })).toBeNull()
  const triangle = (z: number) => [0, 0, z, 20, 0, z, 0, 20, z]
  // The distances are 40, 12 and -10; what lies behind the ray's start must not count as nearest.
  expect(hitTriangles(ray, [...triangle(30), ...triangle(2), ...triangle(-20)])).toBeCloseTo(12)
  expect(defaultCamera(CANVAS).eye[2]).toBeLessThan(0)
})
