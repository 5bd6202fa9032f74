import { distanceBetween, distanceToSegment, type Point } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { thinPath } from '@/base/thinned-path'
import type { FractionPair, PathVertex, ShapePath } from '@/document/records'

/** Right, down, left and up: each next one is a turn to the right. */
const STEPS = [
  { x: 1, y: 0 },
  { x: 0, y: 1 },
  { x: -1, y: 0 },
  { x: 0, y: -1 },
] as const

/** A corner of pixels is cut off by half a pixel on each side. */
const CUT_CORNER = 0.75
/** Sides of fewer pixels tell no direction. */
const SHORTEST_FIT = 6
/** The arcs of small round corners are shorter. */
const SHORTEST_STRAIGHT = 16
const FURTHEST_CORNER = 3
/** By which the middles of pixels stray from a straight side. */
const PIXEL_NOISE = 0.55
/** Straight sides make a corner of less than other ones do. */
const LEAST_CORNER_DEGREES = 25

export interface ContourPoint extends Point {
  isCorner: boolean
}

/**
 * Clockwise around what is covered by half and more, and against it around holes. Coverage up to 255 tells how far into
 * the pixels beside it an edge lies.
 */
export function traceContours(coverage: Uint8Array, width: number, height: number): Point[][] {
  const columns = width + 1
  /** By corner of the pixels: a bit for each side that leaves it. */
  const sides = new Uint8Array(columns * (height + 1))
  const coverageAt = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < width && y < height ? coverage[y * width + x]! / 255 : 0
  const isSet = (x: number, y: number) => coverageAt(x, y) >= 0.5
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!isSet(x, y)) continue
      const corner = y * columns + x
      if (!isSet(x, y - 1)) sides[corner]! |= 1
      if (!isSet(x + 1, y)) sides[corner + 1]! |= 2
      if (!isSet(x, y + 1)) sides[corner + columns + 1]! |= 4
      if (!isSet(x - 1, y)) sides[corner + columns]! |= 8
    }
  }
  const contours: Point[][] = []
  const open = sides.slice()
  for (let start = 0; start < sides.length; start++) {
    while (open[start]) {
      const contour: Point[] = []
      const first = Math.log2(open[start]! & -open[start]!)
      let at = start
      let direction = first
      do {
        open[at]! &= ~(1 << direction)
        const step = STEPS[direction]!
        const [x, y] = [(at % columns) + step.x / 2, Math.floor(at / columns) + step.y / 2]
        const inwards = STEPS[(direction + 1) % 4]!
        const inside = coverageAt(Math.floor(x + inwards.x / 2), Math.floor(y + inwards.y / 2))
        const outside = coverageAt(Math.floor(x - inwards.x / 2), Math.floor(y - inwards.y / 2))
        const outwards = (inside - 0.5) / (inside - outside) - 0.5
        contour.push({ x: x - inwards.x * outwards, y: y - inwards.y * outwards })
        at += step.x + step.y * columns
        // To the right first: pixels that only touch at a corner stay apart.
        const turn = [1, 0, 3].find((quarters) => sides[at]! & (1 << ((direction + quarters) % 4)))
        direction = (direction + turn!) % 4
      } while (at !== start || direction !== first)
      contours.push(contour)
    }
  }
  return contours
}

/** Fewer points, none of the others further than the tolerance from the lines between them; corners are sharp again. */
export function simplifyContour(
  contour: readonly Point[],
  tolerance: number,
  cornerDegrees: number,
): ContourPoint[] {
  const count = contour.length
  if (count < 4) return contour.map((point) => ({ ...point, isCorner: true }))
  const at = (index: number) => contour[index % count]!
  let opposite = 0
  for (let index = 1; index < count; index++) {
    if (distanceBetween(at(0), at(index)) > distanceBetween(at(0), at(opposite))) opposite = index
  }
  const halves = [
    [0, opposite],
    [opposite, count],
  ] as const
  const corners = halves.flatMap((half) =>
    thinPath(half, tolerance, (index, from, to) => distanceToSegment(at(index), at(from), at(to))).slice(
      0,
      -1,
    ),
  )
  return sharpenCorners(alignCorners(contour, corners, cornerDegrees))
}

interface Side {
  line: [Point, Point]
  isStraight: boolean
}

