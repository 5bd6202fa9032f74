import type { Point } from '@/base/geometry'
import { endsOf, firstOf, lookUp } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import { dot3, length3, subtract3 } from '@/scene3d/math/vectors'
import { bundleAdjust, type Observations, type ShotModel } from './bundle-adjustment'
import { type Match, resectView } from './resection'
import { triangulatePoint } from './triangulation'
import { isOnlyTurning } from './turning'
import { ransacEssential, refineRelativePose } from './two-views'
import { centreOf, FIRST_VIEW, missOf, type View } from './view'

export interface Reconstruction {
  model: ShotModel
  focal: number
  /** The keyframe that shares too little with those before it. */
  stoppedAt?: number
}

/** Between two steps of long work: lets an abort arrive, and throws it. */
export type Pause = () => Promise<void>

/** Known points that settle where a view is. */
const LEAST_MATCHES = 8
/** px between matched places and the lines that they should lie on. */
const LINE_THRESHOLD = 1
/** Degrees between the rays to a point, below which its distance is a guess. */
const LEAST_ANGLE = 1
const LEAST_START_POINTS = 20
/** Keyframes that are adjusted with a new one, and how many of them, the farthest, only hold the others. */
const NEARBY_VIEWS = 14
const HELD_VIEWS = 4
/** px, on average, for a point to stay. */
const LARGEST_MISS = 2

/** Camera and points of the keyframes; null when no two of them give depth. */
export async function reconstructKeyframes(
  keyframes: readonly number[],
  observations: Observations,
  givenFocal: number,
  focalFree: boolean,
  pause: Pause,
): Promise<Reconstruction | null> {
  const model = startFromTwoViews(keyframes, observations, givenFocal, focalFree)
  if (!model) return null
  const fixed = [keyframes[0]!]
  const adjust = (iterations: number, focal = givenFocal, isFree = false) =>
    bundleAdjust(model, observations, focal, { iterations, fixed, focalFree: isFree })
  adjust(10)
  let stoppedAt: number | undefined
  for (const frame of keyframes) {
    if (model.views.has(frame)) continue
    await pause()
    const view = poseFrame(frame, model, observations, givenFocal)
    if (!view) {
      stoppedAt = frame
      break
    }
    model.views.set(frame, view)
    addPoints(model, observations, givenFocal)
    if (model.views.size <= NEARBY_VIEWS) adjust(6)
    else adjustNearby(frame, model, observations, givenFocal)
  }
  await pause()
  const focal = adjust(30, givenFocal, focalFree)
  dropStrayPoints(model, observations, focal)
  addPoints(model, observations, focal)
  await pause()
  return { model, focal: adjust(30, focal, focalFree), ...(stoppedAt !== undefined && { stoppedAt }) }
}

/** A new view hardly moves those far from it; the last adjustment takes all of them. */
function adjustNearby(frame: number, model: ShotModel, observations: Observations, focal: number): void {
  const nearby = [...model.views]
    .sort(([one], [other]) => Math.abs(one - frame) - Math.abs(other - frame))
    .slice(0, NEARBY_VIEWS)
  const shown = new Set(nearby.flatMap(([at]) => [...lookUp(observations, at).keys()]))
  const part: ShotModel = {
    views: new Map(nearby),
    points: new Map([...model.points].filter(([track]) => shown.has(track))),
  }
  const fixed = nearby.slice(-HELD_VIEWS).map(([at]) => at)
  bundleAdjust(part, observations, focal, { iterations: 6, fixed, focalFree: false })
  for (const [at, view] of part.views) model.views.set(at, view)
  for (const [track, point] of part.points) model.points.set(track, point)
}

/** The view of a frame that shows enough of the known points, found from the nearest known view. */
export function poseFrame(
  frame: number,
  { views, points }: ShotModel,
  observations: Observations,
  focal: number,
): View | null {
  const matches: Match[] = []
  for (const [track, place] of observations.get(frame) ?? []) {
    const point = points.get(track)
    if (point) matches.push({ point, place })
  }
  if (matches.length < LEAST_MATCHES) return null
  let nearest = Number.POSITIVE_INFINITY
  for (const known of views.keys()) if (Math.abs(known - frame) < Math.abs(nearest - frame)) nearest = known
  return resectView(lookUp(views, nearest), matches, focal)
}

