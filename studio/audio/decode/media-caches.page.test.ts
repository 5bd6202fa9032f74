import { afterEach, expect, it } from 'vitest'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { closeSession } from '@/storage/session'
import { createMediaRecord, getMedia } from '@/storage/workspace/media-records'
import { decodedPreviewAudioStore, previewAudioFile } from '@/storage/workspace/preview-audio-records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { readAudioAnalysis } from '../analysis/track-analysis'
import { sine, soundFileUrl } from '../signals-fixture'
import { decodedMediaAudio, playedSamples } from './decoded-media'
import { deleteDerivedMedia, releaseMediaCaches, resetMediaCaches } from './media-caches'
import { startBackgroundAudioConform } from './preview-audio'

afterEach(closeSession)

it('decodes and measures a medium, and forgets and removes what was made of it', async () => {
  await openTestWorkspace()
  const record = { id: 'm', fileName: 'a.wav', mimeType: 'audio/wav', tags: [] } as unknown as MediaMetadata
  await createMediaRecord(record)
  const file = await (await fetch(soundFileUrl([sine(500, -6, 2, 44_100)], 44_100))).blob()
  mediaBlobUrls.acquire('m', file)

  const sound = (await decodedMediaAudio('m'))!
  expect(sound).toMatchObject({ sampleRate: 44_100, numberOfChannels: 1, duration: 2 })
  expect(await decodedMediaAudio('m')).toBe(sound)
  expect((await playedSamples('m', 0.5, 1))!.samples.length).toBe(48_000)
  await expect(decodedMediaAudio('m', AbortSignal.abort(new Error('enough')))).rejects.toThrow('enough')

  const { loudness, channels } = await readAudioAnalysis('m')
  expect([channels, loudness.durationSeconds, loudness.samplePeakDbfs]).toEqual([1, 2, expect.closeTo(-6, 1)])

  releaseMediaCaches(['m'])
  expect(await decodedMediaAudio('m')).not.toBe(sound)
  resetMediaCaches()

  await startBackgroundAudioConform('m', file)
  expect(await previewAudioFile.exists('m')).toBe(true)
  await deleteDerivedMedia((await getMedia('m'))!, { clearMetadata: true })
  expect(await previewAudioFile.exists('m')).toBe(false)
  expect(await decodedPreviewAudioStore.get('m:bin:0')).toBeNull()
  expect((await getMedia('m'))!.previewAudioConformedAt).toBeUndefined()

  mediaBlobUrls.invalidate('m')
  mediaBlobUrls.acquire('m', await (await fetch(soundFileUrl([sine(500, -6, 1, 44_100)], 44_100))).blob())
  expect((await readAudioAnalysis('m')).loudness.durationSeconds).toBe(1)
})
