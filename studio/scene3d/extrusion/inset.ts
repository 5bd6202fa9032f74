import { distanceBetween, edgesOf, type Point } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { Ring } from './outline'
import type { SolidPolygon } from './polygons'

/** A ring as it moves into the solid. */
export interface Inset {
  /** Somewhere the ring closes up, and stays behind that depth. */
  isHeldUp: boolean
  /** Every point of the ring at that depth; points may have met. */
  at(depth: number): Point[]
}

interface Corner {
  place: Point
  /** px of the way for each px of depth. */
  velocity: Point
  birth: number
  /** The depth that it keeps to. */
  stop: number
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
/** px that a bevel may widen for each px of the outline. */
const SLOPE = 0.5
const MOST_WALL_TESTS = 25_000_000

/** Moves all corners inwards; where an edge closes up, its ends go on as one. */
export function insetRing(ring: Ring, most: number, stops: readonly number[] = []): Inset {
  const corners = makeCorners(ring, stops)
  const closings = new ClosingQueue()
  const schedule = (corner: Corner) => {
    const time = closingTime(corner)
    if (time <= Math.min(most, corner.stop, corner.next.stop))
      closings.add({ corner, next: corner.next, time })
  }
  for (const corner of corners) schedule(corner)
  let left = corners.length
  let isHeldUp = false
  for (let closing = closings.take(); closing; closing = closings.take()) {
    const { corner, next, time } = closing
    if (corner.merged || next.merged || corner.next !== next) continue
    const { previous } = corner
    if (left <= 3 || previous.edge.x * next.edge.x + previous.edge.y * next.edge.y < FACING) {
      for (const held of left <= 3 ? [previous, corner, next] : [corner, next]) held.stop = SAFE_SHARE * time
      isHeldUp = true
      continue
    }
    const [from, to] = [placeAt(corner, time), placeAt(next, time)]
    const merged: Corner = {
      place: { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 },
      velocity: miter(previous.edge, next.edge),
      birth: time,
      stop: Math.min(corner.stop, next.stop),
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
  const depthOf = ({ birth, stop }: Corner, depth: number) =>
    Math.max(birth, depth * Math.min(1, stop / most))
  return {
    isHeldUp,
    at: (depth) =>
      corners.map((corner) => {
        let current = corner
        let own = depthOf(corner, depth)
        while (current.merged && current.mergedAt <= own) {
          current = current.merged
          own = depthOf(current, depth)
        }
        return placeAt(current, own)
      }),
  }
}

/** How deep each corner can go before it meets a wall across the solid; null: too dense. */
export function insetStops(polygon: SolidPolygon, most: number): number[][] | null {
  const walls = new WallGrid(polygon, 4 * most)
  const stops: number[][] = []
  for (const [index, ring] of polygon.entries()) {
    const own = makeCorners(ring).map(({ velocity }, at) => walls.roomFrom(index, at, velocity, 2 * most))
    if (walls.tests > MOST_WALL_TESTS) return null
    stops.push(walls.slopeTowards(index, own))
  }
  return stops
}

/** The unit vector out of the solid beside an edge with that direction. */
export function outward({ x, y }: Point): Point {
  return { x: y, y: -x }
}

export function edgeDirections(ring: Ring): Point[] {
  return edgesOf(ring).map(([from, to]) => {
    const length = distanceBetween(from, to) || 1
    return { x: (to.x - from.x) / length, y: (to.y - from.y) / length }
  })
}

function makeCorners(ring: Ring, stops: readonly number[] = []): Corner[] {
  const edges = edgeDirections(ring)
  const corners = ring.map(
    (place, at) =>
      ({
        place,
        velocity: miter(edges[(at + ring.length - 1) % ring.length]!, edges[at]!),
        birth: 0,
        stop: stops[at] ?? Number.POSITIVE_INFINITY,
        edge: edges[at]!,
        mergedAt: Number.POSITIVE_INFINITY,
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
      return edgesOf(ring).map(([from, to]): Wall => {
        const length = distanceBetween(from, to)
        const wall = { ring: index, from, to, start, length }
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

  /** Spreads each stop over the outline around it, so that the bevel narrows smoothly. */
  slopeTowards(ring: number, stops: readonly number[]): number[] {
    const walls = this.rings[ring]!
    const sloped = [...stops]
    const count = sloped.length
    for (let step = 0; step < 2 * count; step++) {
      const [at, next] = [step % count, (step + 1) % count]
      sloped[next] = Math.min(sloped[next]!, sloped[at]! + SLOPE * walls[at]!.length)
    }
    for (let step = 2 * count; step > 0; step--) {
      const [at, next] = [(step - 1) % count, step % count]
      sloped[at] = Math.min(sloped[at]!, sloped[next]! + SLOPE * walls[at]!.length)
    }
    return sloped
  }

  /** The depth at which a corner and a wall across the solid meet, both on their way. */
  roomFrom(ring: number, corner: number, way: Point, most: number): number {
    const own = this.rings[ring]![corner]!
    const arriving = this.rings[ring]!.at(corner - 1)!
    const start = own.from
    const speed = Math.hypot(way.x, way.y)
    const end = { x: start.x + way.x * most, y: start.y + way.y * most }
    let room = Number.POSITIVE_INFINITY
    for (const key of this.cellsBetween(start, end)) {
      const walls = this.cells.get(key) ?? []
      this.tests += walls.length
      for (const wall of walls) {
        if (wall.from === start || wall.to === start) continue
        const meeting = meetingWith(start, way, wall)
        if (!meeting) continue
        const isAcross = faces(own, wall) || faces(arriving, wall)
        if (!isAcross && this.wayRound(own, wall) < ACROSS * meeting.distance * speed) continue
        room = Math.min(room, (SAFE_SHARE * meeting.distance * meeting.speed) / (meeting.speed + 1))
      }
    }
    return room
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

function faces(one: Wall, other: Wall): boolean {
  const [a, b] = mapTuple([one, other], ({ from, to }) => ({ x: to.x - from.x, y: to.y - from.y }))
  return a.x * b.x + a.y * b.y < -0.9 * one.length * other.length
}

/**
 * The depth at which a corner stands on a wall that stays where it is, and the px towards the wall for each px
 * of depth; null when it misses the wall.
 */
function meetingWith(start: Point, way: Point, wall: Wall): { distance: number; speed: number } | null {
  const { from, to, length } = wall
  const side = { x: to.x - from.x, y: to.y - from.y }
  const cross = way.x * side.y - way.y * side.x
  if (Math.abs(cross) < 1e-12) return null
  const offset = { x: from.x - start.x, y: from.y - start.y }
  const distance = (offset.x * side.y - offset.y * side.x) / cross
  const along = (offset.x * way.y - offset.y * way.x) / cross
  if (distance <= 1e-9 || along < 0 || along > 1) return null
  return { distance, speed: Math.abs(cross) / length }
}
