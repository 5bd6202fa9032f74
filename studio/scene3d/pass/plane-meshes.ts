import type { Point } from '@/base/geometry'
import { invert4, type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import { splitPlanes } from '@/gpu/compositing/plane-split'
import { toCameraSpace } from '../math/projection'
import { normalize3 } from '../math/vectors'
import type { CameraRecord } from '../records'
import { cameraPlacement, toEngine } from './engine-space'
import type { ScenePlane } from './records'

/** A piece of a plane as triangles, in the space of the engine's camera: y up, z towards the viewer. */
export interface PlaneFragmentMesh {
  /** Index of the plane in the request. */
  plane: number
  /** Among all pieces and bodies, the farthest first. */
  order: number
  positions: Float32Array
  normals: Float32Array
  /** Projective coordinates of the surface: divide by the third. */
  uvq: Float32Array
  indices: Uint32Array
}

/** Of the zoom: how far apart points lie on the same plane. */
const SPLIT_TOLERANCE = 0.0001
/** px by which each piece stands before the one under it on the same plane: depths are no finer where it tilts. */
const LEVEL_GAP = 0.5

/** The planes cut against each other, and where bodies with these centres come in the order of drawing. */
export function planeMeshes(
  planes: readonly Pick<ScenePlane, 'placement' | 'corners'>[],
  bodies: readonly Vector3[],
  camera: CameraRecord,
): { meshes: PlaneFragmentMesh[]; bodyOrders: number[] } {
  const view = invert4(cameraPlacement(camera))!
  const polygons = planes.map(({ placement, corners }, source) => ({
    source,
    points: corners.map(({ x, y }) => toCameraSpace(camera, placePoint4(placement, [x, y, 0]))),
  }))
  const centres = bodies.map((centre, body) => ({
    source: planes.length + body,
    points: [toCameraSpace(camera, centre)],
  }))
  const maps = planes.map((plane) => surfaceMapping(plane, view))
  const { fragments } = splitPlanes([...polygons, ...centres], SPLIT_TOLERANCE * camera.zoom)
  const meshes: PlaneFragmentMesh[] = []
  const bodyOrders = bodies.map(() => 0)
  for (const [order, { points, source, level = 0 }] of fragments.entries()) {
    const mapping = maps[source]
    if (source >= planes.length) bodyOrders[source - planes.length] = order
    else if (mapping) {
      const positions = new Float32Array(points.flatMap((point) => toEngine(nearer(point, level, camera))))
      meshes.push({ plane: source, order, positions, ...fragmentMesh(points, mapping) })
    }
  }
  return { meshes, bodyOrders }
}

/** Along the line of sight, so that nothing moves in the picture. */
function nearer([x, y, z]: Vector3, level: number, { zoom, orthographic }: CameraRecord): Vector3 {
  const share = 1 - (level * LEVEL_GAP) / zoom
  return orthographic ? [x, y, z - level * LEVEL_GAP] : [x * share, y * share, z * share]
}

interface SurfaceMapping {
  /** From camera space onto the plane. */
  toPlane: Matrix4
  /** Rows of the 3 × 3 matrix from the plane onto the surface. */
  homography: readonly Vector3[]
  normal: Vector3
}

function surfaceMapping(
  { placement, corners }: Pick<ScenePlane, 'placement' | 'corners'>,
  view: Matrix4,
): SurfaceMapping | null {
  const placed = multiply4(view, placement)
  const toPlane = invert4(placed)
  const homography = quadToUnitSquare(corners)
  const normal = normalize3([placed[8]!, placed[9]!, placed[10]!])
  return toPlane && homography && normal ? { toPlane, homography, normal } : null
}

function fragmentMesh(
  points: readonly Vector3[],
  { toPlane, homography, normal }: SurfaceMapping,
): Omit<PlaneFragmentMesh, 'plane' | 'order' | 'positions'> {
  const uvq = points.flatMap((point) => {
    const [x, y] = placePoint4(toPlane, point)
    return homography.map(([a, b, c]) => a * x + b * y + c)
  })
  const fans = points.slice(2).flatMap((_, at) => [0, at + 1, at + 2])
  return {
    normals: new Float32Array(points.flatMap(() => toEngine(normal))),
    uvq: new Float32Array(uvq),
    indices: new Uint32Array(fans),
  }
}

/** Null for a quad without an area. */
function quadToUnitSquare(corners: readonly Point[]): Vector3[] | null {
  const [topLeft, topRight, bottomRight, bottomLeft] = corners as [Point, Point, Point, Point]
  const sumX = topLeft.x - topRight.x + bottomRight.x - bottomLeft.x
  const sumY = topLeft.y - topRight.y + bottomRight.y - bottomLeft.y
  const x1 = topRight.x - bottomRight.x
  const y1 = topRight.y - bottomRight.y
  const x2 = bottomLeft.x - bottomRight.x
  const y2 = bottomLeft.y - bottomRight.y
  const area = x1 * y2 - x2 * y1
  if (Math.abs(area) < 1e-9) return null
  const g = (sumX * y2 - x2 * sumY) / area
  const h = (x1 * sumY - sumX * y1) / area
  const inverse = invert4([
    ...[topRight.x - topLeft.x + g * topRight.x, topRight.y - topLeft.y + g * topRight.y, g, 0],
    ...[bottomLeft.x - topLeft.x + h * bottomLeft.x, bottomLeft.y - topLeft.y + h * bottomLeft.y, h, 0],
    ...[topLeft.x, topLeft.y, 1, 0],
    ...[0, 0, 0, 1],
  ])
  return inverse && [0, 1, 2].map((row) => [inverse[row]!, inverse[row + 4]!, inverse[row + 8]!])
}
