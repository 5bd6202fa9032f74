/*
 * Picks the points of a grey picture that are worth following. Each pixel gets a response from the
 * slopes around it; local peaks above a threshold are sorted by strength and thinned so that they
 * keep their distance. The same search tops up a set of followed features, leaving out the
 * surroundings of those it already has. Both the thinning and the top-up use a grid of cells with
 * one number per cell as its key.
 */
import type { Point, Rect } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { GreyPicture } from './grey-picture'
import { smallerEigenvalue } from './point-tracking'

interface CornerSearch {
  maxCount: number
  minDistance: number
  /**
   * Leaving it out accepts every place.
   */
  inside?(point: Point): boolean
}

/** px around a pixel that decide whether it is a corner. */
const REACH = 3
/** Of the strongest corner's response. */
const LEAST_SHARE = 0.01
/** Below this, rounding looks like corners. A dark, soft shot has no stronger ones. */
const LEAST_RESPONSE = 0.1 * (2 * REACH + 1) ** 2
/** With so many of the features left, new ones can wait. */
const ENOUGH_SHARE = 0.8
/** More than a picture has columns of cells. */
const ROW_KEY = 100_003

/** The places that can be told from their neighbours in every direction, strongest first. */
export function findCorners(picture: GreyPicture, area: Rect, search: CornerSearch): Point[] {
  // Stays one pixel clear of the picture's border, because the slopes read the neighbours on all
  // four sides.
  const left = Math.max(1, Math.floor(area.x))
  const top = Math.max(1, Math.floor(area.y))
  const right = Math.min(picture.width - 1, Math.ceil(area.x + area.width))
  const bottom = Math.min(picture.height - 1, Math.ceil(area.y + area.height))
  const [width, height] = [right - left, bottom - top]
  // Peaks are compared with eight neighbours, so anything narrower has no cell that could be one.
  if (width < 3 || height < 3) return []
  const responses = cornerResponses(picture, left, top, width, height)
  const strongest = responses.reduce((most, response) => Math.max(most, response), 0)
  // With a strongest response of 1000 the share decides, at 10; with 100 the fixed floor of 4.9
  // does.
  const least = Math.max(LEAST_RESPONSE, LEAST_SHARE * strongest)
  const candidates: (Point & { response: number })[] = []
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const at = y * width + x
      const response = responses[at]!
      if (response < least || !isPeak(responses, at, width)) continue
      const place = { x: left + x, y: top + y }
      if (search.inside?.(place) !== false) candidates.push({ ...place, response })
    }
  }
  // Has to come before the thinning, which keeps whichever of two close points it meets first.
  candidates.sort((a, b) => b.response - a.response)
  return thinPoints(candidates, search.maxCount, search.minDistance).map(({ x, y }) => ({ x, y }))
}

/** Keeps the earlier of two points that lie too close together. */
function thinPoints<Place extends Point>(
  candidates: readonly Place[],
  maxCount: number,
  minDistance: number,
): Place[] {
  // Cells are at least as wide as the distance, so a point that is too close can only lie in the
  // same cell or one of the eight around it.
  const side = Math.max(1, minDistance)
  const cells = new Map<number, Place[]>()
  const kept: Place[] = []
  for (const candidate of candidates) {
    if (kept.length >= maxCount) break
    const column = Math.floor(candidate.x / side)
    const row = Math.floor(candidate.y / side)
    const isCrowded = cellsAround(row, column).some((cell) =>
      cells.get(cell)?.some(({ x, y }) => Math.hypot(x - candidate.x, y - candidate.y) < minDistance),
    )
    if (isCrowded) continue
    kept.push(candidate)
    const own = row * ROW_KEY + column
    cells.set(own, [...(cells.get(own) ?? []), candidate])
  }
  return kept
}

