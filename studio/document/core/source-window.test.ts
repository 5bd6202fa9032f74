/*
 * Checks the arithmetic that ties a clip's edges to its source: how far an edge may move, which
 * source bound moves along, and which seconds play at which frame. Nearly all cases vary one clip,
 * at frames 100 to 200 of the timeline and showing source frames 20 to 120 of 300. Amounts are in
 * timeline frames, negative toward the left, so speed, source rate and reversal each change the
 * expected numbers.
 */
import { describe, expect, it } from 'vitest'
import type { TimelineItem } from '../records'
import {
  clampTrimToNeighbours,
  clampTrimToSource,
  clipSourceSeconds,
  timelineFrameOfSource,
  trimItemEnd,
  trimItemStart,
  trimSourcePatch,
} from './source-window'
import { makeClip } from './timeline-fixture'

const FPS = 30
const clip = (fields: Partial<TimelineItem> = {}) =>
  makeClip('clip', 'V1', 100, 200, {
    sourceStart: 20,
    sourceEnd: 120,
    sourceDuration: 300,
    ...fields,
  } as Partial<TimelineItem>)

describe('how far an edge may move in its source', () => {
  // The last two columns are the permitted amount and the room in the source, null for no limit.
  // The start has 20 source frames before it: 10 timeline frames at double speed, 40 at half the
  // source rate. Reversed, it grows toward the source's end, 300 − 120 = 180, but the timeline's
  // beginning stops it at −100. Inward, one frame of the clip remains, hence 99 and −99.
  it.each([
    ['start past the source', clip(), 'start', -50, -20, 20],
    ['start within it', clip(), 'start', -15, -15, 20],
    ['start at double speed', clip({ speed: 2 }), 'start', -50, -10, 10],
    ['start of a source at half the rate', clip({ sourceFps: 15 }), 'start', -50, -40, 40],
    ['start of a reversed clip', clip({ isReversed: true }), 'start', -500, -100, 180],
    [
      'start of a reversed clip without a stored end',
      clip({ isReversed: true, sourceEnd: undefined }),
      'start',
      -500,
      -100,
      180,
    ],
    ['start before the timeline begins', clip({ from: 5 }), 'start', -15, -5, 20],
    ['start beyond the clip itself', clip(), 'start', 500, 99, 20],
    ['end past the source', clip(), 'end', 500, 180, 180],
    ['end past the clip itself', clip(), 'end', -500, -99, 180],
    ['end of a reversed clip', clip({ isReversed: true }), 'end', 500, 20, 20],
    ['end of unknown length', clip({ sourceDuration: undefined }), 'end', 500, 500, null],
    ['a still', clip({ type: 'image' } as never), 'end', 500, 500, null],
    ['a time remap', clip({ timeRemapExtrapolation: 'hold' }), 'end', 500, 500, null],
  ] as const)('%s', (_, item, edge, amount, clampedAmount, maxExtend) => {
    expect(clampTrimToSource(item, edge, amount, FPS)).toEqual({ clampedAmount, maxExtend })
  })

  it('follows the travel of speed keys at the start, and sets no end', () => {
    // Maps frames counted from the clip's start, negative before it, to source travel: 40 frames
    // back cover the 20 source frames that are there.
    const halfSpeed = (frame: number) => frame / 2
    expect(clampTrimToSource(clip(), 'start', -500, FPS, halfSpeed)).toEqual({
      clampedAmount: -40,
      maxExtend: 40,
    })
    expect(clampTrimToSource(clip(), 'end', 500, FPS, halfSpeed).maxExtend).toBeNull()
    // Ten frames before the clip this gives −10 − 100 / 10 = −20, which uses up the source
    // exactly, so the limit has to follow the curve and not the speed at the edge.
    const slowsDownBeforeTheClip = (frame: number) => frame - Math.min(10, -frame) ** 2 / 10
    expect(clampTrimToSource(clip(), 'start', -500, FPS, slowsDownBeforeTheClip).maxExtend).toBe(10)
    const atItsSourceStart = clip({ sourceStart: 0 })
    // toBe tells 0 from −0, so a blocked move must come out as plain 0.
    expect(clampTrimToSource(atItsSourceStart, 'start', -5, FPS, halfSpeed).clampedAmount).toBe(0)
  })
})

it('stops an edge at the next item on its track alone', () => {
  const item = clip()
  const items = [
    item,
    makeClip('before', 'V1', 0, 90),
    makeClip('after', 'V1', 203, 210),
    makeClip('elsewhere', 'V2', 201, 210),
  ]
  const clamp = (edge: 'start' | 'end', amount: number, ignored?: string[]) =>
    clampTrimToNeighbours(item, edge, amount, items, ignored)
  // The end at 200 meets the item at 203 after 3 frames; the one at 201 is on another track and
  // does not count. To the left, the item ending at 90 leaves 10 frames.
  expect([clamp('end', 20), clamp('end', 2), clamp('end', -20)]).toEqual([3, 2, -20])
  expect([clamp('start', -20), clamp('start', 20)]).toEqual([-10, 20])
  expect(clamp('end', 20, ['after'])).toBe(20)
})

