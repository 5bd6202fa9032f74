import { createLogger } from '@/base/logger'
import { MediaLibraryStore } from './media-library-store'

const log = createLogger('UnplacedMedia')

/** Takes what an edit brought into the library, and then did not place, out of it again. */
export async function discardUnplacedMedia(projectId: string, mediaIds: readonly string[]): Promise<void> {
  if (mediaIds.length === 0) return
  try {
    const { mediaLibraryService } = await import('./media-library-service')
    await mediaLibraryService.deleteMediaBatchFromProject(projectId, mediaIds)
    const { currentProjectId, mediaItems, replaceMediaItems } = MediaLibraryStore.getState()
    if (currentProjectId !== projectId) return
    replaceMediaItems(mediaItems.filter(({ id }) => !mediaIds.includes(id)))
  } catch (error) {
    log.warn('Media that no edit placed could not be removed', error)
  }
}
