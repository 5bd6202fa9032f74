import type { Point } from '@/base/geometry'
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

/** Along the middles of the pixels' sides, clockwise around what is set and against it around holes. */
export function traceContours(mask: Uint8Array, width: number, height: number): Point[][] {
  const columns = width + 1
  /** By corner of the pixels: a bit for each side that leaves it. */
  const sides = new Uint8Array(columns * (height + 1))
  const isSet = (x: number, y: number) => x >= 0 && y >= 0 && x < width && y < height && mask[y * width + x]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!mask[y * width + x]) continue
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
        contour.push({ x: (at % columns) + step.x / 2, y: Math.floor(at / columns) + step.y / 2 })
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

export function contourArea(contour: readonly Point[]): number {
  return (
    contour.reduce((sum, point, at) => {
      const next = contour[(at + 1) % contour.length]!
      return sum + point.x * next.y - next.x * point.y
    }, 0) / 2
  )
}

/** Fewer points, none of the others further than the tolerance from the lines between them. */
export function simplifyContour(contour: readonly Point[], tolerance: number): Point[] {
  const count = contour.length
  if (count < 4) return [...contour]
  const at = (index: number) => contour[index % count]!
  let opposite = 0
  for (let index = 1; index < count; index++) {
    if (apart(at(0), at(index)) > apart(at(0), at(opposite))) opposite = index
  }
  const kept = new Uint8Array(count)
  kept[0] = 1
  kept[opposite] = 1
  const open: [number, number][] = [
    [0, opposite],
    [opposite, count],
  ]
  while (open.length > 0) {
    const [from, to] = open.pop()!
    let furthest = from
    let most = tolerance
    for (let index = from + 1; index < to; index++) {
      const away = distanceToLine(at(index), at(from), at(to))
      if (away > most) {
        furthest = index
        most = away
      }
    }
    if (furthest === from) continue
    kept[furthest] = 1
    open.push([from, furthest], [furthest, to])
  }
  return sharpenCorners(contour.filter((_, index) => kept[index]))
}

/** Straight into a corner, and in a curve through every other point. */
export function smoothContour(points: readonly Point[], cornerDegrees: number): ShapePath {
  const vertices = points.map((point, at): PathVertex => {
    const before = points.at(at - 1)!
    const after = points[(at + 1) % points.length]!
    const [arriving, leaving] = [apart(before, point), apart(point, after)]
    const turn = angleBetween(before, point, after)
    const through = apart(before, after)
    const position: FractionPair = [point.x, point.y]
    if (turn > cornerDegrees || through === 0) return { position, inHandle: [0, 0], outHandle: [0, 0] }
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
function sharpenCorners(points: readonly Point[]): Point[] {
  const sharp: Point[] = []
  const count = points.length
  let skipsFirst = false
  for (let at = 0; at < count; at++) {
    const [before, from, to, after] = [-1, 0, 1, 2].map((step) => points[(at + step + count) % count]!)
    const isCut =
      count > 3 && apart(from!, to!) <= CUT_CORNER && apart(before!, from!) > 2 && apart(to!, after!) > 2
    const corner = isCut ? meetingPoint(before!, from!, to!, after!) : null
    if (!corner || apart(corner, from!) > 1 || apart(corner, to!) > 1) {
      sharp.push(from!)
      continue
    }
    sharp.push(corner)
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

function distanceToLine(point: Point, from: Point, to: Point): number {
  const length = apart(from, to)
  if (length === 0) return apart(point, from)
  const share = ((point.x - from.x) * (to.x - from.x) + (point.y - from.y) * (to.y - from.y)) / length ** 2
  const near = Math.min(1, Math.max(0, share))
  return apart(point, { x: from.x + (to.x - from.x) * near, y: from.y + (to.y - from.y) * near })
}

function angleBetween(before: Point, point: Point, after: Point): number {
  const turn =
    Math.atan2(after.y - point.y, after.x - point.x) - Math.atan2(point.y - before.y, point.x - before.x)
  const degrees = Math.abs((turn * 180) / Math.PI) % 360
  return degrees > 180 ? 360 - degrees : degrees
}

function apart(a: Point, b: Point): number {
  return Math.hypot(b.x - a.x, b.y - a.y)
}