/** Pixels leave a corner up to a pixel off: it goes to where the sides beside it meet, each as its pixels run. */
function alignCorners(
  contour: readonly Point[],
  corners: readonly number[],
  cornerDegrees: number,
): ContourPoint[] {
  const sides = corners.map((from, at) => {
    const to = corners[at + 1] ?? corners[0]! + contour.length
    return sideThrough(
      Array.from({ length: to - from - 1 }, (_, step) => contour[(from + step + 1) % contour.length]!),
    )
  })
  return corners.map((corner, at) => {
    const point = contour[corner]!
    const [before, after] = [sides.at(at - 1), sides[at]]
    const [previous, next] = [contour[corners.at(at - 1)!]!, contour[corners[(at + 1) % corners.length]!]!]
    const turn = angleBetween(previous, point, next)
    const isBetweenStraight = before?.isStraight && after?.isStraight && turn > LEAST_CORNER_DEGREES
    const isCorner = turn > cornerDegrees || isBetweenStraight === true
    const meeting = isCorner && before && after ? meetingPoint(...before.line, ...after.line) : null
    return { ...(meeting && distanceBetween(meeting, point) <= FURTHEST_CORNER ? meeting : point), isCorner }
  })
}

function sideThrough(pixels: readonly Point[]): Side | null {
  // Those next to a corner belong to both sides.
  const points = pixels.slice(2, -2)
  if (points.length < SHORTEST_FIT) return null
  const line = lineThrough(points)
  const [on, towards] = line
  const isNear = ({ x, y }: Point) =>
    Math.abs((x - on.x) * (towards.y - on.y) - (y - on.y) * (towards.x - on.x)) <= PIXEL_NOISE
  return { line, isStraight: points.length >= SHORTEST_STRAIGHT && points.every(isNear) }
}

/** The line that lies nearest to all points, as two of its own. */
function lineThrough(points: readonly Point[]): [Point, Point] {
  const middle = { x: 0, y: 0 }
  for (const { x, y } of points) {
    middle.x += x / points.length
    middle.y += y / points.length
  }
  let [xx, xy, yy] = [0, 0, 0]
  for (const { x, y } of points) {
    xx += (x - middle.x) ** 2
    xy += (x - middle.x) * (y - middle.y)
    yy += (y - middle.y) ** 2
  }
  const angle = Math.atan2(2 * xy, xx - yy) / 2
  return [middle, { x: middle.x + Math.cos(angle), y: middle.y + Math.sin(angle) }]
}

/** Straight into a corner, and in a curve through every other point. */
export function smoothContour(points: readonly ContourPoint[]): ShapePath {
  const vertices = points.map((point, at): PathVertex => {
    const before = points.at(at - 1)!
    const after = points[(at + 1) % points.length]!
    const [arriving, leaving] = [distanceBetween(before, point), distanceBetween(point, after)]
    const through = distanceBetween(before, after)
    const position: FractionPair = [point.x, point.y]
    if (point.isCorner || through === 0) return { position, inHandle: [0, 0], outHandle: [0, 0] }
    const along = { x: (after.x - before.x) / through, y: (after.y - before.y) / through }
    return {
      position,
      inHandle: [(-along.x * arriving) / 3, (-along.y * arriving) / 3],
      outHandle: [(along.x * leaving) / 3, (along.y * leaving) / 3],
    }
  })
  return { vertices, closed: true }
}

/** Where two long sides meet at a cut corner, they go on to their meeting point. */
function sharpenCorners(points: readonly ContourPoint[]): ContourPoint[] {
  const sharp: ContourPoint[] = []
  const count = points.length
  let skipsFirst = false
  for (let at = 0; at < count; at++) {
    const [before, from, to, after] = mapTuple([-1, 0, 1, 2], (step) => points[(at + step + count) % count]!)
    const isCut =
      count > 3 &&
      distanceBetween(from, to) <= CUT_CORNER &&
      distanceBetween(before, from) > 2 &&
      distanceBetween(to, after) > 2
    const corner = isCut ? meetingPoint(before, from, to, after) : null
    if (!corner || distanceBetween(corner, from) > 1 || distanceBetween(corner, to) > 1) {
      sharp.push(from)
      continue
    }
    sharp.push({ ...corner, isCorner: true })
    if (at === count - 1) skipsFirst = true
    at++
  }
  return skipsFirst ? sharp.slice(1) : sharp
}

function meetingPoint(a: Point, b: Point, c: Point, d: Point): Point | null {
  const [first, second] = [
    { x: b.x - a.x, y: b.y - a.y },
    { x: d.x - c.x, y: d.y - c.y },
  ]
  const across = first.x * second.y - first.y * second.x
  if (Math.abs(across) < 1e-6) return null
  const share = ((c.x - a.x) * second.y - (c.y - a.y) * second.x) / across
  return { x: a.x + first.x * share, y: a.y + first.y * share }
}

function angleBetween(before: Point, point: Point, after: Point): number {
  const turn =
    Math.atan2(after.y - point.y, after.x - point.x) - Math.atan2(point.y - before.y, point.x - before.x)
  const degrees = Math.abs((turn * 180) / Math.PI) % 360
  return degrees > 180 ? 360 - degrees : degrees
}
