import type { Project } from '@/document/records'
import type { MediaMetadata } from '../records'
import { MediaLibraryStore } from './media-library-store'
import { setServedMediaUrl } from './media-urls'

/** Puts media that the engine serves into the library, of the given project when there is one. */
export function registerHarnessMedia(
  media: readonly { mediaId: string; url: string; metadata: MediaMetadata }[],
  project?: Pick<Project, 'id'>,
): void {
  const { currentProjectId, setCurrentProject, replaceMediaItems } = MediaLibraryStore.getState()
  if (project && currentProjectId !== project.id) setCurrentProject(project.id)
  // The latest stands first, as when they come one by one.
  const served = new Map(
    MediaLibraryStore.getState()
      .mediaItems.toReversed()
      .map((item) => [item.id, item]),
  )
  for (const { mediaId, url, metadata } of media) {
    setServedMediaUrl(mediaId, url)
    served.delete(mediaId)
    served.set(mediaId, { ...metadata, id: mediaId })
  }
  replaceMediaItems([...served.values()].toReversed())
  MediaLibraryStore.setState({ isLoading: false })
}
