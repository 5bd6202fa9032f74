import type { Size } from '@/base/geometry'
import { throwReaderError } from './bounded-reading'

const MIB = 1024 * 1024

export const ENVIRONMENT_LIMITS = {
  fileBytes: 256 * MIB,
  headerBytes: MIB,
  /** What one picture may decode to, line by line. */
  readBytes: 4096 * MIB,
  /** px, as `pixels`. */
  edge: 32_768,
  pixels: 512 * MIB,
  exrChannels: 64,
  exrAttributes: 256,
}

export type EnvironmentLimits = typeof ENVIRONMENT_LIMITS

/** The size of the result for the size of the file; it may throw to end the read. */
export type ChooseSize = (sourceWidth: number, sourceHeight: number) => Size

export function checkPictureSize({ width, height }: Size, { edge, pixels }: EnvironmentLimits): void {
  if (Math.max(width, height) > edge || width * height > pixels) {
    throwReaderError('too_large', `HDR images may be at most ${edge} pixels a side.`)
  }
}

/** All lines together, and the two blocks that are in memory at a time. */
export function checkDecodedSize(
  { width, height }: Size,
  bytesPerPixel: number,
  linesPerBlock: number,
  { readBytes }: EnvironmentLimits,
): void {
  if (width * (height + 2 * linesPerBlock) * bytesPerPixel > readBytes) {
    throwReaderError('too_large', 'The image decodes to more data than the editor reads.')
  }
}
