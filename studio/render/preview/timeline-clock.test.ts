import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PlaybackStore } from '@/document/core/playback-store'
import { makeSolid } from '../frame/frame-fixture'
import { openTestProject } from './open-project-fixture'
import { startTimelineClock } from './timeline-clock'

vi.mock('@/audio/playback/playback-graph', () => ({ playbackAudioContext: () => null }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['forward', 1, 10, 19],
  ['backward', -1, 10, 0],
])('stops at the end when a busy machine plays %s past it in one step', (_, playbackRate, start, end) => {
  openTestProject(
    { width: 16, height: 9 },
    { items: [makeSolid('layer', '#ff0000', { durationInFrames: 20 })] },
  )
  PlaybackStore.setState({ currentFrame: start, playbackRate, isPlaying: false })
  const player = startTimelineClock()
  PlaybackStore.getState().play()
  const stalledUntil = performance.now() + 3000
  vi.spyOn(performance, 'now').mockReturnValue(stalledUntil)
  vi.advanceTimersByTime(20)
  expect(PlaybackStore.getState()).toMatchObject({ currentFrame: end, isPlaying: false })
  player.dispose()
  vi.restoreAllMocks()
})
