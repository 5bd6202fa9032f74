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

/** Walls that meet halfway keep this share of their way. */
const SAFE_SHARE = 0.95
/** Cosine between walls that face each other so straight that nothing is left between them once they meet. */
const FACING = -0.98
/** A wall this many times nearer through the solid than along the ring lies across it, not round the next corner. */
const ACROSS = 3
const MOST_WALL_TESTS = 25_000_000

/** Moves all corners inwards; where an edge closes up, its ends go on as one. */
export function insetRing(ring: Ring, most: number): Inset {
  const corners = makeCorners(ring)
  const closings = new ClosingQueue()
  const schedule = (corner: Corner) => {
    const time = closingTime(corner)
    if (time <= most) closings.add({ corner, next: corner.next, time })
  }
  for (const corner of corners) schedule(corner)
  let left = corners.length
  let limit = Number.POSITIVE_INFINITY
  for (let closing = closings.take(); closing; closing = closings.take()) {
    const { corner, next, time } = closing
    if (corner.merged || next.merged || corner.next !== next) continue
    if (left <= 3) {
      limit = time
      break
    }
    const { previous } = corner
    if (previous.edge.x * next.edge.x + previous.edge.y * next.edge.y < FACING) {
      limit = time
      break
    }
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
    }
    left--
    schedule(previous)
    schedule(merged)
  }
  return {
    limit,
    at: (depth) =>
      corners.map((corner) => {
        let current = corner
        while (current.merged && current.mergedAt <= depth) current = current.merged
        return placeAt(current, depth)
      }),
  }
}

