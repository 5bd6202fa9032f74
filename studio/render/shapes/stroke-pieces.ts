import { clampUnit, wrap } from '@/base/clamp'
import type { ShapeItem } from '@/document/records'
import { firstPointAfter, type PathPoint, pointAtProgress, type SampledPolyline } from './path-sampling'
import { hasTaper } from './taper'

/** What a stroke is drawn by; lengths are px of the surface. */
export type StrokeFields = Pick<
  ShapeItem,
  | 'strokeColor'
  | 'strokeWidth'
  | 'strokeLineCap'
  | 'strokeLineJoin'
  | 'strokeMiterLimit'
  | 'strokeDash'
  | 'strokeGap'
  | 'strokeDash2'
  | 'strokeGap2'
  | 'strokeDash3'
  | 'strokeGap3'
  | 'strokeDashOffset'
  | 'trimPathMode'
  | 'trimPathStart'
  | 'trimPathEnd'
  | 'trimPathOffset'
  | 'taperStartLength'
  | 'taperEndLength'
  | 'taperStartWidth'
  | 'taperEndWidth'
>

/** Dash and gap in turn, and how far into them the stroke begins. */
export interface DashPattern {
  lengths: readonly number[]
  phase: number
}

/** Shares of the outline; on a closed one the end may lie past 1. */
export interface TrimSegment {
  start: number
  length: number
  /** The share of the visible stroke that lies before it. */
  visibleProgressStart: number
}

interface PercentRange {
  start: number
  end: number
}

const MAX_DASHES = 20_000
const DASH_EPSILON = 1e-6
/** A canvas leaves out lines without length, dots too. */
const DOT_LENGTH_PX = 0.01
/** Between the widths of a taper. */
const TAPER_STEP_PX = 2
const MAX_TAPER_STEPS = 256

/** Null for a solid stroke. A gap left open is as long as its dash. */
export function dashPatternOf(stroke: StrokeFields): DashPattern | null {
  if (stroke.strokeDash === undefined) return null
  const pairs = [
    [stroke.strokeDash, stroke.strokeGap],
    [stroke.strokeDash2, stroke.strokeGap2],
    [stroke.strokeDash3, stroke.strokeGap3],
  ] as const
  const lengths = pairs.flatMap(([dash, gap]) =>
    dash === undefined ? [] : [Math.max(0, dash), Math.max(0, gap ?? dash)],
  )
  const isSolid = lengths.every((length, at) => at % 2 === 0 || length === 0)
  return isSolid ? null : { lengths, phase: stroke.strokeDashOffset ?? 0 }
}

/** The dashes as [from, to] in the segment's unit; null when there would be too many. */
export function splitIntoDashes(
  segment: { start: number; length: number },
  { lengths, phase }: DashPattern,
  origin = segment.start,
): [from: number, to: number][] | null {
  const end = segment.start + segment.length
  const period = lengths.reduce((sum, length) => sum + length, 0)
  if (!(period > 0)) return [[segment.start, end]]
  let entry = 0
  let into = wrap(segment.start - origin + phase, period)
  while (into > 0 && into >= lengths[entry]! && entry < lengths.length - 1) {
    into -= lengths[entry]!
    entry++
  }
  const dashes: [number, number][] = []
  let position = segment.start
  while (position < end - DASH_EPSILON) {
    if (dashes.length >= MAX_DASHES) return null
    const boundary = position + lengths[entry]! - into
    if (entry % 2 === 0) dashes.push([position, Math.min(end, boundary)])
    position = boundary
    into = 0
    entry = (entry + 1) % lengths.length
  }
  return dashes
}

export function isTrimmed({ trimPathStart = 0, trimPathEnd = 100 }: StrokeFields): boolean {
  return trimPathStart > 0 || trimPathEnd < 100
}

/** The visible stretch of one outline; two where it runs over the end of an open one. */
export function trimSegments(
  { closed }: Pick<SampledPolyline, 'closed'>,
  stroke: StrokeFields,
): TrimSegment[] {
  if (!isTrimmed(stroke)) return [{ start: 0, length: 1, visibleProgressStart: 0 }]
  const { from, length } = trimOf(stroke)
  if (length === 0) return []
  if (closed || from + length <= 1) return [{ start: from, length, visibleProgressStart: 0 }]
  const first = 1 - from
  return [
    { start: from, length: first, visibleProgressStart: 0 },
    { start: 0, length: length - first, visibleProgressStart: first / length },
  ]
}

