import { degrees, radians } from '@/animation/values/box-matrix'
import { distanceToSegment, isInPolygon, type Point } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import { invert4, type Matrix4, multiply4, type Vector3 } from '@/base/matrix4'
import type { GizmoMode } from '@/render/frame/view-3d-store'
import { lookAt, rotationMatrix } from '@/scene3d/math/layer-model'
import { projectPoint } from '@/scene3d/math/projection'
import { add3, cross3, dot3, scale3, subtract3 } from '@/scene3d/math/vectors'
import type { CameraRecord } from '@/scene3d/records'
import { cameraAxes, distanceAlongLine, meetPlane, scenePixelAt, viewRay } from './view-rays'

export type Axis = 0 | 1 | 2

/** `plane` names the axis that it faces; `free` moves along the picture, or scales all at once. */
export type GizmoHandle =
  { kind: 'axis' | 'plane' | 'ring'; axis: Axis } | { kind: 'view-ring' } | { kind: 'free' }

/** Points are px of the canvas. */
export interface GizmoShape {
  handle: GizmoHandle
  points: readonly Point[]
  filled: boolean
  closed: boolean
}

export interface GizmoPlace {
  camera: CameraRecord
  origin: Vector3
  axes: readonly [Vector3, Vector3, Vector3]
}

export interface GizmoDrag extends GizmoPlace {
  handle: GizmoHandle
  /** Of the pointer, px of the canvas. */
  from: Point
  to: Point
  isStepped: boolean
}

const AXES: readonly Axis[] = [0, 1, 2]
/** Shares of the size. */
const PLANE_HANDLE = [0.28, 0.5] as const
const RING = 0.85
const VIEW_RING = 1.08
const FREE_HANDLE = 0.09
const RING_STEPS = 72
/** A ring that is seen from its edge is turned along the line that shows. */
const EDGE_ON = 0.12
const MOVE_STEP_PX = 10
const TURN_STEP_DEGREES = 15

/** What can be taken hold of around a place in the scene; the size is that of an arm, px of the canvas. */
export function gizmoHandles(
  { camera, origin, axes, size }: GizmoPlace & { size: number },
  mode: GizmoMode,
): GizmoShape[] {
  const centre = projectPoint(camera, origin)
  if (!centre) return []
  const onScreen = { x: centre[0], y: centre[1] }
  const arm = size * scenePixelAt(camera, origin)
  const pointAt = (...way: readonly [axis: Axis, length: number][]) =>
    way.reduce((point, [axis, length]) => add3(point, scale3(axes[axis], length * arm)), origin)
  if (mode === 'rotate') {
    const rings = AXES.flatMap((axis) => {
      const ring = ringPoints(origin, axes, axis, arm * RING)
      return projectedRuns(camera, ring).map(
        (points): GizmoShape => ({ handle: { kind: 'ring', axis }, points, filled: false, closed: false }),
      )
    })
    const points = circle(onScreen, size * VIEW_RING)
    return [...rings, { handle: { kind: 'view-ring' }, points, filled: false, closed: true }]
  }
  const arms = AXES.flatMap((axis) =>
    projectedRuns(camera, [origin, pointAt([axis, 1])]).map(
      (points): GizmoShape => ({ handle: { kind: 'axis', axis }, points, filled: false, closed: false }),
    ),
  )
  const [near, far] = PLANE_HANDLE
  const planes = AXES.flatMap((axis): GizmoShape[] => {
    if (mode !== 'move') return []
    const [a, b] = planeAxes(axis)
    const corners = [
      pointAt([a, near], [b, near]),
      pointAt([a, far], [b, near]),
      pointAt([a, far], [b, far]),
      pointAt([a, near], [b, far]),
    ]
    const points = corners.flatMap((corner) => toCanvas(camera, corner) ?? [])
    return points.length < 4 ? [] : [{ handle: { kind: 'plane', axis }, points, filled: true, closed: true }]
  })
  const free = circle(onScreen, size * FREE_HANDLE, 12)
  return [...arms, ...planes, { handle: { kind: 'free' }, points: free, filled: true, closed: true }]
}

/** The nearest handle within reach; of two the later one, which is drawn on top. */
export function hitGizmoHandle(
  shapes: readonly GizmoShape[],
  pointer: Point,
  tolerance: number,
): GizmoHandle | null {
  let nearest: { handle: GizmoHandle; distance: number } | null = null
  for (const { handle, points, filled, closed } of shapes) {
    const isInside = filled && isInPolygon(pointer, points)
    const distance = isInside ? 0 : distanceToLine(points, closed, pointer)
    if (distance <= tolerance && distance <= (nearest?.distance ?? tolerance)) nearest = { handle, distance }
  }
  return nearest?.handle ?? null
}

