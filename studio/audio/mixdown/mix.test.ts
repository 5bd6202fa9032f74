/*
 * Runs the mixdown on a generated tone instead of decoded files, to check what a failed read
 * silences and where peaks are clipped. The mocked pool computes samples from their position in
 * the source, so pieces of one sound join without a jump, and it throws for a read that covers the
 * damaged sample.
 */
import { expect, it, vi } from 'vitest'
import type { LeftOutItem } from '@/media/records'
import { largestMagnitude, rmsDb, TEST_RATE } from '../signals-fixture'
import { canvasAudio } from './canvas-audio'
import { compositionOf, FIXTURE_FPS, soundClip } from './mix-fixture'

const DAMAGED_SECOND = 3.5

vi.mock('./decoder-pool', () => ({
  AudioDecoderPool: class {
    sampleRateOf = async () => TEST_RATE
    async read(_address: unknown, first: number, left: Float32Array, right: Float32Array) {
      const damaged = DAMAGED_SECOND * TEST_RATE
      if (first <= damaged && damaged < first + left.length) throw new Error('damaged')
      for (const side of [left, right]) side.set(side.map((_, i) => Math.sin((first + i) / 10) / 2))
    }
    dispose() {}
  },
}))

it('loses of a cut sound only the piece with the damaged place', async () => {
  const pieces = [0, 1, 2, 3, 4, 5].map((second) => {
    const place = {
      from: second * FIXTURE_FPS,
      sourceStart: second * FIXTURE_FPS,
      durationInFrames: FIXTURE_FPS,
    }
    // The shared address makes the six clips one cut sound; only the id is replaced afterwards, so
    // that the report can tell them apart.
    return { ...soundClip('talk', new Float32Array(1), place), id: `second ${second}` }
  })
  const leftOut: LeftOutItem[] = []
  const { signal } = new AbortController()
  const mix = await canvasAudio.processAudio(compositionOf(pieces), signal, false, (item) =>
    leftOut.push(item),
  )
  // A sine of amplitude 0.5 has an RMS of about -9 dB. A tenth of a second is skipped at both ends
  // of a piece to keep the joins out of the measurement.
  const levels = pieces.map((_, second) => Math.round(rmsDb(mix!.samples[0]!, second + 0.1, second + 0.9)))
  expect(levels).toEqual([-9, -9, -9, -200, -9, -9])
  expect(leftOut.map(({ itemId }) => itemId)).toEqual(['second 3'])
})

it('clips behind the master gain, as the preview does', async () => {
  const loud = soundClip('loud', new Float32Array(1), { durationInFrames: 30, volume: 12 })
  const peakAt = async (masterBusDb: number) => {
    const composition = compositionOf([loud], { masterBusDb })
    const mix = await canvasAudio.processAudio(composition, new AbortController().signal)
    return largestMagnitude(mix!.samples[0]!)
  }
  // The tone reaches 6 dB over full scale.
  expect(await peakAt(-12)).toBeCloseTo(0.5, 2)
  // 12 dB brings the peak of 0.5 to about 2. With -12 dB behind it the peak is 0.5 again, which
  // shows that nothing was clipped before the master gain.
  expect(await peakAt(3)).toBe(1)
})
