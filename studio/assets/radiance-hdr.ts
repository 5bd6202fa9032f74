/*
 * Reads a Radiance HDR picture: the header's text lines, the resolution line, then one scanline
 * after another. Each scanline is brought to interleaved RGBE bytes, whether stored flat or in
 * runs, then turned into linear colours and handed to the downsampler. The read position is passed
 * along, as a scanline's stored length is known only once it has been read. Two line buffers serve
 * the whole picture.
 */
import { throwReaderError } from './bounded-reading'
import { EnvironmentDownsampler } from './environment-downsampler'
import {
  type ChooseSize,
  checkDecodedSize,
  checkPictureSize,
  ENVIRONMENT_LIMITS,
  type EnvironmentLimits,
} from './environment-limits'
import type { EnvironmentImage } from './records'

interface HdrHeader {
  width: number
  height: number
  isBottomUp: boolean
  /** Where the pixels start. */
  end: number
}

const LINE_FEED = 10
const LONGEST_LINE = 256
const LONGEST_RESOLUTION_LINE = 64
/** Run lengths by plane take lines of these widths. */
const RUN_LENGTH_WIDTHS = { least: 8, most: 0x7fff }

export function isRadianceHdr(bytes: Uint8Array): boolean {
  return bytes[0] === 0x23 && bytes[1] === 0x3f
}

/** Throws `ReaderError`. */
export function readRadianceHdr(
  bytes: Uint8Array,
  limits: EnvironmentLimits = ENVIRONMENT_LIMITS,
  chooseSize?: ChooseSize,
): EnvironmentImage {
  if (!isRadianceHdr(bytes)) throwReaderError('malformed', 'This is not a Radiance HDR file.')
  const { width, height, isBottomUp, end } = readHeader(bytes, limits)
  // Four bytes per pixel, and each line stands alone.
  checkDecodedSize({ width, height }, 4, 1, limits)
  const downsampler = new EnvironmentDownsampler(width, height, chooseSize)
  const scanline = new Uint8Array(width * 4)
  const colors = new Float32Array(width * 3)
  let at = end
  for (let line = 0; line < height; line++) {
    at = readScanline(bytes, at, width, scanline)
    decodeColors(scanline, colors)
    // The first stored line of a bottom-up picture of 100 lines is row 99.
    downsampler.addRow(isBottomUp ? height - 1 - line : line, colors)
  }
  return downsampler.finish()
}

function readHeader(bytes: Uint8Array, limits: EnvironmentLimits): HdrHeader {
  // One byte more than the limit, so that the line feed may come right after a header of the full
  // length.
  const most = limits.headerBytes + 1
  let format: string | undefined
  let at = 0
  for (;;) {
    const end = bytes.subarray(0, most).indexOf(LINE_FEED, at)
    if (end < 0) throwReaderError('too_large', 'The HDR file’s header is too long or unfinished.')
    // Only the first 256 bytes of a line become text, since `asciiText` spreads them as arguments.
    // The position still moves past the whole line.
    const line = asciiText(bytes.subarray(at, Math.min(end, at + LONGEST_LINE))).trim()
    at = end + 1
    if (line === '') break
    // The first format line counts; later ones are ignored, and a file with none is taken as RGBE.
    if (line.startsWith('FORMAT=')) format ??= line
  }
  if (format !== undefined && format !== 'FORMAT=32-bit_rle_rgbe') {
    throwReaderError('unsupported', 'Only RGBE HDR files are read (not XYZE).')
  }
  const end = bytes.subarray(0, at + LONGEST_RESOLUTION_LINE).indexOf(LINE_FEED, at)
  if (end < 0) throwReaderError('malformed', 'The HDR file has no resolution line.')
  const resolution = asciiText(bytes.subarray(at, end)).trim()
  // At most 9 digits keep the numbers exact. "-Y 512 +X 1024" is 1024 wide and top down.
  const match = /^([+-])Y (\d{1,9}) \+X (\d{1,9})$/.exec(resolution)
  if (!match) {
    throwReaderError('unsupported', 'Only left-to-right HDR images, top down or bottom up, are read.')
  }
  const height = Number(match[2])
  const width = Number(match[3])
  if (width === 0 || height === 0) throwReaderError('malformed', 'The HDR image has no pixels.')
  checkPictureSize({ width, height }, limits)
  return { width, height, isBottomUp: match[1] === '+', end: end + 1 }
}

function asciiText(bytes: Uint8Array): string {
  return String.fromCharCode(...bytes)
}

/** Answers where the next one starts. */
function readScanline(bytes: Uint8Array, start: number, width: number, scanline: Uint8Array): number {
  // Near the end of the file fewer than 4 bytes may come back; the marker tests then fail, and the
  // length test below refuses.
  const [first, second, high = 0, low = 0] = bytes.subarray(start, start + 4)
  const { least, most } = RUN_LENGTH_WIDTHS
  // A run-length line starts with 2, 2 and the width in two bytes: 1024 is 4, 0. Outside the
  // widths for runs the same bytes are ordinary pixels.
  if (first === 2 && second === 2 && high < 128 && width >= least && width <= most) {
    if (high * 256 + low !== width) throwReaderError('malformed', 'An HDR scanline has another width.')
    return readRunLengths(bytes, start + 4, width, scanline)
  }
  if (first === 1 && second === 1 && high === 1) {
    throwReaderError('unsupported', 'Old-style run lengths in HDR files are not read.')
  }
  const end = start + width * 4
  if (end > bytes.length) refuseEnd()
  scanline.set(bytes.subarray(start, end))
  return end
}

/** Four planes, one after the other. */
function readRunLengths(bytes: Uint8Array, start: number, width: number, scanline: Uint8Array): number {
  let at = start
  for (let plane = 0; plane < 4; plane++) {
    let x = 0
    while (x < width) {
      const count = bytes[at++] ?? refuseEnd()
      const isRun = count > 128
      const length = isRun ? count - 128 : count
      // A length of 0 would move nothing forward, and a run may not cross into the next plane.
      if (length === 0 || x + length > width) {
        throwReaderError('malformed', 'An HDR run goes past its scanline.')
      }
      // A run needs one more byte, a literal stretch as many as its length.
      if (at + (isRun ? 1 : length) > bytes.length) refuseEnd()
      for (let pixel = 0; pixel < length; pixel++) {
        // A count of 131 repeats the next byte 3 times, while a count of 3 copies 3 bytes. Planes
        // are stored apart, so each value goes to its pixel's slot for that plane.
        scanline[(x + pixel) * 4 + plane] = bytes[isRun ? at : at + pixel]!
      }
      at += isRun ? 1 : length
      x += length
    }
  }
  return at
}

function refuseEnd(): never {
  throwReaderError('malformed', 'The HDR file ends inside a scanline.')
}

/** Three mantissas share an exponent; 0 is black. */
function decodeColors(scanline: Uint8Array, colors: Float32Array): void {
  for (let pixel = 0; pixel * 4 < scanline.length; pixel++) {
    const exponent = scanline[pixel * 4 + 3]!
    // 136 is the exponent's bias of 128 plus 8, as a mantissa counts in 256ths. Mantissa 128 with
    // exponent 129 gives 128 × 2^-7 = 1.
    const scale = exponent === 0 ? 0 : 2 ** (exponent - 136)
    for (let channel = 0; channel < 3; channel++) {
      colors[pixel * 3 + channel] = scanline[pixel * 4 + channel]! * scale
    }
  }
}
