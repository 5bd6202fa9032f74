/*
 * Turns the elements of an icon into fillable outlines with their areas. Circles, ellipses and
 * rectangles are worked out directly; for a path, a PathReader moves through the text while the
 * entries of COMMANDS draw on a Pen. For each subpath the pen gathers sampled points, which serve
 * to measure area and gap, and absolute path data, which can be drawn. Reader and pen carry their
 * state from one command to the next, so numbers have to be read in the order of the text. Broken
 * data ends the reading instead of throwing.
 */
import { type Point, signedArea } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import type { IconElement } from './icon'

/** A filled outline of an icon, in its box of 24 by 24 units. */
export interface IconShape {
  d: string
  area: number
}

export interface IconSubpath {
  points: Point[]
  closed: boolean
  /** In absolute coordinates, so that it can be drawn alone. */
  d: string
}

/** An open outline whose ends are nearer than this share of its size still counts as closed. */
const GAP_SHARE = 0.15
const CURVE_STEPS = 12

/** The closed shapes of one element of an icon. */
export function iconShapes([tag, attributes]: IconElement): IconShape[] {
  const read = (name: string) => Number(attributes[name] ?? 0)
  if (tag === 'circle') return [ellipseShape(read('cx'), read('cy'), read('r'), read('r'))]
  if (tag === 'ellipse') return [ellipseShape(read('cx'), read('cy'), read('rx'), read('ry'))]
  if (tag === 'rect') {
    const [x, y, width, height] = [read('x'), read('y'), read('width'), read('height')]
    return [{ d: `M${x} ${y} H${x + width} V${y + height} H${x} Z`, area: width * height }]
  }
  if (tag !== 'path' || typeof attributes.d !== 'string') return []
  // The sign of the area depends on the direction of drawing, so it is dropped. A nearly closed
  // outline gets no Z in its data; filling closes it anyway.
  return parseIconPath(attributes.d)
    .filter((subpath) => subpath.closed || isNearlyClosed(subpath.points))
    .map(({ d, points }) => ({ d, area: Math.abs(signedArea(points)) }))
}

function ellipseShape(cx: number, cy: number, rx: number, ry: number): IconShape {
  // An arc that ends where it begins draws nothing, so a full ellipse needs two halves.
  const half = (x: number) => `A${rx} ${ry} 0 1 1 ${x} ${cy}`
  return { d: `M${cx - rx} ${cy} ${half(cx + rx)} ${half(cx - rx)} Z`, area: Math.PI * rx * ry }
}

/** The subpaths of SVG path data that have more than two points. */
export function parseIconPath(d: string): IconSubpath[] {
  const reader = new PathReader(d)
  const pen = new Pen()
  let command = ''
  while (!reader.atEnd()) {
    // Without a new letter the last command repeats: "L1 1 2 2" draws two lines.
    command = reader.letter() ?? command
    const draw = COMMANDS[command.toUpperCase()]
    const before = reader.position
    if (!draw) break
    draw(reader, pen, command !== command.toUpperCase())
    // Z reads no numbers and so never moves the reader. If it could repeat, the 5 in "M2 2h4v4z 5"
    // would keep the loop going for ever; the empty command has no entry and ends it. After M,
    // further pairs are lines: "m2 2 10 0" moves, then draws.
    if (command.toUpperCase() === 'Z') command = ''
    else if (reader.failed || reader.position === before) break
    else if (command === 'M') command = 'L'
    else if (command === 'm') command = 'l'
  }
  // An outline that is still open at the end of the text has not been stored yet.
  pen.finish(false)
  return pen.subpaths.filter((subpath) => subpath.points.length > 2)
}

class PathReader {
  position = 0
  failed = false

  constructor(private readonly text: string) {}

  atEnd(): boolean {
    // The pattern also matches an empty gap, so this take always succeeds. It moves past
    // separators, which letter() relies on, as it skips none itself.
    return this.take(/[\s,]*/y) !== null && this.position >= this.text.length
  }

  letter(): string | null {
    return this.take(/[A-Za-z]/y)
  }

