import type { Project } from '@/document/records'
import type { MediaMetadata } from '../records'
import { MediaLibraryStore } from './media-library-store'
import { setServedMediaUrl } from './media-urls'

/** Puts media that the engine serves into the library, of the given project when there is one. */
export function registerHarnessMedia(
  media: readonly { mediaId: string; url: string; metadata: MediaMetadata }[],
  project?: Pick<Project, 'id'>,
): void {
  const library = MediaLibraryStore.getState()
  if (project && library.currentProjectId !== project.id) library.setCurrentProject(project.id)
  for (const { mediaId, url, metadata } of media) {
    setServedMediaUrl(mediaId, url)
    library.prependMediaItem({ ...metadata, id: mediaId })
  }
  MediaLibraryStore.setState({ isLoading: false })
}
