/*
 * Finds where a pointer meets a drawn path: the nearest place on its outline, or whether a point
 * falls within it. The first walks sampled cubic curves in overlay coordinates, the second tests
 * the traced outline with a canvas context.
 */
import { bezierAt } from '@/animation/values/bezier'
import { edgesOf, type Point } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { type ShownPath, tracePath } from './path-drawing'
import { plus } from './path-vertices'

type PlacedPath = Pick<ShownPath, 'vertices' | 'closed' | 'mapping'>

const STEPS_PER_SEGMENT = 48

/** Where the path comes closest to a point of the overlay; null when that is farther away than asked. */
export function nearestSegment(
  { vertices, closed, mapping }: PlacedPath,
  pointer: Point,
  reach: number,
): { segment: number; parameter: number } | null {
  let best: { segment: number; parameter: number } | null = null
  // Starting at the reach makes it an exclusive limit: a sample exactly that far away is no hit,
  // and of equally near samples the first one stays.
  let shortest = reach
  for (const [segment, [from, to]] of edgesOf(vertices, closed).entries()) {
    const controls = mapTuple(
      [from.position, plus(from.position, from.outHandle), plus(to.position, to.inHandle), to.position],
      mapping.toScreen,
    )
    for (let step = 0; step <= STEPS_PER_SEGMENT; step++) {
      const parameter = step / STEPS_PER_SEGMENT
      const at = (axis: 'x' | 'y') =>
        bezierAt(parameter, controls[0][axis], controls[1][axis], controls[2][axis], controls[3][axis])
      const distance = Math.hypot(at('x') - pointer.x, at('y') - pointer.y)
      if (distance >= shortest) continue
      shortest = distance
      best = { segment, parameter }
    }
  }
  return best
}

export function isInsidePath(path: PlacedPath, { x, y }: Point): boolean {
  // One pixel is enough, since isPointInPath tests geometry and not what is painted. An open path
  // has no inside.
  const context = path.closed && new OffscreenCanvas(1, 1).getContext('2d')
  return context ? context.isPointInPath(tracePath(path), x, y, 'evenodd') : false
}
