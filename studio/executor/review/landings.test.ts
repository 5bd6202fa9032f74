/*
 * Checks at which frame a layer comes to rest, on the timeline itself and inside a compound clip.
 * `slide` takes keys in frames of the layer, which starts at 10, so expected frames are 10 more
 * than the arrival in the keys.
 */
import { expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { Composition, ItemKeyframes, TimelineItem } from '@/document/records'
import type { ReviewTimeline } from '../records'
import { findLayerLanding } from './landings'

function slide(itemId: string, ...keys: [frame: number, value: number][]): ItemKeyframes {
  const keyframes = keys.map(([frame, value], id) => ({
    id: `${id}`,
    frame,
    value,
    easing: 'linear' as const,
  }))
  return { itemId, properties: [{ property: 'x', keyframes }] }
}

function view(items: TimelineItem[], fields: Partial<ReviewTimeline> = {}): ReviewTimeline {
  return {
    items,
    tracks: [],
    keyframes: [],
    transitions: [],
    fps: 30,
    width: 100,
    height: 100,
    compositionById: new Map(),
    ...fields,
  }
}

const layer = makeClip('a', 'V1', 10, 200)

// The overshoot is at 91 after 7 frames and at 104 after 8, past its goal of 100, so it lands at
// 10 + 8. The move of the last case begins in the second half and brings nothing in.
it.each([
  ['where a slide comes to rest', slide('a', [0, 0], [20, 100]), 30],
  ['at the first frame past the goal of an overshoot', slide('a', [0, 0], [10, 130], [20, 100]), 18],
  ['before its way out, however soon that comes', slide('a', [0, 0], [10, 1], [40, 1], [49, 0]), 20],
  ['not after its way out', slide('a', [150, 0], [170, 100]), null],
])('lands %s', (_, keyframes, frame) => {
  expect(findLayerLanding(view([layer], { keyframes: [keyframes] }), 'a', 'land')).toEqual({
    frame,
    startFrame: 10,
  })
})

it('finds layers inside compound clips, where they show', () => {
  const inner = { id: 'c', items: [{ ...layer, fadeIn: 1 }], keyframes: [] } as unknown as Composition
  const clip = makeClip('clip', 'V1', 100, 160, { type: 'composition', compositionId: 'c', sourceStart: 0 })
  const timeline = view([clip], { compositionById: new Map([['c', inner]]) })
  // Inside, the fade of 1 s ends at 10 + 30, and the clip adds 100. The layer's end lies past what
  // the clip shows, so it is null.
  expect(findLayerLanding(timeline, 'a', 'land')).toEqual({ frame: 140, startFrame: 110 })
  expect(findLayerLanding(timeline, 'a', 'end')).toEqual({ frame: null, startFrame: 110 })
  expect(findLayerLanding(timeline, 'gone', 'land')).toBeNull()
})
