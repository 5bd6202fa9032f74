/*
 * Completes library records after their import: it measures colour and frame rate of videos, draws
 * thumbnails and copies private files into the workspace folder. Each job gets the file through
 * `getMediaFile` and stores what it found through the workspace records. A medium that cannot be
 * probed or drawn is logged and passed over, whereas a scope error is thrown on and ends the job.
 */
import { createLogger } from '@/base/logger'
import { libraryPorts, type ProbedMedia } from '../ports'
import type { MediaMetadata } from '../records'
import { isScopeError } from '../session'
import { mapWithConcurrency } from '../workspace/map-with-concurrency'
import { updateMedia, workspaceMediaFile, writeMediaSource } from '../workspace/media-records'
import { thumbnailSizeOf } from './media-description'
import { getMediaFile } from './media-files'
import { readMediaFile } from './read-media-file'
import { sourceNameOf, storeThumbnail } from './store-media'

const COPIES_AT_ONCE = 4

const log = createLogger('MediaLibraryService')

/** Older records lack the colour of a film or its measured frame rate. */
export async function probeMissingVideoSourceColors(
  records: readonly MediaMetadata[],
  onUpdate?: (media: MediaMetadata) => void,
): Promise<MediaMetadata[]> {
  const updated: MediaMetadata[] = []
  // One video after the other. If storing a record fails, the whole call rejects, but the records
  // before it are already stored and reported through `onUpdate`.
  for (const media of records) {
    // Null counts as known here: the video was probed and told no colour. Only undefined means
    // that nobody has looked yet.
    const isComplete = media.sourceColor !== undefined && media.fpsMeasured
    if (!media.mimeType.startsWith('video/') || isComplete) continue
    const probed = await probeVideo(media)
    if (!probed) continue
    const { file, metadata } = probed
    // Without the null, a video that tells no colour would be probed again on every run.
    const sourceColor = metadata.sourceColor ?? null
    // A video that lacked nothing but its measured frame rate keeps its thumbnail.
    const isNewlyHdr = media.sourceColor === undefined && sourceColor !== null
    const thumbnailId = isNewlyHdr ? await redrawThumbnail(media, file) : undefined
    // A probed rate of 0 leaves the old one in place, yet the rate counts as measured from now on.
    // The thumbnail's id is passed only if one was drawn, so a failed drawing does not touch the
    // present one.
    const record = await updateMedia(media.id, {
      sourceColor,
      fps: metadata.fps || media.fps,
      fpsMeasured: true,
      ...(thumbnailId && { thumbnailId }),
    })
    updated.push(record)
    onUpdate?.(record)
  }
  return updated
}

/** For media that came in without a page to draw on, as from the command line. */
export async function addThumbnail(media: MediaMetadata): Promise<MediaMetadata | undefined> {
  try {
    const file = await getMediaFile(media)
    if (!file) return undefined
    const { thumbnail } = await readMediaFile(new File([file], media.fileName), media.mimeType)
    const thumbnailId = thumbnail && (await storeThumbnail(media.id, thumbnail, 0))
    return thumbnailId ? await updateMedia(media.id, { thumbnailId }) : undefined
  } catch (error) {
    // Swallowing this one would let the caller carry on with the next medium in a scope that no
    // longer holds.
    if (isScopeError(error)) throw error
    log.warn(`No thumbnail could be drawn of ${media.id}:`, error)
    return undefined
  }
}

/** Copies media of private storage into the workspace folder, where the person finds them. */
export async function mirrorOpfsMediaToWorkspace(
  records: readonly MediaMetadata[],
): Promise<{ mirrored: number }> {
  const privateMedia = records.filter(({ storageType, opfsPath }) => storageType === 'opfs' && opfsPath)
  const results = await mapWithConcurrency(privateMedia, COPIES_AT_ONCE, async (media) => {
    // A copy that is there already is neither written again nor counted, so the job can be
    // repeated.
    if (await workspaceMediaFile(media.id, media)) return false
    const file = await getMediaFile(media)
    if (!file) return false
    await writeMediaSource(media.id, sourceNameOf(media.fileName), file)
    return true
  })
  const mirrored = results.filter(Boolean).length
  if (mirrored > 0) log.info(`Mirrored ${mirrored} OPFS media source(s) into the workspace folder`)
  return { mirrored }
}

async function probeVideo(
  media: MediaMetadata,
): Promise<{ file: File | Blob; metadata: ProbedMedia } | null> {
  try {
    const file = await getMediaFile(media)
    if (!file) return null
    const { metadata } = await libraryPorts.processMedia(file, media.mimeType, {
      generateThumbnail: false,
      fastMetadata: true,
    })
    // The record's MIME type may say video while the probe finds something else; such a medium is
    // passed over.
    return metadata.type === 'video' ? { file, metadata } : null
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn('HDR source colour probe failed:', media.id, error)
    return null
  }
}

/** The browser drew the old one without knowing its colours. */
async function redrawThumbnail(media: MediaMetadata, file: Blob): Promise<string | undefined> {
  try {
    const blob = await libraryPorts.generateThumbnail(
      new File([file], media.fileName, { type: media.mimeType }),
    )
    return blob ? await storeThumbnail(media.id, { blob, ...thumbnailSizeOf(media) }, Date.now()) : undefined
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn('HDR thumbnail regeneration failed:', media.id, error)
    return undefined
  }
}