  number(): number {
    this.take(/[\s,]*/y)
    // A sign or a second dot begins the next number: "10-10" is 10 and -10, "1.5.5" is 1.5 and .5.
    const token = this.take(/[-+]?(?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?/y)
    // Commands don't check each number; the flag stays set, and parseIconPath looks at it once the
    // command is through.
    if (token === null) this.failed = true
    return Number(token ?? 0)
  }

  /** Flags of arcs may stand without a gap: "01.5" is 0, 1 and .5. */
  flag(): boolean {
    this.take(/[\s,]*/y)
    return this.take(/[01]/y) === '1'
  }

  private take(pattern: RegExp): string | null {
    // Patterns need the sticky flag: they then match only at this position, and lastIndex stands
    // right behind the match afterwards.
    pattern.lastIndex = this.position
    const match = pattern.exec(this.text)
    if (!match) return null
    this.position = pattern.lastIndex
    return match[0]
  }
}

/**
 * Holds the subpath under way. `at` is where the next segment begins, `start` is where Z leads
 * back to.
 */
class Pen {
  readonly subpaths: IconSubpath[] = []
  at: Point = { x: 0, y: 0 }
  /** The last control point, which smooth curves mirror. */
  control: Point | null = null
  private start: Point = { x: 0, y: 0 }
  private points: Point[] = []
  private parts: string[] = []

  moveTo(point: Point): void {
    // Stores a subpath that was left open; after a Z there is nothing to store.
    this.finish(false)
    this.start = point
    this.at = point
    this.control = null
  }

  /** `along` gives the points of the segment for 0 to 1. */
  drawTo(end: Point, data: string, along: ((t: number) => Point) | null, control: Point | null = null): void {
    // The opening M is written with the first segment, so a move alone leaves no subpath, and
    // drawing that goes on after Z gets an M of its own.
    if (this.points.length === 0) {
      this.points.push(this.at)
      this.parts.push(`M${this.at.x} ${this.at.y}`)
    }
    // A curve adds 11 points between its ends, then its exact end; a straight line passes null and
    // adds the end alone.
    for (let step = 1; along && step < CURVE_STEPS; step++) this.points.push(along(step / CURVE_STEPS))
    this.points.push(end)
    this.parts.push(data)
    this.at = end
    this.control = control
  }

