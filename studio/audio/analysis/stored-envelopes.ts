/*
 * Stores lists of float levels as raw 32-bit values, one file for each pair of band and frame
 * rate, in a folder of the medium's cache. Reading and writing build the same path through
 * folderOf and fileName, and failures there are logged and not thrown.
 */
import { createLogger } from '@/base/logger'
import { mediaPath } from '@/storage/workspace/paths'
import { createCacheFileAccess, currentWorkspaceScope } from '@/storage/workspace/storage-scope'

const log = createLogger('StoredEnvelopes')

/** The frame levels of a medium's sound, kept beside it: one list a band and frame rate. */
export const storedAudioEnvelopes = {
  async get(mediaId: string, band: string, fps: number): Promise<Float32Array | null> {
    try {
      const file = await openCache().read(folderOf(mediaId, fileName(band, fps)))
      // Four bytes make one value; a file whose length is no multiple of four throws here and is
      // answered as null.
      return file && new Float32Array(await file.arrayBuffer())
    } catch (error) {
      log.debug('Stored audio levels could not be read', { mediaId }, error)
      return null
    }
  },

  async put(mediaId: string, band: string, fps: number, levels: Float32Array): Promise<void> {
    try {
      // The copy has a buffer of its own, exactly as long as the list, even when levels is a view
      // into a larger one.
      await openCache().write(folderOf(mediaId, fileName(band, fps)), new Float32Array(levels))
    } catch (error) {
      log.debug('Audio levels could not be stored', { mediaId }, error)
    }
  },

  clear: (mediaId: string): Promise<void> => openCache().remove(folderOf(mediaId), true),
}

function openCache() {
  return createCacheFileAccess(currentWorkspaceScope())
}

function folderOf(mediaId: string, ...names: string[]): string[] {
  return mediaPath(mediaId, 'cache', 'audio-levels', ...names)
}

function fileName(band: string, fps: number): string {
  return `${band}-${fps}.f32`
}
