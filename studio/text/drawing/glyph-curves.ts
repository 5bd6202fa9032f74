/*
 * Turns the outline commands of a letter into cubic curves grouped by contour, raising lines and
 * quadratic curves to cubics so that users handle one kind of curve.
 */
import type { PathCurve, Point } from '@/base/geometry'
import type { GlyphCommand } from '../records'

/** The contours of a letter, each to be closed; `place` takes points of the font, where y grows upwards. */
export function glyphCurves(
  commands: readonly GlyphCommand[],
  place: (x: number, y: number) => Point,
): PathCurve[][] {
  const contours: PathCurve[][] = []
  let from: Point = { x: 0, y: 0 }
  for (const command of commands) {
    if (command.type === 'Z') continue
    const to = place(command.x, command.y)
    if (command.type === 'M') contours.push([])
    else contours.at(-1)?.push(curveOf(command, from, to, place))
    // Moves count too, as the next curve begins where they lead.
    from = to
  }
  return contours.filter((curves) => curves.length > 0)
}

function curveOf(
  command: Exclude<GlyphCommand, { type: 'Z' }>,
  from: Point,
  to: Point,
  place: (x: number, y: number) => Point,
): PathCurve {
  if (command.type === 'C') {
    return { from, control1: place(command.x1, command.y1), control2: place(command.x2, command.y2), to }
  }
  // With its controls on its ends, a cubic is a straight line.
  if (command.type !== 'Q') return { from, control1: from, control2: to, to }
  const handle = place(command.x1, command.y1)
  // Each control lies two thirds of the way to the handle: from 0 towards 30 gives 20.
  const towards = (end: Point): Point => ({
    x: end.x + (2 / 3) * (handle.x - end.x),
    y: end.y + (2 / 3) * (handle.y - end.y),
  })
  return { from, control1: towards(from), control2: towards(to), to }
}
