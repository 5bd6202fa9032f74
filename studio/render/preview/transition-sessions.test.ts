/*
 * Checks the frames that `planTransitions` works out around a cut and the report that
 * `TransitionSessions` makes of it. Both tests use the same cut, whose transition covers frames
 * 190 to 209. The second one feeds playhead positions and drawn frames by hand and catches the
 * report through the global log sink.
 */
import { afterEach, expect, it } from 'vitest'
import type { ForwardedLogRecord } from '@/base/logger'
import type { ExportComposition } from '@/media/records'
import { makeComposition, makeSolid, makeTransition } from '../frame/frame-fixture'
import type { DrawnTimeline } from './drawn-timeline'
import { planTransitions } from './transition-plan'
import { TransitionSessions } from './transition-sessions'

// The sink is global, so one left in place would go on collecting the records of later tests.
afterEach(() => {
  globalThis.quobrixLogSink = undefined
})

/** Two clips that meet at frame 200, under a transition of 20 frames. */
function cutTimeline(fields: object = {}, composition: Partial<ExportComposition> = {}): DrawnTimeline {
  const left = makeSolid('left', '#ff0000', { durationInFrames: 200, ...fields })
  const right = makeSolid('right', '#0000ff', { from: 200, durationInFrames: 200, originId: 'film' })
  const transitions = [makeTransition('left', 'right')]
  return { ...makeComposition([left, right], { transitions, ...composition }), compositionId: null }
}

// At 30 frames a second a plain cut arms round(7.5) = 8 frames before 190 and cools 3 after 210; a
// complex one arms 45 before, and a split clip cools for 15. At 4 frames a second both spans would
// round to 1 or 0, so the minimum of 2 applies.
it.each([
  ['a plain cut', {}, {}, [182, 213]],
  ['two halves of one clip', { originId: 'film' }, {}, [182, 225]],
  ['a clip that is hardly faster', { speed: 1.0005 }, {}, [182, 213]],
  ['a faster clip', { speed: 1.002 }, {}, [145, 213]],
  ['few frames a second', {}, { fps: 4 }, [188, 212]],
])('minds %s from before it plays until it has cooled down', (_, fields, composition, frames) => {
  const [planned] = planTransitions(cutTimeline(fields, composition))
  expect([planned?.armFrame, planned?.cooledFrame]).toEqual(frames)
})

it('reports how much of a transition was drawn before it played, once the playhead has left it', () => {
  const reports: ForwardedLogRecord[] = []
  globalThis.quobrixLogSink = (record) => reports.push(record)
  const sessions = new TransitionSessions()
  const drawn = new Set<number>()
  const follow = (mode: 'paused' | 'playing', ...frames: number[]) => {
    for (const frame of frames) sessions.follow({ timeline, frame, mode }, (wanted) => drawn.has(wanted))
  }
  const timeline = cutTimeline()
  // Frame 20 is 170 frames ahead, more than the 90 of three seconds; 150 is 40 ahead and opens the
  // session.
  follow('paused', 20, 150)
  for (const frame of [151, 190, 191, 192]) {
    drawn.add(frame)
    sessions.noteDrawn(frame, 40)
  }
  // Frame 151 was drawn outside the transition and doesn't count. Of the frames played, only 193
  // is a miss: 190 to 192 were drawn, and 200 and 209 lie past the runway of 8.
  follow('playing', 151, 189, 190, 191, 192, 193, 200, 209, 212)
  expect(reports).toEqual([])
  follow('playing', 213)
  expect(reports).toMatchObject([
    {
      name: 'preview_transition_session',
      outcome: 'success',
      data: { startFrame: 190, bufferedFramesPeak: 3, preparedFrame: 192, prepareMs: 40, entryMisses: 1 },
    },
  ])
})
