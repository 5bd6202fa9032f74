import type { Point } from '@/base/geometry'
import { edgeDirections } from './inset'
import type { Ring } from './outline'

/** px; too small to see. */
const RADIUS = 0.05
const SMALLEST_RADIUS = 0.01
/** Up to here a bevel keeps its edge in the corner. */
const SHARPEST = (100 * Math.PI) / 180
/** Small enough for the bevel to look round there. */
const LARGEST_TURN = Math.PI / 6

/**
 * Rounds corners that turn sharply into the solid. The bevel then goes round them, where a single point would
 * run through the solid as fast as the notch is narrow.
 */
export function roundNotches(ring: Ring): Ring {
  const edges = edgeDirections(ring)
  const lengthOf = (at: number) => {
    const [from, to] = [ring[at]!, ring[(at + 1) % ring.length]!]
    return Math.hypot(to.x - from.x, to.y - from.y)
  }
  return ring.flatMap((corner, at) => {
    const before = (at + ring.length - 1) % ring.length
    const [arriving, leaving] = [edges[before]!, edges[at]!]
    const turn = Math.atan2(
      arriving.y * leaving.x - arriving.x * leaving.y,
      arriving.x * leaving.x + arriving.y * leaving.y,
    )
    if (turn < SHARPEST) return [corner]
    const slope = Math.tan(turn / 2)
    const radius = Math.min(RADIUS, Math.min(lengthOf(before), lengthOf(at)) / 3 / slope)
    return radius < SMALLEST_RADIUS ? [corner] : arcAround(corner, arriving, turn, radius)
  })
}

/** The corners of straight pieces that touch a circle between both edges. */
function arcAround(corner: Point, arriving: Point, turn: number, radius: number): Point[] {
  const count = Math.ceil(turn / LARGEST_TURN)
  const part = turn / count
  const reach = radius * Math.tan(turn / 2)
  const step = radius * Math.tan(part / 2)
  const place = { x: corner.x - arriving.x * (reach - step), y: corner.y - arriving.y * (reach - step) }
  const points = [{ ...place }]
  for (let at = 1; at < count; at++) {
    const [cos, sin] = [Math.cos(at * part), Math.sin(at * part)]
    place.x += 2 * step * (arriving.x * cos + arriving.y * sin)
    place.y += 2 * step * (arriving.y * cos - arriving.x * sin)
    points.push({ ...place })
  }
  return points
}
