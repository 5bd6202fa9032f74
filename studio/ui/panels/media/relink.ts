import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { showMediaFilePicker } from '@/storage/library/file-picker'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'

/** The person shows where the file is now, or allows the studio to read it again. */
export async function relinkMedia(media: MediaMetadata): Promise<void> {
  const { brokenMediaInfo, relinkMedia, scanMediaHealth } = MediaLibraryStore.getState()
  if (brokenMediaInfo[media.id]?.reason === 'permission_denied') {
    const { mediaLibraryService } = await import('@/storage/library/media-library-service')
    const file = await mediaLibraryService.getMediaFile(media).catch(() => null)
    if (file) return scanMediaHealth()
  }
  const [handle] = await showMediaFilePicker()
  if (handle) await relinkMedia(media.id, handle)
}

/** Several files at once find their media by name. */
export async function relinkByName(missing: readonly MediaMetadata[]): Promise<void> {
  const handles = await showMediaFilePicker({ multiple: true })
  const pairs = missing.flatMap(({ id, fileName }) => {
    const handle = handles.find(({ name }) => name.toLowerCase() === fileName.toLowerCase())
    return handle ? [{ mediaId: id, handle }] : []
  })
  if (pairs.length > 0) await MediaLibraryStore.getState().relinkMediaBatch(pairs)
  else if (handles.length > 0) {
    notices.warning(
      translate('media.relink.noMatch', {
        defaultValue: 'None of these files has the name of a missing one.',
      }),
    )
  }
}