/** One trim through all outlines in turn, as ranges of each; null when each is trimmed by itself. */
export function individualTrimRanges(
  stroke: StrokeFields,
  perimeters: readonly number[],
): PercentRange[][] | null {
  if (stroke.trimPathMode !== 'individually' || perimeters.length < 2) return null
  const total = perimeters.reduce((sum, perimeter) => sum + perimeter, 0)
  if (total === 0) return perimeters.map(() => [])
  if (!isTrimmed(stroke)) return perimeters.map(() => [{ start: 0, end: 100 }])
  const { from, length } = trimOf(stroke)
  if (length === 0) return perimeters.map(() => [])
  const end = from + length
  const ranges = end <= 1 ? [[from, end] as const] : [[from, 1] as const, [0, end - 1] as const]
  let before = 0
  return perimeters.map((perimeter) => {
    const start = before / total
    before += perimeter
    const share = Math.max(Number.EPSILON, perimeter / total)
    return ranges.flatMap(([low, high]) => {
      const entering = Math.max(low, start)
      const leaving = Math.min(high, before / total)
      if (leaving <= entering) return []
      return [{ start: ((entering - start) / share) * 100, end: ((leaving - start) / share) * 100 }]
    })
  })
}

/** Every visible piece of the stroke, dashes apart; `progress` is the share of the visible stroke. */
export function strokePieces(lines: readonly SampledPolyline[], stroke: StrokeFields): PathPoint[][] {
  const ranges = individualTrimRanges(
    stroke,
    lines.map(({ totalLength }) => totalLength),
  )
  return lines.flatMap((line, at) => {
    const segments = ranges ? segmentsOfRanges(ranges[at]!) : trimSegments(line, stroke)
    return sampleTrimmedStroke(line, segments, stroke)
  })
}

function sampleTrimmedStroke(
  line: SampledPolyline,
  segments: readonly TrimSegment[],
  stroke: StrokeFields,
): PathPoint[][] {
  const { totalLength } = line
  const visible = segments.reduce((sum, { length }) => sum + length, 0)
  if (!(visible > 0 && totalLength > 0)) return []
  const pattern = dashPatternOf(stroke)
  const step = hasTaper(stroke)
    ? Math.max(TAPER_STEP_PX, (visible * totalLength) / MAX_TAPER_STEPS) / totalLength
    : Number.POSITIVE_INFINITY
  return segments.flatMap((segment) => {
    // Dashes run on from one segment into the next.
    const origin = segment.start - segment.visibleProgressStart * visible
    const inPixels = { start: segment.start * totalLength, length: segment.length * totalLength }
    const dashes = pattern && splitIntoDashes(inPixels, pattern, origin * totalLength)
    const stretches = dashes ?? [[inPixels.start, inPixels.start + inPixels.length] as const]
    return stretches.map(([from, to]) => {
      const end = Math.max(to, from + DOT_LENGTH_PX)
      return cutLine(line, from / totalLength, end / totalLength, step).map((point) => ({
        ...point,
        progress: Math.min(1, (point.progress - origin) / visible),
      }))
    })
  })
}

/** With all corners between the ends; `progress` runs on past 1 where a closed line starts anew. */
function cutLine({ points, closed }: SampledPolyline, from: number, to: number, step: number): PathPoint[] {
  const cut: PathPoint[] = []
  const add = (point: PathPoint) => {
    const last = cut.at(-1)
    const parts = last ? Math.ceil((point.progress - last.progress) / step) : 0
    for (let part = 1; last && part < parts; part++) {
      const share = part / parts
      cut.push({
        x: last.x + (point.x - last.x) * share,
        y: last.y + (point.y - last.y) * share,
        progress: last.progress + (point.progress - last.progress) * share,
      })
    }
    cut.push(point)
  }
  const laps = closed ? Math.floor(from) : 0
  let lap = laps
  let at = from - lap
  add({ ...pointAtProgress(points, at), progress: from })
  while (lap + 1 < to && closed) {
    for (const point of points.slice(firstPointAfter(points, at))) {
      if (point.progress > at) add({ ...point, progress: point.progress + lap })
    }
    lap++
    at = 0
  }
  const end = Math.min(1, to - lap)
  for (const point of points.slice(firstPointAfter(points, at))) {
    if (point.progress >= end) break
    if (point.progress > at) add({ ...point, progress: point.progress + lap })
  }
  add({ ...pointAtProgress(points, end), progress: to })
  return cut
}

function segmentsOfRanges(ranges: readonly PercentRange[]): TrimSegment[] {
  const visible = ranges.reduce((sum, { start, end }) => sum + end - start, 0)
  let before = 0
  return ranges.map(({ start, end }) => {
    const visibleProgressStart = before / visible
    before += end - start
    return { start: start / 100, length: (end - start) / 100, visibleProgressStart }
  })
}

function trimOf({ trimPathStart = 0, trimPathEnd = 100, trimPathOffset = 0 }: StrokeFields) {
  const start = clampUnit(trimPathStart / 100)
  const end = clampUnit(trimPathEnd / 100)
  return { from: wrap(start + trimPathOffset / 360, 1), length: wrap(end - start, 1) }
}