// At 25 source frames a second, 10 timeline frames are 8⅓ source frames: the bound moves from 20
// to 28 and the third is kept as remainder. Without a stored end it follows from the new length,
// 20 + 110 × 2 = 240 at double speed.
it.each([
  ['start', clip(), 'start', 10, { sourceStart: 30 }],
  ['start, reversed', clip({ isReversed: true }), 'start', 10, { sourceEnd: 110 }],
  [
    'start, reversed, without a stored end',
    clip({ isReversed: true, sourceEnd: undefined }),
    'start',
    10,
    { sourceEnd: 110 },
  ],
  ['end', clip(), 'end', 10, { sourceEnd: 130 }],
  ['end past the source', clip(), 'end', 400, { sourceEnd: 300 }],
  ['end without a stored one', clip({ sourceEnd: undefined, speed: 2 }), 'end', 10, { sourceEnd: 240 }],
  ['end, reversed', clip({ isReversed: true }), 'end', 10, { sourceStart: 10 }],
  [
    'a source at another rate',
    clip({ sourceFps: 25 }),
    'start',
    10,
    { sourceStart: 28, sourceRemainder: expect.closeTo(1 / 3) },
  ],
  ['an animated picture', clip({ type: 'image' } as never), 'start', 10, { sourceStart: 30 }],
  ['a text', clip({ type: 'text' } as never), 'start', 10, null],
] as const)('moves the source bound along with a trimmed edge: %s', (_, item, edge, amount, patch) => {
  // The length after the trim: a positive amount lengthens at the end but shortens at the start.
  const duration = item.durationInFrames + (edge === 'end' ? amount : -amount)
  expect(trimSourcePatch(item, edge, amount, duration, FPS)).toEqual(patch && expect.objectContaining(patch))
})

it('keeps a frame of the clip and what it shows in place', () => {
  const shorter = trimItemStart(clip(), 30, FPS)
  expect(shorter).toMatchObject({ from: 130, durationInFrames: 70, sourceStart: 50, sourceEnd: 120 })
  // Second 3 is source frame 90, shown at 100 + 70 before the trim and at 130 + 40 after it, so
  // 170 both times.
  expect(timelineFrameOfSource(shorter, 3, FPS)).toBe(timelineFrameOfSource(clip(), 3, FPS))
  expect(trimItemEnd(clip(), -500, FPS)).toMatchObject({ durationInFrames: 1, sourceEnd: 21 })
  expect(trimItemStart(clip(), 0, FPS)).toEqual(clip())
})

// Seventeen frames are 14⅙ source frames at this rate. Rounding at each single step would drift
// away from that, so the fraction has to be carried along in sourceRemainder.
it.each([{}, { isReversed: true }])('trims by single frames as far as at once: %j', (fields) => {
  const film = clip({ sourceFps: 25, ...fields })
  for (const [trim, frames] of [
    [trimItemStart, 17],
    [trimItemEnd, -17],
    [trimItemEnd, 17],
  ] as const) {
    let trimmed = film
    for (let at = 0; at < Math.abs(frames); at++) trimmed = trim(trimmed, Math.sign(frames), FPS)
    const { sourceRemainder = 0, ...rest } = trim(film, frames, FPS)
    // Only the remainder may differ by a floating-point error; the whole frames have to agree
    // exactly.
    expect(trimmed).toEqual({
      ...rest,
      ...(sourceRemainder && { sourceRemainder: expect.closeTo(sourceRemainder) }),
    })
  }
})

it('drops a reversed copy that does not reach back to a new start', () => {
  const reversed = clip({ isReversed: true, reverseConformSrc: 'copy', reverseConformKey: 'key' })
  const later = trimItemStart(reversed, 10, FPS)
  // The copy now begins 10 frames before the clip does. Going back 10 uses just that reserve,
  // while 11 would need a frame the copy lacks, so its fields are dropped.
  expect(later.reverseConformLocalStart).toBe(10)
  expect(trimItemStart(later, -10, FPS).reverseConformSrc).toBe('copy')
  expect(trimItemStart(later, -11, FPS)).not.toHaveProperty('reverseConformKey')
})

// Reversed, the clip starts at source frame 120, so second 3, frame 90, comes 30 frames in, at
// 130. At 60 source frames a second, second 1 lies 40 source frames after the start, which are 20
// on the timeline.
it.each([
  [clip({ speed: 2 }), { start: 20 / 30, end: 4 }, 2, 120],
  [clip({ speed: 2, sourceEnd: undefined }), { start: 20 / 30, end: 220 / 30 }, 2, 120],
  [clip({ isReversed: true }), { start: 20 / 30, end: 4 }, 3, 130],
  [clip({ sourceFps: 60 }), { start: 20 / 60, end: 2 }, 1, 120],
])('tells which seconds a clip plays and where (%#)', (item, range, seconds, frame) => {
  const played = clipSourceSeconds(item, FPS)
  expect(played.start).toBeCloseTo(range.start)
  expect(played.end).toBeCloseTo(range.end)
  expect(timelineFrameOfSource(item, seconds, FPS)).toBe(frame)
})
