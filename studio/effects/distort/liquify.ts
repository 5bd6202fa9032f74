/*
 * Turns the text or value of a painting into a checked painting, or into the first problem found.
 * Checks run from the outside in: the object, its aspect, the number of strokes, each stroke, and
 * last the sum of points, which can only be taken once every stroke is known to have a list.
 * Problems are returned rather than thrown.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { clamp } from '@/base/clamp'
import type { LiquifyPainting, LiquifyStroke } from '../records'

/**
 * The effect's tool menu and the stroke check both use this list, so a tool added here is offered
 * and accepted alike.
 */
export const LIQUIFY_TOOLS = [
  ['warp', 'Warp'],
  ['twirlClockwise', 'Twirl Clockwise'],
  ['twirlCounterclockwise', 'Twirl Counterclockwise'],
  ['pucker', 'Pucker'],
  ['bloat', 'Bloat'],
  ['reconstruct', 'Reconstruct'],
] as const satisfies readonly (readonly [LiquifyStroke['tool'], string])[]

/**
 * The points are counted over all strokes together, not for each one.
 */
export const LIQUIFY_LIMITS = { strokes: 500, points: 20_000 } as const

/** Takes JSON text or the parsed value; an empty text is a painting without strokes. */
export function parseLiquifyStrokes(painting: unknown): { painting: LiquifyPainting } | { problem: string } {
  if (painting === undefined || painting === null || painting === '') {
    return { painting: { aspect: 1, strokes: [] } }
  }
  let value = painting
  if (typeof painting === 'string') {
    try {
      value = JSON.parse(painting)
    } catch {
      return { problem: 'strokes is not JSON' }
    }
  }
  if (!isRecord(value)) return { problem: 'strokes must be an object' }
  const { aspect, strokes } = value
  if (!isWithin(aspect, 0.1, 10)) return { problem: 'aspect must be the frame width over height' }
  if (!Array.isArray(strokes) || strokes.length > LIQUIFY_LIMITS.strokes) {
    return { problem: `strokes must be a list of at most ${LIQUIFY_LIMITS.strokes} strokes` }
  }
  for (const [index, stroke] of strokes.entries()) {
    const problem = checkLiquifyStroke(stroke, index)
    if (problem) return { problem }
  }
  const points = strokes.reduce((total: number, stroke: LiquifyStroke) => total + stroke.points.length, 0)
  if (points > LIQUIFY_LIMITS.points) {
    return { problem: `strokes may hold ${LIQUIFY_LIMITS.points} points in all` }
  }
  // Other keys of the outer object are dropped, but the strokes are the caller's own array, not a
  // copy; changing them later changes this painting too.
  return { painting: { aspect, strokes } }
}

function checkLiquifyStroke(stroke: unknown, index: number): string | null {
  const path = `strokes/${index}`
  if (!isRecord(stroke)) return `${path} is not a stroke`
  const tools: readonly unknown[] = LIQUIFY_TOOLS.map(([tool]) => tool)
  if (!tools.includes(stroke.tool)) return `${path}/tool must be one of ${tools.join(', ')}`
  if (!isWithin(stroke.size, 0.0001, 2)) return `${path}/size must be a radius from 0.0001 to 2 frame heights`
  if (!isWithin(stroke.pressure, 0, 100)) return `${path}/pressure must be from 0 to 100`
  const { points } = stroke
  if (!Array.isArray(points) || points.length === 0) return `${path}/points must list the path`
  // The search gives -1 when no point is bad, and otherwise the index that the message names.
  const bad = points.findIndex((point) => !isPoint(point))
  return bad < 0 ? null : `${path}/points/${bad} must be [x, y] in frame fractions (-1 to 2)`
}

function isPoint(point: unknown): boolean {
  return Array.isArray(point) && point.length === 2 && point.every((value) => isWithin(value, -1, 2))
}

function isWithin(value: unknown, low: number, high: number): value is number {
  // Clamping leaves a number as it is only within the bounds, ends included: 20 becomes 10 for an
  // aspect and is refused. NaN is refused too, since it never equals itself.
  return typeof value === 'number' && clamp(value, low, high) === value
}
