/*
 * Takes one generated medium through decoding, measuring, analysis and the making of a preview
 * copy, against a test workspace in a real page. It then deletes what was derived and checks that
 * storage is empty of it. Last, another file takes the same id, and its results must not show
 * anything of the first.
 */
import { afterEach, expect, it } from 'vitest'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { closeSession } from '@/storage/session'
import { createMediaRecord, getMedia } from '@/storage/workspace/media-records'
import { decodedPreviewAudioStore, previewAudioFile } from '@/storage/workspace/preview-audio-records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { measureMediaHit, summarizeMediaSound } from '../analysis/heard-sound'
import { readAudioAnalysis } from '../analysis/track-analysis'
import { sine, soundFileUrl } from '../signals-fixture'
import { decodeMediaStretch, playedSamples } from './decoded-media'
import { deleteDerivedMedia, releaseMediaCaches, resetMediaCaches } from './media-caches'
import { startBackgroundAudioConform } from './preview-audio'

afterEach(closeSession)

it('decodes and measures a medium, and forgets and removes what was made of it', async () => {
  await openTestWorkspace()
  const record = { id: 'm', fileName: 'a.wav', mimeType: 'audio/wav', tags: [] } as unknown as MediaMetadata
  await createMediaRecord(record)
  const file = await (await fetch(soundFileUrl([sine(500, -6, 2, 44_100)], 44_100))).blob()
  mediaBlobUrls.acquire('m', file)

  // The range runs past the 2 s of sound, so the stretch ends with the file: 2 - 0.5 = 1.5 s, or
  // 66,150 samples at 44,100 Hz.
  const part = { start: 0.5, end: 9 }
  const stretch = (await decodeMediaStretch('m', part, new AbortController().signal))!
  expect(stretch).toMatchObject({ sampleRate: 44_100, channels: [{ length: 1.5 * 44_100 }] })
  expect((await playedSamples('m', 0.5, 1))!.samples.length).toBe(48_000)
  // A signal that is already aborted rejects with its own reason.
  await expect(decodeMediaStretch('m', part, AbortSignal.abort(new Error('enough')))).rejects.toThrow(
    'enough',
  )
  // An endless range is allowed; the heard end is still the 2 s of the file.
  const whole = { startSeconds: 0, endSeconds: Number.POSITIVE_INFINITY }
  expect((await measureMediaHit('m', whole))!.heard!.endSeconds).toBe(2)
  // This range begins after the sound has ended, which gives null, not an error.
  expect(await measureMediaHit('m', { startSeconds: 3, endSeconds: 4 })).toBeNull()
  const levels = { silenceDb: -40, minSilenceSeconds: 0.3 }
  expect(
    await summarizeMediaSound(
      'm',
      { startSeconds: 0.5, endSeconds: 1 },
      levels,
      new AbortController().signal,
    ),
  ).toMatchObject({ durationSeconds: 0.5, peakDb: -6, soundStartSeconds: 0.5, soundEndSeconds: 1 })

  const { loudness, channels } = await readAudioAnalysis('m')
  expect([channels, loudness.durationSeconds, loudness.samplePeakDbfs]).toEqual([1, 2, expect.closeTo(-6, 1)])

  releaseMediaCaches(['m'])
  resetMediaCaches()

  await startBackgroundAudioConform('m', file)
  expect(await previewAudioFile.exists('m')).toBe(true)
  // The record is read again, since the one made at the top knows nothing of the copy made since.
  await deleteDerivedMedia((await getMedia('m'))!, { clearMetadata: true })
  expect(await previewAudioFile.exists('m')).toBe(false)
  expect(await decodedPreviewAudioStore.get('m:bin:0')).toBeNull()
  expect((await getMedia('m'))!.previewAudioConformedAt).toBeUndefined()

  // Same id, but a file of 1 s: an answer of 2 below would come from a measure kept of the old
  // file.
  mediaBlobUrls.invalidate('m')
  mediaBlobUrls.acquire('m', await (await fetch(soundFileUrl([sine(500, -6, 1, 44_100)], 44_100))).blob())
  expect((await readAudioAnalysis('m')).loudness.durationSeconds).toBe(1)
  expect((await measureMediaHit('m', whole))!.heard!.endSeconds).toBe(1)
})
