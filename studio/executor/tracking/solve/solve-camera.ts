import type { Point, Size } from '@/base/geometry'
import { lastOf, lookUp } from '@/base/known-entries'
import type { Vector3 } from '@/base/matrix4'
import { bundleAdjust, type Observations } from './bundle-adjustment'
import { type Pause, poseFrame, type Reconstruction, reconstructKeyframes } from './reconstruction'
import { missOf, type View } from './view'

/** A feature followed through the film; places are px of its pictures. */
export interface FeatureTrack {
  id: number
  frames: number[]
  points: Point[]
}

/** In px of the film's pictures. */
interface SolvedCamera {
  focal: number
  /** An unbroken run from the first frame. */
  poses: (View & { frame: number })[]
  points: { track: number; position: Vector3 }[]
  /** How far the points show from their features, on average. */
  error: number
  lostAt?: number
}

const LEAST_FRAMES = 3
/** Focal lengths to try, in long sides of the picture: from wide to long lenses. */
const LENSES = [1, 0.7, 1.4, 2.2]
/** Enough to tell the lens of a long shot. */
const TRIAL_KEYFRAMES = 24
/** Of the error that another lens has to save, so that a shot that fits them all gets a usual one. */
const BETTER_LENS = 0.97
/** Two starts that end this close to each other have found the lens. */
const SAME_LENS = 0.01
/** Of the long side, that features move from one keyframe to the next: less where that gives only a few. */
const KEYFRAME_MOVES = [0.04, 0.02, 0.01]
const ENOUGH_KEYFRAMES = 6
/** Of a keyframe's features, that the next one still has to show. */
const LEAST_SHARED = 0.5

/** The path of the camera and its lens, from what was followed in its pictures. */
export async function solveCamera(
  tracks: readonly FeatureTrack[],
  size: Size,
  { focal, pause }: { focal?: number | undefined; pause: Pause },
): Promise<SolvedCamera> {
  const observations = observe(tracks, size)
  const frames = [...observations.keys()]
  if (frames.length < LEAST_FRAMES) throw new Error('Too few frames with features to solve a camera.')
  const longSide = Math.max(size.width, size.height)
  const choices = KEYFRAME_MOVES.map((move) => chooseKeyframes(frames, observations, move * longSide))
  const keyframes = choices.find(({ length }) => length >= ENOUGH_KEYFRAMES) ?? lastOf(choices)
  if (keyframes.length < 2) throw new Error('The camera barely moves: there is no depth to solve.')
  const found = await reconstructShot(keyframes, observations, longSide, focal, pause)
  if (!found) {
    throw new Error('No depth to solve: the camera turns or barely moves. Use a shot where it travels.')
  }
  const { model, stoppedAt = Number.POSITIVE_INFINITY } = found
  const settled = bundleAdjust(model, observations, found.focal, {
    iterations: 30,
    fixed: [keyframes[0]!],
    focalFree: focal === undefined,
  })
  const poses = new Map<number, View>()
  let lostAt: number | undefined
  for (const frame of frames) {
    const view = frame < stoppedAt ? poseFrame(frame, model, observations, settled) : null
    if (!view) {
      lostAt = frame
      break
    }
    poses.set(frame, view)
  }
  return {
    focal: settled,
    poses: Array.from(poses, ([frame, view]) => ({ frame, ...view })),
    points: Array.from(model.points, ([track, position]) => ({ track, position })),
    error: meanMiss(poses, { model, focal: settled }, observations),
    ...(lostAt !== undefined && { lostAt }),
  }
}

/** Through the lens that fits best, unless it is known. */
async function reconstructShot(
  keyframes: readonly number[],
  observations: Observations,
  longSide: number,
  focal: number | undefined,
  pause: Pause,
): Promise<Reconstruction | null> {
  const isFree = focal === undefined
  if (!isFree) return reconstructKeyframes(keyframes, observations, focal, isFree, pause)
  const trial = keyframes.slice(0, TRIAL_KEYFRAMES)
  let best: (Reconstruction & { error: number }) | null = null
  for (const sides of LENSES) {
    const found = await reconstructKeyframes(trial, observations, sides * longSide, isFree, pause)
    if (!found) continue
    const error = meanMiss(found.model.views, found, observations)
    const reached = found.model.views.size - (best?.model.views.size ?? 0)
    const isConfirmed = best && reached === 0 && Math.abs(found.focal / best.focal - 1) < SAME_LENS
    if (!best || reached > 0 || (reached === 0 && error < BETTER_LENS * best.error))
      best = { ...found, error }
    if (isConfirmed) break
  }
  if (!best || best.stoppedAt !== undefined || trial.length === keyframes.length) return best
  return (await reconstructKeyframes(keyframes, observations, best.focal, isFree, pause)) ?? best
}

function observe(tracks: readonly FeatureTrack[], { width, height }: Size): Observations {
  const observations = new Map<number, Map<number, Point>>()
  for (const { id, frames, points } of tracks) {
    for (const [at, frame] of frames.entries()) {
      const { x, y } = points[at]!
      const seen = observations.get(frame) ?? new Map<number, Point>()
      // A place names the middle of a pixel.
      seen.set(id, { x: x + 0.5 - width / 2, y: y + 0.5 - height / 2 })
      observations.set(frame, seen)
    }
  }
  return new Map([...observations].sort(([one], [other]) => one - other))
}

/** The first frame, and each that shows something else than the one before. */
function chooseKeyframes(frames: readonly number[], observations: Observations, leastMove: number): number[] {
  const keyframes = [frames[0]!]
  for (const [at, frame] of frames.entries()) {
    const last = lookUp(observations, lastOf(keyframes))
    const moves = movesBetween(last, lookUp(observations, frame))
    const isFading = moves.length < LEAST_SHARED * last.size && frames[at - 1]! > lastOf(keyframes)
    if ((moves[Math.floor(moves.length / 2)] ?? 0) >= leastMove) keyframes.push(frame)
    else if (isFading) keyframes.push(frames[at - 1]!)
  }
  return keyframes
}

/** Of the features that both show, from the least up. */
function movesBetween(from: ReadonlyMap<number, Point>, to: ReadonlyMap<number, Point>): number[] {
  const moves: number[] = []
  for (const [track, { x, y }] of from) {
    const moved = to.get(track)
    if (moved) moves.push(Math.hypot(moved.x - x, moved.y - y))
  }
  return moves.sort((one, other) => one - other)
}

function meanMiss(
  views: ReadonlyMap<number, View>,
  { model, focal }: Pick<Reconstruction, 'model' | 'focal'>,
  observations: Observations,
): number {
  let [sum, count] = [0, 0]
  for (const [frame, view] of views) {
    for (const [track, place] of lookUp(observations, frame)) {
      const point = model.points.get(track)
      if (!point) continue
      sum += missOf(view, point, place, focal)
      count++
    }
  }
  return sum / count
}
