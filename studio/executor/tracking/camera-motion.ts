import type { Point } from '@/base/geometry'
import type { StabilisationRecord } from '@/document/records'
import { topUpFeatures } from './corners'
import { buildPyramid, type Pyramid } from './grey-picture'
import { moveBySimilarity, NO_MOTION, ransacSimilarity, type Similarity } from './motion-models'
import { trackPoints } from './point-tracking'
import type { TrackingFilm } from './tracking-frames'

/** Source frames and source pixels. */
export interface CameraMotion {
  path: StabilisationRecord['path']
  sourceWidth: number
  sourceHeight: number
}

const MAX_FEATURES = 150
/** Features that have to agree on a move of the camera. */
const LEAST_AGREEING = 6

/** How the picture as a whole moves, frame by frame, in px of the film's pictures. */
export async function trackFeatures(
  { width, height, frames }: Pick<TrackingFilm, 'width' | 'height' | 'frames'>,
  onFrame: (frame: number) => void,
): Promise<{ frame: number; step: Similarity }[]> {
  const spacing = Math.max(6, Math.round(Math.max(width, height) / 40))
  const steps: { frame: number; step: Similarity }[] = []
  let features: Point[] = []
  let previous: Pyramid | undefined
  for await (const { frame, picture } of frames) {
    const pyramid = buildPyramid(picture)
    let step = NO_MOTION
    if (previous) {
      const before = features
      const tracked = trackPoints(previous, pyramid, before, 1)
      features = tracked.map(({ point }) => point)
      const fit = ransacSimilarity(
        tracked.map(({ index }) => before[index]!),
        features,
        Math.max(1, width / 400),
      )
      if (fit && fit.inliers.length >= LEAST_AGREEING) step = fit.model
    }
    features = [...features, ...topUpFeatures(picture, features, MAX_FEATURES, spacing)]
    steps.push({ frame, step })
    previous = pyramid
    onFrame(frame)
  }
  return steps
}

/** Where the first picture has gone by each frame. */
export async function trackCameraMotion(
  film: TrackingFilm,
  onFrame: (frame: number) => void,
): Promise<CameraMotion> {
  const { width, sourceWidth, sourceHeight } = film
  const steps = await trackFeatures(film, onFrame)
  const toSource = sourceWidth / width
  const centre = { x: sourceWidth / 2, y: sourceHeight / 2 }
  let pose = NO_MOTION
  const path = steps.map(({ frame, step }) => {
    pose = joinSimilarities({ ...step, tx: step.tx * toSource, ty: step.ty * toSource }, pose)
    const { x, y } = moveBySimilarity(pose, centre)
    return {
      frame,
      x: x - centre.x,
      y: y - centre.y,
      angle: Math.atan2(pose.b, pose.a),
      scale: Math.hypot(pose.a, pose.b),
    }
  })
  return { path, sourceWidth, sourceHeight }
}

/** First the second move, then the first. */
function joinSimilarities(last: Similarity, first: Similarity): Similarity {
  const { x, y } = moveBySimilarity(last, { x: first.tx, y: first.ty })
  return {
    a: last.a * first.a - last.b * first.b,
    b: last.b * first.a + last.a * first.b,
    tx: x,
    ty: y,
  }
}
