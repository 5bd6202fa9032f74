/*
 * Imports a Lottie animation as a media file of the project and proves the result before anyone
 * uses it. The animation is first rendered as a check, then saved, then read back from storage and
 * compared by size and hash. Only after that does it appear in the library store.
 */
import type { GraphicSource } from '@quobrix/agent-core/graphics/records'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { EditGuard } from '@/base/abort-guard'
import { refuseInvalid, ToolCallError } from '@/executor/core/errors'
import { computeContentHash } from '@/storage/library/import-file'
import { importMediaFile } from '@/storage/library/import-media'
import { getMediaFile } from '@/storage/library/media-files'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { getMedia, getMediaForProject } from '@/storage/workspace/media-records'
import { renderCheckLottie } from './generated-lottie'

/** Brings an animation that the agent wrote into its project, and makes sure that it is there as it was written. */
export async function importLottieGraphic(
  { source }: { source: GraphicSource },
  { callId, scope: { projectId } }: CapabilityCall,
  guard: EditGuard,
): Promise<{ media: MediaMetadata; resourceHashes: Record<string, string> }> {
  if (source.kind !== 'lottie') refuseInvalid('Only Lottie uses the media importer.')
  // Comes before the import, so an animation that fails the check writes nothing to the project.
  const { file, resourceHashes } = await renderCheckLottie(source, guard)
  const attribution = { provider: 'Quobrix authored graphic', sourceId: callId, title: source.name }
  const { id } = await importMediaFile(file, projectId, { guard, attribution })

  // Reads the record, the project's list and the file separately, since each of them could be
  // missing by itself.
  const [media, projectMedia, stored] = await Promise.all([
    getMedia(id),
    getMediaForProject(projectId),
    getMediaFile(id),
  ])
  const isListed = projectMedia.some((known) => known.id === id)
  // A missing file has no size and so fails the last comparison as well.
  if (!media?.contentHash || !isListed || stored?.size !== file.size) {
    throw new ToolCallError('error', 'The generated graphic could not be verified in this project workspace.')
  }
  // Both the rendered file and the saved one must match the hash in the record, which also makes
  // them equal to each other.
  const hashes = await Promise.all([file, stored].map((bytes) => computeContentHash(bytes, guard.signal)))
  if (hashes.some((hash) => hash !== media.contentHash)) {
    throw new ToolCallError('error', 'The saved graphic bytes do not match the generated output.')
  }
  // The steps above wait on storage, and the edit may have been overtaken meanwhile. Nothing waits
  // between this check and the change to the store.
  guard.assertCurrent()
  MediaLibraryStore.getState().prependMediaItem(media)
  return { media, resourceHashes }
}
