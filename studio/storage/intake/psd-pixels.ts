import { unzlibSync } from 'fflate'
import { throwReaderError } from '@/assets/bounded-reading'
import { linearToSrgb } from '@/base/color'
import type { Size } from '@/base/geometry'
import type { InkConverter } from './ink-profile'
import type { PsdReader } from './psd-reader'

/** By the number in the file. */
export const PSD_COLOR_MODES = { 1: 'grey', 3: 'rgb', 4: 'cmyk' } as const

export type PsdColorMode = (typeof PSD_COLOR_MODES)[keyof typeof PSD_COLOR_MODES]

/** How a document stores its values, and what they look like; 32 bits hold light itself. */
export interface PsdPixelFormat {
  mode: PsdColorMode
  depth: 8 | 16 | 32
  /** The ICC profile that the pixels keep. */
  profile?: Uint8Array<ArrayBuffer>
  /** What the document's inks look like; without it, each only takes its light away. */
  convertInks?: InkConverter
}

export const COLOR_CHANNELS: Readonly<Record<PsdColorMode, number>> = { grey: 1, rgb: 3, cmyk: 4 }

/** The id under which a channel holds the transparency. */
export const TRANSPARENCY = -1

/** Where the values of a channel go: every `step`th byte from `start`. */
interface Plane {
  values: Uint8Array
  start: number
  step: number
}

/** Takes the channels of a picture, one after another, into opaque RGBA pixels. */
export class PsdPixels {
  private readonly rgba: Uint8Array<ArrayBuffer>
  private readonly black?: Uint8Array
  private readonly row: Uint8Array

  constructor(
    private readonly format: PsdPixelFormat,
    private readonly size: Size,
  ) {
    this.rgba = new Uint8Array(size.width * size.height * 4).fill(255)
    this.row = new Uint8Array((size.width * format.depth) / 8)
    if (format.mode === 'cmyk') this.black = new Uint8Array(size.width * size.height).fill(255)
  }

  readPlain(channel: number, reader: PsdReader): void {
    const values = reader.take(this.row.length * this.size.height)
    this.store(values, channel, 0)
  }

  /** Run lengths, each row in its own number of bytes. */
  readRuns(channel: number, rowLengths: readonly number[], reader: PsdReader): void {
    const isTaken = this.planeOf(channel) !== null
    rowLengths.forEach((length, y) => {
      const packed = reader.take(length)
      if (!isTaken) return
      expandRow(packed, this.row)
      this.store(this.row, channel, y * this.size.width)
    })
  }

  /** Of more than 8 bits; with `isPredicted`, each value is the difference to the one before it. */
  readZip(channel: number, reader: PsdReader, isPredicted: boolean): void {
    if (this.planeOf(channel) === null) return
    const values = inflate(reader.take(reader.left), this.row.length * this.size.height)
    if (isPredicted) {
      for (let at = 0; at < values.length; at += this.row.length) {
        addUp(values.subarray(at, at + this.row.length), this.format.depth, this.row)
      }
    }
    this.store(values, channel, 0)
  }

  finish(): Uint8Array<ArrayBuffer> {
    const { rgba, black } = this
    const { mode, convertInks = multiplyInks } = this.format
    if (mode === 'grey') {
      for (let at = 0; at < rgba.length; at += 4) rgba[at + 1] = rgba[at + 2] = rgba[at]!
    }
    if (!black) return rgba
    const inks = new Uint8Array(4)
    for (let pixel = 0, at = 0; pixel < black.length; pixel++, at += 4) {
      // They are stored as the light that they let through.
      for (let ink = 0; ink < 3; ink++) inks[ink] = 255 - rgba[at + ink]!
      inks[3] = 255 - black[pixel]!
      convertInks(inks, rgba, at)
    }
    return rgba
  }

  private store(source: Uint8Array, channel: number, firstPixel: number): void {
    const plane = this.planeOf(channel)
    if (!plane) return
    const { values, start, step } = plane
    const { depth } = this.format
    let to = start + firstPixel * step
    if (depth === 8) {
      for (let at = 0; at < source.length; at++, to += step) values[to] = source[at]!
    } else if (depth === 16) {
      for (let at = 0; at < source.length; at += 2, to += step) {
        values[to] = Math.round((source[at]! * 256 + source[at + 1]!) / 257)
      }
    } else {
      const numbers = new DataView(source.buffer, source.byteOffset, source.byteLength)
      for (let at = 0; at < source.length; at += 4, to += step) {
        const value = Math.min(1, Math.max(0, numbers.getFloat32(at)))
        values[to] = Math.round((channel === TRANSPARENCY ? value : linearToSrgb(value)) * 255)
      }
    }
  }

  private planeOf(channel: number): Plane | null {
    if (channel === TRANSPARENCY) return { values: this.rgba, start: 3, step: 4 }
    if (channel === 3 && this.black) return { values: this.black, start: 0, step: 1 }
    return channel < COLOR_CHANNELS[this.format.mode] ? { values: this.rgba, start: channel, step: 4 } : null
  }
}

function multiplyInks(inks: ArrayLike<number>, target: Uint8Array, at: number): void {
  for (let ink = 0; ink < 3; ink++)
    target[at + ink] = Math.round(((255 - inks[ink]!) * (255 - inks[3]!)) / 255)
}

/** The flattened picture lies on white; this takes the white out of what shines through. */
export function removeWhiteMatte(rgba: Uint8Array): void {
  for (let at = 0; at < rgba.length; at += 4) {
    const alpha = rgba[at + 3]!
    if (alpha === 0 || alpha === 255) continue
    for (let color = at; color < at + 3; color++) {
      rgba[color] = Math.max(0, Math.round(255 - ((255 - rgba[color]!) * 255) / alpha))
    }
  }
}

/** Up to 128 plain bytes, or one that repeats up to 128 times, behind a count. */
function expandRow(packed: Uint8Array, row: Uint8Array): void {
  let at = 0
  let filled = 0
  while (filled < row.length) {
    const count = packed[at++] ?? refuseRow()
    if (count === 128) continue
    const isRun = count > 128
    const length = isRun ? 257 - count : count + 1
    const end = at + (isRun ? 1 : length)
    if (filled + length > row.length || end > packed.length) refuseRow()
    if (isRun) row.fill(packed[at]!, filled, filled + length)
    else row.set(packed.subarray(at, end), filled)
    at = end
    filled += length
  }
}

function inflate(packed: Uint8Array, length: number): Uint8Array {
  let values: Uint8Array | undefined
  try {
    values = unzlibSync(packed, { out: new Uint8Array(length) })
  } catch {}
  return values?.length === length ? values : refuseRow()
}

/** Turns differences into values, in place; `planes` is as long as the row. */
function addUp(row: Uint8Array, depth: PsdPixelFormat['depth'], planes: Uint8Array): void {
  if (depth === 16) {
    for (let at = 2; at < row.length; at += 2) {
      const sum = row[at - 2]! * 256 + row[at - 1]! + row[at]! * 256 + row[at + 1]!
      row[at] = sum >> 8
      row[at + 1] = sum
    }
    return
  }
  for (let at = 1; at < row.length; at++) row[at]! += row[at - 1]!
  // All first bytes of the numbers come first, then all second ones.
  planes.set(row)
  const count = row.length / 4
  for (let at = 0; at < row.length; at++) row[at] = planes[(at % 4) * count + (at >> 2)]!
}

function refuseRow(): never {
  throwReaderError('malformed', 'A row of pixels in the PSD file is damaged.')
}
