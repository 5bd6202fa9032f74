/*
 * Asks the worker for mixes and loudness, and holds the answers against an export made on the
 * page: equal samples, and nearly equal loudness. Silence, an abort in the middle of a mix and
 * repeated measurements are covered too. The tests share one signal that never aborts; the one
 * about aborting makes a second for the mix it ends.
 */
import { expect, it } from 'vitest'
import { makeTestSound } from '@/media/media-fixture'
import { loudnessOfChannels } from '../loudness/loudness-meter'
import { levelAt, noise, sine, sumOf, TEST_RATE } from '../signals-fixture'
import { canvasAudio } from './canvas-audio'
import { hearLoudness, hearMix } from './heard-mix'
import { compositionOf, soundClip } from './mix-fixture'

const { signal } = new AbortController()

it('is the mix of an export, with what only the page can decode', async () => {
  const tone = soundClip('tone', sine(440, -12, 3, 44_100), { sampleRate: 44_100, audioFadeIn: 1 })
  const beeps = await makeTestSound({ seconds: 3, format: 'mp3' })
  // Behind so much of nothing the container reader finds no recording.
  const src = URL.createObjectURL(new Blob([new Uint8Array(100_000), beeps]))
  const composition = compositionOf([tone, { ...tone, id: 'beeps', from: 90, audioFadeIn: 0, src }])
  const heard = await hearMix(composition, signal)
  expect(heard).toEqual(await canvasAudio.processAudio(composition, signal))
  // The comparison above would also hold if both mixes lacked the beeps, so this looks for sound
  // where they play.
  expect(levelAt(heard!.samples[0]!, 1000, 4, 4.15)).toBeGreaterThan(-15)
  expect(await hearMix(compositionOf([soundClip('silence', new Float32Array(TEST_RATE))]), signal)).toBeNull()
})

it('tells how loud an export comes out, whether or not it reaches its target', async () => {
  // Bursts of noise, one every 24,000 samples, each falling to nothing within 1200.
  const hits = noise(-6, 12, 9).map((x, i) => x * Math.max(0, 1 - (i % 24_000) / 1200))
  const loudness = { integratedLufs: -14, truePeakDbtp: -1 }
  // Keeps one burst in four, at an eighth of its level, which is about 18 dB lower.
  const sparse = hits.map((x, i) => (i % 96_000 < 24_000 ? x / 8 : 0))
  for (const sound of [sine(220, -30, 12), sumOf(sine(220, -26, 12), hits), sparse]) {
    const composition = compositionOf([soundClip('a', sound)], { loudness })
    const exported: number[] = []
    for await (const { samples } of canvasAudio.processAudioWindows(composition, signal)) {
      exported.push(loudnessOfChannels(samples, TEST_RATE).integratedLufs!)
    }
    const lufsWithin = async (toleranceLu?: number) =>
      (await hearLoudness(composition, { toleranceLu }, signal))!.integratedLufs!
    // Just the first window of the export counts here.
    expect(Math.abs((await lufsWithin()) - exported[0]!)).toBeLessThan(0.1)
    expect(Math.abs((await lufsWithin(1)) - exported[0]!)).toBeLessThan(1)
  }
})

it('ends with the signal, and makes the next mix', async () => {
  const composition = compositionOf([soundClip('a', sine(440, -12, 60))])
  const ending = new AbortController()
  const mix = hearMix(composition, ending.signal)
  setTimeout(() => ending.abort(), 50)
  await expect(mix).rejects.toMatchObject({ name: 'AbortError' })
  // A request made after the aborted one must still be answered, and for the whole 60 seconds.
  expect((await hearLoudness(composition, {}, signal))!.durationSeconds).toBe(60)
})

it('hears every change of the sound', async () => {
  const clip = soundClip('a', sine(440, -12, 2))
  const lufsAt = async (volume: number) =>
    (await hearLoudness(compositionOf([{ ...clip, volume }]), {}, signal))!.integratedLufs!
  // Asked one after another: 6 dB less must read 6 lower, and the first volume must give exactly
  // its first value again, not the one measured in between.
  const [first, quieter, again] = [await lufsAt(0), await lufsAt(-6), await lufsAt(0)]
  expect([first - quieter, again]).toEqual([expect.closeTo(6, 2), first])
})
