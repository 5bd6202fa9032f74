import type { EditGuard } from '@/base/abort-guard'
import { addMediaLinks } from '../workspace/media-links'
import { getMedia, getMediaForProject } from '../workspace/media-records'
import {
  deleteMedia,
  deleteMediaBatch,
  deleteMediaBatchFromProject,
  deleteMediaFromProject,
  deleteUnusedFiles,
} from './delete-media'
import { fetchMediaFromUrl, importLottieFromUrl } from './download-media'
import {
  importGeneratedAudio,
  importGeneratedImage,
  importGeneratedVideo,
  importRecordedAudio,
} from './generated-media'
import { importHandle, importMediaFile } from './import-media'
import { updateMediaCaptions } from './media-captions'
import { getMediaFile } from './media-files'
import { addThumbnail, mirrorOpfsMediaToWorkspace, probeMissingVideoSourceColors } from './media-upkeep'
import { groupPickedFiles } from './picked-imports'
import { parseLottieFile } from './read-media-file'
import { moveLinks, relinkMediaHandle } from './relink-media'
import { clearThumbnailCache, getThumbnailBlobUrl, prefetchThumbnails } from './thumbnail-urls'

/** The library's work; load it on first use. */
export const mediaLibraryService = {
  importMediaFile,
  importHandle,
  groupPickedFiles,
  importGeneratedImage,
  importGeneratedVideo,
  importGeneratedAudio,
  importRecordedAudio,
  fetchMediaFromUrl,
  importLottieFromUrl,
  parseLottieFile,
  getMedia,
  getMediaForProject,
  getMediaFile,
  /** Makes an existing asset part of another project. */
  addMediaToProject: (projectId: string, mediaId: string, guard?: EditGuard): Promise<void> =>
    addMediaLinks(projectId, [mediaId], guard),
  moveLinks,
  relinkMediaHandle,
  deleteMedia,
  deleteMediaBatch,
  deleteMediaFromProject,
  deleteMediaBatchFromProject,
  deleteUnusedFiles,
  updateMediaCaptions,
  probeMissingVideoSourceColors,
  addThumbnail,
  mirrorOpfsMediaToWorkspace,
  getThumbnailBlobUrl,
  prefetchThumbnails,
  clearThumbnailCache,
}
