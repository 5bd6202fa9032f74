/*
 * Sets finished lines of text onto a sampled path. Each cluster is looked up by the distance of
 * its middle from the path's start, shifted sideways by its line's baseline, and stored with point
 * and angle under the line's onPath. Decorations follow from the clusters that were placed, so
 * they share their start and shift. The corner and bounds functions work from these stored places
 * alone and need no path.
 */
import { boundsOfPoints, type Point, type Rect } from '@/base/geometry'
import type {
  PathCluster,
  PlacedCluster,
  ResolvedTextStyle,
  TextLayoutResult,
  TextLine,
  TextMeasurer,
} from '../records'
import { lineClusters } from './clusters'
import { decorationsOf } from './decorations'
import { isBlank } from './letters'
import { besidePath, type PathTable } from './path-geometry'

interface PathPlacement {
  align: ResolvedTextStyle['textAlign']
  /** px along the path. */
  offset: number
  /**
   * Also keeps the shift of further lines straight down instead of across the path.
   */
  upright: boolean
}

/** px between the points of a line along the path. */
const DECORATION_STEP = 4
/** How far letters reach from their baseline, in font sizes. */
const ASCENT_EM = 1
const DESCENT_EM = 0.35

/** Sets every line's letters and decorations along the path; further lines run beside the first. */
export function placeLinesOnPath(
  lines: readonly TextLine[],
  table: PathTable,
  { align, offset, upright }: PathPlacement,
  measurer: TextMeasurer,
): { path: { length: number; closed: boolean; hidden: number; pastEnds: number }; lines: TextLine[] } {
  const { length, closed } = table
  const counts = { hidden: 0, pastEnds: 0 }
  const firstBaseline = lines[0]?.baselineY ?? 0
  const placedLines = lines.map((line): TextLine => {
    const clusters = lineClusters(line, measurer)
    const below = line.baselineY - firstBaseline
    // On a closed path the last cluster has a gap to the first as well. Eight letters of 10 px on
    // an open path of 200 px have 7 gaps of 120 / 7 px.
    const gaps = clusters.length - (closed ? 0 : 1)
    const widening = align === 'justify' && gaps > 0 ? Math.max(0, (length - line.width) / gaps) : 0
    const free = length - line.width
    // A line longer than the path makes this negative, so centred text then begins before the
    // path's start.
    const start = offset + (align === 'center' ? free / 2 : align === 'right' ? free : 0)
    let visibleTo: number | undefined
    const placed: (PathCluster & { along: number })[] = []
    for (const [at, cluster] of clusters.entries()) {
      const along = cluster.x + widening * at
      const middle = along + cluster.width / 2
      // Compared without the start: wherever a text begins, it may go round once, and a letter
      // beyond that would land on the first ones.
      if (closed && middle >= length) {
        if (!isBlank(cluster.text)) counts.hidden++
        // Measured in the line as it was before justifying, unlike along.
        visibleTo ??= cluster.x
        continue
      }
      const distance = start + middle
      // Such letters are counted but still placed, on the straight continuation of the path.
      if (!closed && (distance < 0 || distance > length) && !isBlank(cluster.text)) counts.pastEnds++
      const point = table.at(distance)
      placed.push({
        ...cluster,
        along,
        point: besidePath(point, below, upright),
        angle: upright ? 0 : point.angle,
      })
    }
    const decorations = decorateRuns(line, placed, { table, start, below, upright })
    return {
      ...line,
      onPath: { clusters: placed, decorations, ...(visibleTo !== undefined && { visibleTo }) },
    }
  })
  return { path: { length, closed, ...counts }, lines: placedLines }
}

/** Corners of the box that a letter may fill, turned as the letter is. */
export function pathClusterCorners(
  { point, angle, width, run }: PathCluster,
  moved: Point = { x: 0, y: 0 },
): Point[] {
  // The point belongs to the middle of the cluster on its baseline, so the box reaches half a
  // width to either side.
  const left = -width / 2 + moved.x
  const top = -ASCENT_EM * run.fontSize + moved.y
  const right = left + width
  const bottom = DESCENT_EM * run.fontSize + moved.y
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  return [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ].map(([x = 0, y = 0]) => ({ x: point.x + x * cos - y * sin, y: point.y + x * sin + y * cos }))
}

/** What the letters and lines of a path text cover; null without any. */
export function pathTextBounds({ lines }: Pick<TextLayoutResult, 'lines'>): Rect | null {
  const points = lines.flatMap(({ onPath }) => [
    ...(onPath?.clusters ?? [])
      .filter(({ text }) => !isBlank(text))
      .flatMap((cluster) => pathClusterCorners(cluster)),
    ...(onPath?.decorations ?? []).flatMap((decoration) => decoration.points),
  ])
  return points.length > 0 ? boundsOfPoints(points) : null
}

function decorateRuns(
  line: TextLine,
  placed: readonly (PlacedCluster & { along: number })[],
  { table, start, below, upright }: { table: PathTable; start: number; below: number; upright: boolean },
) {
  return line.runs.flatMap((run) => {
    // Runs are matched by identity, so clusters must carry the line's own run objects. Hidden
    // clusters are absent here, which ends a decoration at the last visible letter.
    const own = placed.filter((cluster) => cluster.run === run)
    const first = own[0]
    const last = own.at(-1)
    if (!first || !last) return []
    const from = start + first.along
    // The spacing after the last letter stays undecorated.
    const to = start + last.along + last.width - run.letterSpacing
    if (to <= from) return []
    const steps = Math.ceil((to - from) / DECORATION_STEP)
    return decorationsOf(run).map(({ middle, thickness }) => ({
      color: run.color,
      thickness,
      points: Array.from({ length: steps + 1 }, (_, step) =>
        besidePath(table.at(from + ((to - from) * step) / steps), below + middle, upright),
      ),
    }))
  })
}
