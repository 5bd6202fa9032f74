import { wrap } from '@/base/clamp'
import {
  boundsOfPoints,
  distanceBetween,
  edgesOf,
  type PathCurve,
  type Point,
  type Rect,
  type Size,
} from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import type { PathVertex, TextPath } from '@/document/records'
import type { PathGeometry, ResolvedTextStyle, TextLine } from '../records'

/** A path by the distance from its start. */
export interface PathTable {
  length: number
  closed: boolean
  /** The point and the direction of travel in radians; past the ends of an open path it goes straight on. */
  at(distance: number): Point & { angle: number }
}

/** What letters fill beside a path, px. */
export interface PathBand {
  above: number
  below: number
  /** Letters keep unturned. */
  upright: boolean
}

export interface BuiltTextPath {
  geometry: PathGeometry
  table: PathTable
  /** What a preset shape needs of the box's height; a custom path never moves the box. */
  height?: number
}

type PathForm = { geometry: PathGeometry; closed: boolean }

const DEFAULT_BEND = 50
const WAVE_HEIGHT = 0.2
const MIN_CURVE_LENGTH = 1e-6
const MIN_PATH_LENGTH = 0.001
/** Handle length of a quarter circle of radius 1. */
const CIRCLE_HANDLE = 0.5522847498
/** Where a cubic has its handles to look like half a sine wave. */
const SINE_HANDLE = 0.3642

/** The path of a text in its box; null for one of no length. */
export function buildTextPath(
  path: TextPath,
  style: Pick<ResolvedTextStyle, 'textPadding' | 'verticalAlign'>,
  boxWidth: number,
  boxHeight: number,
  band: PathBand,
): BuiltTextPath | null {
  if (path.shape === 'custom') {
    const form = customPath(path, { width: boxWidth, height: boxHeight })
    const table = sampleTextPath(form)
    return table && { geometry: form.geometry, table }
  }
  const { textPadding } = style
  const fitted = fitPathToBox((width) => presetPath(path, width), {
    left: textPadding,
    top: textPadding,
    width: Math.max(1, boxWidth - 2 * textPadding),
    height: boxHeight - 2 * textPadding,
    verticalAlign: style.verticalAlign,
    band,
  })
  const table = fitted && sampleTextPath(fitted.path)
  return fitted && table && { geometry: fitted.path.geometry, table, height: fitted.height }
}

export function bandOfLines(lines: readonly TextLine[], upright: boolean): PathBand {
  const baseline = lines[0]?.baselineY ?? 0
  return {
    above: Math.max(0, ...lines.map((line) => baseline - line.top)),
    below: Math.max(0, ...lines.map((line) => line.top + line.lineHeightPx - baseline)),
    upright,
  }
}

/** Null for a path of no length. */
export function sampleTextPath({ geometry, closed }: PathForm): PathTable | null {
  const curves = geometry.filter((curve) => estimateLength(curve) > MIN_CURVE_LENGTH)
  const first = curves[0]
  if (!first) return null
  const samples: { s: number; curve: number; t: number; point: Point }[] = [
    { s: 0, curve: 0, t: 0, point: first.from },
  ]
  let length = 0
  for (const [at, curve] of curves.entries()) {
    const count = Math.min(256, Math.max(4, Math.ceil(estimateLength(curve) / 2)))
    for (let step = 1; step <= count; step++) {
      const t = step / count
      const point = pointOf(curve, t)
      length += distanceBetween(lastOf(samples).point, point)
      samples.push({ s: length, curve: at, t, point })
    }
  }
  if (length <= MIN_PATH_LENGTH) return null

  const goOn = (point: Point, angle: number, distance: number) => ({
    x: point.x + Math.cos(angle) * distance,
    y: point.y + Math.sin(angle) * distance,
    angle,
  })
  return {
    length,
    closed,
    at(distance) {
      const s = closed ? wrap(distance, length) : distance
      if (s < 0) return goOn(first.from, angleOf(first, 0), s)
      if (s > length) return goOn(lastOf(samples).point, angleOf(lastOf(curves), 1), s - length)
      let low = 1
      let high = samples.length - 1
      while (low < high) {
        const middle = (low + high) >> 1
        if (samples[middle]!.s < s) low = middle + 1
        else high = middle
      }
      const next = samples[low]!
      const previous = samples[low - 1]!
      const share = next.s > previous.s ? (s - previous.s) / (next.s - previous.s) : 0
      const startT = previous.curve === next.curve ? previous.t : 0
      return {
        x: previous.point.x + (next.point.x - previous.point.x) * share,
        y: previous.point.y + (next.point.y - previous.point.y) * share,
        angle: angleOf(curves[next.curve]!, startT + (next.t - startT) * share),
      }
    },
  }
}

