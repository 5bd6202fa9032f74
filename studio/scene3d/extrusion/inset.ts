import type { Point } from '@/base/geometry'
import type { Ring } from './outline'
import type { SolidPolygon } from './polygons'

/** A ring as it moves into the solid. */
export interface Inset {
  /** Where the ring would close up; a bevel stays below. */
  limit: number
  /** Every point of the ring at that depth; points may have met. */
  at(depth: number): Point[]
}

interface Corner {
  place: Point
  /** px of the way for each px of depth. */
  velocity: Point
  birth: number
  /** The direction of the edge that leaves it. */
  edge: Point
  previous: Corner
  next: Corner
  /** What it became when an edge closed up. */
  merged?: Corner
  mergedAt: number
}

/** The room between two walls that both move is half their distance, less a little. */
const SHARED_ROOM = 0.48

/** Moves all corners inwards; where an edge closes up, its ends go on as one. */
export function insetRing(ring: Ring, most: number): Inset {
  const corners = makeCorners(ring)
  const originals = [...corners]
  const live = new Set(corners)
  let limit = Number.POSITIVE_INFINITY
  for (;;) {
    const closing = nextClosing(live)
    if (!closing || closing.time > most) break
    if (live.size <= 3) {
      limit = closing.time
      break
    }
    const { corner, time } = closing
    const { next, previous } = corner
    const [from, to] = [placeAt(corner, time), placeAt(next, time)]
    const merged: Corner = {
      place: { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 },
      velocity: miter(previous.edge, next.edge),
      birth: time,
      edge: next.edge,
      previous,
      next: next.next,
      mergedAt: Number.POSITIVE_INFINITY,
    }
    previous.next = merged
    next.next.previous = merged
    for (const gone of [corner, next]) {
      gone.merged = merged
      gone.mergedAt = time
      live.delete(gone)
    }
    live.add(merged)
  }
  return {
    limit,
    at: (depth) =>
      originals.map((corner) => {
        let current = corner
        while (current.merged && current.mergedAt <= depth) current = current.merged
        return placeAt(current, depth)
      }),
  }
}

/** How deep each ring can go before it meets a wall across the solid. */
export function insetRoom(polygon: SolidPolygon): number[] {
  const walls = polygon.flatMap((ring) =>
    ring.map((from, at) => ({ from, to: ring[(at + 1) % ring.length]! })),
  )
  return polygon.map((ring) => {
    const ways = makeCorners(ring)
    const rooms = ways.map(({ place, velocity }) => {
      const met = walls
        .filter(({ from, to }) => from !== place && to !== place)
        .map(({ from, to }) => distanceAlong(place, velocity, from, to))
      return Math.min(...met)
    })
    return Math.min(...rooms) * SHARED_ROOM
  })
}

/** The unit vector out of the solid beside an edge with that direction. */
export function outward({ x, y }: Point): Point {
  return { x: y, y: -x }
}

export function edgeDirections(ring: Ring): Point[] {
  return ring.map((from, at) => {
    const to = ring[(at + 1) % ring.length]!
    const length = Math.hypot(to.x - from.x, to.y - from.y) || 1
    return { x: (to.x - from.x) / length, y: (to.y - from.y) / length }
  })
}

function makeCorners(ring: Ring): Corner[] {
  const edges = edgeDirections(ring)
  const corners = ring.map(
    (place, at) =>
      ({
        place,
        velocity: miter(edges[(at + ring.length - 1) % ring.length]!, edges[at]!),
        ...{ birth: 0, edge: edges[at]!, mergedAt: Number.POSITIVE_INFINITY },
      }) as Corner,
  )
  for (const [at, corner] of corners.entries()) {
    corner.next = corners[(at + 1) % corners.length]!
    corner.previous = corners[(at + corners.length - 1) % corners.length]!
  }
  return corners
}

/** Keeps both edges at the same distance from where they were. */
function miter(arriving: Point, leaving: Point): Point {
  const [first, second] = [outward(arriving), outward(leaving)]
  const share = Math.max(0.05, 1 + first.x * second.x + first.y * second.y)
  return { x: -(first.x + second.x) / share, y: -(first.y + second.y) / share }
}

function placeAt({ place, velocity, birth }: Corner, depth: number): Point {
  return { x: place.x + velocity.x * (depth - birth), y: place.y + velocity.y * (depth - birth) }
}

function nextClosing(live: ReadonlySet<Corner>): { corner: Corner; time: number } | null {
  let first: { corner: Corner; time: number } | null = null
  for (const corner of live) {
    const { next, edge } = corner
    const shrinking =
      (corner.velocity.x - next.velocity.x) * edge.x + (corner.velocity.y - next.velocity.y) * edge.y
    if (shrinking <= 1e-12) continue
    const start = Math.max(corner.birth, next.birth)
    const [from, to] = [placeAt(corner, start), placeAt(next, start)]
    const length = (to.x - from.x) * edge.x + (to.y - from.y) * edge.y
    const time = start + Math.max(0, length) / shrinking
    if (!first || time < first.time) first = { corner, time }
  }
  return first
}

/** In multiples of the way; infinite when it misses the wall. */
function distanceAlong(start: Point, way: Point, from: Point, to: Point): number {
  const wall = { x: to.x - from.x, y: to.y - from.y }
  const cross = way.x * wall.y - way.y * wall.x
  if (Math.abs(cross) < 1e-12) return Number.POSITIVE_INFINITY
  const offset = { x: from.x - start.x, y: from.y - start.y }
  const distance = (offset.x * wall.y - offset.y * wall.x) / cross
  const along = (offset.x * way.y - offset.y * way.x) / cross
  return distance > 1e-9 && along >= 0 && along <= 1 ? distance : Number.POSITIVE_INFINITY
}
