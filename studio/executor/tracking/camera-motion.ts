import type { Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { newReason, TextError } from '@/base/text-error'
import type { CameraSolve, StabilisationRecord } from '@/document/records'
import { topUpFeatures } from './corners'
import { buildPyramid, type Pyramid } from './grey-picture'
import { moveBySimilarity, NO_MOTION, ransacSimilarity, type Similarity } from './motion-models'
import { trackPoints } from './point-tracking'
import { type FeatureTrack, solveCamera } from './solve/solve-camera'
import type { TrackingFilm } from './tracking-frames'

/** Source frames and source pixels. */
export interface CameraMotion {
  path: StabilisationRecord['path']
  sourceWidth: number
  sourceHeight: number
  /** When it was asked for, or why there is none. */
  solve?: CameraSolve
  solveError?: string
}

interface FilmMotion {
  /** How the picture as a whole moves, frame by frame, in px of the film's pictures. */
  steps: { frame: number; step: Similarity }[]
  /** What was followed over more than one frame. */
  tracks: FeatureTrack[]
}

type FilmPictures = Pick<TrackingFilm, 'width' | 'height' | 'frames'>

const MAX_FEATURES = 150
/** Depth asks for more of them. */
const MAX_SOLVED_FEATURES = 250
const STORED_DIGITS = 7
/** Features that have to agree on a move of the camera. */
const LEAST_AGREEING = 6
/** Of the steps from picture to picture. */
const MOST_LOST = 0.5

/** Where the first picture has gone by each frame. */
export async function trackCameraMotion(
  film: TrackingFilm,
  onFrame: (frame: number) => void,
): Promise<CameraMotion> {
  const followed = await trackFeatures(film, MAX_FEATURES, onFrame)
  const lost = followed.steps.filter(({ step }) => step === NO_MOTION).length - 1
  if (lost > MOST_LOST * (followed.steps.length - 1)) {
    throw new TextError(newReason('errors.cameraLost'))
  }
  return motionInSource(film, followed)
}

/** With the camera's path through the scene. A known lens is given in widths of the picture; `pause` throws to give up. */
export async function trackAndSolveCamera(
  film: TrackingFilm,
  lens: number | undefined,
  { onFrame, pause }: { onFrame(frame: number): void; pause(): Promise<void> },
): Promise<CameraMotion> {
  const followed = await trackFeatures(film, MAX_SOLVED_FEATURES, onFrame)
  const motion = motionInSource(film, followed)
  const { width, sourceWidth, sourceHeight } = film
  const toSource = sourceWidth / width
  try {
    const solved = await solveCamera(followed.tracks, film, { focal: lens && lens * width, pause })
    const solve = {
      sourceWidth,
      sourceHeight,
      focal: solved.focal * toSource,
      error: solved.error * toSource,
      frames: solved.poses.map(({ frame, rotation, translation }) => ({
        frame,
        rotation: rotation.map(toStored),
        translation: storedVector(translation),
      })),
      points: solved.points.map(({ position }) => storedVector(position)),
    }
    return { ...motion, solve }
  } catch (error) {
    await pause()
    return { ...motion, solveError: error instanceof Error ? error.message : 'The solve failed' }
  }
}

async function trackFeatures(
  { width, height, frames }: FilmPictures,
  maxFeatures: number,
  onFrame: (frame: number) => void,
): Promise<FilmMotion> {
  const spacing = Math.max(6, Math.round(Math.max(width, height) / 40))
  const steps: FilmMotion['steps'] = []
  const tracks: FeatureTrack[] = []
  let active: { track: FeatureTrack; place: Point }[] = []
  let previous: Pyramid | undefined
  for await (const { frame, picture } of frames) {
    const pyramid = buildPyramid(picture)
    let step = NO_MOTION
    if (previous) {
      const before = active.map(({ place }) => place)
      const found = trackPoints(previous, pyramid, before, 1)
      const fit = ransacSimilarity(
        found.map(({ index }) => before[index]!),
        found.map(({ point }) => point),
        Math.max(1, width / 400),
      )
      if (fit && fit.inliers.length >= LEAST_AGREEING) step = fit.model
      active = found.map(({ index, point }) => ({ track: active[index]!.track, place: point }))
      for (const { track, place } of active) {
        track.frames.push(frame)
        track.points.push(place)
      }
    }
    const places = active.map(({ place }) => place)
    for (const place of topUpFeatures(picture, places, maxFeatures, spacing)) {
      const track = { id: tracks.length, frames: [frame], points: [place] }
      tracks.push(track)
      active.push({ track, place })
    }
    steps.push({ frame, step })
    previous = pyramid
    onFrame(frame)
  }
  return { steps, tracks: tracks.filter((track) => track.frames.length > 1) }
}

function motionInSource(
  { width, sourceWidth, sourceHeight }: TrackingFilm,
  { steps }: FilmMotion,
): CameraMotion {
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

function storedVector([x, y, z]: Vector3): [number, number, number] {
  return [toStored(x), toStored(y), toStored(z)]
}

/** A project keeps every frame: digits that nobody sees would make up half of its file. */
function toStored(value: number): number {
  return Number(value.toFixed(STORED_DIGITS))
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
