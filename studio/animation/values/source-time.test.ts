/*
 * Checks which source frame or second shows at a frame of a clip: at constant speed, under time
 * keys, and where a drawn span runs past the clip's edges. Some expectations are numbers worked
 * out by hand, others come from the same mapping over a related clip, such as the uncut or the
 * forward one. Clips come from one helper with a 30 fps source that starts at 0, and each case
 * overrides what it needs.
 */
import { describe, expect, it } from 'vitest'
import { splitClip } from '@/document/core/clip-pieces'
import type { Keyframe, TimelineItem } from '@/document/records'
import { makeKeyframes, makeLayer } from './layer-fixture'
import {
  clipFrameMapping,
  clipSourceInfoAt,
  itemSourceFrameAt,
  itemSourceTimeAt,
  localFrameToSourceFrame,
  localFrameToSourceTime,
  sourceSecondsAt,
  speedRampIntegral,
} from './source-time'

const clip = (fields: Partial<TimelineItem>) =>
  makeLayer('v', {}, { type: 'video', sourceFps: 30, sourceStart: 0, ...fields })
const rates = { timelineFps: 30, sourceFps: 30 }

describe('constant speed', () => {
  // Reversed clips count down from the frame before their end, 300 - 0 - 1 = 299, and stay at 0
  // once they have run out.
  it.each([
    [{ localFrame: 15, sourceStart: 100, speed: 2 }, 130],
    [{ localFrame: 0, isReversed: true, reverseSourceEnd: 300 }, 299],
    [{ localFrame: 299, isReversed: true, reverseSourceEnd: 300 }, 0],
    [{ localFrame: 400, isReversed: true, reverseSourceEnd: 300 }, 0],
  ])('%j shows source frame %d', (request, frame) => {
    expect(localFrameToSourceFrame({ ...rates, ...request })).toBe(frame)
    expect(localFrameToSourceTime({ ...rates, ...request })).toBeCloseTo(frame / 30)
  })

  it('keeps nearly equal rates in step and shows nothing from behind the end', () => {
    const ntsc = clip({ sourceFps: 30_000 / 1001, durationInFrames: 90 })
    // Frame 89 lies at 88.91 in the source, which alone would round down to 88; looking half a
    // frame ahead gives 89.41 and so 89.
    expect(clipFrameMapping(ntsc, 30)).toEqual(Array.from({ length: 90 }, (_, at) => at))
    for (const [sourceFps, fps] of [
      [24, 60],
      [25, 30],
      [30, 60],
    ] as const) {
      for (let sourceEnd = 3; sourceEnd < 65; sourceEnd++) {
        // Rounding can lengthen the clip: 3 frames of 24 fps make 7.5 at 60 and so 8. The last one
        // reaches 2.99996, just short of a frame 3 that the source does not have.
        const durationInFrames = Math.round((sourceEnd * fps) / sourceFps)
        const film = clip({ sourceFps, sourceEnd, durationInFrames })
        for (const shown of [film, { ...film, isReversed: true } as TimelineItem]) {
          const frames = clipFrameMapping(shown, fps)
          expect([Math.min(...frames), Math.max(...frames)]).toEqual([0, sourceEnd - 1])
        }
      }
    }
  })

  it.each([24_000 / 1001, 25, 50, 60])('shows the same frames of %d fps once it is cut', (sourceFps) => {
    for (const fps of [24, 25, 30, 60]) {
      for (const fields of [{}, { speed: 0.7 }, { speed: 1.3 }, { isReversed: true, sourceEnd: 1500 }]) {
        const film = clip({ sourceFps, sourceStart: 100, durationInFrames: 300, ...fields })
        const pieces = [film]
        // Cuts run from the end, at 299, 293 and then every 7 frames down to 6. The piece being
        // cut is thus the first one, which still begins where the whole clip does.
        for (let frame = 299; frame > 0; frame -= 1 + (frame % 7)) {
          const { left, right } = splitClip(pieces.shift()!, frame, fps)!
          pieces.unshift(left, right)
        }
        const shown = pieces.flatMap((piece) => clipFrameMapping(piece, fps))
        expect(shown, JSON.stringify({ fps, ...fields })).toEqual(clipFrameMapping(film, fps))
      }
    }
  })

  it.each([24, 25, 30_000 / 1001, 50, 60])('plays %d fps backwards as a reversed copy would', (sourceFps) => {
    const film = clip({ sourceFps, sourceEnd: 200, durationInFrames: Math.round(6000 / sourceFps) })
    const backwards = clipFrameMapping({ ...film, isReversed: true } as TimelineItem, 30)
    // The source has frames 0 to 199, so the mirror of a frame is 199 less it.
    expect(backwards).toEqual(clipFrameMapping(film, 30).map((frame) => 199 - frame))
  })
})

