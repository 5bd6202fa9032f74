import type { Point } from '@/base/geometry'
import type { ShapePath } from '@/document/records'
import type { GlyphCommand, PathCurve } from '@/text/records'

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
  const curves = (closed ? vertices : vertices.slice(0, -1)).map((from, at): PathCurve => {
    const to = vertices[(at + 1) % vertices.length]!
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
  const place = (x: number, y: number): Point => ({ x: x * scale, y: 0 - y * scale })
  const subpaths: { curves: PathCurve[] }[] = []
  let from: Point = { x: 0, y: 0 }
  for (const command of commands) {
    if (command.type === 'Z') continue
    const to = place(command.x, command.y)
    if (command.type === 'M') subpaths.push({ curves: [] })
    else subpaths.at(-1)?.curves.push(curveOf(command, from, to, place))
    from = to
  }
  return ringsOfCurves(subpaths)
}

/** Closed by a straight line where they end elsewhere than they started. */
export function ringsOfCurves(subpaths: readonly { curves: readonly PathCurve[] }[]): Ring[] {
  return subpaths.flatMap(({ curves }) => {
    const last = curves.at(-1)
    return last ? [[...curves.flatMap(flattenCurve), last.to]] : []
  })
}

function curveOf(
  command: Exclude<GlyphCommand, { type: 'Z' }>,
  from: Point,
  to: Point,
  place: (x: number, y: number) => Point,
): PathCurve {
  if (command.type === 'C') {
    return { from, control1: place(command.x1, command.y1), control2: place(command.x2, command.y2), to }
  }
  if (command.type !== 'Q') return { from, control1: from, control2: to, to }
  const handle = place(command.x1, command.y1)
  const towards = (end: Point): Point => ({
    x: end.x + (2 / 3) * (handle.x - end.x),
    y: end.y + (2 / 3) * (handle.y - end.y),
  })
  return { from, control1: towards(from), control2: towards(to), to }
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
