/*
 * Computes the outlines of four shapes under extreme path operators and pushes a fault for each
 * combination that takes longer than LONGEST_HOLD_MS. Every list of one or two operators is tried
 * at three sizes, and `timeOf` measures the synchronous call. The fault names the operators as
 * JSON, so that the case can be built again.
 */
import type { ShapeItem, ShapeOperator } from '@/document/records'
import { shapeOutlinePaths } from '@/render/shapes/operated-outline'
import { faults, runOnce } from '../run-once'

/** Aim: no path operator holds a frame up for longer, however strong it is. */
const LONGEST_HOLD_MS = 50

const OPERATORS: ShapeOperator[] = [
  ...[-1000, -20, 20, 1000].flatMap((amount) =>
    (['miter', 'round', 'bevel'] as const).map((join) => ({ type: 'offset', amount, join }) as const),
  ),
  { type: 'roundCorners', radius: 1000 },
  { type: 'zigZag', size: 500, ridges: 100, smooth: true },
  { type: 'zigZag', size: 20, ridges: 100 },
  { type: 'puckerBloat', amount: 100 },
  { type: 'twist', angle: 3600 },
  { type: 'wiggle', size: 500, detail: 20, speed: 10, smooth: true },
]
const SHAPES = [
  { shapeType: 'rectangle', cornerRadius: 30 },
  { shapeType: 'circle' },
  { shapeType: 'heart' },
  { shapeType: 'star', points: 100, cornerRadius: 10 },
]

runOnce('path operators at their strongest, alone and by twos', async () => {
  for (const shape of SHAPES) {
    for (const first of OPERATORS) {
      // `null` stands for the first operator alone. Order counts and an operator may follow
      // itself, so 18 operators make 18 × 19 = 342 lists for each shape.
      for (const second of [null, ...OPERATORS]) {
        const shapeOperators = second ? [first, second] : [first]
        const holds = [180, 300, 1080].flatMap((side) => {
          const measure = () => {
            // The outline of a known record is kept.
            const item = { type: 'shape', ...shape, shapeOperators } as ShapeItem
            return timeOf(() => shapeOutlinePaths(item, { width: side, height: side }, 0))
          }
          // Just slow runs are repeated: 62, 48 and 55 ms count as 48 and pass, while a first run
          // within the aim is enough.
          const hold = measure()
          // Other programs may hold a run up.
          return hold > LONGEST_HOLD_MS ? Math.min(hold, measure(), measure()) : hold
        })
        // The slowest of the three sizes speaks for the list.
        const hold = Math.max(...holds)
        if (hold > LONGEST_HOLD_MS) {
          const names = shapeOperators.map((operator) => JSON.stringify(operator)).join(' and ')
          faults.push(`${Math.round(hold)} ms for ${names} on a ${shape.shapeType}`)
        }
      }
    }
  }
})

function timeOf(work: () => void): number {
  const startedAt = performance.now()
  work()
  return performance.now() - startedAt
}
