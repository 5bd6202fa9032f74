/*
 * Blends one set of outlines into another by sampling both into rings of points and moving each
 * point straight to its counterpart. Rings are sorted by size, brought to the same winding and
 * paired by rank, outer ones with outer ones and holes with holes. Each pair is then resampled to
 * one count, so that equal indexes belong together, and closed rings are rotated to the best
 * starting point before they are mixed. At either end of the progress the given paths come back
 * unsampled.
 */
import { middleOf, type Point, signedArea } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import type { ShapePath } from '@/document/records'
import { contourThrough } from './contour-edges'
import { sampleVertices } from './path-sampling'

interface Ring {
  points: Point[]
  closed: boolean
  area: number
}

const FLATNESS_PX = 0.5
const FEWEST_POINTS = 32
const MOST_POINTS = 512

/** The outline on its way to another one; `progress` runs from 0 to 1. */
export function morphContours(
  from: readonly ShapePath[],
  to: readonly ShapePath[],
  progress: number,
): ShapePath[] {
  if (progress <= 0 || to.length === 0) return [...from]
  if (progress >= 1 || from.length === 0) return [...to]
  const start = ringsOf(from)
  // If the largest rings run in opposite directions, the second set is reversed; otherwise the
  // points of a pair would travel round against each other and fold the shape on its way.
  const turnsAgainst = windingOf(start) !== windingOf(ringsOf(to))
  const end = ringsOf(to).map((ring) =>
    turnsAgainst ? { ...ring, points: [...ring.points].reverse(), area: -ring.area } : ring,
  )
  const outward = windingOf(start)
  // A ring that winds like the largest one counts as outer, as does one without area; the opposite
  // sign marks a hole.
  const isOuter = ({ area }: Ring) => area * outward >= 0
  const pairUp = (first: Ring[], second: Ring[]) =>
    Array.from({ length: Math.max(first.length, second.length) }, (_, at) =>
      blendRings(first[at], second[at], progress),
    )
  return [
    ...pairUp(start.filter(isOuter), end.filter(isOuter)),
    ...pairUp(
      start.filter((ring) => !isOuter(ring)),
      end.filter((ring) => !isOuter(ring)),
    ),
  ]
}

/** As many points, evenly along the line; a closed one comes without its first point again. */
export function resampleRing(points: readonly Point[], closed: boolean, count: number): Point[] {
  const line = closed ? [...points, points[0]!] : points
  const lengths = [0]
  for (const [at, point] of line.slice(1).entries()) {
    lengths.push(lengths[at]! + Math.hypot(point.x - line[at]!.x, point.y - line[at]!.y))
  }
  const length = lastOf(lengths)
  if (points.length < 2 || length === 0) return Array.from({ length: count }, () => points[0]!)
  // A closed ring of 100 px with 4 points steps by 25, as the way back to the start is a step too;
  // an open line needs 5 points for that step to reach both ends.
  const step = length / (closed ? count : count - 1)
  let edge = 1
  return Array.from({ length: count }, (_, index) => {
    const place = Math.min(length, index * step)
    // Places only grow, so the edge found for one point is where the search for the next begins.
    while (edge < line.length - 1 && lengths[edge]! < place) edge++
    const [start, end] = [line[edge - 1]!, line[edge]!]
    const span = lengths[edge]! - lengths[edge - 1]!
    const share = span > 0 ? Math.min(1, (place - lengths[edge - 1]!) / span) : 0
    return { x: start.x + (end.x - start.x) * share, y: start.y + (end.y - start.y) * share }
  })
}

/** The largest first. */
function ringsOf(paths: readonly ShapePath[]): Ring[] {
  return paths
    .map(({ vertices, closed }) => {
      const { points: line } = sampleVertices(vertices, 1, 1, closed, FLATNESS_PX)
      const points = closed ? line.slice(0, -1) : line
      return { points, closed, area: signedArea(points) }
    })
    .filter(({ points }) => points.length > 0)
    .sort((a, b) => Math.abs(b.area) - Math.abs(a.area))
}

/**
 * Relies on the order set by ringsOf, where the largest ring comes first. Without rings the answer
 * is 1.
 */
function windingOf([largest]: readonly Ring[]): number {
  return largest && largest.area < 0 ? -1 : 1
}

/** A ring without a partner grows out of its middle, or shrinks into it. */
function blendRings(from: Ring | undefined, to: Ring | undefined, progress: number): ShapePath {
  const known = (from ?? to)!
  const count = Math.min(
    MOST_POINTS,
    Math.max(FEWEST_POINTS, from?.points.length ?? 0, to?.points.length ?? 0),
  )
  const closed = (from?.closed ?? true) && (to?.closed ?? true)
  const spread = (ring: Ring | undefined) =>
    ring
      ? resampleRing(ring.points, closed, count)
      : Array.from({ length: count }, () => middleOf(known.points))
  const start = spread(from)
  const end = closed ? alignedTo(start, spread(to)) : spread(to)
  const points = start.map((point, at) => ({
    x: point.x + (end[at]!.x - point.x) * progress,
    y: point.y + (end[at]!.y - point.y) * progress,
  }))
  return contourThrough(points, closed)
}

/** Begins where the points have the shortest way, so that nothing turns while it changes. */
function alignedTo(start: readonly Point[], end: readonly Point[]): Point[] {
  const [from, to] = [middleOf(start), middleOf(end)]
  let best = 0
  let shortest = Number.POSITIVE_INFINITY
  for (let shift = 0; shift < end.length; shift++) {
    let way = 0
    // Comparing each fourth point, and giving up once a shift is no better than the best so far,
    // keeps this nested search affordable. Distances are taken from the two middles, so a mere
    // move of the shape does not affect the choice.
    for (let at = 0; at < start.length && way < shortest; at += 4) {
      const goal = end[(at + shift) % end.length]!
      way += (goal.x - to.x - start[at]!.x + from.x) ** 2 + (goal.y - to.y - start[at]!.y + from.y) ** 2
    }
    if (way < shortest) {
      shortest = way
      best = shift
    }
  }
  return [...end.slice(best), ...end.slice(0, best)]
}
