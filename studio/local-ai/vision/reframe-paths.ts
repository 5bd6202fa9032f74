import type { Point } from '@/base/geometry'
import { thinPath } from '@/base/thinned-path'

/** Under this a bell reaches no neighbour. */
const LEAST_SIGMA = 0.5

/** Each point becomes the mean of its neighbours under a bell of `sigma` points; past its ends the path is mirrored. */
export function gaussianSmoothPath(points: readonly Point[], sigma: number): Point[] {
  if (sigma < LEAST_SIGMA || points.length < 3) return points.map(({ x, y }) => ({ x, y }))
  const radius = Math.ceil(3 * sigma)
  const weights = Array.from({ length: 2 * radius + 1 }, (_, index) =>
    Math.exp(-((index - radius) ** 2) / (2 * sigma * sigma)),
  )
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  const last = points.length - 1
  const at = (index: number): Point => {
    if (index >= 0 && index <= last) return points[index]!
    const [end, inside] = index < 0 ? [0, Math.min(last, -index)] : [last, Math.max(0, 2 * last - index)]
    return { x: 2 * points[end]!.x - points[inside]!.x, y: 2 * points[end]!.y - points[inside]!.y }
  }
  return points.map((_, index) => {
    let [x, y] = [0, 0]
    weights.forEach((weight, offset) => {
      const point = at(index + offset - radius)
      x += weight * point.x
      y += weight * point.y
    })
    return { x: x / total, y: y / total }
  })
}

/**
 * Stands still for as long as the points stay within a box of twice the zone. The first stand keeps the newest earlier
 * one from which all of it lies in the zone.
 */
export function deadZoneHold(
  points: readonly Point[],
  zone: Point,
  window: number,
  anchors: readonly Point[] = [],
): Point[] {
  const steady = medianPath(points, window)
  const held: Point[] = []
  let start = 0
  const { x: startX = 0, y: startY = 0 } = steady[0] ?? {}
  let [left, right, top, bottom] = [startX, startX, startY, startY]
  const close = (end: number) => {
    const centre = { x: (left + right) / 2, y: (top + bottom) / 2 }
    const room = { x: zone.x - (right - left) / 2, y: zone.y - (bottom - top) / 2 }
    const known =
      start === 0 &&
      anchors.findLast(({ x, y }) => Math.abs(x - centre.x) <= room.x && Math.abs(y - centre.y) <= room.y)
    const place = known || centre
    for (let index = start; index < end; index++) held.push({ ...place })
  }
  for (let index = 1; index < points.length; index++) {
    const { x, y } = steady[index]!
    const wider = [Math.min(left, x), Math.max(right, x), Math.min(top, y), Math.max(bottom, y)] as const
    if (wider[1] - wider[0] <= 2 * zone.x && wider[3] - wider[2] <= 2 * zone.y) {
      ;[left, right, top, bottom] = wider
      continue
    }
    close(index)
    start = index
    ;[left, right, top, bottom] = [x, x, y, y]
  }
  if (points.length > 0) close(points.length)
  return held
}

/** Indices of the points that tell the path within a tolerance, also in its pace. */
export function simplifyPath(points: readonly Point[], tolerance: number): number[] {
  if (points.length === 0) return []
  return thinPath([0, points.length - 1], tolerance, (index, from, to) =>
    distanceFromChord(points, from, to, index),
  )
}

function distanceFromChord(points: readonly Point[], from: number, to: number, index: number): number {
  const [start, end, point] = [points[from]!, points[to]!, points[index]!]
  const share = (index - from) / (to - from)
  const [across, down] = [end.x - start.x, end.y - start.y]
  const inPace = Math.hypot(point.x - start.x - across * share, point.y - start.y - down * share)
  const length = Math.hypot(across, down)
  const aside = length > 0 ? Math.abs(across * (point.y - start.y) - down * (point.x - start.x)) / length : 0
  return Math.max(inPace, aside)
}

/** Leaves out what lasts shorter than half the window of points. */
export function medianPath(points: readonly Point[], window: number): Point[] {
  const xs = movingMedian(
    points.map(({ x }) => x),
    window,
  )
  const ys = movingMedian(
    points.map(({ y }) => y),
    window,
  )
  return xs.map((x, index) => ({ x, y: ys[index]! }))
}

function movingMedian(values: readonly number[], window: number): number[] {
  const reach = Math.floor(window / 2)
  return values.map((_, index) => {
    const near = values.slice(Math.max(0, index - reach), index + reach + 1).sort((a, b) => a - b)
    return near[Math.floor(near.length / 2)]!
  })
}
