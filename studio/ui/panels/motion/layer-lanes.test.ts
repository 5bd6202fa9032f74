/*
 * Checks which lanes a layer lists, how high its row is estimated, and which points of a path are
 * listed. The tests share one clip and one set of keys, a scalar lane for `cropLeft` and a vector
 * lane for `position`, so the expected lists and heights follow from the same two lanes.
 */
import { expect, test } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes } from '@/document/records'
import { estimateLayerRowHeight, listedProperties, visibleVertexProperties } from './layer-lanes'

const properties = ['x', 'y', 'rotation', 'opacity', 'cropLeft', 'cropRight']
const key = { id: 'k', frame: 0, easing: 'linear' as const }
const moved: ItemKeyframes = {
  itemId: 'a',
  properties: [{ property: 'cropLeft', keyframes: [{ ...key, value: 0 }] }],
  vectorProperties: [{ property: 'position', keyframes: [{ ...key, value: { x: 0, y: 0 } }] }],
}
const clip = makeClip('a', 'V1', 0, 30)

test('both numbers of a keyed position share a lane, but never on an adjustment layer', () => {
  expect(listedProperties(clip, moved, properties, 'keyframed')).toEqual(['x', 'cropLeft'])
  expect(listedProperties(clip, undefined, properties, 'all')).toEqual(properties)
  const adjustment = makeClip('a', 'V1', 0, 30, { type: 'adjustment' })
  // The same keys on an adjustment layer form no pair, so `y` keeps its own lane beside `x`.
  expect(listedProperties(adjustment, moved, properties, 'keyframed')).toEqual(['x', 'y', 'cropLeft'])
})

// Heights are 30 px for a lane and 22 px for a heading. The keys give the lanes `x` and
// `cropLeft`, of which just the second stands under a heading.
test.each([
  ['nothing is keyed', undefined, 'keyframed', {}, 30],
  ['a group stands under its heading', moved, 'keyframed', {}, 30 + 22 + 30],
  ['that group is closed', moved, 'keyframed', { crop: false }, 30 + 22],
  ['a group without a heading is never closed', moved, 'keyframed', { transform: false }, 30 + 22 + 30],
] as const)('the height is known when %s', (_name, keyframes, filter, expanded, height) => {
  expect(estimateLayerRowHeight(clip, keyframes, properties, filter, expanded)).toBe(height)
})

test('of a path the points that are picked or keyed are listed', () => {
  const points = [0, 1, 2].map((index) => `pathVertex:${index}:positionX`)
  const keyed: ItemKeyframes = {
    itemId: 'a',
    properties: [{ property: points[2]!, keyframes: [{ ...key, value: 0 }] }],
  }
  const listed = (keyframes: ItemKeyframes | undefined, ...picked: number[]) =>
    visibleVertexProperties(['x', ...points], keyframes, new Set(picked))
  // With no point keyed or picked, point 0 stands in for the path.
  expect(listed(undefined)).toEqual(['x', points[0]])
  expect(listed(keyed)).toEqual(['x', points[2]])
  expect(listed(keyed, 1)).toEqual(['x', points[1], points[2]])
})
