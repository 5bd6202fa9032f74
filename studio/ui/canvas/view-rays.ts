import type { Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { toCameraSpace } from '@/scene3d/math/projection'
import { add3, cross3, dot3, length3, scale3, subtract3 } from '@/scene3d/math/vectors'
import type { CameraRecord } from '@/scene3d/records'

export interface Ray {
  origin: Vector3
  direction: Vector3
}

/** Below this a line lies in the plane, or two lines run alongside. */
const PARALLEL = 1e-6

/** What lies under a point of the canvas. */
export function viewRay(camera: CameraRecord, { x, y }: Point): Ray {
  const [right, down, forward] = cameraAxes(camera)
  const { eye, centre, zoom, orthographic } = camera
  const [across, along] = [x - centre.x, y - centre.y]
  if (orthographic) {
    const { scale } = orthographic
    const origin = add3(eye, add3(scale3(right, across / scale), scale3(down, along / scale)))
    return { origin, direction: forward }
  }
  const way = add3(forward, add3(scale3(right, across / zoom), scale3(down, along / zoom)))
  return { origin: eye, direction: scale3(way, 1 / length3(way)) }
}

/** Right, down and forward. */
export function cameraAxes({ rotation }: CameraRecord): [Vector3, Vector3, Vector3] {
  return axesOf(rotation)
}

/** The columns of a turn. */
export function axesOf(turn: readonly number[]): [Vector3, Vector3, Vector3] {
  const column = (at: number): Vector3 => [turn[at]!, turn[at + 1]!, turn[at + 2]!]
  return [column(0), column(4), column(8)]
}

/** px of the scene for a px of the canvas, at the depth of a point. */
export function scenePixelAt(camera: CameraRecord, point: Vector3): number {
  if (camera.orthographic) return 1 / camera.orthographic.scale
  return Math.max(0, toCameraSpace(camera, point)[2]) / camera.zoom
}

/** Null for a plane that the ray runs along or leaves behind. */
export function meetPlane({ origin, direction }: Ray, point: Vector3, normal: Vector3): Vector3 | null {
  const slope = dot3(direction, normal)
  if (Math.abs(slope) < PARALLEL) return null
  const distance = dot3(subtract3(point, origin), normal) / slope
  return distance > 0 ? add3(origin, scale3(direction, distance)) : null
}

/** How far along a line it comes closest to the ray; null when the two run alongside. */
export function distanceAlongLine({ origin, direction }: Ray, point: Vector3, axis: Vector3): number | null {
  const across = cross3(axis, direction)
  const apart = dot3(across, across)
  if (apart < PARALLEL) return null
  return dot3(cross3(subtract3(origin, point), direction), across) / apart
}
