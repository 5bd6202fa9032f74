import { clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { expect, it } from 'vitest'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { AudioEffectStage, TimelineItem } from '@/document/records'
import { decibelsToGain } from '../gains'
import {
  clipSoundAt,
  createClipAudioGraph,
  liveDuckingGain,
  outputLevels,
  playbackAudioContext,
} from './playback-graph'

const clip = (id: string, trackId: string, fields = {}) =>
  ({ ...makeClip(id, trackId, 30, 90), ...fields }) as TimelineItem

it('has no sound where there is no audio context', () => {
  expect(playbackAudioContext()).toBeNull()
  expect(createClipAudioGraph({ eqStageCount: 1 })).toBeNull()
  expect(outputLevels()).toEqual({ left: 0, right: 0, active: false })
})

it('tells what to set on a clip at a frame', () => {
  const params = clampAudioEffectParams('chorus')
  const effects: AudioEffectStage[] = [
    { id: 'on', type: 'chorus', params },
    { id: 'keyed', type: 'chorus', params },
    { id: 'off', type: 'chorus', params, enabled: false },
  ]
  const key = (frame: number, value: number) => ({ id: `${frame}`, frame, value, easing: 'linear' as const })
  const properties = [
    { property: 'audioMix:keyed', keyframes: [key(0, 0), key(20, 3)] },
    { property: 'audioPan', keyframes: [key(0, 0), key(20, 1)] },
  ]
  const item = clip('a', 'A1', { audioEffects: effects, audioGainRight: -20 })
  const sound = clipSoundAt(item, { itemId: 'a', animationVersion: 2, properties }, 10, 30)
  expect(sound.effects.map(({ id }) => id)).toEqual(['on', 'keyed'])
  expect(sound.mixes).toEqual([undefined, 1])
  expect(sound.stereo).toEqual([0.5, expect.closeTo(0.1)])
  expect(clipSoundAt(clip('a', 'A1'), undefined, 10, 30).stereo).toBeNull()
})

it('lowers a clip under the voices of other tracks', () => {
  const audioDucking = { duckOthersDb: -12, attackSec: 0.1, releaseSec: 0.1 }
  const aside = { ...audioDucking, duckOthersDb: -30, targetTrackIds: ['A3'] }
  fillTimeline({
    items: [
      clip('music', 'A1'),
      clip('voice', 'A2', { audioDucking }),
      clip('other', 'A4', { audioDucking: aside }),
    ],
  })
  expect(liveDuckingGain('music', 0)).toBe(1)
  expect(liveDuckingGain('music', 30)).toBeCloseTo(decibelsToGain(-12))
  expect(liveDuckingGain('voice', 30)).toBe(1)
  expect(liveDuckingGain('gone', 30)).toBe(1)
})
