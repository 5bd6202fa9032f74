import { graphicPorts } from '@/creation/graphics/ports'
import { documentPorts } from '@/document/load/ports'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { sceneResources } from './scene-resources'

/** The engine serves the media and scenes of a request; there is no workspace to look them up in. */
export function wireServedMedia(): void {
  documentPorts.getMediaForProject = async () => MediaLibraryStore.getState().mediaItems
  graphicPorts.readScene = sceneResources
}
