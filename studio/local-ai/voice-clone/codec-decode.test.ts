import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  computeStreamLeadSeconds,
  decodeFullAudioIncremental,
  resolveStreamDecodeFrameBudget,
  StreamDecoder,
  sliceChannelMajorAudio,
} from './codec-decode'
import type { CodeFrame } from './records'
import type { SpeechModels } from './tts-runtime'

const RATE = 1000
const SAMPLES_A_FRAME = 80

// Only the clock is faked, and it stands still, so the lead is simply the length of the sound
// emitted so far. Real timers keep the decoder's pauses from hanging.
beforeEach(() => vi.useFakeTimers({ toFake: ['performance'] }))
afterEach(() => vi.useRealTimers())

/** Decodes every frame to 80 ms of sound, and notes what it is asked. */
function createModels() {
  const runs: (number | 'reset')[] = []
  const codecStream = {
    reset: () => runs.push('reset'),
    async runFrames(frames: readonly CodeFrame[]) {
      if (frames.length === 0) return null
      runs.push(frames.length)
      const samples = frames.length * SAMPLES_A_FRAME
      return {
        audio: { data: new Float32Array(samples).fill(runs.length), dims: [1, 1, samples] },
        audio_lengths: { data: [samples] },
      }
    },
  }
  const codec = { codec_config: { channels: 1, sample_rate: RATE } }
  return { runs, models: { codec, codecStream, log() {} } as unknown as SpeechModels }
}

// Each threshold belongs to its larger budget: 0.19 still gives one frame, 0.2 already two.
it.each([
  [-1, 1],
  [0.19, 1],
  [0.2, 2],
  [0.55, 4],
  [1.1, 8],
])('a lead of %s s allows %i frames a run', (lead, frames) => {
  expect(resolveStreamDecodeFrameBudget(lead)).toBe(frames)
})

it('measures the lead from the first sound', () => {
  expect(computeStreamLeadSeconds(500, RATE, 10, 10.25)).toBe(0.25)
  expect(computeStreamLeadSeconds(500, RATE, null, 10)).toBe(0)
  expect(computeStreamLeadSeconds(500, 0, 10, 10)).toBe(0)
})

it('lets frames gather as the sound gets ahead of its playback, and decodes the rest at the end', async () => {
  const { runs, models } = createModels()
  const decoder = new StreamDecoder(models)
  for (let step = 0; step < 22; step++) await decoder.take([step], step)
  // 80 ms a frame: two at a time from 0.45 s on, four from 0.55 s, eight from 1.1 s.
  expect(runs).toEqual(['reset', 1, 1, 1, 1, 1, 1, 2, 4, 4])
  // The runs above took 6 + 2 + 4 + 4 = 16 of the 22 frames; the flush takes the other six at
  // once, whatever the budget.
  await decoder.flush()
  expect(runs.at(-1)).toBe(6)
  expect(decoder.chunks.reduce((sum, { chunkData }) => sum + chunkData[0]!.length, 0)).toBe(
    22 * SAMPLES_A_FRAME,
  )
})

it('decodes a long sound in batches when it does not fit at once', async () => {
  const { runs, models } = createModels()
  const frames = Array.from({ length: 20 }, () => [0])
  const sound = await decodeFullAudioIncremental(models, frames)
  expect(runs).toEqual(['reset', 8, 8, 4, 'reset'])
  expect(sound?.chunkData[0]).toHaveLength(20 * SAMPLES_A_FRAME)
})

// Two channels of three samples: a start below 0 and an end past 3 are clamped, and an end before
// the start gives empty channels.
it.each([
  [
    undefined,
    undefined,
    [
      [1, 2, 3],
      [4, 5, 6],
    ],
  ],
  [
    -2,
    2,
    [
      [1, 2],
      [4, 5],
    ],
  ],
  [
    1,
    9,
    [
      [2, 3],
      [5, 6],
    ],
  ],
  [2, 1, [[], []]],
])('takes samples %s to %s of each channel', (start, end, channels) => {
  const slices = sliceChannelMajorAudio(Float32Array.of(1, 2, 3, 4, 5, 6), [1, 2, 3], start, end)
  expect(slices.map((slice) => [...slice])).toEqual(channels)
})