describe('time keys', () => {
  const remap = (extrapolation?: TimelineItem['timeRemapExtrapolation']) =>
    clip({ timeRemapExtrapolation: extrapolation, sourceDuration: 121 })
  // The speed key of 9 must have no effect, as time remap wins over it.
  const keys = makeKeyframes('v', {
    timeRemap: [
      [0, 1],
      [30, 2],
    ],
    speedRamp: [[0, 9]],
  })

  it.each([
    ['hold', 2],
    ['continue', 2.5],
    ['loop', 1.5],
    ['pingPong', 1.5],
  ] as const)('%s goes on past the last key', (extrapolation, seconds) => {
    // Frame 45 is 15 past the last key. Continuing adds 15 frames at 1/30 s each; a second round
    // is half done there, at 1.5 s forward or mirrored.
    expect(sourceSecondsAt(remap(extrapolation), 45, 30, keys)).toBeCloseTo(seconds)
  })

  it('stops at the last frame of the source', () => {
    const late = makeKeyframes('v', {
      timeRemap: [
        [0, 0],
        [10, 60],
      ],
    })
    // The key asks for 60 s, but the last of 121 frames begins at 120 / 30 = 4 s.
    expect(sourceSecondsAt(remap('hold'), 10, 30, late)).toBe(4)
    expect(itemSourceFrameAt(remap('hold'), 10, 30, 30, undefined, late, 1)).toBe(0)
  })

  it('shows each frame of a reversed ramp until the moment at which it begins', () => {
    const slow = makeKeyframes('v', { speedRamp: [[0, 0.25]] })
    const film = clip({ sourceEnd: 30, isReversed: true })
    // At a quarter of the speed, frame 2 has got back to 28.5, and 29 still shows; at frame 4 it
    // reaches 28, which then takes over.
    const shown = [0, 2, 4, 6, 8].map((frame) => itemSourceTimeAt(film, frame, 30, { keyframes: slow }) * 30)
    expect(shown.map(Math.round)).toEqual([29, 29, 28, 28, 27])
  })

  it('adds up the speed of a ramp from the start of the clip', () => {
    const ramp = makeKeyframes('v', {
      speedRamp: [
        [10, 1],
        [20, 3],
      ],
    })
    const lane = ramp.properties[0]!.keyframes
    // Travel counts from the first key, hence -10 at frame 0. Between the keys the mean speed up
    // to frame 15 is 1.5, so 5 frames make 7.5.
    expect([0, 10, 15, 20, 25].map((frame) => speedRampIntegral(lane, frame, 30))).toEqual([
      -10, 0, 7.5, 20, 35,
    ])
    // From the clip's start it travels 20 - (-10) = 30 frames, which with the start at 30 makes
    // 60, or 2 s.
    expect(itemSourceTimeAt(clip({ sourceStart: 30 }), 20, 30, { keyframes: ramp })).toBeCloseTo(2)
  })

  it('reads the speeds at its keys in the time of the project', () => {
    const hardStart = { influence: 60, speed: 8 }
    const lane = (frames: number): Keyframe[] => [
      { id: 'a', frame: 0, value: 1, easing: 'linear', temporalEase: { out: hardStart } },
      { id: 'b', frame: frames, value: 3, easing: 'linear' },
    ]
    // Both lanes last a second and are read halfway, so twice the rate means twice the frames
    // travelled.
    expect(speedRampIntegral(lane(60), 30, 60)).toBeCloseTo(2 * speedRampIntegral(lane(30), 15, 30))
  })
})

describe('spans', () => {
  it('run on past the edges of the clip, reversed ones from their end', () => {
    const renderSpan = { from: 90, durationInFrames: 40, sourceStart: 50 }
    const forward = clip({ from: 100, sourceStart: 60, sourceEnd: 90 })
    // The span begins at 90 with source frame 50, so 5 frames later it shows 55. Reversed, the
    // span is ignored: 5 frames before the clip's start lie at 90 + 5 - 1 = 94.
    expect(itemSourceFrameAt(forward, 95, 30, 30, renderSpan)).toBe(55)
    expect(itemSourceFrameAt({ ...forward, isReversed: true } as TimelineItem, 95, 30, 30, renderSpan)).toBe(
      94,
    )
    expect(sourceSecondsAt(forward, 99, 30)).toBeUndefined()
    expect(clipSourceInfoAt(forward, 5, 30)).toMatchObject({ sourceFrame: 65, timecode: '00:00:02:05' })
  })
})
