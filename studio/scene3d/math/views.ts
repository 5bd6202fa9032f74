/*
 * Builds cameras for looking at a scene from fixed sides or from a free position, fits them round
 * points and moves them by drags. A fit yields a small framing or view, which `axisViewCamera` or
 * `customViewCamera` turns into a full camera record. Drags work on such a record and return the
 * new eye, the new point of interest and the turn between them. The y axis of the scene grows
 * downwards, so a smaller y is higher up.
 */
import { degrees, radians } from '@/animation/values/box-matrix'
import { clamp } from '@/base/clamp'
import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { IDENTITY4, type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import type { CameraRecord } from '../records'
import { cameraFor, defaultZoom, lookAt, rotationMatrix, turnOfAxes } from './layer-model'
import { add3, dot3, length3, scale3, subtract3 } from './vectors'

export type AxisView = 'top' | 'front' | 'left'

/** `scale` is screen px for a px of the scene. */
export interface OrthoFraming {
  target: Vector3
  scale: number
}

export interface PerspectiveView {
  target: Vector3
  /** Degrees round the target and above it. */
  yaw: number
  pitch: number
  distance: number
}

/**
 * Each `forward` is the cross product of `right` and `down`; a new view has to keep this, or it
 * would be mirrored. The top view looks along +y, which is down in the scene, and has +z towards
 * the top of the screen.
 */
const VIEWS: Record<AxisView, { right: Vector3; down: Vector3; forward: Vector3 }> = {
  front: { right: [1, 0, 0], down: [0, 1, 0], forward: [0, 0, 1] },
  top: { right: [1, 0, 0], down: [0, 0, -1], forward: [0, 1, 0] },
  left: { right: [0, 0, -1], down: [0, 1, 0], forward: [1, 0, 0] },
}

const EMPTY_SCALE = 0.5
/**
 * The lower limit wins over the fit: on a canvas 1000 px wide with the default margin, points more
 * than 160,000 px apart across no longer fit.
 */
const SCALE_LIMITS: [number, number] = [0.005, 50]
/** A span below this is a point. */
const NO_SPAN = 1e-6
/** Share of the distance that a px of a drag takes. */
const DOLLY_RATE = 0.0025
/** Degrees a px. */
const ORBIT_RATE = 0.4
/**
 * Stopping short of 90 keeps the eye from passing over the pole, where the view would flip.
 */
const ELEVATION_LIMITS: [number, number] = [-89, 89]

/** An orthographic camera far before everything that it sees. */
export function axisViewCamera(view: AxisView, stored: OrthoFraming | undefined, canvas: Size): CameraRecord {
  const { target, scale } = stored ?? fitOrthoViewToPoints(view, [], canvas)
  const { right, down, forward } = VIEWS[view]
  const zoom = defaultZoom(canvas.width)
  const eye = subtract3(target, scale3(forward, zoom * 10))
  return { ...cameraFor(eye, turnOfAxes(right, down, forward), zoom, canvas), orthographic: { scale } }
}

export function customViewCamera(
  { target, yaw, pitch, distance }: PerspectiveView,
  canvas: Size,
): CameraRecord {
  // Yaw 0 puts the eye on the -z side of the target. With pitch 30 and distance 100 it stands 50
  // px higher and 86.6 px back, so it remains 100 px away.
  const flat = Math.cos(radians(pitch)) * distance
  const eye = add3(target, [
    Math.sin(radians(yaw)) * flat,
    -Math.sin(radians(pitch)) * distance,
    -Math.cos(radians(yaw)) * flat,
  ])
  return {
    ...cameraFor(eye, lookAt(eye, target), defaultZoom(canvas.width), canvas),
    pointOfInterest: target,
  }
}

/** The same view of a scene that is drawn `scale` times as large. */
export function cameraAtScale(camera: CameraRecord, scale: number): CameraRecord {
  // A point projects to the centre plus zoom times its offset over its depth. Scaling eye, zoom
  // and centre together thus scales the projected position by the same factor, while the rotation
  // carries over as it is.
  const { eye, zoom, centre, pointOfInterest } = camera
  return {
    ...camera,
    eye: scale3(eye, scale),
    zoom: zoom * scale,
    centre: { x: centre.x * scale, y: centre.y * scale },
    ...(pointOfInterest && { pointOfInterest: scale3(pointOfInterest, scale) }),
  }
}

export function fitOrthoViewToPoints(
  view: AxisView,
  points: readonly Vector3[],
  viewport: Size,
  margin = 0.1,
): OrthoFraming {
  if (points.length === 0) {
    return { target: [viewport.width / 2, viewport.height / 2, 0], scale: EMPTY_SCALE }
  }
  const { right, down, forward } = VIEWS[view]
  // Places are measured along the signed axis and go back along that same axis for the target.
  // From the top, z from 0 to 400 becomes -400 to 0 with its middle at -200, and -200 times [0, 0,
  // -1] is z 200 again.
  const [u, v, w] = mapTuple([right, down, forward], (axis) => {
    const places = points.map((point) => dot3(point, axis))
    const [least, most] = [Math.min(...places), Math.max(...places)]
    return { middle: (least + most) / 2, span: most - least }
  })
  const free = 1 - 2 * margin
  // A flat direction divides by zero and gives an infinite scale, so the filter below drops it; a
  // single point ends up at scale 1. Spans of 200 by 400 on 1000 by 500 give 4 and 1, and the
  // smaller one shows both.
  const scales = [viewport.width / u.span, viewport.height / v.span].map((scale) => scale * free)
  const bounded = scales.filter((_, axis) => [u, v][axis]!.span > NO_SPAN)
  const scale = bounded.length > 0 ? Math.min(...bounded) : 1
  return {
    target: add3(add3(scale3(right, u.middle), scale3(down, v.middle)), scale3(forward, w.middle)),
    scale: clamp(scale, ...SCALE_LIMITS),
  }
}

export function fitPerspectiveViewToPoints<View extends Pick<PerspectiveView, 'target' | 'distance'>>(
  view: View,
  points: readonly Vector3[],
  viewport: Size,
  margin = 0.1,
): View {
  if (points.length === 0) return view
  const middle = (axis: 0 | 1 | 2) => {
    const places = points.map((point) => point[axis])
    return (Math.min(...places) + Math.max(...places)) / 2
  }
  // The middle of the extents, not the mean of the points, so a dense cluster doesn't pull the
  // view aside.
  const target: Vector3 = [middle(0), middle(1), middle(2)]
  // At least 1, so that a single point still gets a distance above zero.
  const radius = Math.max(1, ...points.map((point) => length3(subtract3(point, target))))
  // The points are treated as a ball that must fit the shorter side of the viewport. The sine, not
  // the tangent, gives the distance at which the edge of the view just touches the ball. The zoom
  // has to be the one that `customViewCamera` uses.
  const half = (Math.min(viewport.width, viewport.height) / 2) * (1 - 2 * margin)
  const angle = Math.atan(half / defaultZoom(viewport.width))
  return { ...view, target, distance: radius / Math.sin(angle) }
}

/** Drags the view by screen px; the turn is that of the camera about what it looks at. */
export function moveViewCamera(
  tool: 'pan' | 'dolly' | 'orbit',
  { eye, rotation, zoom, pointOfInterest }: CameraRecord,
  dx: number,
  dy: number,
): { eye: Vector3; pointOfInterest: Vector3; turn: Matrix4 } {
  // The matrix is stored column by column, so these offsets start its first three columns.
  const [right, down, forward] = mapTuple(
    [0, 4, 8],
    (column): Vector3 => [rotation[column]!, rotation[column + 1]!, rotation[column + 2]!],
  )
  // Without a point of interest, one is assumed a zoom's length ahead, where a screen px equals a
  // scene px.
  const point = pointOfInterest ?? add3(eye, scale3(forward, zoom))
  const distance = Math.max(1e-6, length3(subtract3(point, eye)))
  if (tool === 'orbit') return orbit(eye, point, distance, right, dx, dy)
  // Scene px for a screen px at the depth of the point: at distance 2000 and zoom 1000, a pan of
  // 30 px moves the camera 60 px the other way, and the point follows the pointer.
  const aside = distance / zoom
  const shift =
    tool === 'pan'
      ? add3(scale3(right, -dx * aside), scale3(down, -dy * aside))
      : scale3(forward, -dy * DOLLY_RATE * distance)
  // Eye and point shift together, so a dolly also leaves their distance unchanged.
  return { eye: add3(eye, shift), pointOfInterest: add3(point, shift), turn: IDENTITY4 }
}

function orbit(eye: Vector3, point: Vector3, distance: number, right: Vector3, dx: number, dy: number) {
  const yaw = rotationMatrix(0, dx * ORBIT_RATE, 0)
  const away = subtract3(eye, point)
  // Rounding can push the ratio slightly past 1, where the arcsine would be NaN.
  const elevation = degrees(Math.asin(clamp(-away[1] / distance, -1, 1)))
  // Holds what is left of the tilt after the limits: from 80 degrees, a drag worth 20 yields 9.
  const change = clamp(elevation + dy * ORBIT_RATE, ...ELEVATION_LIMITS) - elevation
  // The yaw applies first, so the tilt has to use the right axis as already yawed.
  const turn = multiply4(turnAbout(placePoint4(yaw, right), change), yaw)
  return { eye: add3(point, placePoint4(turn, away)), pointOfInterest: point, turn }
}

/** As `rotationMatrix` turns about x, about any axis. */
function turnAbout([x, y, z]: Vector3, angle: number): Matrix4 {
  // The axis must have length 1, or the matrix would distort as well as turn.
  const [cos, sin] = [Math.cos(radians(-angle)), Math.sin(radians(-angle))]
  const rest = 1 - cos
  return [
    ...[cos + x * x * rest, y * x * rest + z * sin, z * x * rest - y * sin, 0],
    ...[x * y * rest - z * sin, cos + y * y * rest, z * y * rest + x * sin, 0],
    ...[x * z * rest + y * sin, y * z * rest - x * sin, cos + z * z * rest, 0],
    ...[0, 0, 0, 1],
  ]
}