/** A point beside the path; a positive distance lies below letters that stand on it. */
export function besidePath(at: Point & { angle: number }, below: number, upright: boolean): Point {
  const angle = upright ? 0 : at.angle
  return { x: at.x - Math.sin(angle) * below, y: at.y + Math.cos(angle) * below }
}

function pathBandBounds(table: PathTable, { above, below, upright }: PathBand): Rect {
  const steps = Math.max(8, Math.ceil(table.length / 2))
  // The last sample of a closed path is its first again.
  const distances = Array.from({ length: steps + 1 }, (_, step) => (table.length * step) / steps)
  const points = distances.flatMap((distance) => {
    const at = table.at(distance)
    return [besidePath(at, -above, upright), besidePath(at, below, upright)]
  })
  return boundsOfPoints(points)
}

/** A preset path as wide as the box with its letters, and the height that these take. */
function fitPathToBox(
  buildPath: (width: number) => PathForm,
  box: Rect2D & { verticalAlign: ResolvedTextStyle['verticalAlign']; band: PathBand },
): { path: PathForm; height: number } | null {
  const measure = (width: number) => {
    const path = buildPath(width)
    const table = sampleTextPath(path)
    return table && { path, bounds: pathBandBounds(table, box.band) }
  }
  let fitted = measure(box.width)
  if (!fitted) return null
  const excess = fitted.bounds.width - box.width
  if (excess > 0.01) fitted = measure(Math.max(1, box.width - excess)) ?? fitted
  const { path, bounds } = fitted
  const height = Math.round(bounds.height * 16) / 16
  const free = box.height - height
  const across = box.verticalAlign === 'top' ? 0 : box.verticalAlign === 'bottom' ? free : free / 2
  const offset = {
    x: box.left + (box.width - bounds.width) / 2 - bounds.x,
    y: box.top + across - bounds.y,
  }
  return { path: { ...path, geometry: path.geometry.map((curve) => moveCurve(curve, offset)) }, height }
}

interface Rect2D extends Size {
  left: number
  top: number
}

function presetPath({ shape, bend = DEFAULT_BEND, reversed }: TextPath, width: number): PathForm {
  if (shape === 'circle') {
    const round = circle(width / 2)
    // Inside the circle centred text stands on the bottom, so the way begins at the top.
    const geometry = reversed ? reversePath([...round.slice(2), ...round.slice(0, 2)]) : round
    return { geometry, closed: true }
  }
  const geometry = shape === 'wave' ? wave(width, bend) : arc(width, bend)
  return { geometry: reversed ? reversePath(geometry) : geometry, closed: false }
}

/** The bend is the share of a half circle; above 0 it goes over the top. */
function arc(width: number, bend: number): PathGeometry {
  const sweep = (Math.min(100, Math.abs(bend)) / 100) * Math.PI
  if (sweep < 0.001) return [straight({ x: 0, y: 0 }, { x: width, y: 0 })]
  const radius = width / 2 / Math.sin(sweep / 2)
  const side = Math.sign(bend)
  const pointAt = (angle: number) => ({
    x: width / 2 + radius * Math.sin(angle),
    y: -side * radius * Math.cos(angle),
  })
  const count = Math.ceil(sweep / (Math.PI / 4))
  const step = sweep / count
  const handle = (4 / 3) * Math.tan(step / 4)
  return Array.from({ length: count }, (_, at) => {
    const start = -sweep / 2 + at * step
    const end = start + step
    const from = pointAt(start)
    const to = pointAt(end)
    const along = (angle: number) => ({
      x: handle * radius * Math.cos(angle),
      y: side * handle * radius * Math.sin(angle),
    })
    const out = along(start)
    const into = along(end)
    return {
      from,
      control1: { x: from.x + out.x, y: from.y + out.y },
      control2: { x: to.x - into.x, y: to.y - into.y },
      to,
    }
  })
}