/** The first keyframe, and the farthest from it that shows the same things from another side. */
function startFromTwoViews(
  keyframes: readonly number[],
  observations: Observations,
  focal: number,
  focalFree: boolean,
): ShotModel | null {
  const first = firstOf(keyframes)
  const start = lookUp(observations, first)
  let best: ShotModel | null = null
  for (const frame of keyframes.slice(1).reverse()) {
    const seen = lookUp(observations, frame)
    const shared = [...start.keys()].filter((track) => seen.has(track))
    if (shared.length < Math.max(LEAST_START_POINTS, start.size / 3)) continue
    const [from, to] = mapTuple([start, seen], (places) => shared.map((track) => lookUp(places, track)))
    if (focalFree && isOnlyTurning(from, to, focal)) continue
    const view = relateViews(from, to, focal)
    if (!view) continue
    const model: ShotModel = {
      views: new Map([
        [first, FIRST_VIEW],
        [frame, view],
      ]),
      points: new Map(),
    }
    addPoints(model, observations, focal)
    if (model.points.size > (best?.points.size ?? LEAST_START_POINTS - 1)) best = model
    if (model.points.size > shared.length / 2) break
  }
  return best
}

function relateViews(from: readonly Point[], to: readonly Point[], focal: number): View | null {
  const rays = mapTuple([from, to], (places) => places.map(({ x, y }) => ({ x: x / focal, y: y / focal })))
  const found = ransacEssential(...rays, LINE_THRESHOLD / focal)
  if (!found) return null
  const [near, far] = mapTuple(rays, (places) => found.inliers.map((at) => places[at]!))
  const views = refineRelativePose(near, far, found.essential).map((view) => {
    const isAhead = (ray: Point, at: number) => {
      const point = triangulatePoint(
        [
          { view: FIRST_VIEW, place: ray },
          { view, place: far[at]! },
        ],
        1,
      )
      return point !== null && point[2] > 0
    }
    return { view, count: near.filter(isAhead).length }
  })
  const [one, other] = endsOf(views)
  return one.count >= other.count ? one.view : other.view
}

/** Every feature that the known views show from sides far enough apart. */
function addPoints({ views, points }: ShotModel, observations: Observations, focal: number): void {
  const sightings = new Map<number, { view: View; place: Point }[]>()
  for (const [frame, view] of views) {
    for (const [track, place] of lookUp(observations, frame)) {
      if (points.has(track)) continue
      const known = sightings.get(track)
      if (known) known.push({ view, place })
      else sightings.set(track, [{ view, place }])
    }
  }
  for (const [track, seen] of sightings) {
    const point = seen.length > 1 ? triangulatePoint(seen, focal) : null
    if (!point || widestAngle(point, seen) < LEAST_ANGLE) continue
    if (seen.every(({ view, place }) => missOf(view, point, place, focal) < 2 * LARGEST_MISS)) {
      points.set(track, point)
    }
  }
}

function dropStrayPoints({ views, points }: ShotModel, observations: Observations, focal: number): void {
  for (const [track, point] of points) {
    const misses = [...views].flatMap(([frame, view]) => {
      const place = lookUp(observations, frame).get(track)
      return place ? missOf(view, point, place, focal) : []
    })
    const mean = misses.reduce((sum, miss) => sum + miss, 0) / misses.length
    if (mean > LARGEST_MISS) points.delete(track)
  }
}

/** Between the first view's ray and any other. */
function widestAngle(point: Vector3, sightings: readonly { view: View }[]): number {
  const rays = sightings.map(({ view }) => subtract3(point, centreOf(view)))
  const [first] = rays as [Vector3]
  const cosines = rays.map((ray) => dot3(first, ray) / (length3(first) * length3(ray)))
  return (Math.acos(Math.max(-1, Math.min(1, Math.min(...cosines)))) * 180) / Math.PI
}
