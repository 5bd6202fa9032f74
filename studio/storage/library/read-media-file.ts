/*
 * Turns a picked file into a description of the medium, with a thumbnail if wanted and notes on
 * what was left out. The MIME type chooses the way: models and environments go to a separately
 * loaded reader, Lottie files to a worker, and the rest to the media probe. A file that the probe
 * or the Lottie reader cannot handle ends in a `MediaImportError`. A failed SVG or Lottie
 * thumbnail is only logged, and the import goes on without it.
 */
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { newReason, reasonOf } from '@/base/text-error'
import { type LeftOut, LeftOutNotes } from '../intake/left-out'
import type { LottieReading } from '../intake/lottie-reader'
import { linkedFilesOf } from '../intake/svg-file'
import { libraryPorts, type ProbedMedia } from '../ports'
import type { MediaMetadata } from '../records'
import { hasUnsupportedAudioCodec } from './audio-codecs'
import { MediaImportError, ofFile } from './import-errors'
import {
  describeFile,
  describeProbedFile,
  type MediaReading,
  type MediaThumbnail,
  type ReadOptions,
  thumbnailSizeOf,
} from './media-description'
import { kindOfMimeType } from './media-types'
import { fitThumbnailSize } from './thumbnail-size'

const log = createLogger('ReadMediaFile')

/** Throws a `MediaImportError`. */
export async function readMediaFile(
  file: File,
  mimeType: string,
  options: ReadOptions = {},
): Promise<MediaReading> {
  const kind = kindOfMimeType(mimeType)
  // Loaded on demand, so that other imports do not have to wait for the scene reader.
  if (kind === 'model') return (await import('./read-scene-file')).readModel(file, options)
  if (kind === 'environment') return (await import('./read-scene-file')).readEnvironment(file, mimeType)
  if (kind === 'lottie') return readLottie(file, mimeType, options)
  const { metadata, thumbnail } = await probeMediaFile(file, mimeType, options)
  const media = describeProbedFile(file, mimeType, metadata)
  return {
    file,
    media,
    thumbnail: thumbnail && { blob: thumbnail, ...thumbnailSizeOf(media) },
    hasUnsupportedCodec: hasUnsupportedAudioCodec(metadata).unsupported,
    ...(mimeType === 'image/svg+xml' && { leftOut: missingFilesOf(await file.text()) }),
  }
}

export async function probeMediaFile(
  file: File,
  mimeType: string,
  { withThumbnail = true, withKeyframes = false }: ReadOptions,
): Promise<{ metadata: ProbedMedia; thumbnail?: Blob }> {
  try {
    // Metadata is read the fast way unless the caller asks for keyframes.
    const probed = await libraryPorts.processMedia(file, mimeType, {
      generateThumbnail: withThumbnail,
      fastMetadata: !withKeyframes,
    })
    // Workers cannot draw SVG.
    const isUndrawn = withThumbnail && mimeType === 'image/svg+xml' && !probed.thumbnail
    return isUndrawn ? { ...probed, thumbnail: await drawThumbnail(file) } : probed
  } catch (error) {
    // An abort is passed on as it is, so that a cancelled import is not shown as a broken file.
    if ((error as Error).name === 'AbortError') throw error
    throw new MediaImportError('unknown', ofFile(file, reasonOf(error)), { cause: error })
  }
}

function missingFilesOf(svg: string): LeftOut[] {
  const notes = new LeftOutNotes()
  // An SVG can link to files that are not part of it; each one is noted by name.
  for (const name of linkedFilesOf(svg)) notes.add('linkedFiles', name)
  return notes.list()
}

async function drawThumbnail(file: File): Promise<Blob | undefined> {
  try {
    return (await libraryPorts.generateThumbnail(file)) ?? undefined
  } catch (error) {
    log.warn('Failed to generate SVG thumbnail on main thread:', error)
    return undefined
  }
}

async function readLottie(
  file: File,
  mimeType: string,
  { withThumbnail = true }: ReadOptions,
): Promise<MediaReading> {
  const { width, height, frameRate: fps, durationSeconds: duration, leftOut } = await openLottieFile(file)
  const media: MediaMetadata = {
    ...describeFile(file, mimeType),
    width,
    height,
    fps,
    duration,
    codec: 'lottie',
  }
  const thumbnail = withThumbnail ? await drawLottieThumbnail(file, media) : undefined
  return { file, media, thumbnail, leftOut }
}

/**
 * Gives the measures alone, without a description or a thumbnail, and fails like the import does
 * when the file is no Lottie.
 */
export async function parseLottieFile(
  file: File,
): Promise<{ width: number; height: number; fps: number; duration: number }> {
  const { width, height, frameRate, durationSeconds } = await openLottieFile(file)
  return { width, height, fps: frameRate, duration: durationSeconds }
}

async function openLottieFile(file: File): Promise<LottieReading> {
  const { MAX_LOTTIE_BYTES, readLottieInWorker } = await import('../intake/lottie-reader')
  // The size is tested first, so a file that is too large is never read into memory. It gets the
  // same error as one that the worker cannot read.
  const reading = file.size <= MAX_LOTTIE_BYTES && (await readLottieInWorker(await file.arrayBuffer()))
  if (!reading) throw new MediaImportError('unknown', ofFile(file, newReason('errors.notLottie')))
  return reading
}

async function drawLottieThumbnail(file: File, picture: Size): Promise<MediaThumbnail | undefined> {
  const size = fitThumbnailSize(picture.width, picture.height)
  const url = URL.createObjectURL(file)
  try {
    // The `await` has to stay inside the `try`: without it the `finally` would revoke the address
    // while the picture is still being drawn.
    const blob = await libraryPorts.renderLottieThumbnail(url, size.width, size.height)
    // The size given back is the one that was asked for, not one measured from the picture.
    return blob ? { blob, ...size } : undefined
  } catch (error) {
    log.warn('Failed to generate Lottie thumbnail:', error)
    return undefined
  } finally {
    URL.revokeObjectURL(url)
  }
}
