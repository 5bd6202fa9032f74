import { expect, test, vi } from 'vitest'
import { soundingTracks } from '@/audio/mixdown/sound-plan'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { trackLevelAtPlayhead } from './track-levels'

vi.mock('@/audio/mixdown/sound-plan', { spy: true })

test('a composition that was edited is read once, not for each frame that plays', () => {
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 90)] })
  CompositionNavigationStore.getState().enterComposition(createCompoundClip('Scene', ['shot']) as string)
  ItemsStore.getState()._updateItem('shot', { durationInFrames: 60 })
  PlaybackStore.setState({ isPlaying: true })
  for (const currentFrame of [1, 2, 3]) {
    PlaybackStore.setState({ currentFrame })
    trackLevelAtPlayhead('V1')
  }
  expect(soundingTracks).toHaveBeenCalledOnce()
})
