/*
 * Reads an environment picture from bytes in either format and answers with the image, facts about
 * the file and, if asked for, a thumbnail. Size and format are tested before decoding, and errors
 * thrown by the decoders become refusals, so callers only look at `ok`.
 */
import { newReason, reasonOf } from '@/base/text-error'
import { ENVIRONMENT_LIMITS, type EnvironmentLimits } from './environment-limits'
import { isOpenExr } from './exr-header'
import { srgbByteTable } from './half-float'
import { readOpenExr } from './open-exr'
import { isRadianceHdr, readRadianceHdr } from './radiance-hdr'
import type { EnvironmentImage, ReadRefusal } from './records'
import { refusalOf } from './refusal'

export type EnvironmentReading =
  | {
      ok: true
      image: EnvironmentImage
      /** The size is that of the file. */
      metadata: { format: 'hdr' | 'exr'; width: number; height: number; peak: number; mean: number }
      thumbnail?: Uint8Array
    }
  | ReadRefusal

/**
 * The thumbnail has this size whatever the picture's own proportions, so one that is not 2:1 is
 * stretched.
 */
const WIDTH = 640

const HEIGHT = 320

/** On the calling thread; never throws. */
export function readEnvironmentFile(
  bytes: Uint8Array,
  { thumbnail = false }: { thumbnail?: boolean } = {},
  limits: EnvironmentLimits = ENVIRONMENT_LIMITS,
): EnvironmentReading {
  if (bytes.length > limits.fileBytes) {
    return {
      ok: false,
      code: 'too_large',
      ...reasonOf('Environment files may be at most 256 MiB.', 'errors.largeHdr'),
    }
  }
  // Told by the content, as no file name gets here.
  const format = isRadianceHdr(bytes) ? 'hdr' : isOpenExr(bytes) ? 'exr' : null
  if (!format) {
    return { ok: false, code: 'malformed', ...newReason('errors.notPanorama') }
  }
  try {
    const image = format === 'hdr' ? readRadianceHdr(bytes, limits) : readOpenExr(bytes, limits)
    // The image itself may be smaller, having gone through a downsampler.
    const { sourceWidth: width, sourceHeight: height, peak, mean } = image
    return {
      ok: true,
      image,
      metadata: { format, width, height, peak, mean },
      ...(thumbnail && { thumbnail: encodeThumbnail(image) }),
    }
  } catch (error) {
    return refusalOf(error, 'The environment file could not be read.')
  }
}

/** 640 × 320 px of RGBA bytes; light above white is cut off. */
function encodeThumbnail({ width, height, data }: EnvironmentImage): Uint8Array {
  const byteOf = srgbByteTable()
  // Filling with 255 makes the thumbnail opaque, as the loop writes only the three colours.
  const pixels = new Uint8Array(WIDTH * HEIGHT * 4).fill(255)
  for (let row = 0; row < HEIGHT; row++) {
    // Samples at the middle of each thumbnail row: with 1024 source rows, row 0 takes 0.5 × 1024 /
    // 320 = 1.6, so source row 1.
    const sourceRow = Math.min(height - 1, Math.floor(((row + 0.5) * height) / HEIGHT))
    for (let column = 0; column < WIDTH; column++) {
      const sourceColumn = Math.min(width - 1, Math.floor(((column + 0.5) * width) / WIDTH))
      const source = (sourceRow * width + sourceColumn) * 4
      const target = (row * WIDTH + column) * 4
      for (let channel = 0; channel < 3; channel++) {
        // The stored value itself is the index into the table, so no float is computed per pixel.
        pixels[target + channel] = byteOf[data[source + channel]!]!
      }
    }
  }
  return pixels
}
