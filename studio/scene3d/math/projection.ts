import type { Vector3 } from '@/base/matrix4'
import type { CameraRecord } from '../records'
import { add3, scale3, subtract3 } from './vectors'

/** Of the zoom; what is nearer isn't shown. */
const NEAREST_DEPTH = 0.001

/** Right, down and depth from the eye. */
export function toCameraSpace({ eye, rotation }: CameraRecord, point: Vector3): Vector3 {
  const [x, y, z] = subtract3(point, eye)
  const along = (column: number) =>
    rotation[column]! * x + rotation[column + 1]! * y + rotation[column + 2]! * z
  return [along(0), along(4), along(8)]
}

/** A point of the scene on the canvas, with its depth; null at or behind the camera. */
export function projectPoint(
  camera: CameraRecord,
  point: Vector3,
): [x: number, y: number, depth: number] | null {
  const [x, y, depth] = toCameraSpace(camera, point)
  const { centre, zoom, orthographic } = camera
  if (orthographic) return [centre.x + x * orthographic.scale, centre.y + y * orthographic.scale, depth]
  if (depth <= nearestDepth(camera)) return null
  return [centre.x + (x * zoom) / depth, centre.y + (y * zoom) / depth, depth]
}

function nearestDepth({ zoom }: CameraRecord): number {
  return NEAREST_DEPTH * zoom
}

/** The part of a polygon of the scene that the camera can show. */
export function clipToNearPlane(points: readonly Vector3[], camera: CameraRecord): Vector3[] {
  if (camera.orthographic) return [...points]
  // Just past the nearest depth, so that cut corners can be projected.
  const near = nearestDepth(camera) * 1.001
  const depths = points.map((point) => toCameraSpace(camera, point)[2])
  return points.flatMap((point, at) => {
    const next = (at + 1) % points.length
    const [depth, nextDepth] = [depths[at]!, depths[next]!]
    const kept = depth >= near ? [point] : []
    if (depth >= near === nextDepth >= near) return kept
    const share = (near - depth) / (nextDepth - depth)
    return [...kept, add3(point, scale3(subtract3(points[next]!, point), share))]
  })
}
