/*
 * Finds or makes the small picture of one description and keeps its path with the medium. A
 * request is answered from memory, then from the stored thumbnails, and last by decoding a frame
 * of the source, one at a time. A new path shows in the captions in memory at once, while writing
 * them to storage waits for a pause. While a medium is being analysed, no picture is made for it
 * and its captions are not written from here.
 */
import { createLogger } from '@/base/logger'
import { openSourceFrameEvidence } from '@/media/frames/source-stills'
import { updateMediaCaptions } from '@/storage/library/media-captions'
import { getMediaMetadataById, showMediaFields } from '@/storage/library/media-lookup'
import { THUMBNAIL_SIDE } from '@/storage/library/thumbnail-size'
import {
  captionIdentityOf,
  findCaptionThumbnail,
  saveCaptionThumbnail,
} from '@/storage/workspace/visual-captions'
import { encodeSceneThumbnail } from '../descriptions/frame-picture'
import { captionKey, isBeingAnalyzed } from './caption-vectors'

interface ThumbnailRequest {
  mediaId: string
  captionIndex: number
  timeSec: number
}

const SAVE_AFTER_MS = 1_500
const NEVER = new AbortController().signal

const log = createLogger('CaptionThumbnails')

/** Paths, or null for what could not be made; a medium that is being analysed gets another try. */
const thumbnails = new Map<string, Promise<string | null>>()
const pendingSaves = new Map<string, ReturnType<typeof setTimeout>>()
let lastInQueue: Promise<unknown> = Promise.resolve()

/** The stored picture of a description, made when it is first seen. */
export function ensureCaptionThumbnail(request: ThumbnailRequest): Promise<string | null> {
  const key = captionKey(request.mediaId, request.captionIndex)
  const known = thumbnails.get(key)
  if (known) return known
  const finding = findOrMake(request)
  // Entered before the search has settled, so callers that ask meanwhile share one lookup and one
  // decode.
  thumbnails.set(key, finding)
  finding.then(
    (path) => {
      // Any other null stays in the map and is the answer from then on.
      if (!path && isBeingAnalyzed(request.mediaId)) thumbnails.delete(key)
    },
    () => thumbnails.delete(key),
  )
  return finding
}

async function findOrMake(request: ThumbnailRequest): Promise<string | null> {
  const { mediaId, captionIndex } = request
  // A failed lookup counts as nothing stored, and the picture is made anew.
  const stored = await findCaptionThumbnail(mediaId, captionIndex, await captionIdentityOf(mediaId)).catch(
    () => null,
  )
  if (stored) return recordPath(request, stored)
  // One after the other: each holds a decoder.
  const making = lastInQueue.then(() => generateCaptionThumbnail(request))
  // generateCaptionThumbnail turns its errors into null, so a failure does not block the requests
  // queued behind it.
  lastInQueue = making
  return making
}

async function generateCaptionThumbnail(request: ThumbnailRequest): Promise<string | null> {
  const { mediaId, captionIndex, timeSec } = request
  try {
    const media = getMediaMetadataById(mediaId)
    if (!media || isBeingAnalyzed(mediaId)) return null
    const stills = await openSourceFrameEvidence(mediaId, media.mimeType, THUMBNAIL_SIDE, NEVER)
    try {
      const { canvas } = await stills.frame(Math.max(0, timeSec))
      const picture = await encodeSceneThumbnail(canvas)
      // Asked again because an analysis may have begun during the decoding, and the index may then
      // belong to another description.
      if (isBeingAnalyzed(mediaId)) return null
      const identity = await captionIdentityOf(mediaId)
      return recordPath(request, await saveCaptionThumbnail(mediaId, captionIndex, picture, identity))
    } finally {
      stills.dispose()
    }
  } catch (error) {
    log.warn('Lazy thumbnail generation failed', { mediaId, captionIndex, timeSec, error })
    return null
  }
}

function recordPath({ mediaId, captionIndex }: ThumbnailRequest, thumbRelPath: string): string {
  const captions = getMediaMetadataById(mediaId)?.aiCaptions
  if (!captions?.[captionIndex]) return thumbRelPath
  // The copy leaves the array that others may hold as it was, and keeps the other captions by
  // reference.
  const aiCaptions = captions.with(captionIndex, { ...captions[captionIndex], thumbRelPath })
  showMediaFields(mediaId, { aiCaptions })
  // Restarts the wait: paths recorded at 0, 1 and 2 seconds lead to one write at 3.5 seconds.
  clearTimeout(pendingSaves.get(mediaId))
  pendingSaves.set(
    mediaId,
    setTimeout(() => savePaths(mediaId), SAVE_AFTER_MS),
  )
  return thumbRelPath
}

async function savePaths(mediaId: string): Promise<void> {
  pendingSaves.delete(mediaId)
  // Read only when the timer fires, so one write carries the paths recorded during the wait.
  const captions = getMediaMetadataById(mediaId)?.aiCaptions
  if (!captions || isBeingAnalyzed(mediaId)) return
  await updateMediaCaptions(mediaId, captions).catch((error) =>
    log.warn('Persisting caption thumb pointers failed', { mediaId, error }),
  )
}
