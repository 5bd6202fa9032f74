/*
 * Blurs a single bright point with the planned stages, one after another, and compares the outcome
 * with a Gaussian computed directly. The worst error must stay below 2 % of the peak, and the
 * reads of the stages together below 100, even for 250 pixels.
 */
import { expect, it } from 'vitest'
import { planGaussianStages } from './gaussian-stages'

it.each([0.4, 3, 8, 40, 250])('spreads a point by a Gaussian of %f pixels in few reads', (sigma) => {
  // Leaves six sigmas and 8 pixels to each side, 1508 for a sigma of 250; reads beyond the row
  // count as 0.
  const middle = Math.ceil(sigma * 6) + 8
  let line = Array.from<unknown, number>({ length: middle * 2 + 1 }, (_, x) => (x === middle ? 1 : 0))
  const stages = planGaussianStages(sigma)
  for (const stage of stages) {
    const taps = Array.from({ length: stage.taps * 2 + 1 }, (_, index) => (index - stage.taps) * stage.stride)
    const weights = taps.map((offset) => Math.exp(-(offset ** 2) / (2 * stage.sigma ** 2)))
    const total = weights.reduce((sum, weight) => sum + weight)
    line = line.map((_, x) => {
      return taps.reduce((sum, offset, tap) => sum + (line[x + offset] ?? 0) * weights[tap]!, 0) / total
    })
  }
  const exact = line.map((_, x) => Math.exp(-((x - middle) ** 2) / (2 * sigma ** 2)))
  const sum = exact.reduce((total, value) => total + value)
  const worst = Math.max(...line.map((value, x) => Math.abs(value - exact[x]! / sum)))
  expect(worst).toBeLessThan((exact[middle]! / sum) * 0.02)
  expect(stages.reduce((reads, { taps }) => reads + 2 * taps + 1, 0)).toBeLessThan(100)
})
