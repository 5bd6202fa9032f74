/*
 * Checks `encodeCompositionAudio` with a fake source that notes where each piece of sound lands
 * and a fake mixer that hands out prepared sound. The cases cover gapless timestamps after a lead,
 * a missing mix with and without strict media, and a cancel during the wait for the picture.
 */
import { AudioSample } from 'mediabunny'
import { expect, it, vi } from 'vitest'
import type { CanvasAudio, ExportComposition, MixdownResult } from '../records'
import { encodeCompositionAudio } from './audio-track'

const RATE = 48_000

function windowOf(length: number, value: number): MixdownResult {
  const channel = new Float32Array(length).fill(value)
  return { samples: [channel, channel], sampleRate: RATE, channels: 2 }
}

function makeJob(mix: MixdownResult | null, windows: MixdownResult[] = []) {
  const added: { start: number; end: number; first: number }[] = []
  const audioSource = {
    add: async (sample: AudioSample) => {
      const plane = new Float32Array(sample.numberOfFrames)
      // Reading the second plane also shows that the channels are laid out one after another; a
      // wrong offset would give another first value.
      sample.copyTo(plane, { planeIndex: 1, format: 'f32-planar' })
      const start = Math.round(sample.timestamp * RATE)
      added.push({ start, end: start + sample.numberOfFrames, first: plane[0]! })
    },
  }
  const canvasAudio = {
    processAudio: async () => mix,
    async *processAudioWindows() {
      yield* windows
    },
  } as Partial<CanvasAudio> as CanvasAudio
  const { signal } = new AbortController()
  const composition = {} as ExportComposition
  return { added, job: { audioSource, sampleType: AudioSample, canvasAudio, composition, signal } }
}

it('writes windows without a gap, after the lead', async () => {
  const { added, job } = makeJob(null, [windowOf(30_000, 0.25), windowOf(10_000, 0.5)])
  const onProgress = vi.fn()
  expect(await encodeCompositionAudio({ ...job, useWindowedAudio: true, leadSamples: 960, onProgress })).toBe(
    40_000,
  )
  expect(added[0]).toEqual({ start: 0, end: 960, first: 0 })
  // The window of 30,000 is cut at 24,000, so the pieces start at 0, 960, 24,960 and 30,960. The
  // result of 40,000 leaves the lead out.
  expect(added.slice(1).map(({ start }) => start)).toEqual(added.slice(0, -1).map(({ end }) => end))
  expect(added.at(-1)).toEqual({ start: 30_960, end: 40_960, first: 0.5 })
  expect(onProgress).toHaveBeenLastCalledWith(40_000)
})

it('fails without a mix only when every medium must be heard', async () => {
  const { job } = makeJob(null)
  expect(await encodeCompositionAudio(job)).toBe(0)
  await expect(encodeCompositionAudio({ ...job, strictMedia: true })).rejects.toThrow(
    'Expected audio could not be decoded. No partial export was completed.',
  )
})

it('stops on a cancel while it waits for the picture', async () => {
  const { added, job } = makeJob(windowOf(RATE, 0.5))
  const ending = new AbortController()
  const pace = async (seconds: number) => {
    // The waits are for 0.5 and 1 second. The first piece passes, and the abort falls into the
    // second wait, so exactly one piece is added.
    if (seconds > 0.6) ending.abort()
  }
  const encoding = encodeCompositionAudio({ ...job, signal: ending.signal, pace })
  await expect(encoding).rejects.toMatchObject({ name: 'AbortError', message: 'Audio encoding cancelled' })
  expect(added).toHaveLength(1)
})
