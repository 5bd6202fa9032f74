import { boundsOfPoints, distanceBetween, isInPolygon, type Point } from '@/base/geometry'
import type { FractionPair } from '@/document/records'
import { findCorners } from './corners'
import type { Pyramid } from './grey-picture'
import {
  type Homography,
  invertHomography,
  moveByHomography,
  ransacHomography,
  SAME_PLANE,
} from './motion-models'
import { looksAlike, matchWindow, type TrackedPoint, trackPoints } from './point-tracking'

type Corners = [FractionPair, FractionPair, FractionPair, FractionPair]

/** What to follow, in px of the source, on the first frame. */
export type TrackTarget =
  | { kind: 'point'; x: number; y: number }
  /** Clockwise from the top left. */
  | { kind: 'plane'; corners: Corners }
  /** Its centre and size. */
  | { kind: 'object' | 'face' | 'hand'; x: number; y: number; width: number; height: number }

/** Where the region lies on a frame; `x` and `y` are its middle. */
export interface TrackedRegion extends Point {
  width?: number
  height?: number
  corners?: Corners
}

/** Goes from frame to frame; null once the region is lost. */
export type RegionTracker = (next: Pyramid) => TrackedRegion | null

/** px: a correction beyond this is another place that looks the same. */
const MAX_DRIFT = 1.5
const BOX_CORNERS = 80
const PLANE_CORNERS = 160
const LEAST_BOX_POINTS = 4
const LEAST_PLANE_POINTS = 8
const MAX_PAIRS = 2000
/** px between two points whose distance tells a scale. */
const LEAST_DISTANCE = 2
/** With fewer of the first features left, new ones join. */
const TOP_UP_SHARE = 0.6

export function createRegionTracker(target: TrackTarget, first: Pyramid): RegionTracker {
  if (target.kind === 'point') return createPointTracker(target, first)
  return target.kind === 'plane' ? createPlaneTracker(target.corners, first) : createBoxTracker(target, first)
}

/** Small errors of each frame would add up, so the place is set right by how it looked before. */
function createPointTracker({ x, y }: Point, first: Pyramid): RegionTracker {
  let previous = first
  let place = { x, y }
  let known = { picture: first[0], place }
  return (next) => {
    const [tracked] = trackPoints(previous, next, [place], 1)
    if (!tracked) return null
    place = tracked.point
    const drift = looksAlike(known.picture, known.place, next[0], place)
      ? matchWindow(known.picture, known.place, next[0], place)
      : null
    if (drift && Math.hypot(drift.x, drift.y) < MAX_DRIFT)
      place = { x: place.x + drift.x, y: place.y + drift.y }
    else known = { picture: next[0], place }
    previous = next
    return place
  }
}

/** The box goes as the middle of what moves inside it, and grows as its parts move apart. */
function createBoxTracker(start: Required<Omit<TrackedRegion, 'corners'>>, first: Pyramid): RegionTracker {
  let previous = first
  let { x, y, width, height } = start
  return (next) => {
    const corners = findCorners(
      previous[0],
      { x: x - width / 2, y: y - height / 2, width, height },
      { maxCount: BOX_CORNERS, minDistance: Math.max(3, Math.min(width, height) / 12) },
    )
    if (corners.length < LEAST_BOX_POINTS) return null
    const tracked = trackPoints(previous, next, corners, 2)
    if (tracked.length < LEAST_BOX_POINTS) return null
    const usualError = median(tracked.map(({ error }) => error))
    const kept = tracked.filter(({ error }) => error <= usualError)
    const scale = scaleBetween(corners, kept)
    const middleOf = (axis: 'x' | 'y', middle: number) =>
      median(kept.map(({ index, point }) => point[axis] - scale * (corners[index]![axis] - middle)))
    ;[x, y] = [middleOf('x', x), middleOf('y', y)]
    width *= scale
    height *= scale
    previous = next
    return { x, y, width, height }
  }
}

function scaleBetween(before: readonly Point[], after: readonly TrackedPoint[]): number {
  const scales: number[] = []
  let pairs = 0
  for (let one = 0; one < after.length; one++) {
    for (let other = one + 1; other < after.length && pairs < MAX_PAIRS; other++) {
      pairs++
      const distance = distanceBetween(before[after[one]!.index]!, before[after[other]!.index]!)
      if (distance >= LEAST_DISTANCE) {
        scales.push(distanceBetween(after[one]!.point, after[other]!.point) / distance)
      }
    }
  }
  return scales.length > 0 ? median(scales) : 1
}

/** Where the corners of a flat surface go, always seen from the first picture, so that errors don't add up. */
function createPlaneTracker(start: Corners, first: Pyramid): RegionTracker {
  const corners = start.map(([x, y]) => ({ x, y }))
  const area = boundsOfPoints(corners)
  const spacing = Math.max(4, Math.min(area.width, area.height) / 20)
  const cornersInside = (pyramid: Pyramid, outline: readonly Point[]) =>
    findCorners(pyramid[0], boundsOfPoints(outline), {
      maxCount: PLANE_CORNERS,
      minDistance: spacing,
      inside: (point) => isInPolygon(point, outline),
    })
  let previous = first
  let plane: Homography = SAME_PLANE
  let features = cornersInside(first, corners).map((place) => ({ origin: place, place }))
  const firstCount = features.length
  return (next) => {
    if (features.length < LEAST_PLANE_POINTS) return null
    const tracked = trackPoints(
      previous,
      next,
      features.map(({ place }) => place),
      1,
    )
    const moved = tracked.map(({ index, point }) => ({ origin: features[index]!.origin, place: point }))
    const fit = ransacHomography(
      moved.map(({ origin }) => origin),
      moved.map(({ place }) => place),
      1.5,
    )
    if (!fit || fit.inliers.length < LEAST_PLANE_POINTS) return null
    plane = fit.model
    features = fit.inliers.map((index) => moved[index]!)
    previous = next
    const shown = corners.map((corner) => moveByHomography(plane, corner))
    const back = features.length < TOP_UP_SHARE * firstCount ? invertHomography(plane) : null
    if (back) {
      const followed = features
      const fresh = cornersInside(next, shown).filter((corner) =>
        followed.every(({ place }) => distanceBetween(place, corner) >= spacing),
      )
      features = [...followed, ...fresh.map((place) => ({ origin: moveByHomography(back, place), place }))]
    }
    const middle = (axis: 'x' | 'y') => shown.reduce((sum, corner) => sum + corner[axis], 0) / shown.length
    return { x: middle('x'), y: middle('y'), corners: shown.map(({ x, y }) => [x, y]) as Corners }
  }
}

/** Of an even number, the upper of the middle two. */
function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!
}
