/*
 * Sends files to a worker for probing and draws thumbnails on the page. `processMedia` posts a
 * request under a fresh id and keeps its promise in `waiting`; `settle` finds it again by that id
 * when the answer comes, so several requests can run at once and finish in any order. If the
 * worker fails or is shut down, `rejectAll` ends what is still open. `generateThumbnail` uses no
 * worker and picks its way by the type of the file.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newId } from '@/base/ids'
import { reasonOf, TextError } from '@/base/text-error'
import { assertDrawable } from '@/storage/intake/svg-uses'
import { fileTypeOf } from '@/storage/library/import-file'
import { fitThumbnailSize, THUMBNAIL_QUALITY, THUMBNAIL_SIDE } from '@/storage/library/thumbnail-size'
import type { ProbedMedia } from '@/storage/ports'
import { createSessionScopedWorker } from '@/storage/workers/session-worker'
import { encodeThumbnail, makeCanvas, makeSoundCard, makeVideoThumbnail } from './media-thumbnails'

export interface ProcessedMedia {
  metadata: ProbedMedia
  thumbnail?: Blob
}

export interface MediaProcessorRequest {
  id: string
  file: Blob
  mimeType: string
  options: {
    generateThumbnail: boolean
    fastMetadata: boolean
    maxSize: number
    quality: number
    atSeconds: number
  }
}

/**
 * Errors cross as a plain `Reason`, from which the page builds a `TextError` again.
 */
export type MediaProcessorAnswer = { id: string } & ({ result: ProcessedMedia } | { error: Reason })

interface Waiting {
  resolve(result: ProcessedMedia): void
  reject(error: unknown): void
}

const waiting = new Map<string, Waiting>()

const processor = createSessionScopedWorker({
  createWorker: () => new Worker(new URL('./media-processor.worker.ts', import.meta.url), { type: 'module' }),
  setupWorker(worker) {
    worker.onmessage = (event: MessageEvent<MediaProcessorAnswer>) => settle(event.data)
    worker.onerror = () => {
      // Comes before `terminate`: it empties the map, so a cleanup that follows finds no request
      // left to reject as merely cancelled.
      rejectAll(new TextError(reasonOf('The media reader stopped.', 'errors.unreadable')))
      processor.terminate()
    }
    // For requests that are still open when the worker goes away; their promises would otherwise
    // never settle.
    return () => rejectAll(new DOMException('Media reading was cancelled', 'AbortError'))
  },
})

/** Probes a file in a worker; `fastMetadata` leaves out the times of the key frames. */
export function processMedia(
  file: Blob,
  mimeType: string,
  options: {
    generateThumbnail?: boolean
    fastMetadata?: boolean
    thumbnailMaxSize?: number
    thumbnailQuality?: number
    thumbnailTimestamp?: number
  } = {},
): Promise<ProcessedMedia> {
  const request: MediaProcessorRequest = {
    id: newId(),
    file,
    mimeType,
    options: {
      generateThumbnail: options.generateThumbnail ?? true,
      fastMetadata: options.fastMetadata ?? false,
      maxSize: options.thumbnailMaxSize ?? THUMBNAIL_SIDE,
      quality: options.thumbnailQuality ?? THUMBNAIL_QUALITY,
      atSeconds: options.thumbnailTimestamp ?? 1,
    },
  }
  return new Promise((resolve, reject) => {
    // Fetched first, so that no entry stays in the map if making the worker throws.
    const worker = processor.getWorker()
    // Has to be in place before the answer arrives, as `settle` ignores ids that it does not know.
    waiting.set(request.id, { resolve, reject })
    worker.postMessage(request)
  })
}

/** A WebP picture, made on the page; also of an SVG, which workers cannot draw. */
export async function generateThumbnail(
  file: File,
  options: { maxSize?: number; quality?: number; atSeconds?: number } = {},
): Promise<Blob> {
  const { maxSize = THUMBNAIL_SIDE, quality = THUMBNAIL_QUALITY, atSeconds = 1 } = options
  // The type is worked out from the file, since `file.type` may be empty: the tests import an SVG
  // that has only a name.
  const { mimeType } = fileTypeOf(file)
  if (mimeType.startsWith('video/')) return makeVideoThumbnail(file, { maxSize, quality, atSeconds })
  if (mimeType.startsWith('audio/')) return makeSoundCard(file.name, { maxSize, quality })
  // Checked before an address is made, so a refusal leaves nothing to revoke.
  if (mimeType === 'image/svg+xml') assertDrawable(await file.text())
  // An SVG is known by its type alone.
  const url = URL.createObjectURL(file.slice(0, file.size, mimeType))
  try {
    const picture = await loadPicture(url)
    // The longer side becomes `maxSize`: with 320, a picture of 100x50 is drawn at 320x160.
    const size = fitThumbnailSize(picture.naturalWidth, picture.naturalHeight, maxSize)
    const { canvas, context } = makeCanvas(size)
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, 0, 0, size.width, size.height)
    return await encodeThumbnail(canvas, quality)
  } finally {
    // The address keeps the file's data alive until it is revoked, so this runs on failure too.
    URL.revokeObjectURL(url)
  }
}

async function loadPicture(url: string): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.src = url
  try {
    // Waits until the picture can be drawn, and rejects for data that is no picture.
    await picture.decode()
    return picture
  } catch (error) {
    throw new TextError(reasonOf('Failed to load image', 'errors.wrongKind'), { cause: error })
  }
}

function settle(answer: MediaProcessorAnswer): void {
  const request = waiting.get(answer.id)
  // Removed before it is settled, so each request is answered once. An answer that comes after
  // `rejectAll` finds no entry and is dropped.
  waiting.delete(answer.id)
  if ('result' in answer) request?.resolve(answer.result)
  else request?.reject(new TextError(answer.error))
}

function rejectAll(error: unknown): void {
  for (const { reject } of waiting.values()) reject(error)
  waiting.clear()
}
