/*
 * Runs the preview sound against real decoding and a test workspace in the page. The tests cover
 * whole sounds, windows around a time, the WAV copy, and the ends of a decode by cancelling or
 * closing the session. Many of them reset the memory between two requests, which shows whether the
 * second answer comes from storage. Clicks and beeps at known seconds reveal any shift in time.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { makeTestSound, makeTestVideo } from '@/media/media-fixture'
import type { MediaMetadata } from '@/storage/records'
import { closeSession } from '@/storage/session'
import { createMediaRecord, getMedia } from '@/storage/workspace/media-records'
import { decodedPreviewAudioStore } from '@/storage/workspace/preview-audio-records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { soundFileUrl, TEST_RATE } from '../signals-fixture'
import { cancelSoundDecode } from './decoded-sound'
import {
  conformedAudio,
  deletePreviewAudioConform,
  getDecodedAudioWindow,
  loadDecodedPreviewAudio,
  resetPreviewAudio,
  resolvePreviewAudioUrl,
  startBackgroundAudioConform,
} from './preview-audio'

beforeEach(() => openTestWorkspace())

// The caches in memory outlive a test, so they are reset along with the session; otherwise a later
// test could get the sound of an earlier one under the same id.
afterEach(() => {
  resetPreviewAudio()
  closeSession()
})

/** A click at the start of each second, at a rate that has to be converted. */
async function clicks(seconds: number): Promise<Blob> {
  const sound = new Float32Array(seconds * 44_100)
  // Each click lasts 40 samples, just under 1 ms, so its first loud sample marks the second
  // sharply.
  for (let second = 0; second < seconds; second++) sound.fill(0.8, second * 44_100, second * 44_100 + 40)
  return (await fetch(soundFileUrl([sound], 44_100))).blob()
}

/**
 * Polls because the loader does not wait for the record of the whole sound to be written.
 */
const isStored = (id: string) =>
  vi.waitFor(async () => expect(await decodedPreviewAudioStore.get(id)).not.toBeNull())

/**
 * Gives an index from the start of the array, not from the given place, and -1 when nothing is
 * loud.
 */
function firstLoud(samples: Float32Array, from = 0): number {
  return samples.findIndex((sample, index) => index >= from && Math.abs(sample) > 0.25)
}

it('stores a sound in bins of exactly 10 s and takes it from there the next time', async () => {
  const whole = await loadDecodedPreviewAudio('m', await clicks(25))
  expect(whole.length).toBe(25 * TEST_RATE)
  expect(whole.numberOfChannels).toBe(2)
  // The file has one channel, so the right one must be filled as well. The search begins 100
  // samples early to notice a click that comes too soon; converting the rate may shift it by up to
  // two samples.
  expect(Math.abs(firstLoud(whole.getChannelData(1), 24 * TEST_RATE - 100) - 24 * TEST_RATE)).toBeLessThan(3)
  const frames = []
  for (const index of [0, 1, 2])
    frames.push((await decodedPreviewAudioStore.get(`m:bin:${index}`)) as { frames: number })
  // 25 s at 48,000 Hz are 1,200,000 frames: two full bins and a half one.
  expect(frames.map((bin) => bin.frames)).toEqual([480_000, 480_000, 240_000])

  resetPreviewAudio()
  await isStored('m')
  // This blob cannot be decoded, so whatever comes back below was read from storage.
  const noFile = new Blob(['no sound'])
  const window = await getDecodedAudioWindow('m', noFile, { targetTimeSeconds: 23 })
  // The time 23 s falls into the third bin, which starts at 20 s.
  expect(window).toMatchObject({ startTime: 20, isComplete: false })
  const again = await loadDecodedPreviewAudio('m', noFile)
  expect(again.getChannelData(0)).toEqual(whole.getChannelData(0))
})

it('decodes anew when a stored bin is damaged', async () => {
  const file = await clicks(12)
  await loadDecodedPreviewAudio('m', file)
  await isStored('m')
  const bin = await decodedPreviewAudioStore.get('m:bin:1')
  // Narrows the type to a bin; another kind of record fails the test.
  if (bin?.kind !== 'bin') return expect.unreachable()
  // The left channel keeps 1,000 bytes, or 500 samples, while the record still claims the 96,000
  // frames of its 2 s.
  await decodedPreviewAudioStore.save({ ...bin, left: bin.left.slice(0, 1000) })
  // Without the reset the sound in memory would hide the damage.
  resetPreviewAudio()
  expect((await loadDecodedPreviewAudio('m', file)).length).toBe(12 * TEST_RATE)
})

