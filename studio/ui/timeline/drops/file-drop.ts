/*
 * Joins the general import of dropped files to the media library, the current project and the
 * import of the media panel. It collects the files from the drag data, has them imported, sorts
 * them by clip type and lets a dropped video be offered as the model for the project's settings.
 */
import type { MediaClipType } from '@/document/core/new-clips'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { DroppedMedia } from '@/editing/clips/drop-planning'
import { importDroppedFiles, matchProjectToDroppedVideo } from '@/editing/clips/dropped-files'
import { ProjectMediaMatchStore } from '@/editing/interaction/project-media-match'
import { collectDroppedFiles } from '@/storage/library/file-picker'
import { probeImportFile } from '@/storage/library/import-file'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { importForPlacement } from '@/ui/panels/media/import-media'

/** Imports what was dropped from outside; null, with a notice, when nothing of it can be placed. */
export function importDrop(data: DataTransfer): Promise<DroppedMedia<MediaMetadata>[] | null> {
  // Project and library are read before the import starts, so the types handed on below are those
  // of the library as it was at the drop.
  const projectId = CurrentProjectStore.getState().currentProject?.id
  const { mediaItems } = MediaLibraryStore.getState()
  return importDroppedFiles({
    dropped: collectDroppedFiles(data),
    importHandles: importForPlacement,
    mediaTypeOf: ({ mimeType }) => clipTypeOf(mimeType),
    matchProject: (entries) =>
      matchProjectToDroppedVideo({
        entries,
        libraryTypes: projectId ? mediaItems.map(({ mimeType }) => mimeType) : null,
        readVideo: async (file) => (await probeImportFile(file)).metadata,
        offerMatch: (video) => ProjectMediaMatchStore.getState().requestProjectMediaMatch(projectId!, video),
      }),
  })
}

/**
 * An environment has no clip type and gives null; other kinds pass unchanged.
 */
function clipTypeOf(mimeType: string): MediaClipType | null {
  const kind = kindOfMimeType(mimeType)
  return kind === 'environment' ? null : kind
}
