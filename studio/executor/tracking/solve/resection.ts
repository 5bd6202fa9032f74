/*
 * Finds where one camera stood from points whose positions are already known, starting from a view
 * near by. `cost` scores a view, `linearise` sums up the normal equations for three turns and
 * three shifts, and the function it returns turns a damping into a nudged view for `minimise` to
 * weigh. The points and the focal length stay as given.
 */
import type { Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { missCost, trustIn, writeViewSlopes } from './bundle-adjustment'
import { minimise } from './least-squares'
import { solveDamped } from './normal-equations'
import { intoView, LEAST_DEPTH, missOf, nudgeView, type View } from './view'

/** A known point and the place where the view shows it, in px from the picture's centre. */
export interface Match {
  point: Vector3
  place: Point
}

const PARAMETERS = 6
/**
 * Scratch space shared by the calls and overwritten for each match: six slopes of the miss in x,
 * then six in y.
 */
const slopes = new Float64Array(2 * PARAMETERS)

/** The view that shows known points where they were seen, from one near by. */
export function resectView(start: View, matches: readonly Match[], focal: number): View {
  const cost = (view: View) =>
    matches.reduce((sum, match) => sum + missCost(missOf(view, match.point, match.place, focal)), 0)
  const linearise = (view: View) => {
    const matrix = Array.from({ length: PARAMETERS }, () => new Float64Array(PARAMETERS))
    const right = new Float64Array(PARAMETERS)
    for (const { point, place } of matches) {
      const seen = intoView(view, point)
      const [x, y, depth] = seen
      // Dividing by such a depth would explode or mirror the place; `cost` still counts the match
      // through `missOf`.
      if (depth <= LEAST_DEPTH) continue
      const [missX, missY] = [(focal * x) / depth - place.x, (focal * y) / depth - place.y]
      const trust = trustIn(Math.hypot(missX, missY))
      writeViewSlopes(view, seen, focal, slopes)
      for (let i = 0; i < PARAMETERS; i++) {
        const [slopeX, slopeY] = [trust * slopes[i]!, trust * slopes[i + PARAMETERS]!]
        right[i]! -= slopeX * missX + slopeY * missY
        // The matrix is symmetric, so entries above the diagonal stay 0.
        for (let j = 0; j <= i; j++) matrix[i]![j]! += slopeX * slopes[j]! + slopeY * slopes[j + PARAMETERS]!
      }
    }
    return (damping: number) => {
      const change = solveDamped(matrix, right, damping)
      return change && nudgeView(view, change)
    }
  }
  return minimise(
    start,
    { cost, linearise },
    { iterations: 20, attempts: 6, leastDamping: 1e-9, tolerance: 1e-8 },
  ).state
}