it('decodes a window around a time, once for equal requests', async () => {
  const file = await clicks(40)
  const options = { targetTimeSeconds: 30 }
  // The second request needs 30.5 to 32 s. Both are made before either is answered, and they must
  // share one window.
  const [window, same] = await Promise.all([
    getDecodedAudioWindow('w', file, options),
    getDecodedAudioWindow('w', file, { targetTimeSeconds: 30.5, minReadySeconds: 1.5 }),
  ])
  expect(same).toBe(window)
  expect(window.startTime).toBeGreaterThan(29)
  // The window has to begin at least 0.25 s ahead of the wanted time, but less than 1 s.
  expect(window.startTime).toBeLessThanOrEqual(29.75)
  const { buffer, startTime } = window
  expect(startTime + buffer.duration).toBeGreaterThanOrEqual(32)
  const click = startTime + firstLoud(buffer.getChannelData(0)) / TEST_RATE
  // The tolerance of 0.0001 s is just under 5 samples at 48,000 Hz.
  expect(Math.abs(click - 30)).toBeLessThan(0.0001)
})

// The film has 30 frames at 10 fps and so ends at 3 s; one time lies just behind that, the other
// far behind.
it.each([3.3, 90])('is silent at %d s of a film whose sound has ended', async (targetTimeSeconds) => {
  const warn = vi.spyOn(console, 'warn')
  onTestFinished(() => warn.mockRestore())
  const film = { width: 64, height: 64, fps: 10, frames: 30, format: 'mp4', sound: true } as const
  const options = { targetTimeSeconds, minReadySeconds: 2 }
  const window = await getDecodedAudioWindow('film', await makeTestVideo(film), options)
  const { buffer, startTime } = window
  expect(startTime).toBeLessThanOrEqual(targetTimeSeconds)
  expect(startTime + buffer.duration).toBeGreaterThanOrEqual(targetTimeSeconds + 2)
  expect(buffer.getChannelData(0).every((sample) => sample === 0)).toBe(true)
  // Silence after the end is an ordinary answer and must not be logged as a failed decode.
  expect(warn).not.toHaveBeenCalled()
})

it.each(['mp3', 'mp4'] as const)('places the sound of an %s at its time', async (format) => {
  const file =
    format === 'mp3'
      ? await makeTestSound({ seconds: 3, format })
      : await makeTestVideo({ width: 64, height: 64, fps: 10, frames: 30, format, sound: true })
  const whole = await loadDecodedPreviewAudio(format, file)
  const { buffer, startTime } = await getDecodedAudioWindow(`${format}-window`, file, {
    targetTimeSeconds: 1.9,
  })
  for (const [samples, start] of [
    [whole.getChannelData(0), 0],
    [buffer.getChannelData(0), startTime],
  ] as const) {
    // The search starts at 1.5 s of the medium, so a loud sample before that is not taken for the
    // beep at 2 s. Subtracting the start turns that time into a place in the buffer, and adding it
    // again gives media time.
    const beep = start + firstLoud(samples, (1.5 - start) * TEST_RATE) / TEST_RATE
    expect(Math.abs(beep - 2)).toBeLessThan(0.001)
  }
})

it('makes a WAV copy of a medium, finds it again and removes it', async () => {
  await createMediaRecord({
    id: 'c',
    fileName: 'a.mp4',
    mimeType: 'video/mp4',
    tags: [],
  } as unknown as MediaMetadata)
  expect(await resolvePreviewAudioUrl('c')).toBeNull()
  await startBackgroundAudioConform('c', await clicks(11))
  // Forgets the copy in memory, so the address below has to be found through the workspace.
  resetPreviewAudio()
  const url = (await resolvePreviewAudioUrl('c'))!
  const copy = await (await fetch(url)).blob()
  // A header of 44 bytes and 4 bytes a frame, for two channels of 16 bits: 2,112,044 bytes for 11
  // s.
  expect(copy).toMatchObject({ type: 'audio/wav', size: 44 + 11 * TEST_RATE * 4 })
  expect((await conformedAudio('c')).size).toBe(copy.size)
  await deletePreviewAudioConform('c', { clearMetadata: true })
  expect(await resolvePreviewAudioUrl('c')).toBeNull()
  expect((await getMedia('c'))!.previewAudioConformedAt).toBeUndefined()
})

it('ends with the session, and a decode when its medium goes', async () => {
  const file = await clicks(60)
  const cancelled = loadDecodedPreviewAudio('gone', file)
  // Keeps the rejection from counting as unhandled while the cancel is awaited; the expectation
  // below still sees it.
  cancelled.catch(() => {})
  // With the first of six bins stored, the decode is known to be under way.
  await isStored('gone:bin:0')
  await cancelSoundDecode('gone')
  await expect(cancelled).rejects.toThrow('cancelled')

  const running = loadDecodedPreviewAudio('left', file)
  // The expectation is attached before the session closes, so the rejection finds a handler.
  const ended = expect(running).rejects.toThrow('Session closed')
  await isStored('left:bin:0')
  closeSession()
  await ended
})

it('tells when a file has no sound', async () => {
  // Made without the sound option, so the film has pictures only.
  const file = await makeTestVideo({ width: 64, height: 64, fps: 10, frames: 5, format: 'mp4' })
  await expect(getDecodedAudioWindow('silent', file)).rejects.toThrow('No audio track found for media silent')
})
