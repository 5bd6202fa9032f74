/*
 * Computes what an effect's window becomes when a handle is dragged, without touching any store.
 * effectShapeDrag works from the window at the press, so callers pass the same start for each
 * move; withinParams then limits and rounds the result.
 */
import { degrees, radians } from '@/animation/values/box-matrix'
import { wrap } from '@/base/clamp'
import type { Point } from '@/base/geometry'
import type { EffectParamSpec } from '@/document/records'

/** A window of an effect on the frame: fractions of it, and degrees. */
export interface EffectShape {
  shape: string
  centerX: number
  centerY: number
  sizeX: number
  sizeY: number
  rotation: number
}

export type EffectShapeHandle = 'center' | 'rotation' | 'east' | 'west' | 'north' | 'south'

export const EFFECT_SHAPE_PARAMS = [
  'shape',
  'centerX',
  'centerY',
  'sizeX',
  'sizeY',
  'rotation',
] as const satisfies readonly (keyof EffectShape)[]

const TURN_STEP_DEGREES = 15

/** The window with one handle dragged; the points are fractions of a frame of that proportion. */
export function effectShapeDrag(
  handle: EffectShapeHandle,
  start: EffectShape,
  from: Point,
  to: Point,
  { aspect, isStepped }: { aspect: number; isStepped: boolean },
): EffectShape {
  const { centerX, centerY, rotation } = start
  if (handle === 'center') {
    return { ...start, centerX: centerX + to.x - from.x, centerY: centerY + to.y - from.y }
  }
  // Multiplying x by the aspect puts both axes in units of the frame's height; without it, angles
  // and turned lengths would be skewed on a frame that is not square.
  const awayFrom = ({ x, y }: Point): Point => ({ x: (x - centerX) * aspect, y: y - centerY })
  const away = awayFrom(to)
  if (handle === 'rotation') {
    const before = awayFrom(from)
    // Only the angle between press and pointer is added, so the window doesn't jump when the
    // handle is caught off its middle.
    const turned = wrapped(rotation + degrees(Math.atan2(away.y, away.x) - Math.atan2(before.y, before.x)))
    return {
      ...start,
      rotation: isStepped ? Math.round(turned / TURN_STEP_DEGREES) * TURN_STEP_DEGREES : turned,
    }
  }
  // Turns the pointer back into the window's own axes. The centre stays, so the distance to one
  // edge is doubled: with aspect 2, no rotation and a pointer 0.2 right of the centre, away.x is
  // 0.4 and sizeX is 0.8 / 2 = 0.4. The absolute value keeps sizes from going negative past the
  // centre.
  const [cos, sin] = [Math.cos(radians(-rotation)), Math.sin(radians(-rotation))]
  return handle === 'east' || handle === 'west'
    ? { ...start, sizeX: (2 * Math.abs(away.x * cos - away.y * sin)) / aspect }
    : { ...start, sizeY: 2 * Math.abs(away.x * sin + away.y * cos) }
}

/** Within the ranges that the effect declares. */
export function withinParams(
  shape: EffectShape,
  params: Readonly<Record<string, EffectParamSpec>>,
): EffectShape {
  // Numbers are limited, then rounded to four decimals; the name of the shape passes unchanged,
  // and a missing limit counts as infinite.
  const limited = EFFECT_SHAPE_PARAMS.map((key) => {
    const value = shape[key]
    const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = params[key] ?? {}
    return [
      key,
      typeof value === 'number' ? Math.round(Math.min(max, Math.max(min, value)) * 1e4) / 1e4 : value,
    ]
  })
  return Object.fromEntries(limited) as EffectShape
}

/** From −180 to 180. */
function wrapped(angle: number): number {
  // 200 is shifted to 380, wraps to 20 and ends as −160.
  return wrap(angle + 180, 360) - 180
}
