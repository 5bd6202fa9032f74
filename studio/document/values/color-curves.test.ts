/*
 * Checks the cleaning of curve points, the shape of the curve between them, and the two simple
 * controls with and without a drawn curve.
 */
import { describe, expect, it } from 'vitest'
import { cleanColorCurvePoints, curveShadowHighlightPoints, evaluateColorCurve } from './color-curves'

const points = (...pairs: [x: number, y: number][]) => pairs.map(([x, y]) => ({ x, y }))
/**
 * 101 places from 0 to 1 in steps of 0.01.
 */
const steps = Array.from({ length: 101 }, (_, at) => at / 100)

// 0.5004 lies only 0.0004 after 0.5, so the earlier point stays and the later one goes. A single
// point is stretched level to both ends.
it.each([
  ['nothing', [], points([0, 0], [1, 1])],
  ['one point', points([0.5, 0.2]), points([0, 0.2], [0.5, 0.2], [1, 0.2])],
  ['two at one place', points([0, 0], [0.5, 0.3], [0.5004, 0.9], [1, 1]), points([0, 0], [0.5, 0.3], [1, 1])],
  ['points beyond the ends', points([2, 2], [-1, -1]), points([0, 0], [1, 1])],
])('cleans %s', (_, given, clean) => {
  expect(cleanColorCurvePoints(given)).toEqual(clean)
})

it.each([
  ['a lift', points([0, 0], [0.5, 0.9], [1, 1])],
  ['a step', points([0, 0], [0.49, 0.05], [0.51, 0.95], [1, 1])],
])('never overshoots: %s', (_, curve) => {
  const levels = steps.map((x) => evaluateColorCurve(curve, x))
  // Sorting a copy changes nothing only if the levels do not fall anywhere, which is how an
  // overshoot would show on a rising curve.
  expect(levels.toSorted((a, b) => a - b)).toEqual(levels)
  for (const { x, y } of curve) expect(evaluateColorCurve(curve, x)).toBeCloseTo(y)
})

it('leaves colours alone without points', () => {
  for (const x of steps) expect(evaluateColorCurve(undefined, x)).toBeCloseTo(x)
})

describe('the simple controls', () => {
  // A level line at 0.5, which differs from the straight diagonal at both resting places.
  const drawn = JSON.stringify(points([0, 0.5], [1, 0.5]))
  // Controls that pass each other swap their x, 0.9 and 0.4, but keep their levels. Broken JSON
  // counts as no curve.
  it.each([
    ['at rest', {}, [0.25, 0.25, 0.75, 0.75]],
    ['one of them moved', { redShadowY: 0.1 }, [0.25, 0.1, 0.75, 0.75]],
    ['on a drawn curve', { redPoints: drawn }, [0.25, 0.5, 0.75, 0.5]],
    ['moved past each other', { redShadowX: 0.9, redHighlightX: 0.4 }, [0.4, 0.25, 0.9, 0.75]],
    ['with a broken curve', { redPoints: '{' }, [0.25, 0.25, 0.75, 0.75]],
  ])('%s', (_, params, [shadowX, shadowY, highlightX, highlightY]) => {
    expect(curveShadowHighlightPoints(params, 'red')).toEqual({
      shadow: { x: shadowX, y: shadowY },
      highlight: { x: highlightX, y: highlightY },
    })
  })
})
