/*
 * Turns paths of vertices and handles into SVG path data or into straight pieces with measured
 * lengths. `sampleVertices` flattens the curved edges and hands the outline to `measurePolyline`,
 * which gives each point its share of the length. `pointAtProgress` relies on these shares never
 * falling from one point to the next, as it finds its piece by halving the range.
 */
import { bezierAt } from '@/animation/values/bezier'
import { edgesOf, type Point } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import type { PathVertex } from '@/document/records'

/** A path as straight pieces; `progress` is the share of its length up to the point. */
export interface SampledPolyline {
  /**
   * Empty for fewer than two vertices.
   */
  points: PathPoint[]
  /** px. */
  totalLength: number
  closed: boolean
}

export interface PathPoint extends Point {
  progress: number
}

/**
 * The usual tolerance; `FINEST_FLATNESS_PX` is the floor for what a caller asks, since a tolerance
 * near 0 would drive the steps up to their limit.
 */
const FLATNESS_PX = 0.1
const FINEST_FLATNESS_PX = 0.01
const MAX_STEPS_PER_CURVE = 512

/** SVG path data; positions are fractions of the size, or px with a size of 1. */
export function pathFromVertices(
  vertices: readonly PathVertex[],
  width: number,
  height: number,
  closed: boolean,
): string {
  const first = vertices[0]
  if (!first) return ''
  const place = (x: number, y: number) => `${x * width} ${y * height}`
  const commands = [`M ${place(...first.position)}`]
  for (const [from, to] of edgesOf(vertices, closed)) {
    const [x, y] = to.position
    // A straight edge needs both handles at exactly 0; a single one makes it a curve.
    if (isStraight(from, to)) commands.push(`L ${place(x, y)}`)
    else {
      const leaving = place(from.position[0] + from.outHandle[0], from.position[1] + from.outHandle[1])
      const arriving = place(x + to.inHandle[0], y + to.inHandle[1])
      commands.push(`C ${leaving} ${arriving} ${place(x, y)}`)
    }
  }
  if (closed) commands.push('Z')
  return commands.join(' ')
}

/** Within `tolerance` px of the path. */
export function sampleVertices(
  vertices: readonly PathVertex[],
  width: number,
  height: number,
  closed: boolean,
  tolerance = FLATNESS_PX,
): SampledPolyline {
  if (vertices.length < 2) return { points: [], totalLength: 0, closed }
  const flatness = Math.max(FINEST_FLATNESS_PX, tolerance)
  const place = ([x, y]: readonly [number, number], [dx, dy]: readonly [number, number] = [0, 0]): Point => ({
    x: (x + dx) * width,
    y: (y + dy) * height,
  })
  // The start is put in once and each edge adds what follows it, so no joint comes twice.
  const outline = [place(vertices[0]!.position)]
  for (const [from, to] of edgesOf(vertices, closed)) {
    const end = place(to.position)
    if (isStraight(from, to)) outline.push(end)
    else {
      const curve = [
        place(from.position),
        place(from.position, from.outHandle),
        place(to.position, to.inHandle),
        end,
      ] as const
      flattenCurve(curve, flatness, outline)
    }
  }
  return measurePolyline(outline, closed)
}

/** The points of a closed line come with the first one again at the end. */
export function measurePolyline(outline: readonly Point[], closed: boolean): SampledPolyline {
  const lengths = [0]
  for (let at = 1; at < outline.length; at++) {
    const from = outline[at - 1]!
    const to = outline[at]!
    lengths.push(lengths[at - 1]! + Math.hypot(to.x - from.x, to.y - from.y))
  }
  const totalLength = lastOf(lengths)
  const points = outline.map(({ x, y }, at) => ({
    x,
    y,
    progress: totalLength > 0 ? lengths[at]! / totalLength : 0,
  }))
  return { points, totalLength, closed }
}

/**
 * The list must not be empty, and needs two points for a progress between 0 and 1. Outside that
 * range the first or last point itself comes back, with its own progress.
 */
export function pointAtProgress(points: readonly PathPoint[], progress: number): PathPoint {
  if (progress <= 0) return points[0]!
  if (progress >= 1) return lastOf(points)
  const next = firstPointAfter(points, progress)
  const from = points[next - 1]!
  const to = points[next]!
  // Points at the same place can share a progress, and the lower limit keeps the divisor above 0.
  const share = (progress - from.progress) / Math.max(Number.EPSILON, to.progress - from.progress)
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share, progress }
}

/** Index of the first point further along, at least 1. */
export function firstPointAfter(points: readonly PathPoint[], progress: number): number {
  let low = 1
  let high = points.length - 1
  while (low < high) {
    const middle = (low + high) >> 1
    // Points exactly at the progress are passed too: for 0, 0.25, 0.25, 1 and a progress of 0.25
    // the result is 3, so the piece begins at the last of the equals. If no point lies further
    // along, the last index comes out.
    if (points[middle]!.progress <= progress) low = middle + 1
    else high = middle
  }
  return low
}

function isStraight({ outHandle }: PathVertex, { inHandle }: PathVertex): boolean {
  return outHandle[0] === 0 && outHandle[1] === 0 && inHandle[0] === 0 && inHandle[1] === 0
}

/** As many equal steps as the strongest bend needs. */
function flattenCurve(
  [from, leaving, arriving, to]: readonly [Point, Point, Point, Point],
  flatness: number,
  outline: Point[],
): void {
  const bend = Math.max(
    Math.hypot(from.x - 2 * leaving.x + arriving.x, from.y - 2 * leaving.y + arriving.y),
    Math.hypot(leaving.x - 2 * arriving.x + to.x, leaving.y - 2 * arriving.y + to.y),
  )
  // The gap between a cubic curve and its chords is at most 0.75 times the bend, divided by the
  // square of the steps. A bend of 12 px at 0.1 px gives the root of 90, so 10 steps. Past the
  // step limit the tolerance no longer holds.
  const steps = Math.min(MAX_STEPS_PER_CURVE, Math.max(1, Math.ceil(Math.sqrt((0.75 * bend) / flatness))))
  // Begins at 1, as the start is already in the outline, and the last step lands on the end.
  for (let step = 1; step <= steps; step++) {
    const t = step / steps
    outline.push({
      x: bezierAt(t, from.x, leaving.x, arriving.x, to.x),
      y: bezierAt(t, from.y, leaving.y, arriving.y, to.y),
    })
  }
}
