import type { Matrix4, Vector3 } from '@/base/matrix4'
import { multiply4 } from '@/base/matrix4'
import type { CameraRecord } from '../records'

/** The engine's y grows up and its z towards the viewer. */
const FLIP: Matrix4 = [1, 0, 0, 0, 0, -1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1]

export function toEngine([x, y, z]: Vector3): Vector3 {
  return [x, -y, -z]
}

/** From a layer's own space into the engine's scene. */
export function intoEngine(placement: Matrix4): Matrix4 {
  return multiply4(FLIP, placement)
}

/** The same turn or motion between the engine's axes. */
export function engineMotion(motion: Matrix4): Matrix4 {
  return multiply4(FLIP, multiply4(motion, FLIP))
}

/** From camera space into the scene. */
export function cameraPlacement({ eye, rotation }: CameraRecord): Matrix4 {
  return [...rotation.slice(0, 12), ...eye, 1]
}
