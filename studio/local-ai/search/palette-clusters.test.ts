/*
 * Checks that clustering merges near colours by weight and leaves out empty clusters.
 */
import { expect, test } from 'vitest'
import { clusterPalette } from './palette-clusters'

const dark = { l: 10, a: 0, b: 0, weight: 0.5 }
const light = { l: 90, a: 0, b: 0, weight: 0.3 }

test('colours that look alike become one, with their weights together', () => {
  const alike = { l: 12, a: 1, b: 0, weight: 0.5 }
  // 10 and 12 weigh the same, so their mean is 11. They fall into different cells (3 and 4), so it
  // is the clustering that joins them.
  const clusters = clusterPalette([dark, light, alike], 2)
  expect(clusters).toMatchObject([
    { l: 11, weight: 1, count: 2 },
    { l: 90, weight: 0.3, count: 1 },
  ])
})

test('there are never more clusters than colours with a weight', () => {
  expect(clusterPalette([dark], 5)).toEqual([{ ...dark, count: 1 }])
  expect(clusterPalette([dark, { ...light, weight: 0 }], 5)).toHaveLength(1)
  expect(clusterPalette([], 3)).toEqual([])
  expect(clusterPalette([dark], 0)).toEqual([])
})
