/*
 * Checks the sizes, offsets and step order of the motion plans by plain numbers, without a GPU.
 */
import { expect, it } from 'vitest'
import {
  flowPyramidLevels,
  flowWorkingSize,
  planFlowSteps,
  planGraySteps,
  pyramidTexelCount,
} from './flow-plan'

it('plans both pyramids and the way from coarse to fine', () => {
  expect(flowWorkingSize(1920, 1080, 512)).toEqual({ width: 512, height: 288 })
  expect(flowWorkingSize(8, 1, 512)).toEqual({ width: 8, height: 1 })
  const levels = flowPyramidLevels(101, 50)
  // Halves are rounded up, and 26 by 13 is the last level because the next, 13 by 7, falls below
  // the shortest side of 12.
  expect(levels).toEqual([
    { width: 101, height: 50, offset: 0 },
    { width: 51, height: 25, offset: 5050 },
    { width: 26, height: 13, offset: 6325 },
  ])
  const texels = pyramidTexelCount(levels)
  expect(planGraySteps(levels).map((step) => step.parameters)).toEqual([
    [101, 50, 0, 0, 0, 0, 0, 0],
    [101, 50, 0, 0, texels, 0, 0, 0],
    [51, 25, 101, 50, 5050, texels + 5050, 0, texels],
    [26, 13, 51, 25, 6325, texels + 6325, 5050, texels + 5050],
  ])
  const steps = planFlowSteps(levels, 'backward')
  // Six steps on each of three levels, and one search on the coarsest: 3 * 6 + 1.
  expect(steps).toHaveLength(19)
  expect(steps.filter((step) => step.searchRadius).map((step) => step.level)).toEqual([levels[2]])
  expect(steps.at(-1)!.parameters).toEqual([101, 50, 51, 25, texels, 0, 0, 0])
})
