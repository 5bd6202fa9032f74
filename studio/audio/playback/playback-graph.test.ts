import { expect, it } from 'vitest'
import { outputLevels, playbackAudioContext } from './playback-graph'

it('has no sound where there is no audio context', () => {
  expect(playbackAudioContext()).toBeNull()
  expect(outputLevels()).toEqual({ left: 0, right: 0, active: false })
})
