import { documentPorts } from '@/document/load/ports'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

/** The engine serves the media of a request; there is no workspace to look them up in. */
export function wireServedMedia(): void {
  documentPorts.getMediaForProject = async () => MediaLibraryStore.getState().mediaItems
}