/** New corners, away from the features that are followed already. */
export function topUpFeatures(
  picture: GreyPicture,
  active: readonly Point[],
  maxFeatures: number,
  spacing: number,
): Point[] {
  // For 150 features the search is skipped from 120 on, which saves working out the responses of
  // the whole picture.
  if (active.length >= ENOUGH_SHARE * maxFeatures) return []
  const taken = new Set(active.map(({ x, y }) => Math.floor(y / spacing) * ROW_KEY + Math.floor(x / spacing)))
  const { width, height } = picture
  return findCorners(
    picture,
    { x: 0, y: 0, width, height },
    {
      maxCount: maxFeatures - active.length,
      minDistance: spacing,
      // Judged by cells, not by exact distance: a new corner is at least one spacing away from a
      // followed feature, but one that is somewhat farther may be turned down too.
      inside: ({ x, y }) =>
        !cellsAround(Math.floor(y / spacing), Math.floor(x / spacing)).some((cell) => taken.has(cell)),
    },
  )
}

function cellsAround(row: number, column: number): number[] {
  // Column -1 gives a key that belongs to the far end of the row before, where no picture has a
  // cell, so it matches nothing by mistake.
  return [-1, 0, 1].flatMap((down) => [-1, 0, 1].map((across) => (row + down) * ROW_KEY + column + across))
}

/** Of equal neighbours the first one counts. */
function isPeak(responses: Float32Array, at: number, width: number): boolean {
  const response = responses[at]!
  // Neighbours that come earlier in reading order must be weaker, later ones may be equal. Of two
  // adjacent cells with the same response just the first passes, where a strict test throughout
  // would lose both.
  return (
    responses[at - 1]! < response &&
    responses[at + 1]! <= response &&
    responses[at - width - 1]! < response &&
    responses[at - width]! < response &&
    responses[at - width + 1]! < response &&
    responses[at + width - 1]! <= response &&
    responses[at + width]! <= response &&
    responses[at + width + 1]! <= response
  )
}

function cornerResponses(
  { width: stride, values }: GreyPicture,
  left: number,
  top: number,
  width: number,
  height: number,
): Float32Array {
  const [xx, xy, yy] = mapTuple([0, 1, 2], () => new Float32Array(width * height))
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const pixel = (top + y) * stride + left + x
      // Half the difference between the two neighbours, so a ramp that rises by 4 per pixel gives
      // 4.
      const slopeX = (values[pixel + 1]! - values[pixel - 1]!) / 2
      const slopeY = (values[pixel + stride]! - values[pixel - stride]!) / 2
      const at = y * width + x
      xx[at] = slopeX * slopeX
      xy[at] = slopeX * slopeY
      yy[at] = slopeY * slopeY
    }
  }
  const [sumXX, sumXY, sumYY] = mapTuple([xx, xy, yy], (cells) => sumAround(cells, width, height))
  // The smaller eigenvalue is large only if the brightness changes in two directions. Along a
  // straight edge it stays near 0, since a point there could slide without being noticed.
  return xx.map((_, at) => smallerEigenvalue(sumXX[at]!, sumXY[at]!, sumYY[at]!))
}

/** Of the square around each cell, as far as it lies inside. */
function sumAround(cells: Float32Array, width: number, height: number): Float32Array {
  const rows = new Float32Array(cells.length)
  const sums = new Float32Array(cells.length)
  // First along the rows, then down the columns of that result, which together add up a square of
  // 7 by 7. Near the area's border fewer cells take part, so the sums there are smaller.
  sumLines(cells, rows, { count: height, stride: width, length: width, step: 1 })
  sumLines(rows, sums, { count: width, stride: 1, length: height, step: width })
  return sums
}

/**
 * Keeps a running sum, so the cost per cell doesn't grow with the reach. The two arrays must
 * differ: cells already passed are read again when they leave the window.
 */
function sumLines(
  from: Float32Array,
  to: Float32Array,
  { count, stride, length, step }: { count: number; stride: number; length: number; step: number },
): void {
  for (let line = 0; line < count; line++) {
    const start = line * stride
    let sum = 0
    // Starts before the line to fill the window: by position 0 it holds cells 0 to 3. At position
    // 4 it takes in cell 7 and drops cell 0.
    for (let at = -REACH; at < length; at++) {
      if (at + REACH < length) sum += from[start + (at + REACH) * step]!
      if (at - REACH > 0) sum -= from[start + (at - REACH - 1) * step]!
      if (at >= 0) to[start + at * step] = sum
    }
  }
}
