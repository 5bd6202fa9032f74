import { throwReaderError } from '@/assets/bounded-reading'
import type { Size } from '@/base/geometry'
import type { PsdReader } from './psd-reader'

/** By the number in the file. */
export const PSD_COLOR_MODES = { 1: 'grey', 3: 'rgb', 4: 'cmyk' } as const

export type PsdColorMode = (typeof PSD_COLOR_MODES)[keyof typeof PSD_COLOR_MODES]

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
  private readonly rgba: Uint8Array
  private readonly black?: Uint8Array

  constructor(
    private readonly mode: PsdColorMode,
    private readonly size: Size,
  ) {
    this.rgba = new Uint8Array(size.width * size.height * 4).fill(255)
    if (mode === 'cmyk') this.black = new Uint8Array(size.width * size.height).fill(255)
  }

  readPlain(channel: number, reader: PsdReader): void {
    const values = reader.take(this.size.width * this.size.height)
    const plane = this.planeOf(channel)
    if (plane) copyValues(values, plane, 0)
  }

  /** Run lengths, each row in its own number of bytes. */
  readRuns(channel: number, rowLengths: readonly number[], reader: PsdReader): void {
    const plane = this.planeOf(channel)
    rowLengths.forEach((length, y) => {
      const row = reader.take(length)
      if (plane) expandRow(row, this.size.width, plane, y * this.size.width)
    })
  }

  finish(): Uint8Array {
    const { rgba, black } = this
    if (this.mode === 'grey') {
      for (let at = 0; at < rgba.length; at += 4) rgba[at + 1] = rgba[at + 2] = rgba[at]!
    }
    // Inks are stored as the light that they let through.
    black?.forEach((light, pixel) => {
      for (let at = pixel * 4; at < pixel * 4 + 3; at++) rgba[at] = Math.round((rgba[at]! * light) / 255)
    })
    return rgba
  }

  private planeOf(channel: number): Plane | null {
    if (channel === TRANSPARENCY) return { values: this.rgba, start: 3, step: 4 }
    if (channel === 3 && this.black) return { values: this.black, start: 0, step: 1 }
    return channel < COLOR_CHANNELS[this.mode] ? { values: this.rgba, start: channel, step: 4 } : null
  }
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
function expandRow(row: Uint8Array, width: number, plane: Plane, firstPixel: number): void {
  let at = 0
  let x = 0
  while (x < width) {
    const count = row[at++] ?? refuseRow()
    if (count === 128) continue
    const isRun = count > 128
    const length = isRun ? 257 - count : count + 1
    const end = at + (isRun ? 1 : length)
    if (x + length > width || end > row.length) refuseRow()
    if (isRun) fillValue(row[at]!, length, plane, firstPixel + x)
    else copyValues(row.subarray(at, end), plane, firstPixel + x)
    at = end
    x += length
  }
}

function copyValues(source: Uint8Array, { values, start, step }: Plane, firstPixel: number): void {
  let at = start + firstPixel * step
  for (let index = 0; index < source.length; index++, at += step) values[at] = source[index]!
}

function fillValue(value: number, length: number, { values, start, step }: Plane, firstPixel: number): void {
  const end = start + (firstPixel + length) * step
  for (let at = start + firstPixel * step; at < end; at += step) values[at] = value
}

function refuseRow(): never {
  throwReaderError('malformed', 'A row of pixels in the PSD file is damaged.')
}