/** How deep each ring can go before it meets a wall across the solid, looked for up to that depth; null: too dense. */
export function insetRooms(polygon: SolidPolygon, most: number): number[] | null {
  const walls = new WallGrid(polygon, 4 * most)
  const rooms: number[] = []
  for (const [index, ring] of polygon.entries()) {
    let room = Number.POSITIVE_INFINITY
    for (const [at, { velocity }] of makeCorners(ring).entries()) {
      room = Math.min(room, walls.freeDepth(walls.wallFrom(index, at), velocity, 2 * most))
    }
    if (walls.tests > MOST_WALL_TESTS) return null
    rooms.push(room * SAFE_SHARE)
  }
  return rooms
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

/** When the edge that leaves a corner has no length left. */
function closingTime(corner: Corner): number {
  const { next, edge } = corner
  const shrinking =
    (corner.velocity.x - next.velocity.x) * edge.x + (corner.velocity.y - next.velocity.y) * edge.y
  if (shrinking <= 1e-12) return Number.POSITIVE_INFINITY
  const start = Math.max(corner.birth, next.birth)
  const [from, to] = [placeAt(corner, start), placeAt(next, start)]
  const length = (to.x - from.x) * edge.x + (to.y - from.y) * edge.y
  return start + Math.max(0, length) / shrinking
}

interface Closing {
  corner: Corner
  next: Corner
  time: number
}

/** A binary heap, the earliest first. */
class ClosingQueue {
  private readonly heap: Closing[] = []

  add(closing: Closing): void {
    const { heap } = this
    let at = heap.length
    while (at > 0) {
      const parent = (at - 1) >> 1
      if (heap[parent]!.time <= closing.time) break
      heap[at] = heap[parent]!
      at = parent
    }
    heap[at] = closing
  }

  take(): Closing | undefined {
    const { heap } = this
    const first = heap[0]
    const last = heap.pop()
    if (!last || heap.length === 0) return first
    let at = 0
    for (;;) {
      let child = 2 * at + 1
      if (child + 1 < heap.length && heap[child + 1]!.time < heap[child]!.time) child++
      if (child >= heap.length || heap[child]!.time >= last.time) break
      heap[at] = heap[child]!
      at = child
    }
    heap[at] = last
    return first
  }
}

interface Wall {
  ring: number
  from: Point
  to: Point
  /** px along the ring to its start, and its own. */
  start: number
  length: number
}

/** Finds the walls near a place without a look at all of them. */
class WallGrid {
  tests = 0
  private readonly cells = new Map<string, Wall[]>()
  private readonly side: number
  private readonly rings: readonly (readonly Wall[])[]

  constructor(polygon: SolidPolygon, side: number) {
    this.rings = polygon.map((ring, index) => {
      let start = 0
      return ring.map((from, at): Wall => {
        const to = ring[(at + 1) % ring.length]!
        const wall = { ring: index, from, to, start, length: Math.hypot(to.x - from.x, to.y - from.y) }
        start += wall.length
        return wall
      })
    })
    const walls = this.rings.flat()
    const whole = walls.reduce((sum, { length }) => sum + length, 0)
    this.side = Math.max(side, whole / 500_000)
    for (const wall of walls) {
      const { from, to } = wall
      const pieces = Math.max(1, Math.ceil(wall.length / this.side))
      const placeOf = (piece: number) => ({
        x: from.x + ((to.x - from.x) * piece) / pieces,
        y: from.y + ((to.y - from.y) * piece) / pieces,
      })
      for (let piece = 0; piece < pieces; piece++) {
        for (const key of this.cellsBetween(placeOf(piece), placeOf(piece + 1))) {
          const held = this.cells.get(key)
          if (!held) this.cells.set(key, [wall])
          else if (held.at(-1) !== wall) held.push(wall)
        }
      }
    }
  }

  wallFrom(ring: number, corner: number): Wall {
    return this.rings[ring]![corner]!
  }

  /** Until the corner that a wall starts at meets another that comes towards it. */
  freeDepth(own: Wall, way: Point, most: number): number {
    const start = own.from
    const speed = Math.hypot(way.x, way.y)
    let free = Number.POSITIVE_INFINITY
    const end = { x: start.x + way.x * most, y: start.y + way.y * most }
    for (const key of this.cellsBetween(start, end)) {
      const walls = this.cells.get(key) ?? []
      this.tests += walls.length
      for (const wall of walls) {
        if (wall.from === start || wall.to === start) continue
        const meeting = meetingDepth(start, way, wall.from, wall.to)
        if (meeting && meeting.depth < free && this.wayRound(own, wall) > ACROSS * meeting.distance * speed) {
          free = meeting.depth
        }
      }
    }
    return free
  }

  /** px along the ring from the start of one wall to the other. */
  private wayRound(own: Wall, other: Wall): number {
    if (own.ring !== other.ring) return Number.POSITIVE_INFINITY
    const last = this.rings[own.ring]!.at(-1)!
    const whole = last.start + last.length
    const ahead = (other.start - own.start + whole) % whole
    return Math.min(ahead, whole - ahead - other.length)
  }

  private cellsBetween(from: Point, to: Point): string[] {
    const cell = (place: number) => Math.floor(place / this.side)
    const keys: string[] = []
    for (let column = cell(Math.min(from.x, to.x)); column <= cell(Math.max(from.x, to.x)); column++) {
      for (let row = cell(Math.min(from.y, to.y)); row <= cell(Math.max(from.y, to.y)); row++) {
        keys.push(`${column},${row}`)
      }
    }
    return keys
  }
}

/** How far on its way a corner finds the wall, and how deep both are when they meet; null when it misses. */
function meetingDepth(
  start: Point,
  way: Point,
  from: Point,
  to: Point,
): { distance: number; depth: number } | null {
  const wall = { x: to.x - from.x, y: to.y - from.y }
  const cross = way.x * wall.y - way.y * wall.x
  if (Math.abs(cross) < 1e-12) return null
  const offset = { x: from.x - start.x, y: from.y - start.y }
  const distance = (offset.x * wall.y - offset.y * wall.x) / cross
  const along = (offset.x * way.y - offset.y * way.x) / cross
  if (distance <= 1e-9 || along < 0 || along > 1) return null
  const speed = Math.abs(cross) / Math.hypot(wall.x, wall.y)
  return { distance, depth: (distance * speed) / (speed + 1) }
}
