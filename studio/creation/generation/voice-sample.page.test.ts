/*
 * Runs `trimVoiceSample` on media made once for all tests, then reads back the WAV for its length
 * and sample count, or checks the key of the refusal.
 */
import { ALL_FORMATS, BlobSource, Input } from 'mediabunny'
import { beforeAll, expect, it } from 'vitest'
import { makeTestSound, makeTestVideo } from '@/media/media-fixture'
import { sampleStartAt } from '@/text/speech/speech-audio'
import { trimVoiceSample } from './voice-sample'

let film: File
let silentFilm: File

beforeAll(async () => {
  // 20 frames at 10 a second last two seconds, which the times below go by.
  const picture = { width: 64, height: 36, fps: 10, frames: 20, format: 'webm' } as const
  film = await makeTestVideo({ ...picture, sound: true })
  silentFilm = await makeTestVideo(picture)
})

it('keeps the sound of a film between two times, at the most to its end', async () => {
  // The film ends at 2, so 1.5 seconds remain of the span.
  const sample = await trimVoiceSample(film, 0.5, 90)
  expect(sample.type).toBe('audio/wav')
  const input = new Input({ source: new BlobSource(sample), formats: ALL_FORMATS })
  expect(await input.computeDuration()).toBeCloseTo(1.5, 1)
  expect(await input.getPrimaryVideoTrack()).toBeNull()
})

it('loses no sample to rounding', async () => {
  const sound = await makeTestSound({ seconds: 2, format: 'wav' })
  const { size } = await trimVoiceSample(sound, 1.00001, 1.5)
  // Less the WAV header, at two bytes a sample. The span of 0.49999 seconds holds 23,999.52
  // samples at 48 kHz, so a start rounded up would lose one.
  expect((size - 44) / 2).toBe(24_000)
  expect(sampleStartAt(1.00001, { firstTimestamp: 0, sampleRate: 48_000 })).toBeCloseTo(0.999999, 9)
})

it.each([
  ['errors.trimNotFinite', () => trimVoiceSample(film, Number.NaN, 1)],
  ['errors.trimSilent', () => trimVoiceSample(silentFilm, 0, 1)],
  ['errors.trimEmpty', () => trimVoiceSample(film, 1.5, 1)],
  ['errors.trimEmpty', () => trimVoiceSample(film, 30, 40)],
])('refuses with %s', (key, trim) => expect(trim()).rejects.toMatchObject({ key }))
