/*
 * Checks by worked numbers the rules the preview decides by: what to decode or load ahead of a
 * scrub, how backward playing is batched, when a player must seek, which frames an edit makes
 * stale, and how large the picture is drawn. The functions get plain values and fixture records,
 * with no canvas or store. Stale ranges leave out their end frame.
 */
import { describe, expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import {
  makeComposition,
  makeCompoundClip,
  makeKeys,
  makeNested,
  makeSolid,
  makeTransition,
} from '../frame/frame-fixture'
import { playerSeekFrame } from './interaction'
import { reversePlaybackSamplePlan } from './reverse-plan'
import {
  boundaryPrefetchFrames,
  preloadWindowForMode,
  scrubLookaheadTimes,
  scrubStepStats,
} from './scrub-lookahead'
import { staleFrameRanges } from './stale-frames'
import { previewSurfaceSize } from './surface-size'

describe('scrub', () => {
  // Answers in frames relative to the source time of 2 s, so 1 is the next frame and -1 the one
  // before. Rounding takes away the floating-point rest.
  const at30 = (request: object) =>
    scrubLookaheadTimes({
      sourceTime: 2,
      previousSourceTime: null,
      elapsedMs: 1000,
      sourceFps: 30,
      fallbackDirection: 0,
      ...request,
    }).map((time) => Math.round((time - 2) * 30))

  // Speed is the distance over the elapsed time: from 12 s back to 2 s is 300 frames in 100 ms,
  // thus 3000 a second. The last case moves only 0.15 of a frame, so the fallback direction
  // decides.
  it.each([
    ['a first look without a direction', {}, []],
    ['a first look forward', { fallbackDirection: 1 }, [1, -1]],
    ['36 frames a second', { previousSourceTime: 2 - 36 / 30 }, [1, 4, -1]],
    ['3000 frames a second, backward', { previousSourceTime: 12, elapsedMs: 100 }, [-1, -60, 1]],
    ['less than a quarter of a frame', { previousSourceTime: 1.995, fallbackDirection: -1 }, [-1, 1]],
  ])('decodes ahead of %s', (_, request, frames) => {
    expect(at30(request)).toEqual(frames)
  })

  // The numbers are direction, updates and dropped frames. From 10 to 14 leaves out 11, 12 and 13,
  // hence 3. Without a preview frame on both sides only the direction is told, and with no earlier
  // target it is 0.
  it.each([
    ['a scrub forward leaves frames out', [10, 14], [10, 14], [1, 1, 3]],
    ['a scrub to the frame before', [10, 9], [10, 9], [-1, 1, 0]],
    ['the playhead steps', [null, null], [10, 4], [-1, 0, 0]],
    ['a scrub begins', [null, 20], [10, 20], [1, 0, 0]],
    ['nothing is known of before', [null, 20], [null, 20], [0, 0, 0]],
  ] as const)('%s', (_, [before, now], [prevTargetFrame, targetFrame], stats) => {
    const [prev, state] = [{ previewFrame: before }, { previewFrame: now }]
    expect(Object.values(scrubStepStats({ state, prev, targetFrame, prevTargetFrame }))).toEqual(stats)
  })

  it('loads media where the scrub is heading', () => {
    const window = { fps: 30, aheadSeconds: 2, anchorFrame: 100 }
    const span = (mode: 'scrubbing' | 'paused', scrubDirection: number) =>
      Object.values(preloadWindowForMode({ ...window, mode, scrubDirection }))
    // Two seconds at 30 fps are 60 frames. They lie behind the anchor when scrubbing backward,
    // half on each side without a direction, and ahead when paused, whatever the direction says.
    expect([span('scrubbing', -1), span('scrubbing', 0), span('paused', -1)]).toEqual([
      [40, 100],
      [70, 130],
      [100, 160],
    ])
    const boundaryFrames = [0, 95, 104, 110, 115, 300]
    const near = (direction: number) =>
      boundaryPrefetchFrames({ boundaryFrames, targetFrame: 100, direction, fps: 30 })
    // A boundary brings its neighbours along: 104 gives 103 to 105. Forward, 95 is behind the
    // target and 115 too far off; backward, only 95 is near enough.
    expect(near(1)).toEqual([103, 104, 105, 109, 110, 111])
    expect(near(-1)).toEqual([94, 95, 96])
  })
})

it('plans a batch of backward playing: every frame at full speed, every fourth at four times', () => {
  const plan = reversePlaybackSamplePlan({ targetFrame: 100, fps: 30, playbackRate: -1 })
  expect(plan).toMatchObject({ highFrame: 100, lowFrame: 73, refillFrame: 84, strideFrames: 1 })
  const fast = reversePlaybackSamplePlan({ targetFrame: 10, fps: 30, playbackRate: -4 })
  // The frames come in playing order, and the batch ends at 2 because another step of four would
  // go below zero.
  expect(fast.targetFrames).toEqual([10, 6, 2])
})

it('lets a player run on that is within two frames of the playhead', () => {
  const playhead = { currentFrame: 50, previewFrame: null, isPlaying: true }
  const seek = (playerFrame: number, fields = {}) =>
    playerSeekFrame({ ...playhead, ...fields }, { syncedFrame: 10, playerFrame })
  // The synced frame, 10, differs from the playhead here, so the distance counts: 48 is two away
  // and runs on, 47 is three away and seeks. A paused player seeks even when it is at 50 already.
  expect([seek(48), seek(47), seek(50, { isPlaying: false })]).toEqual([null, 50, 50])
  // The playhead was synced at this very frame, so even a player at 0 is left alone.
  expect(playerSeekFrame(playhead, { syncedFrame: 50, playerFrame: 0 })).toBeNull()
})

describe('edits make frames stale', () => {
  const clip = (id: string, from: number, fields: Record<string, unknown> = {}): TimelineItem =>
    makeSolid(id, '#ff0000', { from, durationInFrames: 10, trackId: id, ...fields })
  // `outer` shows `inner` through a compound clip, so a change in `inner` has to be found two
  // levels down.
  const inner = makeNested('inner', [makeSolid('deep', '#ff0000')])
  const outer = makeNested('outer', [makeCompoundClip('nested', 'inner')])
  const compositions = new Map([inner, outer].map((composition) => [composition.id, composition]))
  const child = clip('child', 40, { transformParent: { parentItemId: 'parent' } })
  const items = [
    clip('moved', 0),
    clip('parent', 20),
    child,
    { ...makeCompoundClip('shows', 'outer'), from: 100 },
  ]
  const { tracks } = makeComposition(items)
  const before = { tracks, keyframes: [], compositions }
  // Replaces one item by a changed copy; the others stay the same objects, as after an edit.
  const change = (id: string, fields: object) =>
    makeComposition(items.map((item) => (item.id === id ? ({ ...item, ...fields } as TimelineItem) : item)))

  // Old and new places both count: moving 0–10 to 5–15 gives one range, 0 to 15. In the matte case
  // the child goes stale too, since it hangs on the layer that became the matte.
  it.each([
    ['nothing', before, compositions, []],
    ['a move, there and here', change('moved', { from: 5 }), compositions, [[0, 15]]],
    [
      'a parent, with its child',
      change('parent', { label: 'new' }),
      compositions,
      [
        [20, 30],
        [40, 50],
      ],
    ],
    ['keys', { tracks, keyframes: [makeKeys('moved', { x: [[0, 1]] })] }, compositions, [[0, 10]]],
    [
      'a layer that another one takes as its matte, for as long as it would show',
      change('moved', { trackMatte: { itemId: 'parent', mode: 'alpha' } }),
      compositions,
      [
        [0, 10],
        [20, 30],
        [40, 50],
      ],
    ],
    [
      'a layer two compositions deep',
      before,
      new Map([...compositions, ['inner', { ...inner, items: [] }]]),
      [[100, 160]],
    ],
  ])('%s', (_, next, now, ranges) => {
    const stale = staleFrameRanges(before, next, now)
    expect(stale.map(({ startFrame, endFrame }) => [startFrame, endFrame])).toEqual(ranges)
  })

  it('also where a transition shows a clip beyond its end, or a composition of its own', () => {
    const right = clip('right', 10, { trackId: 'V1' })
    // The clips meet at frame 10, and a transition of 10 frames lies around that cut, from 5 to
    // 15. A change to the left clip therefore reaches 15, not 10.
    const joined = (fields = {}) => ({
      ...makeComposition([clip('left', 0, { trackId: 'V1', ...fields }), right]),
      transitions: [makeTransition('left', 'right', { durationInFrames: 10, compositionId: 'outer' })],
    })
    const film = { ...joined(), compositions }
    expect(staleFrameRanges(film, joined({ label: 'new' }), compositions)).toEqual([
      { startFrame: 0, endFrame: 15 },
    ])
    const now = new Map([...compositions, ['inner', { ...inner, items: [] }]])
    // The film itself is unchanged; only `inner`, within the transition's own composition,
    // differs, so just the transition's frames are stale.
    expect(staleFrameRanges(film, film, now)).toEqual([{ startFrame: 5, endFrame: 15 }])
  })
})

it('draws no more pixels than the screen shows, in few sizes', () => {
  const canvas = { width: 1920, height: 1080 }
  const widthFor = (width: number) => previewSurfaceSize(canvas, { width, height: (width * 9) / 16 }).width
  // Widths go up to the next of a few steps, 500 to 720 for example, and stop at the canvas width.
  // A screen without a size yet gets the full canvas.
  expect([0, 300, 500, 900, 1200, 1500, 4000].map(widthFor)).toEqual([1920, 480, 720, 960, 1440, 1920, 1920])
})
