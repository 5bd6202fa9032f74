/*
 * Answers each request with one message under the same id: the metadata with or without a
 * thumbnail, or the problem worked out from the error. Sound alone is looked for before video,
 * because a file with a video type may hold no picture. Metadata has to succeed, while a thumbnail
 * that fails is logged and left out. A drawing in SVG gets its size read from the text and no
 * thumbnail here.
 */
import { createLogger } from '@/base/logger'
import { reasonOf, TextError } from '@/base/text-error'
import { workerScope } from '@/base/worker-scope'
import { assertDrawable } from '@/storage/intake/svg-uses'
import type { ProbedMedia } from '@/storage/ports'
import { decodeStill, readStillHdrColor } from '../frames/decode-still'
import {
  holdsSoundAlone,
  probeSound,
  probeVideo,
  readingProblem,
  readSvgSize,
  withTimeout,
} from './media-probe'
import type { MediaProcessorAnswer, MediaProcessorRequest, ProcessedMedia } from './media-processor'
import { makePictureThumbnail, makeSoundCard, makeVideoThumbnail } from './media-thumbnails'

const VIDEO_THUMBNAIL_MS = 12_000

const log = createLogger('MediaProcessorWorker')

workerScope.addEventListener('message', async (event: MessageEvent<MediaProcessorRequest>) => {
  // Several requests can be in work at once and need not finish in order, so the id goes back with
  // the answer.
  const { id } = event.data
  let answer: MediaProcessorAnswer
  try {
    answer = { id, result: await processFile(event.data) }
  } catch (error) {
    log.warn('Could not read a media file:', error)
    answer = { id, error: readingProblem(error) }
  }
  workerScope.postMessage(answer)
})

async function processFile(request: MediaProcessorRequest): Promise<ProcessedMedia> {
  const { file, mimeType, options } = request
  const isSound = await holdsSoundAlone(file, mimeType)
  if (mimeType.startsWith('video/') && !isSound) {
    const metadata = await probeVideo(file, { keyframes: !options.fastMetadata })
    // The time limit lies inside the thumbnail step, so a film that runs into it is still answered
    // with its metadata.
    return withThumbnail(request, metadata, () =>
      withTimeout(makeVideoThumbnail(file, options), VIDEO_THUMBNAIL_MS, 'Video thumbnail generation'),
    )
  }
  if (isSound) {
    // A plain Blob has no name; its card gets an empty label.
    const name = file instanceof File ? file.name : ''
    return withThumbnail(request, await probeSound(file, file.size), () => makeSoundCard(name, options))
  }
  if (mimeType === 'image/svg+xml') {
    const svg = await file.text()
    assertDrawable(svg)
    return { metadata: { type: 'image', codec: 'svg', ...readSvgSize(svg) } }
  }
  if (mimeType.startsWith('image/')) {
    const picture = await decodeStill(file)
    try {
      const { width, height } = picture
      const metadata: ProbedMedia = {
        type: 'image',
        width,
        height,
        codec: mimeType.slice('image/'.length),
        sourceColor: await readStillHdrColor(file),
      }
      // Awaiting here keeps the bitmap open until the thumbnail has settled; finally then closes
      // it on success and failure alike.
      return await withThumbnail(request, metadata, () => makePictureThumbnail(picture, options))
    } finally {
      picture.close()
    }
  }
  throw new TextError(reasonOf(`Unsupported media type: ${mimeType}`, 'errors.unsupportedFile'))
}

/** A file without a thumbnail is still worth having. */
async function withThumbnail(
  { options }: MediaProcessorRequest,
  metadata: ProbedMedia,
  make: () => Promise<Blob>,
): Promise<ProcessedMedia> {
  if (!options.generateThumbnail) return { metadata }
  try {
    return { metadata, thumbnail: await make() }
  } catch (error) {
    log.warn(`Failed to generate ${metadata.type} thumbnail:`, error)
    return { metadata }
  }
}
