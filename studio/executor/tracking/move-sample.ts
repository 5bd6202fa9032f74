/*
 * Carries a tracked region through a matrix, for instance between the pixels of a film and those
 * of its source.
 */
import { degrees, placePoint } from '@/animation/values/box-matrix'
import type { Matrix2D } from '@/base/geometry'
import type { FractionPair, MotionTrackSample } from '@/document/records'

type Region = Omit<MotionTrackSample, 'frame'>

/** A tracked region as it lies in another picture. */
export function moveSample<Sample extends Region>(sample: Sample, change: Matrix2D): Sample {
  const { width, height, rotation, corners } = sample
  const { a, b, c, d } = change
  const moveCorner = ([x, y]: FractionPair): FractionPair => {
    const moved = placePoint(change, { x, y })
    return [moved.x, moved.y]
  }
  // Fields the sample lacks stay absent. (a, b) is where a step of 1 to the right goes: its length
  // scales the width, its angle adds to the rotation. With a and d at 0.5, a box of 40 by 30
  // becomes 20 by 15.
  return {
    ...sample,
    ...placePoint(change, sample),
    ...(width !== undefined && { width: width * Math.hypot(a, b) }),
    ...(height !== undefined && { height: height * Math.hypot(c, d) }),
    ...(rotation !== undefined && { rotation: rotation + degrees(Math.atan2(b, a)) }),
    ...(corners && { corners: corners.map(moveCorner) }),
  }
}
