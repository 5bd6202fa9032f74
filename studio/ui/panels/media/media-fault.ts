import type { TextKey } from '@/base/translate'
import type { MediaLibraryStore } from '@/storage/library/media-library-store'

type Library = ReturnType<typeof MediaLibraryStore.getState>

/** The key of the text that tells why a medium is not seen, or not heard; null when all is well. */
export function mediaFault(library: Library, mediaId: string | undefined, isSound: boolean): TextKey | null {
  if (mediaId === undefined) return null
  const fault = fileFault(library, mediaId)
  if (fault) return fault
  if (library.orphanedClips.some((clip) => clip.mediaId === mediaId)) return 'media.card.missing'
  const media = library.mediaById[mediaId]
  const isPlayable = isSound ? media?.audioCodecSupported : media?.videoCodecSupported
  return isPlayable === false ? 'media.card.black' : null
}

/** The same for its file alone, which may be in a format that the browser can't play. */
export function fileFault({ brokenMediaInfo }: Library, mediaId: string): TextKey | null {
  const reason = brokenMediaInfo[mediaId]?.reason
  if (!reason) return null
  return reason === 'permission_denied' ? 'media.card.locked' : 'media.card.missing'
}
