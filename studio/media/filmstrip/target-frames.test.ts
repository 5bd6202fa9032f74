/*
 * Checks which frames are chosen and how many workers they get. The expected numbers follow from
 * the limits in the two modules, such as 240 background frames, 180 on screen and 120 for a
 * worker, so a change there has to be matched here.
 */
import { expect, it } from 'vitest'
import { countWorkers } from './frame-workers'
import { buildPriorityIndices, buildTargetIndices, countFrames } from './target-frames'

it('has every frame of a short medium and of a long one those on screen first of all', () => {
  const total = countFrames(25.2)
  expect(buildTargetIndices(total, {})).toEqual(Array.from({ length: 26 }, (_, index) => index))
  expect(buildTargetIndices(0, {})).toEqual([])

  const onScreen = { startIndex: 1_000, endIndex: 1_030 }
  const targets = buildTargetIndices(7_200, { priority: onScreen })
  expect(targets).toHaveLength(240)
  expect(targets).toEqual(expect.arrayContaining([0, 7_199, ...buildPriorityIndices(7_200, onScreen)]))
  // The stride is 30. After the 30 frames on screen and both ends, 208 places are filled evenly
  // from 238 candidates, so two neighbours are never skipped and no gap exceeds 60.
  const gaps = targets.map((index, at) => index - (targets[at - 1] ?? 0))
  expect(Math.max(...gaps)).toBeLessThanOrEqual(60)
  expect(buildTargetIndices(7_200, { priority: onScreen, targetFrameIndices: [9, 3, 3, 7_200, -1] })).toEqual(
    [3, 9],
  )
})

it('thins a long stretch on screen out', () => {
  // 400 frames against a limit of 180 give a step of 3.
  const indices = buildPriorityIndices(5_000, { startIndex: 0, endIndex: 400 })
  expect(indices.slice(0, 3)).toEqual([0, 3, 6])
  expect(indices.at(-1)).toBe(399)
  expect(buildPriorityIndices(10, { startIndex: 30, endIndex: 31 })).toEqual([9])
})

it.each([
  ['a large strip', 240, {}, 2],
  ['a smaller one', 239, {}, 1],
  ['a small machine', 400, { threads: 4 }, 1],
  ['others waiting', 400, { isOtherWaiting: true }, 1],
  ['little memory', 400, { isMemoryShort: true }, 1],
])('gives %s its workers', (_case, frames, machine, workers) => {
  const idle = { threads: 8, isMemoryShort: false, isOtherWaiting: false }
  expect(countWorkers(frames, { ...idle, ...machine })).toBe(workers)
})
