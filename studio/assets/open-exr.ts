/*
 * Decodes a scanline EXR picture row by row into a downsampler, so the full picture is never held
 * as floats. The header gives two windows: the stored pixels and the frame to be shown, which may
 * lie differently; rows and columns are shifted from one to the other and cut at the frame. The
 * offset table is checked as a whole before the first block is decoded. Channel readers are chosen
 * once and then applied to each line.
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
import { ExrBlockDecoder } from './exr-blocks'
import { type ExrChannel, type ExrHeader, readExrHeader } from './exr-header'
import { halfFloatTable } from './half-float'
import type { EnvironmentImage } from './records'

interface Block {
  firstLine: number
  data: Uint8Array
}

/** Reads one pixel's value of a channel out of a line. */
type ReadChannel = (line: DataView, x: number) => number

/** Scanline pictures, uncompressed, in run lengths or zipped; throws `ReaderError`. */
export function readOpenExr(
  bytes: Uint8Array,
  limits: EnvironmentLimits = ENVIRONMENT_LIMITS,
  chooseSize?: ChooseSize,
): EnvironmentImage {
  const header = readExrHeader(bytes, limits)
  const { frame, pixels, channels, linesPerBlock } = header
  const { width, height } = pixels
  const bytesPerPixel = channels.reduce((sum, channel) => sum + channel.bytes, 0)
  // Both windows need the check: the pixels size the decoded blocks, while the frame sizes the
  // colour row and the downsampler.
  for (const window of [pixels, frame]) {
    checkPictureSize(window, limits)
    checkDecodedSize(window, bytesPerPixel, linesPerBlock, limits)
  }
  const readColor = colorReaders(channels, width)
  const blocks = listBlocks(bytes, header)
  const downsampler = new EnvironmentDownsampler(frame.width, frame.height, chooseSize)
  const lineBytes = width * bytesPerPixel
  // The size of the largest block that can occur; a picture lower than one block needs only its
  // own height.
  const decoder = new ExrBlockDecoder(header.compression, lineBytes * Math.min(linesPerBlock, height))
  // What the file does not hold of the frame stays black.
  const colors = new Float32Array(frame.width * 3)
  // Column x of the pixels is column x + shift of the frame. With pixels from -10 and a frame from
  // 0 the shift is -10, so reading starts at x = 10, which lands in frame column 0.
  const shift = pixels.left - frame.left
  const [start, end] = [Math.max(0, -shift), Math.min(width, frame.width - shift)]
  for (const { firstLine, data } of blocks) {
    const lines = Math.min(linesPerBlock, height - firstLine)
    const decoded = decoder.decode(data, lines * lineBytes)
    for (let line = 0; line < lines; line++) {
      const row = pixels.top + firstLine + line - frame.top
      // The block is decoded as a whole, but its lines above or below the frame are dropped.
      if (row < 0 || row >= frame.height) continue
      const view = new DataView(decoded.buffer, decoded.byteOffset + line * lineBytes, lineBytes)
      for (let x = start; x < end; x++) {
        const at = (x + shift) * 3
        // `colors` is reused for each row without clearing. That works because each row writes the
        // same columns, start to end, and the rest keep their zeros.
        for (let channel = 0; channel < 3; channel++) colors[at + channel] = readColor[channel]!(view, x)
      }
      downsampler.addRow(row, colors)
    }
  }
  return downsampler.finish()
}

/** Every block once, in the order of the offset table. */
function listBlocks(bytes: Uint8Array, { pixels: { height, top }, linesPerBlock, end }: ExrHeader): Block[] {
  const count = Math.ceil(height / linesPerBlock)
  // The table begins where the header ends and takes 8 bytes per block, so no block may start
  // before `tableEnd`.
  const tableEnd = end + count * 8
  if (tableEnd > bytes.length) {
    throwReaderError('malformed', 'The EXR file ends inside its offset table.')
  }
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const met = new Uint8Array(count)
  const blocks: Block[] = []
  let total = 0
  for (let entry = 0; entry < count; entry++) {
    const offset = view.getUint32(end + entry * 8, true)
    // Offsets have 64 bits, read here as two halves; one with a high half set lies beyond 4 GiB.
    const isFar = view.getUint32(end + entry * 8 + 4, true) !== 0
    // The 8 bytes are the block's own head, its first line and data size, which must lie in the
    // file before they are read.
    if (isFar || offset < tableEnd || offset + 8 > bytes.length) refusePastFile()
    const size = view.getInt32(offset + 4, true)
    if (size < 0 || offset + 8 + size > bytes.length) refusePastFile()
    total += size
    // Blocks that don't overlap can't sum to more than the file. This stops a small file from
    // pointing many entries at the same large data.
    if (total > bytes.length) refuseRepeated()
    const firstLine = view.getInt32(offset, true) - top
    if (firstLine < 0 || firstLine >= height || firstLine % linesPerBlock !== 0) {
      throwReaderError('malformed', 'An EXR block starts on an unexpected line.')
    }
    const index = firstLine / linesPerBlock
    // There are as many entries as blocks, so with none repeated and each on a block boundary,
    // every block is present.
    if (met[index]) refuseRepeated()
    met[index] = 1
    blocks.push({ firstLine, data: bytes.subarray(offset + 8, offset + 8 + size) })
  }
  return blocks
}

function refusePastFile(): never {
  throwReaderError('malformed', 'An EXR block lies past the file.')
}

function refuseRepeated(): never {
  throwReaderError('malformed', 'The EXR file repeats its blocks.')
}

/** Red, green and blue of the picture itself, else of its first layer that has them, else its brightness. */
function colorReaders(channels: readonly ExrChannel[], width: number): ReadChannel[] {
  const starts = new Map<string, ReadChannel>()
  let start = 0
  for (const channel of channels) {
    starts.set(channel.name, channelReader(channel, start))
    // Within a line the channels lie one after the other, each for the full width. At 100 pixels
    // of 2-byte channels, the second starts at byte 200.
    start += width * channel.bytes
  }
  // "diffuse.R" yields the layer "diffuse."; a name without a dot yields the empty prefix, as -1 +
  // 1 is 0.
  const layers = ['', ...channels.map(({ name }) => name.slice(0, name.lastIndexOf('.') + 1))]
  for (const names of [
    ['R', 'G', 'B'],
    ['Y', 'Y', 'Y'],
  ]) {
    // Colour in any layer is tried before brightness, so a picture with a plain Y and a "diffuse"
    // layer in colour shows the layer.
    for (const layer of layers) {
      const readers = names.map((name) => starts.get(layer + name))
      if (readers.every((reader) => reader !== undefined)) return readers
    }
  }
  throwReaderError('unsupported', 'The EXR file has no red, green and blue channels.')
}

function channelReader({ type, bytes }: ExrChannel, start: number): ReadChannel {
  const halfFloats = halfFloatTable()
  if (type === 'half') return (line, x) => halfFloats[line.getUint16(start + x * bytes, true)]!
  if (type === 'float') return (line, x) => line.getFloat32(start + x * bytes, true)
  return (line, x) => line.getUint32(start + x * bytes, true)
}
