/*
 * Turns SVG path data into subpaths of cubic curves, and writes path data for rectangles. The
 * parser goes through the text in one loop: a letter, or the command before it, says how many
 * numbers `readNumbers` has to fetch, and the case for that command adds curves from the current
 * point. Lines, quadratic curves and arcs all become cubic ones. Position, command, current point,
 * start of the subpath and last handle carry over from round to round.
 */
import type { PathCurve, Point, Rect } from './geometry'

interface SvgSubpath {
  curves: PathCurve[]
  closed: boolean
}

/**
 * `of` keeps the two families apart: S mirrors only a cubic handle and T only a quadratic one.
 */
interface Handle {
  point: Point
  of: 'C' | 'Q'
}

/**
 * Also the list of known commands: a letter that isn't here ends the reading.
 */
const NUMBERS_BY_COMMAND: Record<string, number> = {
  M: 2,
  L: 2,
  H: 1,
  V: 1,
  C: 6,
  S: 4,
  Q: 4,
  T: 2,
  A: 7,
  Z: 0,
}
/**
 * Sticky, so it matches only at `lastIndex` and skips nothing but spaces and commas. Since a sign
 * or a second point starts a new number, `.5.5-1-1` gives 0.5, 0.5, -1 and -1.
 */
const NUMBER = /[\s,]*([+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)/iy
/** The flags of an arc may stand without anything between them. */
const FLAG = /[\s,]*([01])/y

/** The subpaths of SVG path data; reading ends at the first thing that doesn't belong there. */
export function parseSvgPathData(data: string): SvgSubpath[] {
  const subpaths: SvgSubpath[] = []
  let at = 0
  let command = ''
  let current: Point = { x: 0, y: 0 }
  let start = current
  /** The last handle, which a smooth curve mirrors. */
  let handle: Handle | null = null

  const addCurve = (control1: Point, control2: Point, to: Point) => {
    let subpath = subpaths.at(-1)
    // Drawing on after a close opens a new subpath at the current point, which Z has set back to
    // the start.
    if (!subpath || subpath.closed) {
      subpath = { curves: [], closed: false }
      subpaths.push(subpath)
    }
    subpath.curves.push({ from: current, control1, control2, to })
    current = to
  }

  const addLine = (to: Point) => addCurve(current, to, to)

  while (true) {
    const letter = /[\s,]*([a-z])/iy
    letter.lastIndex = at
    const named = letter.exec(data)?.[1]
    // Without a letter the last command repeats with new numbers. Z can't: it takes none, so the
    // loop would never move on.
    if (named) {
      command = named
      at = letter.lastIndex
    } else if (command === '' || command.toUpperCase() === 'Z') break
    const kind = command.toUpperCase()
    const numbers = readNumbers(data, at, kind)
    if (!numbers) break
    at = numbers.end
    // Small letters count from the current point, capitals from the origin.
    const base = command === kind ? { x: 0, y: 0 } : current
    const values = numbers.values
    const pointAt = (index: number): Point => ({
      x: base.x + (values[index] ?? 0),
      y: base.y + (values[index + 1] ?? 0),
    })
    const mirrored = (of: 'C' | 'Q') =>
      handle?.of === of ? { x: 2 * current.x - handle.point.x, y: 2 * current.y - handle.point.y } : current
    let nextHandle: Handle | null = null
    switch (kind) {
      case 'M':
        current = pointAt(0)
        start = current
        // Added even if nothing follows, so that a Z right after it closes this subpath and not
        // the one before; empty ones are dropped at the end.
        subpaths.push({ curves: [], closed: false })
        // Further pairs are lines.
        command = command === 'M' ? 'L' : 'l'
        break
      case 'L':
        addLine(pointAt(0))
        break
      case 'H':
        addLine({ x: base.x + values[0]!, y: current.y })
        break
      case 'V':
        addLine({ x: current.x, y: base.y + values[0]! })
        break
      case 'C':
      case 'S': {
        const isSmooth = kind === 'S'
        const control1 = isSmooth ? mirrored('C') : pointAt(0)
        const control2 = pointAt(isSmooth ? 0 : 2)
        addCurve(control1, control2, pointAt(isSmooth ? 2 : 4))
        nextHandle = { point: control2, of: 'C' }
        break
      }
      case 'Q':
      case 'T': {
        const control = kind === 'T' ? mirrored('Q') : pointAt(0)
        const to = pointAt(kind === 'T' ? 0 : 2)
        addCurve(towards(current, control), towards(to, control), to)
        // Keeps the quadratic control itself, not the cubic handles made from it, because a
        // following T mirrors that point.
        nextHandle = { point: control, of: 'Q' }
        break
      }
      case 'A': {
        const [radiusX = 0, radiusY = 0, turn = 0, isLarge = 0, isClockwise = 0] = values
        const arc = { radiusX, radiusY, turn, isLarge: isLarge === 1, isClockwise: isClockwise === 1 }
        for (const { control1, control2, to } of arcCurves(current, pointAt(5), arc)) {
          addCurve(control1, control2, to)
        }
        break
      }
      case 'Z': {
        const subpath = subpaths.at(-1)
        if (subpath) subpath.closed = true
        current = start
        break
      }
    }
    // Any command but C, S, Q and T leaves null here, and a smooth curve after it starts with its
    // handle on the current point.
    handle = nextHandle
  }
  return subpaths.filter((subpath) => subpath.curves.length > 0)
}

/** Clockwise from the end of the top left corner. */
export function rectanglePathData({ x, y, width, height }: Rect, radiusX: number, radiusY: number): string {
  const [right, bottom] = [x + width, y + height]
  // Put as a negation so that NaN gives square corners too; one radius of 0 is enough for them.
  if (!(radiusX > 0 && radiusY > 0)) return `M ${x} ${y} H ${right} V ${bottom} H ${x} Z`
  const arc = (toX: number, toY: number) => `A ${radiusX} ${radiusY} 0 0 1 ${toX} ${toY}`
  return [
    `M ${x + radiusX} ${y} H ${right - radiusX} ${arc(right, y + radiusY)}`,
    `V ${bottom - radiusY} ${arc(right - radiusX, bottom)}`,
    `H ${x + radiusX} ${arc(x, bottom - radiusY)}`,
    `V ${y + radiusY} ${arc(x + radiusX, y)} Z`,
  ].join(' ')
}

function readNumbers(data: string, from: number, kind: string): { values: number[]; end: number } | null {
  const count = NUMBERS_BY_COMMAND[kind]
  if (count === undefined) return null
  const values: number[] = []
  let end = from
  while (values.length < count) {
    // The fourth and fifth numbers of an arc are flags of one digit: in `0110` they are 0 and 1
    // and leave 10 for x, where `NUMBER` would take all four digits.
    const pattern = kind === 'A' && (values.length === 3 || values.length === 4) ? FLAG : NUMBER
    pattern.lastIndex = end
    const value = Number(pattern.exec(data)?.[1] ?? Number.NaN)
    // NaN stands for no match; a number too large for a double is Infinity and ends the reading as
    // well.
    if (!Number.isFinite(value)) return null
    values.push(value)
    end = pattern.lastIndex
  }
  return { values, end }
}

/** Where a cubic curve has its handle to run like a quadratic one. */
function towards(end: Point, control: Point): Point {
  return { x: end.x + (2 / 3) * (control.x - end.x), y: end.y + (2 / 3) * (control.y - end.y) }
}

interface SvgArc {
  radiusX: number
  radiusY: number
  /** Degrees. */
  turn: number
  isLarge: boolean
  isClockwise: boolean
}

/** By the centre of the ellipse, as SVG's notes on arcs work it out. */
function arcCurves(from: Point, to: Point, arc: SvgArc): Omit<PathCurve, 'from'>[] {
  const halfX = (from.x - to.x) / 2
  const halfY = (from.y - to.y) / 2
  let radiusX = Math.abs(arc.radiusX)
  let radiusY = Math.abs(arc.radiusY)
  if (radiusX === 0 || radiusY === 0) return [{ control1: from, control2: to, to }]
  // Has to come before the centre is worked out, as `outer` would be 0 and divide by zero.
  if (halfX === 0 && halfY === 0) return []
  const cos = Math.cos((arc.turn * Math.PI) / 180)
  const sin = Math.sin((arc.turn * Math.PI) / 180)
  // The start in the ellipse's own axes, with the origin midway between both ends; the end is
  // therefore (-x, -y).
  const x = cos * halfX + sin * halfY
  const y = -sin * halfX + cos * halfY
  const excess = (x / radiusX) ** 2 + (y / radiusY) ** 2
  // Radii too short to span the ends grow in proportion until they just do: with both at 1 and the
  // ends 4 apart, the excess is 4 and they become 2.
  if (excess > 1) {
    radiusX *= Math.sqrt(excess)
    radiusY *= Math.sqrt(excess)
  }
  const outer = (radiusX * y) ** 2 + (radiusY * x) ** 2
  const side = arc.isLarge === arc.isClockwise ? -1 : 1
  // After such growth the difference should be 0, but rounding can push it below, and the root
  // would be NaN.
  const distance = side * Math.sqrt(Math.max(0, ((radiusX * radiusY) ** 2 - outer) / outer))
  const centreX = (distance * radiusX * y) / radiusY
  const centreY = (-distance * radiusY * x) / radiusX
  const startAngle = Math.atan2((y - centreY) / radiusY, (x - centreX) / radiusX)
  const endAngle = Math.atan2((-y - centreY) / radiusY, (-x - centreX) / radiusX)
  let sweep = endAngle - startAngle
  // The plain difference of the angles may run the wrong way round; a full turn gives it the sign
  // that the flag asks for.
  if (arc.isClockwise && sweep < 0) sweep += 2 * Math.PI
  if (!arc.isClockwise && sweep > 0) sweep -= 2 * Math.PI

  // From the unit circle to the path's coordinates: stretched by the radii, moved to the centre,
  // turned, and moved back from the midpoint.
  const place = (unitX: number, unitY: number): Point => {
    const ellipseX = centreX + radiusX * unitX
    const ellipseY = centreY + radiusY * unitY
    return {
      x: cos * ellipseX - sin * ellipseY + (from.x + to.x) / 2,
      y: sin * ellipseX + cos * ellipseY + (from.y + to.y) / 2,
    }
  }
  // One curve for each quarter turn or part of it. The small subtraction keeps a rounding error
  // from making three pieces of a half circle.
  const count = Math.ceil(Math.abs(sweep) / (Math.PI / 2) - 1e-9)
  const step = sweep / count
  // Length of the handles on the unit circle, about 0.552 for a quarter; it is negative when the
  // sweep is, so the handles follow the direction.
  const reach = (4 / 3) * Math.tan(step / 4)
  // The last piece ends exactly at `to`, so that rounding leaves no gap before the next curve.
  return Array.from({ length: count }, (_, at) => {
    const start = startAngle + at * step
    const end = start + step
    return {
      control1: place(Math.cos(start) - reach * Math.sin(start), Math.sin(start) + reach * Math.cos(start)),
      control2: place(Math.cos(end) + reach * Math.sin(end), Math.sin(end) - reach * Math.cos(end)),
      to: at === count - 1 ? to : place(Math.cos(end), Math.sin(end)),
    }
  })
}
