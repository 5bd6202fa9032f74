/*
 * Writes raw RGBA pixels as a PNG file, with an ICC profile if one is given. The pixels are read
 * as a stream of strips, filtered row by row and compressed, and the result is wrapped in chunks
 * that each carry a length and a checksum. A grey profile switches the whole path to two bytes a
 * pixel, so header, strips and filter must agree on it.
 */
import type { Size } from '@/base/geometry'

const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]
const RGBA_8_BIT = [8, 6, 0, 0, 0]
const GREY_ALPHA_8_BIT = [8, 4, 0, 0, 0]
/** Each byte as its difference to the pixel before, which compresses pictures well. */
const DIFFERENCE_FILTER = 1
const STRIP_BYTES = 1024 * 1024

/**
 * The CRC-32 remainder of each byte value, worked out once so that `crc32` takes a single lookup a
 * byte.
 */
const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1
  return value
})

/** Keeps the colour under transparent pixels, which a canvas loses. With an ICC profile of grey, only red counts. */
export async function encodePng(
  rgba: Uint8Array,
  { width, height }: Size,
  profile?: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  const isGrey = profile !== undefined && profileSpaceOf(profile) === 'GRAY'
  // The eight zeros hold the place of width and height, which follow as big-endian numbers.
  const header = new Uint8Array([0, 0, 0, 0, 0, 0, 0, 0, ...(isGrey ? GREY_ALPHA_8_BIT : RGBA_8_BIT)])
  const view = new DataView(header.buffer)
  view.setUint32(0, width)
  view.setUint32(4, height)
  const data = await deflate(filteredStrips(rgba, width * 4, isGrey))
  // PNG wants the profile before the picture data, so the order of the parts matters.
  const color = profile ? [chunk('iCCP', await profileData(profile))] : []
  const parts = [
    new Uint8Array(SIGNATURE),
    chunk('IHDR', header),
    ...color,
    chunk('IDAT', data),
    chunk('IEND'),
  ]
  return new Uint8Array(await new Blob(parts).arrayBuffer())
}

/** `RGB `, `GRAY` or `CMYK`. */
export function profileSpaceOf(profile: Uint8Array): string {
  return String.fromCharCode(...profile.subarray(16, 20))
}

/** Behind its name and the way that it is packed. */
async function profileData(profile: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  const packed = await deflate(new Blob([profile]).stream())
  // The first zero ends the name, the second names deflate as the packing method.
  return new Uint8Array([...new TextEncoder().encode('ICC'), 0, 0, ...packed])
}

async function deflate(data: ReadableStream<Uint8Array<ArrayBuffer>>): Promise<Uint8Array<ArrayBuffer>> {
  // `deflate` yields the zlib format that PNG asks for; `deflate-raw` would lack its header and
  // checksum.
  const packed = data.pipeThrough(new CompressionStream('deflate'))
  return new Uint8Array(await new Response(packed).arrayBuffer())
}

/** A few rows at a time, so that no second copy of the picture stands in memory. */
function filteredStrips(
  rgba: Uint8Array,
  rowBytes: number,
  isGrey: boolean,
): ReadableStream<Uint8Array<ArrayBuffer>> {
  // Strips hold whole rows, as `filterRows` expects. At 1200 bytes a row, 873 rows fit; a row
  // longer than a strip still goes through alone.
  const stripBytes = Math.max(1, Math.floor(STRIP_BYTES / rowBytes)) * rowBytes
  let start = 0
  return new ReadableStream({
    pull(controller) {
      if (start >= rgba.length) return controller.close()
      const strip = rgba.subarray(start, start + stripBytes)
      controller.enqueue(
        isGrey ? filterRows(greyAndAlpha(strip), rowBytes / 2, 2) : filterRows(strip, rowBytes, 4),
      )
      start += stripBytes
    },
  })
}

function greyAndAlpha(rgba: Uint8Array): Uint8Array {
  // Positions 0, 1, 2, 3 read bytes 0, 3, 4, 7: red and alpha of each pixel.
  return Uint8Array.from({ length: rgba.length / 2 }, (_, at) => rgba[at % 2 === 0 ? at * 2 : at * 2 + 1]!)
}

function filterRows(rows: Uint8Array, rowBytes: number, pixelBytes: number): Uint8Array<ArrayBuffer> {
  // One byte more for each row, for its filter type.
  const filtered = new Uint8Array(rows.length + rows.length / rowBytes)
  let target = 0
  for (let row = 0; row < rows.length; row += rowBytes) {
    filtered[target++] = DIFFERENCE_FILTER
    for (let at = 0; at < rowBytes; at++) {
      // The array stores values modulo 256, so 10 - 20 becomes 246, and a decoder's addition wraps
      // back to 10.
      filtered[target++] = rows[row + at]! - (at < pixelBytes ? 0 : rows[row + at - pixelBytes]!)
    }
  }
  return filtered
}

function chunk(type: string, data = new Uint8Array(0)): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(data.length + 12)
  const view = new DataView(bytes.buffer)
  view.setUint32(0, data.length)
  bytes.set(new TextEncoder().encode(type), 4)
  bytes.set(data, 8)
  // The checksum covers type and data but not the length, and fills the last four of the twelve
  // extra bytes.
  view.setUint32(data.length + 8, crc32(bytes.subarray(4, data.length + 8)))
  return bytes
}

function crc32(bytes: Uint8Array): number {
  let value = 0xffffffff
  for (let at = 0; at < bytes.length; at++) value = CRC_TABLE[(value ^ bytes[at]!) & 255]! ^ (value >>> 8)
  // The result may be negative; `setUint32` writes the same 32 bits either way.
  return ~value
}
