/*
 * Checks that a clip with keyed speed or a time remap shows the same source frames after an edit
 * as before it. The tests lay one clip, sample the source frames it shows, run the edit and sample
 * again. Cutting and dissolving may shift a sample by up to one source frame, while joining the
 * pieces must restore the samples exactly.
 */
import { expect, it } from 'vitest'
import { itemSourceFrameAt } from '@/animation/values/source-time'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { dissolveClip } from '../structure/compound-requests'
import { joinItems, splitItem } from './split'

function fillShot(property: string, values: [number, number], fields: ItemPatch): void {
  // The index is both the key's id and its place: the two values land on frames 0 and 99, the
  // first and last frames of the 100-frame clip.
  const keyframes = values.map((value, at) => ({
    id: `${at}`,
    frame: at * 99,
    value,
    easing: 'linear' as const,
  }))
  fillTimeline({
    items: [makeClip('shot', 'V1', 0, 100, { sourceStart: 300, sourceEnd: 400, ...fields })],
    keyframes: [{ itemId: 'shot', properties: [{ property, keyframes }] }],
  })
}

/** The source frame that the track shows at each of these frames. */
function shownAt(frames: readonly number[]): (number | undefined)[] {
  const { items } = ItemsStore.getState()
  return frames.map((frame) => {
    // The end is exclusive, so after a cut at 60 frame 59 belongs to the left piece and frame 60
    // to the right.
    const clip = items.find((item) => item.from <= frame && item.from + item.durationInFrames > frame)
    const keyframes = clip && KeyframesStore.getState().getKeyframesForItem(clip.id)
    return clip && itemSourceFrameAt(clip, frame, 30, 30, undefined, keyframes)
  })
}

/**
 * A frame with no clip becomes NaN, and no comparison with NaN holds, so a gap fails even where a
 * gap was wanted.
 */
const isNear = (shown: (number | undefined)[], wanted: (number | undefined)[]) =>
  shown.every((frame, at) => Math.abs((frame ?? Number.NaN) - (wanted[at] ?? Number.NaN)) <= 1)

it.each([
  ['speed keys', 'speedRamp', [1, 3], {}],
  ['reversed speed keys that run past the window', 'speedRamp', [1, 4], { isReversed: true }],
  ['a time remap', 'timeRemap', [12, 10], { timeRemapExtrapolation: 'hold' }],
] as const)(
  'pieces of a clip with %s show the same frames and can be joined again',
  (_, lane, values, fields) => {
    fillShot(lane, [...values], fields)
    const frames = [0, 30, 59, 60, 61, 80, 99]
    const before = shownAt(frames)
    const right = splitItem('shot', 60).rightItem!
    const cut = shownAt(frames)
    expect(isNear(cut, before), `${before} became ${cut}`).toBe(true)
    joinItems(['shot', right.id])
    expect(ItemsStore.getState().items).toHaveLength(1)
    expect(shownAt(frames)).toEqual(before)
  },
)

it.each([
  ['forwards', {}, 1],
  ['backwards', { isReversed: true }, 1],
  ['forwards at double speed', {}, 2],
])('a trimmed compound clip with speed keys is dissolved at the frame it showed, %s', (_, fields, speed) => {
  fillShot('speedRamp', [1, 3], fields)
  const before = shownAt([40, 50, 60, 80])
  createCompoundClip('Scene', ['shot'])
  const wrapper = ItemsStore.getState().items.find(({ type }) => type === 'composition')!
  // Frame f of the wrapper now shows inner frame 40 + f * speed. At double speed, frames 0, 5, 10
  // and 20 therefore land on 40, 50, 60 and 80, the ones sampled before.
  const trimmed = { from: 0, durationInFrames: 60 / speed, sourceStart: 40, sourceEnd: 100, speed }
  ItemsStore.getState()._updateItem(wrapper.id, trimmed)
  dissolveClip(wrapper.id)
  const after = shownAt([0, 10, 20, 40].map((frame) => frame / speed))
  expect(isNear(after, before), `${before} became ${after}`).toBe(true)
})
