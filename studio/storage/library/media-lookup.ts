/*
 * Looks up media by id in the library store. Plain functions read the state as it is at the call,
 * while the `use` functions go through `useStore` with a selector. File contents come from the
 * media library service instead, which is imported only when a file is asked for.
 */
import { useStore } from '@/base/use-store'
import type { MediaMetadata } from '../records'
import { MediaFileAccessError } from './import-errors'
import { MediaLibraryStore } from './media-library-store'
import { audioCodecOf } from './post-import'

function getMediaById(): Readonly<Record<string, MediaMetadata>> {
  return MediaLibraryStore.getState().mediaById
}

export function getMediaMetadataById(id: string | undefined): MediaMetadata | undefined {
  return id === undefined ? undefined : getMediaById()[id]
}

/** Shows what was written to the record of a medium; one that has left the library stays away. */
export function showMediaFields(id: string, fields: Partial<MediaMetadata>): void {
  const { mediaItems, replaceMediaItems } = MediaLibraryStore.getState()
  // The changed record is a new object and the others keep their identity; an id that is not in
  // the list adds nothing.
  replaceMediaItems(mediaItems.map((media) => (media.id === id ? { ...media, ...fields } : media)))
}

export function useMediaMetadataById(id: string | undefined): MediaMetadata | undefined {
  return useStore(MediaLibraryStore, ({ mediaById }) => (id === undefined ? undefined : mediaById[id]))
}

export function useBrokenMediaIds(): string[] {
  return useStore(MediaLibraryStore, ({ brokenMediaIds }) => brokenMediaIds)
}

/** Nothing for a medium without sound. */
export function getMediaAudioCodecById(id: string | undefined): string | undefined {
  return audioCodecOf(getMediaMetadataById(id))
}

/**
 * An unknown id gives false, so that a missing record does not pass for silence. A picture has no
 * audio codec and therefore counts as silent.
 */
export function isSilentMedia(id: string): boolean {
  return getMediaMetadataById(id) !== undefined && getMediaAudioCodecById(id) === undefined
}

export async function getMediaFileById(id: string): Promise<File | Blob | null> {
  const { mediaLibraryService } = await import('./media-library-service')
  return mediaLibraryService.getMediaFile(id)
}

/** Null when the file cannot be read or must be relinked. */
export async function assetSourceBytes(mediaId: string): Promise<ArrayBuffer | null> {
  try {
    return (await (await getMediaFileById(mediaId))?.arrayBuffer()) ?? null
  } catch (error) {
    // Browsers report refused or vanished files as a `DOMException`. Errors of other kinds go on
    // to the caller.
    if (error instanceof MediaFileAccessError || error instanceof DOMException) return null
    throw error
  }
}
