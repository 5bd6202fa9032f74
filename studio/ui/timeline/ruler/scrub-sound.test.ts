/*
 * Checks that fast scrubbing neither piles up decoding nor plays sounds that are out of date.
 * Decoding and the player are replaced, and the test itself decides when a decoded window arrives.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { endScrubSound, hearFrame } from './scrub-sound'

/**
 * The mocks below are moved above the imports, so what they use has to be hoisted with them.
 */
const decodeWindow = vi.hoisted(() => vi.fn())
const playGrain = vi.hoisted(() => vi.fn())

vi.mock('@/audio/decode/preview-audio', () => ({ getDecodedAudioWindow: decodeWindow }))
vi.mock('@/storage/library/media-urls', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  resolveMediaUrl: async () => 'blob:film',
}))
// Only the player is replaced; the choice of the source stays the real one.
vi.mock('@/audio/playback/scrub-player', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  createScrubPlayer: () => ({ scrub: playGrain, stop() {} }),
}))

afterEach(endScrubSound)

it('decodes one stretch at a time, however fast the playhead moves, and plays where it stops', async () => {
  fillTimeline({ items: [makeClip('film', 'V1', 0, 300)] })
  MediaLibraryStore.getState().replaceMediaItems([
    { id: 'media', duration: 10, mimeType: 'video/mp4', audioCodec: 'aac' } as MediaMetadata,
  ])
  // Holds the resolver of the newest request.
  let answer = (_window: object) => {}
  decodeWindow.mockImplementation(() => new Promise((resolve) => (answer = resolve)))
  // Frame 30 starts decoding. The 30 calls after it only replace the frame that waits.
  for (let frame = 30; frame <= 60; frame++) void hearFrame(frame)
  await vi.waitFor(() => expect(decodeWindow).toHaveBeenCalled())
  // Frame 30 is no longer the newest, so its window is dropped unheard and frame 60 is asked for.
  answer({ buffer: {}, startTime: 0 })
  await vi.waitFor(() => expect(decodeWindow).toHaveBeenCalledTimes(2))
  expect(playGrain).not.toHaveBeenCalled()
  answer({ buffer: {}, startTime: 1 })
  await vi.waitFor(() => expect(playGrain).toHaveBeenCalledWith(expect.objectContaining({ timeSeconds: 2 })))
  expect(decodeWindow).toHaveBeenCalledTimes(2)
})
