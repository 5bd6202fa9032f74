/*
 * Checks which text key is chosen for a broken file, an orphaned clip, an unsupported codec and an
 * absent id.
 */
import { expect, it } from 'vitest'
import type { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaFault } from './media-fault'

/**
 * Holds just the fields that mediaFault reads, hence the cast. The broken files need no entry in
 * mediaById, because their fault is answered before it is read.
 */
const library = {
  brokenMediaInfo: { gone: { reason: 'file_missing' }, locked: { reason: 'permission_denied' } },
  orphanedClips: [{ itemId: 'clip', mediaId: 'deleted' }],
  mediaById: { prores: { videoCodecSupported: false, audioCodecSupported: true } },
} as unknown as ReturnType<typeof MediaLibraryStore.getState>

it.each([
  ['gone', false, 'media.card.missing'],
  ['deleted', false, 'media.card.missing'],
  ['locked', false, 'media.card.locked'],
  ['prores', false, 'media.card.black'],
  ['prores', true, null],
  [undefined, false, null],
])('tells what is wrong with %s (as sound: %s)', (mediaId, isSound, fault) => {
  expect(mediaFault(library, mediaId, isSound)).toBe(fault)
})
