/*
 * Exchanges one medium of the library for another in the clips that play it, as a single history
 * command. Whatever can stop the exchange is checked first, so a refusal leaves the film as it
 * was.
 */
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { runHistoryCommand } from '@/document/core/history'
import { idsOf } from '@/editing/clips/item-ids'
import { replaceMedia, secondsBeyond } from '@/editing/clips/replace-media'
import { lockRefusal, tellRefusal } from '@/editing/refusals'
import { clipsPlaying } from '@/storage/library/media-clips'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaMetadataById, isSilentMedia } from '@/storage/library/media-lookup'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { tellBrokenMedia } from './relink'

/** Wherever the film plays it, in compound clips too. */
export async function replaceInFilm(old: MediaMetadata, replacementId: string): Promise<void> {
  const medium = getMediaMetadataById(replacementId)
  if (!medium) return
  const clips = clipsPlaying(old.id)
  const locked = lockRefusal(idsOf(clips))
  if (locked) return tellRefusal(locked)
  if (secondsBeyond(clips, medium.duration) > 0) {
    notices.warning(translate('media.card.replaceTooShort', { name: medium.fileName }))
    return
  }
  // Awaited ahead of the history command, whose callback then has all it needs at hand.
  const src = await resolveMediaUrl(medium.id)
  if (!src) {
    // The scan comes before the notice, because tellBrokenMedia reads the library's record of
    // broken media to tell a locked file from a missing one.
    await MediaLibraryStore.getState().scanMediaHealth()
    return tellBrokenMedia([medium])
  }
  const other = { ...medium, src, isSilent: isSilentMedia(medium.id) }
  runHistoryCommand('REPLACE_MEDIA', () => replaceMedia(clips, other, old.fileName))
}
