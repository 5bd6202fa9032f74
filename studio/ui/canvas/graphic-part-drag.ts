/*
 * Turns a pointer drag on one part of a graphic into just the override fields it changes. It
 * reckons from the override and the point at the press, not from the last move, so rounding
 * doesn't pile up. A move gives whole px; scaling and turning compare the pointer's distance and
 * angle about the part's moved middle.
 */
import type { GraphicPartOverride } from '@quobrix/agent-core/graphics/parts'
import { degrees } from '@/animation/values/box-matrix'
import { wrap } from '@/base/clamp'
import type { Point, Rect } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { toThousandths } from '@/base/rounding'

export type PartDragMode = 'move' | 'scale' | 'rotate'

const SCALE_LIMITS = [0.01, 50] as const
const TURN_STEP_DEGREES = 15

/** What changes of a part; the points and its own bounds are px of the scene. */
export function graphicPartDrag(
  mode: PartDragMode,
  bounds: Rect,
  start: GraphicPartOverride,
  from: Point,
  to: Point,
  isStepped = false,
): GraphicPartOverride {
  const { x = 0, y = 0, scale = 1, rotation = 0 } = start
  if (mode === 'move') return { x: Math.round(x + to.x - from.x), y: Math.round(y + to.y - from.y) }
  const pivot = { x: bounds.x + bounds.width / 2 + x, y: bounds.y + bounds.height / 2 + y }
  const [before, after] = mapTuple([from, to], (point) => ({ x: point.x - pivot.x, y: point.y - pivot.y }))
  if (mode === 'scale') {
    const reach = Math.hypot(before.x, before.y)
    // A press right on the middle has no distance to divide by, so the scale stays.
    const factor = reach > 0 ? Math.hypot(after.x, after.y) / reach : 1
    const [least, most] = SCALE_LIMITS
    return { scale: Math.min(most, Math.max(least, toThousandths(scale * factor))) }
  }
  const swept = degrees(Math.atan2(after.y, after.x) - Math.atan2(before.y, before.x))
  // Takes the short way round: from 170° to -170° the sweep is -340°, which becomes 20°.
  const turned = rotation + wrap(swept + 180, 360) - 180
  const stepped = Math.round(turned / TURN_STEP_DEGREES) * TURN_STEP_DEGREES
  return { rotation: isStepped ? stepped : Math.round(turned * 10) / 10 }
}
