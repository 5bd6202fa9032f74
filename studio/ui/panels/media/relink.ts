import { isAbortError } from '@/base/failures'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { pickMediaFolder, showMediaFilePicker } from '@/storage/library/file-picker'
import { findLostFiles } from '@/storage/library/find-lost-files'
import { MediaFileAccessError } from '@/storage/library/import-errors'
import { listLostMedia } from '@/storage/library/media-health'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'

/** The person shows where the file is now, or allows the studio to read it again. */
export async function relinkMedia(media: MediaMetadata): Promise<void> {
  if (needsPermission(media)) {
    await allowAccess([media])
    if (!MediaLibraryStore.getState().brokenMediaInfo[media.id]) return
  }
  const [handle] = await showMediaFilePicker()
  if (!handle) return
  const { found } = await findLostFiles([media], [handle])
  await MediaLibraryStore.getState().relinkMedia(media.id, handle, { isSameFile: found.length > 0 })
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
      onClick: locateInFolder,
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

/** Walks a folder that the person chooses, with all that lies below it. */
export function locateInFolder(): Promise<void> {
  return locate(async () => [await pickMediaFolder()])
}

export function locateInFiles(): Promise<void> {
  return locate(() => showMediaFilePicker({ multiple: true }))
}

/** What other projects miss is found on the way, so that one round does for a whole disk. */
async function locate(pickPlaces: () => Promise<FileSystemHandle[]>): Promise<void> {
  try {
    const places = await pickPlaces()
    if (places.length === 0) return
    const { brokenMediaInfo, mediaItems } = MediaLibraryStore.getState()
    const missing = mediaItems.filter(({ id }) => brokenMediaInfo[id]?.reason === 'file_missing')
    const searching = listLostMedia(missing).then((lost) => findLostFiles(lost, places))
    notices.info(translate('media.relink.searching'), { until: searching.then(ignore, ignore) })
    const { found, namesakes } = await searching
    const { relinkMediaBatch, mediaById } = MediaLibraryStore.getState()
    if (found.length > 0) await relinkMediaBatch(found, { isSameFile: true })
    const asked = namesakes.filter(({ mediaId }) => mediaById[mediaId])
    if (asked.length > 0) {
      notices.warning(translate('media.relink.namesakes', { count: asked.length }), {
        description: asked.map(({ handle }) => handle.name).join(', '),
        action: { label: translate('media.relink.useNamesakes'), onClick: () => relinkMediaBatch(asked) },
        isLasting: true,
      })
    } else if (found.length === 0) notices.warning(translate('media.relink.noMatch'))
  } catch (error) {
    if (!isAbortError(error)) notices.error(errorText(error as Error))
  }
}

function ignore(): void {}
