export interface Point {
  x: number
  y: number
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
