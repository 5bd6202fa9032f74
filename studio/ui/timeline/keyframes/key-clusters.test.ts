import { expect, test } from 'vitest'
import { clusterByFrames } from './key-clusters'

const baked = Array.from({ length: 1800 }, (_, frame) => ({ frame }))

test.each([
  { name: 'all of a few', shown: null, count: 1800, first: 0, last: 1799 },
  {
    name: 'each in view and its neighbours',
    shown: { first: 100, last: 120, step: 1 },
    count: 23,
    first: 99,
    last: 121,
  },
  { name: 'one for many', shown: { first: 0, last: 1800, step: 32 }, count: 57, first: 0, last: 1799 },
])('draws of the keys on every frame $name', ({ shown, count, first, last }) => {
  const clusters = clusterByFrames(baked, shown)
  expect(clusters).toHaveLength(count)
  expect([clusters[0]![0]!.frame, clusters.at(-1)!.at(-1)!.frame]).toEqual([first, last])
})
