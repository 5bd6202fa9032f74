/*
 * Runs the timeline clock on a timeline of 20 frames under fake timers and checks what it leaves
 * in the playback store. The player is opened while paused, so play() has to reach the clock
 * through its subscription to the store.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PlaybackStore } from '@/document/core/playback-store'
import { makeSolid } from '../frame/frame-fixture'
import { openTestProject } from './open-project-fixture'
import { startTimelineClock } from './timeline-clock'

vi.mock('@/audio/playback/playback-graph', () => ({ playbackAudioContext: () => null }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function openPlayer(playhead: Partial<ReturnType<typeof PlaybackStore.getState>>) {
  openTestProject(
    { width: 16, height: 9 },
    { items: [makeSolid('layer', '#ff0000', { durationInFrames: 20 })] },
  )
  PlaybackStore.setState({ previewFrame: null, playbackRate: 1, isPlaying: false, ...playhead })
  return startTimelineClock()
}

// The last frame of 20 is 19, so playing forward stops there and not at 20; backward it stops at
// 0.
it.each([
  ['forward', 1, 10, 19],
  ['backward', -1, 10, 0],
])('stops at the end when a busy machine plays %s past it in one step', (_, playbackRate, start, end) => {
  const player = openPlayer({ currentFrame: start, playbackRate })
  PlaybackStore.getState().play()
  // Read before the mock takes over, so the next tick sees a jump of 3 seconds.
  const stalledUntil = performance.now() + 3000
  vi.spyOn(performance, 'now').mockReturnValue(stalledUntil)
  vi.advanceTimersByTime(20)
  expect(PlaybackStore.getState()).toMatchObject({ currentFrame: end, isPlaying: false })
  player.dispose()
  vi.restoreAllMocks()
})

it('plays from the playhead while the pointer rests on the timeline', () => {
  const player = openPlayer({ currentFrame: 5, previewFrame: 15 })
  PlaybackStore.getState().play()
  vi.advanceTimersByTime(120)
  const { currentFrame, previewFrame } = PlaybackStore.getState()
  // Counting starts at the playhead's 5, not at the pointer's 15, and the preview frame is gone.
  expect([currentFrame, previewFrame]).toEqual([8, null])
  player.dispose()
})