/** How far the drag moves things through the scene. */
export function moveDragEffect({ handle, camera, origin, axes, from, to, isStepped }: GizmoDrag): Vector3 {
  const stepped = (distance: number) =>
    isStepped ? Math.round(distance / MOVE_STEP_PX) * MOVE_STEP_PX : distance
  if (handle.kind === 'axis') {
    const axis = axes[handle.axis]
    return scale3(axis, stepped(axisDragDistance({ camera, origin }, axis, from, to)))
  }
  const [right, down, forward] = cameraAxes(camera)
  const isPlane = handle.kind === 'plane'
  const normal = isPlane ? axes[handle.axis] : forward
  const [start, end] = [from, to].map((point) => meetPlane(viewRay(camera, point), origin, normal))
  if (!start || !end) return [0, 0, 0]
  const way = subtract3(end, start)
  if (!isStepped) return way
  const [a, b] = isPlane ? mapTuple(planeAxes(handle.axis), (axis) => axes[axis]) : [right, down]
  return add3(scale3(a, stepped(dot3(way, a))), scale3(b, stepped(dot3(way, b))))
}

/** px of the scene that the pointer went along an axis through the origin. */
export function axisDragDistance(
  { camera, origin }: Pick<GizmoPlace, 'camera' | 'origin'>,
  axis: Vector3,
  from: Point,
  to: Point,
): number {
  const [start, end] = [from, to].map((point) => distanceAlongLine(viewRay(camera, point), origin, axis))
  return start == null || end == null ? 0 : end - start
}

/** The axis of the ring and the degrees by which the drag turns things about it. */
export function turnDragEffect({ handle, camera, origin, axes, from, to, isStepped }: GizmoDrag): {
  axis: Vector3
  angle: number
} {
  const axis = handle.kind === 'ring' ? axes[handle.axis] : cameraAxes(camera)[2]
  const angle = sweptAngle({ camera, origin }, axis, from, to)
  return { axis, angle: isStepped ? Math.round(angle / TURN_STEP_DEGREES) * TURN_STEP_DEGREES : angle }
}

/** Degrees about an axis through the origin, from one point of the canvas to another. */
export function sweptAngle(
  { camera, origin }: Pick<GizmoPlace, 'camera' | 'origin'>,
  axis: Vector3,
  from: Point,
  to: Point,
): number {
  const ray = viewRay(camera, from)
  if (Math.abs(dot3(ray.direction, axis)) < EDGE_ON) return edgeOnAngle({ camera, origin }, axis, from, to)
  const [start, end] = [from, to].map((point) => {
    const met = meetPlane(viewRay(camera, point), origin, axis)
    return met && subtract3(met, origin)
  })
  return start && end ? degrees(Math.atan2(dot3(axis, cross3(start, end)), dot3(start, end))) : 0
}

/** A turn by degrees about any axis. */
export function turnAboutAxis(axis: Vector3, angle: number): Matrix4 {
  const frame = lookAt([0, 0, 0], axis)
  return multiply4(frame, multiply4(rotationMatrix(0, 0, angle), invert4(frame)!))
}

/** The two other axes, in cyclic order. */
function planeAxes(axis: Axis): [Axis, Axis] {
  return [((axis + 1) % 3) as Axis, ((axis + 2) % 3) as Axis]
}

/** The near side of the ring runs along with the pointer. */
function edgeOnAngle(
  { camera, origin }: Pick<GizmoPlace, 'camera' | 'origin'>,
  axis: Vector3,
  from: Point,
  to: Point,
): number {
  const [right, down, forward] = cameraAxes(camera)
  const tangent = cross3(axis, scale3(forward, -1))
  const along = (to.x - from.x) * dot3(tangent, right) + (to.y - from.y) * dot3(tangent, down)
  const centre = projectPoint(camera, origin)
  const radius = centre ? Math.max(40, Math.hypot(from.x - centre[0], from.y - centre[1])) : 40
  return degrees(along / radius)
}

function ringPoints(origin: Vector3, axes: GizmoPlace['axes'], axis: Axis, radius: number): Vector3[] {
  const [a, b] = planeAxes(axis)
  return Array.from({ length: RING_STEPS + 1 }, (_, step) => {
    const angle = radians((360 * step) / RING_STEPS)
    const around = add3(scale3(axes[a], Math.cos(angle)), scale3(axes[b], Math.sin(angle)))
    return add3(origin, scale3(around, radius))
  })
}

/** The stretches of a line that the camera shows. */
function projectedRuns(camera: CameraRecord, line: readonly Vector3[]): Point[][] {
  const runs: Point[][] = [[]]
  for (const point of line) {
    const shown = toCanvas(camera, point)
    if (shown) lastOf(runs).push(shown)
    else runs.push([])
  }
  return runs.filter(({ length }) => length > 1)
}

function toCanvas(camera: CameraRecord, point: Vector3): Point | null {
  const projected = projectPoint(camera, point)
  return projected && { x: projected[0], y: projected[1] }
}

function circle({ x, y }: Point, radius: number, steps = RING_STEPS): Point[] {
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = radians((360 * step) / steps)
    return { x: x + Math.cos(angle) * radius, y: y + Math.sin(angle) * radius }
  })
}

function distanceToLine(points: readonly Point[], closed: boolean, pointer: Point): number {
  const distances = points.map((from, at) =>
    distanceToSegment(pointer, from, points[at + 1] ?? (closed ? points[0]! : from)),
  )
  return Math.min(...distances)
}
