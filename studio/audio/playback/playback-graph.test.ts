/*
 * Checks the output levels without an audio context, as tests have none.
 */
import { expect, it } from 'vitest'
import { outputLevels, playbackAudioContext } from './playback-graph'
import { ScrubGrainStore } from './scrub-player'

it('has no sound where there is no audio context', () => {
  expect(playbackAudioContext()).toBeNull()
  expect(outputLevels()).toEqual({ left: 0, right: 0, active: false })
})

it('shows the grain of a scrubbed frame until it has faded', () => {
  // Peaks of 1 read as 100 percent, for as long as the end time lies ahead.
  ScrubGrainStore.setState({ left: 1, right: 0, endsAtMs: performance.now() + 1e6 })
  expect(outputLevels()).toEqual({ left: 100, right: 0, active: true })
  ScrubGrainStore.setState({ endsAtMs: 0 })
  expect(outputLevels().active).toBe(false)
})
