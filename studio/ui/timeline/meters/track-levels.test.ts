/*
 * Checks that tracks asking at the same frame share one calculation.
 */
import { expect, test, vi } from 'vitest'
import { meterSources } from '@/audio/playback/meters'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { trackLevelAtPlayhead } from './track-levels'

// A spy counts the calls while the real function still runs.
vi.mock('@/audio/playback/meters', { spy: true })

test('what sounds is looked up once a frame, not for each track', () => {
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 90)] })
  PlaybackStore.setState({ isPlaying: true })
  for (const currentFrame of [1, 2]) {
    PlaybackStore.setState({ currentFrame })
    trackLevelAtPlayhead('V1')
    trackLevelAtPlayhead('A1')
  }
  // Four questions over two frames make two lookups.
  expect(meterSources).toHaveBeenCalledTimes(2)
})