/** From the bottom over the top, so that centred text stands on the top. */
function circle(radius: number): PathGeometry {
  const handle = CIRCLE_HANDLE * radius
  const corners = [
    { x: 0, y: radius },
    { x: -radius, y: 0 },
    { x: 0, y: -radius },
    { x: radius, y: 0 },
  ]
  return edgesOf(corners).map(([from, to]) => {
    // Travelling clockwise, the way leaves a corner at a right angle to its radius.
    const leave = { x: (-from.y / radius) * handle, y: (from.x / radius) * handle }
    const arrive = { x: (-to.y / radius) * handle, y: (to.x / radius) * handle }
    return {
      from,
      control1: { x: from.x + leave.x, y: from.y + leave.y },
      control2: { x: to.x - arrive.x, y: to.y - arrive.y },
      to,
    }
  })
}

function wave(width: number, bend: number): PathGeometry {
  const half = width / 2
  return [1, -1].map((side, at) => {
    const height = (side * 4 * WAVE_HEIGHT * half * -bend) / 100 / 3
    const x = at * half
    return {
      from: { x, y: 0 },
      control1: { x: x + SINE_HANDLE * half, y: height },
      control2: { x: x + (1 - SINE_HANDLE) * half, y: height },
      to: { x: x + half, y: 0 },
    }
  })
}

function customPath(
  { vertices = [], closed = false, reversed }: TextPath,
  { width, height }: Size,
): PathForm {
  const place = ([x, y]: PathVertex['position'], [dx, dy]: PathVertex['position'] = [0, 0]) => ({
    x: (x + dx) * width,
    y: (y + dy) * height,
  })
  const geometry = edgesOf(vertices, closed).map(
    ([start, end]): PathCurve => ({
      from: place(start.position),
      control1: place(start.position, start.outHandle),
      control2: place(end.position, end.inHandle),
      to: place(end.position),
    }),
  )
  return { geometry: reversed ? reversePath(geometry) : geometry, closed }
}

function reversePath(geometry: PathGeometry): PathGeometry {
  return geometry.toReversed().map(({ from, control1, control2, to }) => ({
    from: to,
    control1: control2,
    control2: control1,
    to: from,
  }))
}

function straight(from: Point, to: Point): PathCurve {
  return { from, control1: from, control2: to, to }
}

function moveCurve(curve: PathCurve, offset: Point): PathCurve {
  const move = ({ x, y }: Point) => ({ x: x + offset.x, y: y + offset.y })
  return {
    from: move(curve.from),
    control1: move(curve.control1),
    control2: move(curve.control2),
    to: move(curve.to),
  }
}

function pointOf({ from, control1, control2, to }: PathCurve, t: number): Point {
  const u = 1 - t
  const mix = (a: number, b: number, c: number, d: number) =>
    u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d
  return {
    x: mix(from.x, control1.x, control2.x, to.x),
    y: mix(from.y, control1.y, control2.y, to.y),
  }
}

/** Where a handle lies on its vertex, the next point along tells the direction. */
function angleOf(curve: PathCurve, t: number): number {
  const step = 0.001
  const from = pointOf(curve, Math.max(0, Math.min(1 - step, t - step / 2)))
  const to = pointOf(curve, Math.min(1, Math.max(step, t + step / 2)))
  return Math.atan2(to.y - from.y, to.x - from.x)
}

/** Between the chord and the way over the handles. */
function estimateLength({ from, control1, control2, to }: PathCurve): number {
  const around =
    distanceBetween(from, control1) + distanceBetween(control1, control2) + distanceBetween(control2, to)
  return (distanceBetween(from, to) + around) / 2
}
