/*
 * Checks how far selected keys may move together and where a retime puts them. All cases share two
 * layers with one lane each; pick turns key ids into move bounds, and retimed feeds the entries of
 * those bounds to the retiming.
 */
import { expect, test } from 'vitest'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { type MotionDragBounds, retimeSelectionFrames, selectionMoveBounds } from './key-bounds'

/**
 * On the timeline the title covers frames 100 to 159 and the badge 0 to 19.
 */
const items = new Map(
  [
    { id: 'title', from: 100, durationInFrames: 60 },
    { id: 'badge', from: 0, durationInFrames: 20 },
  ].map((item) => [item.id, item as TimelineItem]),
)
/**
 * The id of a key is its property and frame, so opacity10 stands at frame 10 of its layer.
 */
const lane = (property: string, frames: number[]) => ({
  property,
  keyframes: frames.map((frame) => ({
    id: `${property}${frame}`,
    frame,
    value: 0,
    easing: 'linear' as const,
  })),
})
const keyframes = new Map<string, ItemKeyframes>([
  ['title', { itemId: 'title', properties: [lane('opacity', [0, 10, 20, 30, 59])] }],
  ['badge', { itemId: 'badge', properties: [lane('rotation', [5, 15])] }],
])
const pick = (...keys: [itemId: string, keyframeId: string][]): MotionDragBounds => {
  const refs = keys.map(([itemId, keyframeId]) => ({
    itemId,
    property: keyframeId.replace(/\d+/, ''),
    keyframeId,
  }))
  return selectionMoveBounds(refs, keyframes, items)!
}
/**
 * Frames in the order in which the map received them: lane by lane, earliest key first.
 */
const retimed = (bounds: MotionDragBounds, pivot: number, factor: number) => [
  ...retimeSelectionFrames(bounds.entries, items, pivot, factor).values(),
]

// In the third case 0, 20 and 59 stay: the key at 10 may go to 1 or 19, the one at 30 to 21 or 58,
// and the narrower limits are -9 and 9.
test.each([
  ['the ends of the layer', ['opacity0'], 0, 9],
  ['its last frame', ['opacity59'], -28, 0],
  ['a key that stays between two that move', ['opacity10', 'opacity30'], -9, 9],
  ['keys that move along not at all', ['opacity10', 'opacity20'], -9, 9],
])('a move is bound by %s', (_name, ids, minDeltaFrames, maxDeltaFrames) => {
  const bounds = pick(...ids.map((id) => ['title', id] as [string, string]))
  expect(bounds).toMatchObject({ minDeltaFrames, maxDeltaFrames, spansMultipleItems: false })
})

test('over several layers the one with the least room counts', () => {
  const bounds = pick(['title', 'opacity30'], ['badge', 'rotation15'])
  // The title's key may go back 9, to 21; the badge's key at 15 has only 4 frames up to its last,
  // 19.
  expect(bounds).toMatchObject({ minDeltaFrames: -9, maxDeltaFrames: 4, spansMultipleItems: true })
})

test('a retime keeps order and distinct frames, and passes over keys that stay', () => {
  const bounds = pick(['title', 'opacity0'], ['title', 'opacity10'], ['title', 'opacity20'])
  expect(retimed(bounds, 100, 0.5)).toEqual([0, 5, 10])
  expect(retimed(bounds, 100, 0)).toEqual([0, 1, 2])
  // The third key aims at 30, where a key stays; 29 and 31 are equally near, and the earlier wins.
  expect(retimed(bounds, 100, 1.5)).toEqual([0, 15, 29])
  // Far targets stop at the end, yet each key leaves room for those after it: 57, then 58.
  expect(retimed(bounds, 100, 50)).toEqual([0, 57, 58])
  expect(retimed(pick(['title', 'opacity59']), 130, 0)).toEqual([29])
})

test('keys that are gone bound nothing', () => {
  expect(
    selectionMoveBounds([{ itemId: 'title', property: 'opacity', keyframeId: 'x' }], keyframes, items),
  ).toBe(null)
})
