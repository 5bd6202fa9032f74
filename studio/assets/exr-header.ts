/*
 * Reads the header of a single-part scanline EXR file into windows, channels and a packing method,
 * and refuses what can't be read further. `readExrHeader` first collects the attributes, each as a
 * cursor limited to its own value, and interprets the needed ones afterwards, so their order in
 * the file doesn't matter. Bounds are checked in `HeaderCursor`, through which the values after
 * the flags are read. Failures are thrown as reader errors.
 */
import type { Size } from '@/base/geometry'
import { newReason } from '@/base/text-error'
import { throwReaderError } from './bounded-reading'
import type { EnvironmentLimits } from './environment-limits'

export type ExrCompression = 'none' | 'run-lengths' | 'zip'

export interface ExrChannel {
  name: string
  type: 'uint' | 'half' | 'float'
  bytes: number
}

/** Sides in the file's own count of pixels. */
interface ExrWindow extends Size {
  /**
   * May be below 0, as windows can start anywhere in the file's coordinates.
   */
  left: number
  top: number
}

export interface ExrHeader {
  /** The whole picture. */
  frame: ExrWindow
  /** The part that the file holds; it may also reach past the frame. */
  pixels: ExrWindow
  /**
   * In the order in which the file lists them.
   */
  channels: readonly ExrChannel[]
  compression: ExrCompression
  linesPerBlock: number
  /** Where the offset table starts. */
  end: number
}

const MAGIC = [0x76, 0x2f, 0x31, 0x01]
const VERSION = 2
/** Tiles, deep data, several parts. */
const UNREAD_FLAGS = 0x200 | 0x800 | 0x1000
const LONGEST_NAME = 255

/**
 * By the number that the file holds for the type, so the order matters.
 */
const PIXEL_TYPES = [
  { type: 'uint', bytes: 4 },
  { type: 'half', bytes: 2 },
  { type: 'float', bytes: 4 },
] as const

/** By the number that the header holds; a text names what isn't read. */
const COMPRESSIONS: readonly ({ compression: ExrCompression; linesPerBlock: number } | string)[] = [
  { compression: 'none', linesPerBlock: 1 },
  { compression: 'run-lengths', linesPerBlock: 1 },
  { compression: 'zip', linesPerBlock: 1 },
  { compression: 'zip', linesPerBlock: 16 },
  ...['PIZ', 'PXR24', 'B44', 'B44A', 'DWAA', 'DWAB'],
]

export function isOpenExr(bytes: Uint8Array): boolean {
  // A file that is too short yields undefined here and simply doesn't match.
  return MAGIC.every((byte, at) => bytes[at] === byte)
}

export function readExrHeader(bytes: Uint8Array, limits: EnvironmentLimits): ExrHeader {
  if (!isOpenExr(bytes)) throwReaderError('malformed', 'This is not an OpenEXR file.')
  // Without this, reading the flags of a shorter file would throw a RangeError instead of a reader
  // error.
  if (bytes.length < 8) refuseEnd()
  // The lowest byte is the version, the bits above it are flags.
  const flags = new DataView(bytes.buffer, bytes.byteOffset).getUint32(4, true)
  if ((flags & 0xff) !== VERSION) throwReaderError('unsupported', 'Only EXR version 2 is read.')
  if (flags & UNREAD_FLAGS) {
    throwReaderError('unsupported', newReason('errors.exrKind'))
  }
  const cursor = new HeaderCursor(bytes, 8, Math.min(bytes.length, 8 + limits.headerBytes))
  const attributes = readAttributes(cursor, limits)
  // The key includes the type, so an attribute with the right name but another type counts as
  // missing.
  const channels = attributes.get('channels chlist')
  const compression = attributes.get('compression compression')
  const dataWindow = attributes.get('dataWindow box2i')
  const displayWindow = attributes.get('displayWindow box2i')
  if (!channels || !compression || !dataWindow) {
    throwReaderError('malformed', 'The EXR header lacks its channels, compression or data window.')
  }
  // 3 gives zip with 16 lines a block, 4 gives the text 'PIZ', and numbers past the list give the
  // fallback text; both texts are refused below.
  const method = COMPRESSIONS[compression.u8()] ?? 'an unknown method'
  if (typeof method === 'string') {
    throwReaderError('unsupported', newReason('errors.exrPacking', { method }))
  }
  // Reading moves an attribute's own cursor, so each value is read once. The main cursor stays
  // just past the attributes, which is the `end` returned below.
  const pixels = readWindow(dataWindow)
  return {
    pixels,
    frame: displayWindow ? readWindow(displayWindow) : pixels,
    ...method,
    channels: readChannels(channels, limits.exrChannels),
    end: cursor.at,
  }
}

