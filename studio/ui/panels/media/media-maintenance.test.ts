/*
 * These tests run the maintenance actions against mocked caches, storage and thumbnail generator,
 * then check the summaries they answer and the messages made from them. Which medium fails or
 * lacks a file is decided inside each test by the shared mock functions. The media are three plain
 * records, so the expected counts can be followed by hand.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import type { MediaMetadata } from '@/storage/records'
import { clearMediaCaches, maintenanceOutcomeMessage, regenerateThumbnails } from './media-maintenance'

const done = async () => {}
/**
 * Vitest lifts `vi.mock` above the imports, so the mock functions that the tests steer later are
 * created in `vi.hoisted`, which runs early too.
 */
const clearFilmstrip = vi.hoisted(() => vi.fn())
const storage = vi.hoisted(() => ({ getMediaFile: vi.fn(), saveThumbnail: vi.fn(), updateMedia: vi.fn() }))

vi.mock('@/storage/workspace/preview-audio-records', () => ({ deleteDecodedPreviewAudio: done }))
vi.mock('@/audio/decode/preview-audio', () => ({ deletePreviewAudioConform: done }))
vi.mock('@/audio/decode/media-caches', () => ({ resetMediaCaches() {} }))
vi.mock('@/media/frames/animated-images', () => ({ gifFrameCache: { clearMedia: done } }))
vi.mock('@/media/filmstrip/filmstrip-service', () => ({ filmstripService: { clearMedia: clearFilmstrip } }))
vi.mock('@/media/waveform/waveform-service', () => ({ waveformService: { clearMedia: done } }))
vi.mock('@/storage/library/media-library-service', () => ({
  mediaLibraryService: { getMediaFile: storage.getMediaFile, clearThumbnailCache() {} },
}))
// Only the two writers are replaced. `store-media` is not mocked, so a thumbnail passes through it
// before it reaches `saveThumbnail` here.
vi.mock('@/storage/workspace/media-records', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  saveThumbnail: storage.saveThumbnail,
  updateMedia: storage.updateMedia,
}))

const media = ['a', 'b', 'c'].map(
  (id) => ({ id, fileName: `${id}.mp4`, mimeType: 'video/mp4' }) as MediaMetadata,
)

beforeEach(() => {
  // Another test file in this process may have loaded the real ones after its end.
  vi.resetModules()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

test('one cache that stays fails its medium alone', async () => {
  // One rejected removal out of five is enough for b to count as failed, while a and c still
  // succeed.
  clearFilmstrip.mockImplementation(async (id: string) => {
    if (id === 'b') throw new Error('In use')
  })
  expect(await clearMediaCaches(media)).toEqual({ total: 3, succeeded: 2, failed: 1, failedItems: ['b.mp4'] })
})

test('thumbnails are drawn one by one; media without a file keep theirs and are named', async () => {
  storage.getMediaFile.mockImplementation(async ({ id }) => (id === 'a' ? null : new Blob([id])))
  libraryPorts.generateThumbnail = async () => new Blob(['picture'])
  MediaLibraryStore.setState({ loadMediaItems: done })
  const progress = vi.fn()
  const summary = await regenerateThumbnails(media, progress)
  expect(summary).toMatchObject({ total: 2, succeeded: 2, missingItems: ['a.mp4'] })
  expect(maintenanceOutcomeMessage('Renew', summary).message).toContain('a.mp4')
  // The missing a comes first, so it has already left the total when b reports: 3 - 1 = 2. Were it
  // last, the first two calls would carry 3.
  expect(progress.mock.calls).toEqual([
    [1, 2],
    [2, 2],
  ])
  // Nothing is saved for a, so the first saved record is that of b.
  const saved = storage.saveThumbnail.mock.calls[0]![0]
  expect(saved).toMatchObject({ mediaId: 'b', timestamp: 1, width: 320, height: 180 })
  expect(storage.updateMedia).toHaveBeenCalledWith('b', { thumbnailId: saved.id })
})

test.each([
  [0, [], 'success', 'No media needed updating.'],
  [2, [], 'success', 'Clear: 2 items done.'],
  [1, ['a.mp4'], 'error', 'Clear: 1 item failed: a.mp4'],
  [2, ['a.mp4'], 'error', 'Clear: 1 of 2 done. Failed: a.mp4'],
])('tells the outcome of %i media with failures %j', (total, failedItems, tone, message) => {
  const failed = failedItems.length
  const summary = { total, succeeded: total - failed, failed, failedItems }
  expect(maintenanceOutcomeMessage('Clear', summary)).toEqual({ tone, message })
})
