import { clamp } from './clamp'

export interface Point {
  x: number
  y: number
}

export function pointOf([x, y]: readonly [x: number, y: number]): Point {
  return { x, y }
}

export interface Size {
  width: number
  height: number
}

/** From its top left corner. */
export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

/** One curve of a path; a straight one has its handles on the line. */
export interface PathCurve {
  from: Point
  control1: Point
  control2: Point
  to: Point
}

/** As the 2D canvas takes it: x' = a·x + c·y + e, y' = b·x + d·y + f. */
export interface Matrix2D {
  a: number
  b: number
  c: number
  d: number
  e: number
  f: number
}

/** Null when it flattens the plane. */
export function invertMatrix2D({ a, b, c, d, e, f }: Readonly<Matrix2D>): Matrix2D | null {
  const determinant = a * d - b * c
  if (Math.abs(determinant) < 1e-12 || !Number.isFinite(determinant)) return null
  return {
    a: d / determinant,
    b: -b / determinant,
    c: -c / determinant,
    d: a / determinant,
    e: (c * f - d * e) / determinant,
    f: (b * e - a * f) / determinant,
  }
}

export function distanceBetween(from: Point, to: Point): number {
  return Math.hypot(to.x - from.x, to.y - from.y)
}

export function distanceToSegment({ x, y }: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const along = ((x - from.x) * dx + (y - from.y) * dy) / (dx * dx + dy * dy || 1)
  const share = Math.min(1, Math.max(0, along))
  return Math.hypot(x - from.x - dx * share, y - from.y - dy * share)
}

export type Quad = readonly [topLeft: Point, topRight: Point, bottomRight: Point, bottomLeft: Point]

export function cornersOfRect({ x, y, width, height }: Rect): Quad {
  return [
    { x, y },
    { x: x + width, y },
    { x: x + width, y: y + height },
    { x, y: y + height },
  ]
}

export function boundsOfPoints(points: readonly Point[]): Rect {
  const xs = points.map((point) => point.x)
  const ys = points.map((point) => point.y)
  const x = Math.min(...xs)
  const y = Math.min(...ys)
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

/** What they share; an empty rectangle on the edge of the second one without any. */
export function intersect(rect: Rect, within: Rect): Rect {
  const right = within.x + within.width
  const bottom = within.y + within.height
  const x = clamp(rect.x, within.x, right)
  const y = clamp(rect.y, within.y, bottom)
  return {
    x,
    y,
    width: clamp(rect.x + rect.width, x, right) - x,
    height: clamp(rect.y + rect.height, y, bottom) - y,
  }
}

export function middleOf(points: readonly Point[]): Point {
  const sum = points.reduce((total, { x, y }) => ({ x: total.x + x, y: total.y + y }), { x: 0, y: 0 })
  return { x: sum.x / points.length, y: sum.y / points.length }
}

/** Each corner with the next one; the last leads to the first where the outline is closed. */
export function edgesOf<Corner>(outline: readonly Corner[], closed = true): [from: Corner, to: Corner][] {
  const ends = outline.slice(1)
  if (closed && outline[0] !== undefined && ends.length > 0) ends.push(outline[0])
  return ends.map((to, at) => [outline[at]!, to])
}

/** Positive for outlines that run clockwise on the screen. */
export function signedArea(outline: readonly Point[]): number {
  const doubled = outline.reduce((sum, { x, y }, at) => {
    const next = outline[(at + 1) % outline.length]!
    return sum + x * next.y - next.x * y
  }, 0)
  return doubled / 2
}

export function isInPolygon({ x, y }: Point, outline: readonly Point[]): boolean {
  let isInside = false
  for (const [at, to] of outline.entries()) {
    const from = outline.at(at - 1)!
    const crosses = from.y > y !== to.y > y
    if (crosses && x < from.x + ((y - from.y) / (to.y - from.y)) * (to.x - from.x)) isInside = !isInside
  }
  return isInside
}
