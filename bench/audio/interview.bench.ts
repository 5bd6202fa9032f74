/*
 * Mixes the same length of sound once as a single clip and once in 84 pieces, so that the two
 * times show what the cuts cost. The decoder pool is replaced by one that serves looped noise from
 * memory, which keeps file decoding out of the result. Each clip carries three effects.
 */
import { type AudioEffectType, clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { bench, vi } from 'vitest'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import { compositionOf, FIXTURE_FPS, soundClip } from '@/audio/mixdown/mix-fixture'
import { noise, TEST_RATE } from '@/audio/signals-fixture'

/** Ten minutes of an hour with 500 cuts, at each of which a pause was taken out. Aim: cuts cost nothing. */
const MINUTES = 10
/**
 * A sixth of 500, as ten minutes are a sixth of the hour.
 */
const CUTS = 83
const PAUSE_FRAMES = 20

const hiss = noise(-40, 10, 1)

vi.mock('@/audio/mixdown/decoder-pool', () => ({
  AudioDecoderPool: class {
    sampleRateOf = async () => TEST_RATE
    async read(_address: unknown, first: number, left: Float32Array, right: Float32Array) {
      // Adding the length once keeps the index from going negative when a read starts up to one
      // loop before zero.
      for (let i = 0; i < left.length; i++) left[i] = hiss[(first + i + hiss.length) % hiss.length]!
      right.set(left)
    }
    dispose() {}
  },
}))

const effect = (type: AudioEffectType) => ({ id: type, type, params: clampAudioEffectParams(type, {}) })

/**
 * Pieces touch in the timeline but skip 20 frames in the source: piece 2 starts at 2 * frames here
 * and at 2 * frames + 40 there.
 */
function interview(cuts: number) {
  const frames = Math.floor((MINUTES * 60 * FIXTURE_FPS) / (cuts + 1))
  const audioEffects = [effect('noise-reduction'), effect('compressor'), effect('reverb')]
  const whole = soundClip('talk', new Float32Array(1), { audioEffects, durationInFrames: frames })
  return compositionOf(
    Array.from({ length: cuts + 1 }, (_, at) => ({
      ...whole,
      id: `piece-${at}`,
      from: at * frames,
      sourceStart: at * (frames + PAUSE_FRAMES),
    })),
  )
}

for (const cuts of [0, CUTS]) {
  const composition = interview(cuts)
  const { signal } = new AbortController()
  const mix = async () => {
    for await (const _ of canvasAudio.processAudioWindows(composition, signal));
  }
  bench(`mix ${MINUTES} minutes with ${cuts} cuts`, mix, {
    iterations: 3,
    time: 0,
    warmupIterations: 1,
    warmupTime: 0,
  })
}
