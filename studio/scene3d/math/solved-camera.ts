import { wrap } from '@/base/clamp'
import { isInPolygon, middleOf, type Point, type Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import { seededRandom } from '@/base/seeded-random'
import type { CameraGround, CameraSolve, CameraSolveFrame } from '@/document/records'
import { anglesOf } from './angles'
import { add3, cross3, dot3, length3, normalize3, scale3, subtract3 } from './vectors'

/** How the world of a solve lies in the scene, its ground level with the x and z axes. */
export interface GroundFrame {
  /** Right, down and forward, in the world of the solve. */
  axes: readonly [Vector3, Vector3, Vector3]
  /** Scene px for a unit of the solve. */
  scale: number
  origin: Vector3
  offset: Vector3
  /** px. */
  zoom: number
}

export interface SolvedPose {
  eye: Vector3
  /** Degrees. */
  orientation: Vector3
}

type Axes = readonly [Vector3, Vector3, Vector3]

interface Plane {
  /** On the plane, amid its points. */
  centre: Vector3
  normal: Vector3
}

const ATTEMPTS = 400

const SEED = 1

/** Share of the distance to the points that they may lie off the ground. */
const GROUND_TOLERANCE = 0.01
const ORIGIN_DIGITS = 6
const NORMAL_DIGITS = 9

/** The plane that the features lie on, all of them or those inside a region of the picture; null without one. */
export function groundPlaneFromSolve(
  solve: CameraSolve,
  options: { frame?: number; region?: readonly Point[]; scale?: number } = {},
): CameraGround | null {
  const { region, scale = 1 } = options
  const camera = solve.frames.find(({ frame }) => frame === (options.frame ?? solve.frames[0]?.frame))
  if (!camera) return null
  const centre = centreOf(camera)
  const points = region
    ? solve.points.filter((point) => {
        const seen = projectFeature(solve, camera, point)
        return seen !== null && isInPolygon(seen, region)
      })
    : solve.points
  const distances = points.map((point) => length3(subtract3(point, centre))).sort((a, b) => a - b)
  const plane = fitPlane(points, GROUND_TOLERANCE * (distances[Math.floor(distances.length / 2)] ?? 1))
  if (!plane) return null
  const faces = dot3(subtract3(centre, plane.centre), plane.normal) >= 0
  const normal = faces ? plane.normal : scale3(plane.normal, -1)

  const ray = rayThrough(solve, camera, region ? middleOf(region) : sourceCentre(solve))
  const falling = dot3(ray, normal)
  const distance = dot3(subtract3(plane.centre, centre), normal) / falling
  const isHit = falling < -1e-9 && distance > 0
  const origin = isHit ? add3(centre, scale3(ray, distance)) : plane.centre
  return {
    frame: camera.frame,
    scale,
    origin: rounded(origin, ORIGIN_DIGITS),
    normal: rounded(normal, NORMAL_DIGITS),
  }
}

/** `zoomFactor` is how much larger than its source the clip shows on the canvas. */
export function groundFrameOf(
  solve: CameraSolve,
  ground: CameraGround,
  { width, height }: Size,
  zoomFactor: number,
): GroundFrame | null {
  const camera = solve.frames.find(({ frame }) => frame === ground.frame) ?? solve.frames[0]
  const normal = normalize3(ground.normal)
  if (!camera || !normal) return null
  const [, cameraDown, ahead] = axesOf(camera)
  const level = subtract3(ahead, scale3(normal, dot3(ahead, normal)))
  // A camera that looks straight down has the top of its picture ahead.
  const forward = normalize3(length3(level) < 1e-6 ? scale3(cameraDown, -1) : level)
  if (!forward) return null
  const down = scale3(normal, -1)
  const zoom = solve.focal * zoomFactor
  const depth = dot3(subtract3(ground.origin, centreOf(camera)), ahead)
  return {
    axes: [cross3(down, forward), down, forward],
    scale: (zoom / Math.max(1e-9, depth)) * ground.scale,
    origin: ground.origin,
    offset: [width / 2, height / 2, 0],
    zoom,
  }
}

/** Between the solved frames about a source frame, which may be fractional; null without any. */
export function solvedCameraPoseAt(
  ground: GroundFrame,
  { frames }: CameraSolve,
  sourceFrame: number,
): SolvedPose | null {
  const later = frames.findIndex(({ frame }) => frame > sourceFrame)
  const before = frames[later < 0 ? frames.length - 1 : Math.max(0, later - 1)]
  if (!before) return null
  const after = frames[later] ?? before
  const [from, to] = [poseOf(ground, before), poseOf(ground, after)]
  const length = after.frame - before.frame
  const share = length > 0 ? Math.min(1, Math.max(0, (sourceFrame - before.frame) / length)) : 0
  return {
    eye: add3(from.eye, scale3(subtract3(to.eye, from.eye), share)),
    orientation: nearestTurn(from.orientation, to.orientation, share),
  }
}

/** From some angles towards others the short way round; the whole way without a share. */
export function nearestTurn(from: Vector3, to: Vector3, share = 1): Vector3 {
  const turn = (axis: 0 | 1 | 2) => {
    const way = wrap(to[axis] - from[axis] + 180, 360) - 180
    return from[axis] + way * share
  }
  return [turn(0), turn(1), turn(2)]
}

function poseOf({ axes, scale, origin, offset }: GroundFrame, camera: CameraSolveFrame): SolvedPose {
  const intoScene = (vector: Vector3): Vector3 => mapTuple(axes, (axis) => dot3(axis, vector))
  const [right, down, forward] = mapTuple(axesOf(camera), intoScene)
  return {
    eye: add3(scale3(intoScene(subtract3(centreOf(camera), origin)), scale), offset),
    orientation: anglesOf([...right, 0, ...down, 0, ...forward, 0, 0, 0, 0, 1]),
  }
}

/** Right, down and forward of the camera in the world of the solve. */
function axesOf({ rotation }: CameraSolveFrame): Axes {
  const row = (at: number): Vector3 => [rotation[at]!, rotation[at + 1]!, rotation[at + 2]!]
  return [row(0), row(3), row(6)]
}

function centreOf(camera: CameraSolveFrame): Vector3 {
  return scale3(fromCamera(camera, camera.translation), -1)
}

function fromCamera(camera: CameraSolveFrame, [x, y, z]: Vector3): Vector3 {
  const [right, down, forward] = axesOf(camera)
  return add3(add3(scale3(right, x), scale3(down, y)), scale3(forward, z))
}

function rayThrough(solve: CameraSolve, camera: CameraSolveFrame, { x, y }: Point): Vector3 {
  const middle = sourceCentre(solve)
  return fromCamera(camera, [(x - middle.x) / solve.focal, (y - middle.y) / solve.focal, 1])
}

/** In source px; null behind the camera. */
function projectFeature(solve: CameraSolve, camera: CameraSolveFrame, point: Vector3): Point | null {
  const away = subtract3(point, centreOf(camera))
  const [x, y, depth] = mapTuple(axesOf(camera), (axis) => dot3(axis, away))
  const middle = sourceCentre(solve)
  if (depth <= 0) return null
  return { x: middle.x + (x / depth) * solve.focal, y: middle.y + (y / depth) * solve.focal }
}

function sourceCentre({ sourceWidth, sourceHeight }: CameraSolve): Point {
  return { x: sourceWidth / 2, y: sourceHeight / 2 }
}

function rounded(vector: Vector3, digits: number): [number, number, number] {
  const [x, y, z] = mapTuple(vector, (value) => Number(value.toFixed(digits)) + 0)
  return [x, y, z]
}

/** The plane that most of the points lie on, within the tolerance; null where they span none. */
function fitPlane(points: readonly Vector3[], tolerance: number): Plane | null {
  const random = seededRandom(SEED)
  const pick = () => points[Math.floor(random() * points.length)]!
  let best: Vector3[] = []
  for (let attempt = 0; attempt < ATTEMPTS && points.length >= 3; attempt++) {
    const [a, b, c] = [pick(), pick(), pick()]
    const normal = normalize3(cross3(subtract3(b, a), subtract3(c, a)))
    if (!normal) continue
    const near = points.filter((point) => Math.abs(dot3(subtract3(point, a), normal)) <= tolerance)
    if (near.length > best.length) best = near
  }
  return best.length >= 3 ? leastSquaresPlane(best) : null
}

/** Solved along the axis on which the points spread least. */
function leastSquaresPlane(points: readonly Vector3[]): Plane | null {
  const centre = scale3(points.reduce(add3, [0, 0, 0]), 1 / points.length)
  const spread = (a: 0 | 1 | 2, b: 0 | 1 | 2) =>
    points.reduce((sum, point) => sum + (point[a] - centre[a]) * (point[b] - centre[b]), 0)
  const [xx, xy, xz] = [spread(0, 0), spread(0, 1), spread(0, 2)]
  const [yy, yz, zz] = [spread(1, 1), spread(1, 2), spread(2, 2)]
  const candidates: [number, Vector3][] = [
    [yy * zz - yz * yz, [yy * zz - yz * yz, xz * yz - xy * zz, xy * yz - xz * yy]],
    [xx * zz - xz * xz, [xz * yz - xy * zz, xx * zz - xz * xz, xy * xz - yz * xx]],
    [xx * yy - xy * xy, [xy * yz - xz * yy, xy * xz - yz * xx, xx * yy - xy * xy]],
  ]
  const [, steepest] = candidates.reduce((most, candidate) => (candidate[0] > most[0] ? candidate : most))
  const largest = Math.max(...steepest.map(Math.abs))
  const normal = largest > 0 ? normalize3(scale3(steepest, 1 / largest)) : null
  return normal && { centre, normal }
}