function readWindow(cursor: HeaderCursor): ExrWindow {
  const [left, top, right, bottom] = [cursor.i32(), cursor.i32(), cursor.i32(), cursor.i32()]
  // Both edges belong to the window: -3 to -2 is 2 pixels wide.
  const width = right - left + 1
  const height = bottom - top + 1
  if (width < 1 || height < 1) throwReaderError('malformed', 'The EXR image has no pixels.')
  return { left, top, width, height }
}

/** Each by its name and type, with a cursor over its value. */
function readAttributes(cursor: HeaderCursor, limits: EnvironmentLimits): Map<string, HeaderCursor> {
  const attributes = new Map<string, HeaderCursor>()
  for (let pass = 0; ; pass++) {
    // The closing empty name takes a pass as well, so exactly `exrAttributes` attributes still
    // pass.
    if (pass > limits.exrAttributes) {
      throwReaderError('too_many', 'The EXR header has too many attributes.')
    }
    // Reached when the file or the allowed header length ends before the closing empty name.
    if (cursor.isAtEnd) throwReaderError('too_large', 'The EXR header is too long or unfinished.')
    const name = cursor.name()
    if (name === '') return attributes
    const type = cursor.name()
    const size = cursor.i32()
    // A negative size would pass the check in `take` and move the cursor back.
    if (size < 0) throwReaderError('malformed', 'An EXR attribute has a negative size.')
    // If a name and type come twice, the later value replaces the earlier one.
    attributes.set(`${name} ${type}`, cursor.take(size))
  }
}

function readChannels(cursor: HeaderCursor, most: number): ExrChannel[] {
  const channels: ExrChannel[] = []
  for (let name = cursor.name(); name !== ''; name = cursor.name()) {
    if (channels.length >= most) {
      throwReaderError('too_many', `EXR images may have at most ${most} channels.`)
    }
    // A number outside the list, also one below 0, finds nothing and is refused.
    const pixelType = PIXEL_TYPES[cursor.i32()]
    if (!pixelType) throwReaderError('malformed', 'An EXR channel has an unknown pixel type.')
    cursor.take(4)
    if (cursor.i32() !== 1 || cursor.i32() !== 1) {
      throwReaderError('unsupported', 'Subsampled EXR channels are not read.')
    }
    channels.push({ name, ...pixelType })
  }
  return channels
}

/**
 * A position in the file's bytes that can't be read past its `end`. Cursors from `take` share the
 * bytes but move on their own, and `at` counts from the start of the file in all of them.
 */
class HeaderCursor {
  private readonly view: DataView

  constructor(
    private readonly bytes: Uint8Array,
    public at: number,
    private readonly end: number,
  ) {
    // Starts at the array's own offset, so `at` means the same in the view and in `bytes`.
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  }

  get isAtEnd(): boolean {
    return this.at >= this.end
  }

  /** A cursor over the next bytes, which this one skips. */
  take(count: number): HeaderCursor {
    const start = this.at
    if (start + count > this.end) refuseEnd()
    this.at += count
    return new HeaderCursor(this.bytes, start, this.at)
  }

  u8(): number {
    // `take` checks the bound and moves on before the read; the view alone would allow reading
    // past `end`, since it spans the whole file.
    return this.view.getUint8(this.take(1).at)
  }

  i32(): number {
    return this.view.getInt32(this.take(4).at, true)
  }

  name(): string {
    // Looks at 256 bytes at most, 255 for the name and one for its closing zero, and never past
    // `end`.
    const length = this.bytes.subarray(this.at, Math.min(this.end, this.at + LONGEST_NAME + 1)).indexOf(0)
    if (length < 0) throwReaderError('malformed', 'An EXR name is too long or unfinished.')
    // Takes the zero too; an empty name therefore still moves the cursor by one byte.
    const start = this.take(length + 1).at
    return String.fromCharCode(...this.bytes.subarray(start, start + length))
  }
}

function refuseEnd(): never {
  throwReaderError('malformed', 'The EXR file ends inside its header.')
}
