/*
 * Steps through 90 pointer positions and expects finite, distinct results, the first of which
 * includes a hit handle.
 */
import { expect, it } from 'vitest'
import { gizmoMathStep } from './gizmo-benchmark'

it('finds a handle near the middle and follows the drag', () => {
  const steps = Array.from({ length: 90 }, (_, step) => gizmoMathStep(step))
  expect(steps.every(Number.isFinite)).toBe(true)
  expect(new Set(steps).size).toBe(90)
  expect(steps[0]).toBeGreaterThanOrEqual(1)
})
