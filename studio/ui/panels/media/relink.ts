import { isSameName } from '@/base/names'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { showMediaFilePicker } from '@/storage/library/file-picker'
import { MediaFileAccessError } from '@/storage/library/import-errors'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'

/** The person shows where the file is now, or allows the studio to read it again. */
export async function relinkMedia(media: MediaMetadata): Promise<void> {
  if (needsPermission(media)) {
    await allowAccess([media])
    if (!MediaLibraryStore.getState().brokenMediaInfo[media.id]) return
  }
  const [handle] = await showMediaFilePicker()
  if (handle) await MediaLibraryStore.getState().relinkMedia(media.id, handle)
}

/** The file is where it was, but the browser wants to ask the person before it is read again. */
export function needsPermission({ id }: MediaMetadata): boolean {
  return MediaLibraryStore.getState().brokenMediaInfo[id]?.reason === 'permission_denied'
}

/** Says which files cannot be read, and leads to where that is mended. */
export function tellBrokenMedia(broken: readonly MediaMetadata[]): void {
  const namesOf = (media: typeof broken) => media.map(({ fileName }) => fileName).join(', ')
  const locked = broken.filter(needsPermission)
  if (locked.length > 0) {
    notices.warning(translate('media.relink.locked', { count: locked.length }), {
      description: namesOf(locked),
      action: { label: translate('media.relink.allowAll'), onClick: () => allowAccess(locked) },
      until: mended(locked),
    })
  }
  const missing = broken.filter((media) => !needsPermission(media))
  if (missing.length === 0) return
  notices.warning(translate('media.relink.missing', { count: missing.length }), {
    description: namesOf(missing),
    action: {
      label: translate('media.relink.locateAll'),
      onClick: () => EditorLayoutStore.getState().showPanelTab('media'),
    },
    until: mended(missing),
  })
}

/** None of them is known as broken any more, or the project has closed. */
function mended(media: readonly MediaMetadata[]): Promise<void> {
  return libraryReaches(({ brokenMediaInfo }) => media.every(({ id }) => !brokenMediaInfo[id]))
}

/** The next change after which the library is so. */
export function libraryReaches(
  isReached: (library: ReturnType<typeof MediaLibraryStore.getState>) => boolean,
): Promise<void> {
  return new Promise((resolve) => {
    const unsubscribe = MediaLibraryStore.subscribe((library) => {
      if (!isReached(library)) return
      unsubscribe()
      resolve()
    })
  })
}

/** The browser asks; its answer may hold for all files at once. A refusal ends the questions. */
export async function allowAccess(media: readonly MediaMetadata[]): Promise<void> {
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  for (const item of media) {
    try {
      await mediaLibraryService.getMediaFile(item)
    } catch (error) {
      if (!(error instanceof MediaFileAccessError) || error.code !== 'file_missing') break
    }
  }
  await MediaLibraryStore.getState().scanMediaHealth()
}

/** Several files at once find their media by name. */
export async function relinkByName(missing: readonly MediaMetadata[]): Promise<void> {
  const handles = await showMediaFilePicker({ multiple: true })
  const pairs = missing.flatMap(({ id, fileName }) => {
    const handle = handles.find(({ name }) => isSameName(name, fileName))
    return handle ? [{ mediaId: id, handle }] : []
  })
  if (pairs.length > 0) await MediaLibraryStore.getState().relinkMediaBatch(pairs)
  else if (handles.length > 0) {
    notices.warning(translate('media.relink.noMatch'))
  }
}
