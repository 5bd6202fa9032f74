import type { Point } from '@/base/geometry'
import { type GreyPicture, type Pyramid, readPatch } from './grey-picture'

export interface TrackedPoint {
  /** Of the point that was looked for. */
  index: number
  point: Point
  /** How far off the way back ends, in px. */
  error: number
}

/** px around a point that are compared. */
const REACH = 7
const SIDE = 2 * REACH + 1
const AREA = SIDE ** 2
const MAX_ROUNDS = 20
/** px, squared: a smaller step changes nothing that shows. */
const SMALLEST_STEP = 0.01 ** 2
/** The least change of grey a px, squared, in the direction in which the window is plainest. */
const LEAST_TEXTURE = 0.001
/** Of the surroundings of one point in two pictures, 1 for the same. Across a cut they are strangers. */
const LEAST_LIKENESS = 0.6

const windowWithRim = new Float32Array((SIDE + 2) ** 2)
const template = new Float32Array(AREA)
const slopesX = new Float32Array(AREA)
const slopesY = new Float32Array(AREA)
const shown = new Float32Array(AREA)

/** Where a point of one picture lies in the next, after Lucas and Kanade, from the coarsest level to the finest. */
export function trackPointLK(
  previous: Pyramid,
  next: Pyramid,
  point: Point,
): { point: Point; found: boolean } {
  const lost = { point, found: false }
  const guess = { x: 0, y: 0 }
  for (let level = Math.min(previous.length, next.length) - 1; level >= 0; level--) {
    const place = { x: point.x / 2 ** level, y: point.y / 2 ** level }
    const start = { x: place.x + guess.x, y: place.y + guess.y }
    const shift = matchWindow(previous[level]!, place, next[level]!, start)
    if (!shift) return lost
    const doubling = level > 0 ? 2 : 1
    guess.x = (guess.x + shift.x) * doubling
    guess.y = (guess.y + shift.y) * doubling
  }
  const moved = { x: point.x + guess.x, y: point.y + guess.y }
  return isInside(moved, next[0]) ? { point: moved, found: true } : { point: moved, found: false }
}

/** How far what lies at a place of one picture is from a place of another; null on a plain patch. */
export function matchWindow(
  before: GreyPicture,
  place: Point,
  after: GreyPicture,
  start: Point,
): Point | null {
  readPatch(before, place.x, place.y, REACH + 1, windowWithRim)
  let [xx, xy, yy] = [0, 0, 0]
  for (let row = 0, at = 0; row < SIDE; row++) {
    for (let column = 0; column < SIDE; column++, at++) {
      const centre = (row + 1) * (SIDE + 2) + column + 1
      const slopeX = (windowWithRim[centre + 1]! - windowWithRim[centre - 1]!) / 2
      const slopeY = (windowWithRim[centre + SIDE + 2]! - windowWithRim[centre - SIDE - 2]!) / 2
      template[at] = windowWithRim[centre]!
      slopesX[at] = slopeX
      slopesY[at] = slopeY
      xx += slopeX * slopeX
      xy += slopeX * slopeY
      yy += slopeY * slopeY
    }
  }
  const determinant = xx * yy - xy * xy
  if (determinant < 1e-9 || smallerEigenvalue(xx, xy, yy) / AREA < LEAST_TEXTURE) return null
  const shift = { x: 0, y: 0 }
  for (let round = 0; round < MAX_ROUNDS; round++) {
    readPatch(after, start.x + shift.x, start.y + shift.y, REACH, shown)
    let [errorX, errorY] = [0, 0]
    for (let at = 0; at < AREA; at++) {
      const error = template[at]! - shown[at]!
      errorX += error * slopesX[at]!
      errorY += error * slopesY[at]!
    }
    const stepX = (yy * errorX - xy * errorY) / determinant
    const stepY = (xx * errorY - xy * errorX) / determinant
    shift.x += stepX
    shift.y += stepY
    if (stepX * stepX + stepY * stepY < SMALLEST_STEP) break
  }
  return shift
}

/** The points that are found and lead back to where they came from. */
export function trackPoints(
  previous: Pyramid,
  next: Pyramid,
  points: readonly Point[],
  maxError: number,
): TrackedPoint[] {
  return points.flatMap((point, index) => {
    const forth = trackPointLK(previous, next, point)
    if (!forth.found) return []
    const back = trackPointLK(next, previous, forth.point)
    if (!back.found) return []
    const error = Math.hypot(back.point.x - point.x, back.point.y - point.y)
    if (error > maxError || !looksAlike(previous[0], point, next[0], forth.point)) return []
    return [{ index, point: forth.point, error }]
  })
}

/** Whether two places show the same, be it lighter or darker. */
export function looksAlike(before: GreyPicture, from: Point, after: GreyPicture, to: Point): boolean {
  readPatch(before, from.x, from.y, REACH, template)
  readPatch(after, to.x, to.y, REACH, shown)
  const meanBefore = template.reduce((sum, value) => sum + value, 0) / AREA
  const meanAfter = shown.reduce((sum, value) => sum + value, 0) / AREA
  let [both, first, second] = [0, 0, 0]
  for (let at = 0; at < AREA; at++) {
    const left = template[at]! - meanBefore
    const right = shown[at]! - meanAfter
    both += left * right
    first += left * left
    second += right * right
  }
  return both >= LEAST_LIKENESS * Math.sqrt(first * second)
}

/** Of the symmetric matrix [xx, xy; xy, yy]. */
export function smallerEigenvalue(xx: number, xy: number, yy: number): number {
  return (xx + yy - Math.sqrt((xx - yy) ** 2 + 4 * xy * xy)) / 2
}

function isInside({ x, y }: Point, { width, height }: GreyPicture): boolean {
  return x >= 0 && y >= 0 && x <= width - 1 && y <= height - 1
}
