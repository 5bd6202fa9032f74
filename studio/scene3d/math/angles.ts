import { degrees } from '@/animation/values/box-matrix'
import type { Matrix4, Vector3 } from '@/base/matrix4'

/** The angles whose `rotationMatrix` is this turn, in degrees. */
export function anglesOf(rotation: Matrix4): Vector3 {
  const sine = Math.min(1, Math.max(-1, -rotation[8]!))
  const y = degrees(Math.asin(sine))
  // Seen along the y axis, x and z turn about the same line.
  if (Math.abs(sine) > 1 - 1e-9) return [degrees(Math.atan2(-rotation[6]!, rotation[5]!)), y, 0]
  return [
    degrees(Math.atan2(rotation[9]!, rotation[10]!)),
    y,
    degrees(Math.atan2(-rotation[4]!, rotation[0]!)),
  ]
}
