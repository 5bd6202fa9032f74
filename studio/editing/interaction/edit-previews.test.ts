/*
 * Checks how running drags change the way clips are drawn, without touching the clips themselves.
 * Previews go in as plain records or through the store, and the results are compared as start and
 * length.
 */
import { beforeEach, expect, it } from 'vitest'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import {
  applyEditModePreview,
  EditModePreviewStore,
  type EditModePreviews,
  editModePreviewsOf,
  trimPairEditInfo,
} from './edit-previews'

// The store is shared by the tests, so a drag left in it would reach the next one.
beforeEach(() => EditModePreviewStore.getState().clear())

const slide = { itemId: 'B', leftNeighborId: 'A', rightNeighborId: 'C', delta: 10 }
const rollEnd = { trimmedItemId: 'A', neighborItemId: 'B', handle: 'end', delta: 10 } as const
const rollStart = { trimmedItemId: 'B', neighborItemId: 'A', handle: 'start', delta: 10 } as const

// Each clip is drawn as if it stood at 100 with a length of 50. A slide by 10 gives A 60 frames,
// moves B to 110 and leaves C 40 frames from 110. In the last row the linked edit wins over the
// slide: B starts at 3, not at 110.
it.each<[string, EditModePreviews, Record<string, [number, number]>]>([
  ['slide', { slide }, { A: [100, 60], B: [110, 50], C: [110, 40] }],
  ['roll by the left clip', { rolling: rollEnd }, { A: [100, 60], B: [110, 40] }],
  ['roll by the right clip', { rolling: rollStart }, { A: [100, 60], B: [110, 40] }],
  ['ripple', { ripple: { trimmedItemId: 'A', isDownstream: false, delta: -10 } }, { A: [100, 40] }],
  ['ripple before', { ripple: { trimmedItemId: 'A', isDownstream: true, delta: -10 } }, { B: [90, 50] }],
  ['push', { trackPush: { isShifted: true, delta: 7 } }, { B: [107, 50] }],
  ['linked edit', { slide, linkedEdit: { from: 3 } }, { B: [3, 50] }],
])('draws the clips of a %s', (_, previews, expected) => {
  const drawn = Object.keys(expected).map((id) => {
    const { from, durationInFrames } = applyEditModePreview(id, 100, 50, previews)
    return [id, [from, durationInFrames]]
  })
  expect(Object.fromEntries(drawn)).toEqual(expected)
})

it('never draws a clip shorter than a frame', () => {
  const rolling = { ...rollStart, delta: 10 }
  // 5 frames less 10 would be -5; the length stops at 1 while the start still moves to 110.
  expect(applyEditModePreview('B', 100, 5, { rolling })).toEqual({ from: 110, durationInFrames: 1 })
})

it('gives clips that no drag touches the same record throughout', () => {
  // Compared by identity with toBe, as an equal but new record would look like a change to whoever
  // watches it.
  const rest = editModePreviewsOf('D')
  EditModePreviewStore.setState({
    slide,
    ripple: { trimmedItemId: 'A', downstreamIds: new Set(['C']), delta: 5 },
  })
  expect(editModePreviewsOf('D')).toBe(rest)
  // The set of ids in the store becomes a plain yes or no for the one clip asked about.
  expect(editModePreviewsOf('C')).toEqual({
    slide,
    ripple: { trimmedItemId: 'A', isDownstream: true, delta: 5 },
  })
  expect(editModePreviewsOf('A').ripple?.isDownstream).toBe(false)
  EditModePreviewStore.getState().clear()
  expect(editModePreviewsOf('C')).toBe(rest)
})

it('shows the frames on both sides of a dragged cut', () => {
  const left = makeClip('A', 'V1', 0, 60, { sourceStart: 100, sourceEnd: 160 })
  const right = makeClip('B', 'V1', 60, 120, { sourceStart: 500, sourceEnd: 560 })
  fillTimeline({ items: [left, right] })
  const info = trimPairEditInfo({
    trimmedItem: right,
    neighborItem: left,
    handle: 'start',
    neighborDelta: 5,
    fps: 30,
  })
  // With the cut 5 later the left clip ends before source frame 165, so 164 is the last one shown,
  // and the right one starts at 500 + 5. At 30 fps, 505 frames are 16 seconds and 25 frames.
  expect([info.leftItem.id, info.outInfo.sourceFrame, info.inInfo.sourceFrame]).toEqual(['A', 164, 505])
  expect(info.inInfo.timecode).toBe('00:00:16:25')
})