  finish(closed: boolean): void {
    if (this.points.length > 0) {
      const d = this.parts.join(' ') + (closed ? ' Z' : '')
      this.subpaths.push({ points: this.points, closed, d })
    }
    this.points = []
    this.parts = []
    if (closed) this.at = this.start
  }
}

type DrawCommand = (reader: PathReader, pen: Pen, isRelative: boolean) => void

/**
 * Keyed by the upper-case letter; the lower-case one sets isRelative. Arguments are evaluated from
 * left to right, and that is the order in which the numbers are read, so they can't be swapped
 * freely.
 */
const COMMANDS: Record<string, DrawCommand | undefined> = {
  M: (reader, pen, isRelative) => pen.moveTo(readPoint(reader, pen, isRelative)),
  L: (reader, pen, isRelative) => drawLine(pen, readPoint(reader, pen, isRelative)),
  H: (reader, pen, isRelative) =>
    drawLine(pen, { x: reader.number() + (isRelative ? pen.at.x : 0), y: pen.at.y }),
  V: (reader, pen, isRelative) =>
    drawLine(pen, { x: pen.at.x, y: reader.number() + (isRelative ? pen.at.y : 0) }),
  C: (reader, pen, isRelative) => {
    // All points of a relative curve count from its beginning, because pen.at moves only in
    // drawTo.
    const first = readPoint(reader, pen, isRelative)
    drawCurve(pen, first, readPoint(reader, pen, isRelative), readPoint(reader, pen, isRelative))
  },
  S: (reader, pen, isRelative) => {
    const second = readPoint(reader, pen, isRelative)
    drawCurve(pen, mirroredControl(pen), second, readPoint(reader, pen, isRelative))
  },
  Q: (reader, pen, isRelative) => {
    const control = readPoint(reader, pen, isRelative)
    drawQuadratic(pen, control, readPoint(reader, pen, isRelative))
  },
  T: (reader, pen, isRelative) =>
    drawQuadratic(pen, mirroredControl(pen), readPoint(reader, pen, isRelative)),
  A: (reader, pen, isRelative) => {
    const [rx, ry, turn] = [Math.abs(reader.number()), Math.abs(reader.number()), reader.number()]
    const [large, sweep] = [reader.flag(), reader.flag()]
    const end = readPoint(reader, pen, isRelative)
    const data = `A${rx} ${ry} ${turn} ${Number(large)} ${Number(sweep)} ${end.x} ${end.y}`
    pen.drawTo(end, data, arcPoints(pen.at, end, rx, ry, turn, large, sweep))
  },
  Z: (_reader, pen) => pen.finish(true),
}

function readPoint(reader: PathReader, pen: Pen, isRelative: boolean): Point {
  const { x, y } = isRelative ? pen.at : { x: 0, y: 0 }
  return { x: x + reader.number(), y: y + reader.number() }
}

function drawLine(pen: Pen, end: Point): void {
  pen.drawTo(end, `L${end.x} ${end.y}`, null)
}

function drawCurve(pen: Pen, first: Point, second: Point, end: Point): void {
  const start = pen.at
  // The four weights add up to 1; halfway they are 1/8, 3/8, 3/8 and 1/8.
  const along = (t: number) =>
    weigh([start, (1 - t) ** 3], [first, 3 * t * (1 - t) ** 2], [second, 3 * t ** 2 * (1 - t)], [end, t ** 3])
  pen.drawTo(end, `C${first.x} ${first.y} ${second.x} ${second.y} ${end.x} ${end.y}`, along, second)
}

function drawQuadratic(pen: Pen, control: Point, end: Point): void {
  const start = pen.at
  const along = (t: number) => weigh([start, (1 - t) ** 2], [control, 2 * t * (1 - t)], [end, t ** 2])
  pen.drawTo(end, `Q${control.x} ${control.y} ${end.x} ${end.y}`, along, control)
}

/**
 * With the pen at 12,2 and the last control at 12,12, the mirrored one is 12,-8. After a line or a
 * move there is none, and the current point takes its place.
 */
function mirroredControl({ at, control }: Pen): Point {
  return control ? { x: 2 * at.x - control.x, y: 2 * at.y - control.y } : at
}

function weigh(...parts: [Point, number][]): Point {
  return parts.reduce(
    (sum, [point, weight]) => ({ x: sum.x + point.x * weight, y: sum.y + point.y * weight }),
    {
      x: 0,
      y: 0,
    },
  )
}

/** The points of an SVG arc, by its centre (SVG 2, implementation notes on arcs). */
function arcPoints(
  start: Point,
  end: Point,
  rx: number,
  ry: number,
  turn: number,
  large: boolean,
  sweep: boolean,
): ((t: number) => Point) | null {
  // Without a radius the arc is a straight line, and without a distance it draws nothing; neither
  // needs points between. Past this check the divisions below are by nonzero values.
  if (rx === 0 || ry === 0 || (start.x === end.x && start.y === end.y)) return null
  const cos = Math.cos((turn * Math.PI) / 180)
  const sin = Math.sin((turn * Math.PI) / 180)
  const halfX = (start.x - end.x) / 2
  const halfY = (start.y - end.y) / 2
  // On a circle of radius 1; radii too small for the distance grow until they just reach.
  const x = (cos * halfX + sin * halfY) / rx
  const y = (cos * halfY - sin * halfX) / ry
  // Ends 20 apart with a radius of 8 give 10 / 8 = 1.25, so the radius grows to 10.
  const scale = Math.max(1, Math.hypot(x, y))
  const [u, v] = [x / scale, y / scale]
  // Two circles pass through both ends; the flags choose the side on which the centre lies. The
  // inner Math.max keeps a rounding error from putting a negative number under the root.
  const offset = Math.sqrt(Math.max(0, 1 / (u * u + v * v) - 1)) * (large === sweep ? -1 : 1)
  const centre = { x: offset * v, y: -offset * u }
  const from = Math.atan2(v - centre.y, u - centre.x)
  let angle = Math.atan2(-v - centre.y, -u - centre.x) - from
  // The sweep flag fixes the direction: a difference of -π becomes π when it is set, and the other
  // way round when not.
  if (sweep && angle < 0) angle += 2 * Math.PI
  if (!sweep && angle > 0) angle -= 2 * Math.PI
  return (t) => {
    // Back from the unit circle to the radii; the turn and the middle between both ends are added
    // below.
    const unitX = (centre.x + Math.cos(from + angle * t)) * rx * scale
    const unitY = (centre.y + Math.sin(from + angle * t)) * ry * scale
    return {
      x: cos * unitX - sin * unitY + (start.x + end.x) / 2,
      y: sin * unitX + cos * unitY + (start.y + end.y) / 2,
    }
  }
}

/**
 * The size is the diagonal of the box around the points: a box of 6 by 8 gives 10, so a gap of up
 * to 1.5 passes. Needs at least one point; parseIconPath hands over three or more.
 */
function isNearlyClosed(points: readonly Point[]): boolean {
  const xs = points.map((point) => point.x)
  const ys = points.map((point) => point.y)
  const size = Math.hypot(Math.max(...xs) - Math.min(...xs), Math.max(...ys) - Math.min(...ys))
  const first = points[0]!
  const last = lastOf(points)
  return Math.hypot(last.x - first.x, last.y - first.y) <= size * GAP_SHARE
}
