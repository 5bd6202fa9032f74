import { edgesOf, type PathCurve, type Point } from '@/base/geometry'
import type { ShapePath } from '@/document/records'
import { glyphCurves } from '@/text/drawing/glyph-curves'
import type { GlyphCommand } from '@/text/records'

/** Closed, without its first point again at the end. */
export type Ring = readonly Point[]

/** px that a straight piece may miss its curve. */
const FLATNESS = 0.05

export function ringsOfShape(paths: readonly ShapePath[]): Ring[] {
  return paths.map(flattenPath).filter((ring) => ring.length > 1)
}

/** The points along a path; an open one ends at its last vertex. */
export function flattenPath({ vertices, closed }: ShapePath): Point[] {
  const last = vertices.at(-1)
  if (!last || vertices.length < 2) return []
  const curves = edgesOf(vertices, closed).map(([from, to]): PathCurve => {
    const place = ([x, y]: readonly [number, number], [dx, dy]: readonly [number, number]): Point => ({
      x: x + dx,
      y: y + dy,
    })
    return {
      from: place(from.position, [0, 0]),
      control1: place(from.position, from.outHandle),
      control2: place(to.position, to.inHandle),
      to: place(to.position, [0, 0]),
    }
  })
  const [x, y] = last.position
  return [...curves.flatMap(flattenCurve), ...(closed ? [] : [{ x, y }])]
}

/** Letters grow upwards in their fonts. */
export function ringsOfGlyph(commands: readonly GlyphCommand[], scale: number): Ring[] {
  const contours = glyphCurves(commands, (x, y) => ({ x: x * scale, y: 0 - y * scale }))
  return ringsOfCurves(contours.map((curves) => ({ curves })))
}

/** Closed by a straight line where they end elsewhere than they started. */
export function ringsOfCurves(subpaths: readonly { curves: readonly PathCurve[] }[]): Ring[] {
  return subpaths.flatMap(({ curves }) => {
    const last = curves.at(-1)
    return last ? [[...curves.flatMap(flattenCurve), last.to]] : []
  })
}

/** Without its end, which is the start of the next. */
function flattenCurve({ from, control1, control2, to }: PathCurve): Point[] {
  const bend = (a: Point, b: Point, c: Point) => Math.hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y)
  const bent = Math.max(bend(from, control1, control2), bend(control1, control2, to))
  const isStraight = isBetween(control1, from, to) && isBetween(control2, from, to)
  const steps = isStraight ? 1 : Math.max(1, Math.ceil(Math.sqrt((0.75 * bent) / FLATNESS)))
  return Array.from({ length: steps }, (_, step) => {
    const t = step / steps
    const s = 1 - t
    const mix = (axis: 'x' | 'y') =>
      s ** 3 * from[axis] +
      3 * s * s * t * control1[axis] +
      3 * s * t * t * control2[axis] +
      t ** 3 * to[axis]
    return { x: mix('x'), y: mix('y') }
  })
}

function isBetween(point: Point, from: Point, to: Point): boolean {
  const away = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
  return away(from, point) + away(point, to) - away(from, to) < 1e-6
}
