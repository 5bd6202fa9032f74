import type { MediaLibraryStore } from '@/storage/library/media-library-store'

type Library = ReturnType<typeof MediaLibraryStore.getState>

/** The key of the text that tells why a medium is not seen, or not heard; null when all is well. */
export function mediaFault(
  { brokenMediaInfo, mediaById }: Library,
  mediaId: string | undefined,
  isSound: boolean,
): string | null {
  if (mediaId === undefined) return null
  const reason = brokenMediaInfo[mediaId]?.reason
  if (reason) return reason === 'permission_denied' ? 'media.card.locked' : 'media.card.missing'
  const media = mediaById[mediaId]
  const isPlayable = isSound ? media?.audioCodecSupported : media?.videoCodecSupported
  return isPlayable === false ? 'media.card.black' : null
}
