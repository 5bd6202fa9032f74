import type { Rect, Size } from '@/base/geometry'
import { takeBytes } from '@/base/spare-bytes'

export const RED_LUMA = 0.2126
export const BLUE_LUMA = 0.0722
export const GREEN_LUMA = 1 - RED_LUMA - BLUE_LUMA

/** The grey of each code of luma, and what each code of chroma adds to a colour; white is 255, and some lie beyond. */
export const LEVELS = levelsOf(255 / 219, 16)
export const RED_OF_CR = chromaLevels(1 - RED_LUMA)
export const BLUE_OF_CB = chromaLevels(1 - BLUE_LUMA)
export const GREEN_OF_CR = chromaLevels((-RED_LUMA / GREEN_LUMA) * (1 - RED_LUMA))
export const GREEN_OF_CB = chromaLevels((-BLUE_LUMA / GREEN_LUMA) * (1 - BLUE_LUMA))

/** Shares are whole numbers of 2^16, as a film has millions of pixels a second. */
const UNIT = 1 << 16
const LUMA_RANGE = (219 / 255) * UNIT
const CHROMA_RANGE = (224 / 255) * UNIT
const ROUNDING = UNIT / 2
const OPAQUE = 0xff000000

/** Of red, green and blue. */
type Shares = readonly [red: number, green: number, blue: number]
const LUMA: Shares = roundShares([RED_LUMA, GREEN_LUMA, BLUE_LUMA], LUMA_RANGE)
const CB: Shares = roundShares([-RED_LUMA, -GREEN_LUMA, 1 - BLUE_LUMA], CHROMA_RANGE / (2 * (1 - BLUE_LUMA)))
const CR: Shares = roundShares([1 - RED_LUMA, -GREEN_LUMA, -BLUE_LUMA], CHROMA_RANGE / (2 * (1 - RED_LUMA)))
const LUMA_START = 16 * UNIT + ROUNDING
/** Chroma is summed over four pixels. */
const CHROMA_START = 4 * (128 * UNIT + ROUNDING)

/** Eight-bit planes of luma and of halved chroma, as films in BT.709 have them; the next picture takes their place. */
export function createBt709Packer({ width, height }: Size) {
  const chromaWidth = (width + 1) >> 1
  const chromaSize = chromaWidth * ((height + 1) >> 1)
  const cbStart = width * height
  const crStart = cbStart + chromaSize
  const data = new Uint8Array(crStart + chromaSize)
  const layout: PlaneLayout[] = [
    { offset: 0, stride: width },
    { offset: cbStart, stride: chromaWidth },
    { offset: crStart, stride: chromaWidth },
  ]
  return (pixels: Uint8Array<ArrayBuffer> | Uint8ClampedArray<ArrayBuffer>, order: 'rgb' | 'bgr') => {
    const words = new Uint32Array(pixels.buffer, pixels.byteOffset, width * height)
    fillPlanes(data, words, { width, height }, order)
    return { data, layout }
  }
}

/** Of one colour, in a size whose sides are even. To be given back. */
export function bt709Planes(
  color: readonly [red: number, green: number, blue: number, ...alpha: number[]],
  { width, height }: Size,
): Uint8Array<ArrayBuffer> {
  const [red, green, blue] = color.map((share) => Math.round(share * 255)) as [number, number, number]
  const planes = takeBytes((width * height * 3) / 2)
  const chroma = [CB, CR].map((shares) => chromaOf(shares, 4 * red, 4 * green, 4 * blue))
  planes.fill(lumaOf((blue << 16) | (green << 8) | red, 0), 0, width * height)
  planes.fill(chroma[0]!, width * height, (width * height * 5) / 4)
  return planes.fill(chroma[1]!, (width * height * 5) / 4)
}

function fillPlanes(
  data: Uint8Array,
  words: Uint32Array,
  { width, height }: Size,
  order: 'rgb' | 'bgr',
): void {
  const red = order === 'rgb' ? 0 : 16
  let cb = width * height
  let cr = cb + ((width + 1) >> 1) * ((height + 1) >> 1)
  for (let row = 0; row < height; row += 2) {
    // The last row and column of an odd picture stand for those that lack.
    const below = row + 1 < height ? width : 0
    const end = (row + 1) * width
    for (let at = row * width; at < end; at += 2) {
      const right = at + 1 < end ? 1 : 0
      const first = words[at]!
      const second = words[at + right]!
      const third = words[at + below]!
      const fourth = words[at + below + right]!
      data[at] = lumaOf(first, red)
      data[at + right] = lumaOf(second, red)
      data[at + below] = lumaOf(third, red)
      data[at + below + right] = lumaOf(fourth, red)
      const reds = sumOf(first, second, third, fourth, red)
      const greens = sumOf(first, second, third, fourth, 8)
      const blues = sumOf(first, second, third, fourth, 16 - red)
      data[cb++] = chromaOf(CB, reds, greens, blues)
      data[cr++] = chromaOf(CR, reds, greens, blues)
    }
  }
}

/** Its sides are even. */
export interface Bt709Picture extends Size {
  planes: Uint8Array<ArrayBuffer>
}

/**
 * Lays a part of a layer over a picture, by words of straight colour; `mix` gets the place in the part. Planes stay as
 * they are where the layer is clear, and take its colours where it is opaque.
 */
export function drawOnBt709(
  { planes, width, height }: Bt709Picture,
  part: Rect,
  layer: Uint32Array,
  opacity: number,
  mix: (below: number, above: number, x: number, y: number) => number,
): void {
  const chromaSize = (width * height) / 4
  for (let y = 0; y < part.height; y += 2) {
    let place = (part.y + y) * width + part.x
    let chroma = width * height + ((part.y + y) * width) / 4 + part.x / 2
    for (let x = 0; x < part.width; x += 2, place += 2, chroma++) {
      const at = y * part.width + x
      const below = place + width
      // With a sign the engine hands them on as they are; larger numbers each get a place in memory.
      let first = layer[at]! | 0
      let second = layer[at + 1]! | 0
      let third = layer[at + part.width]! | 0
      let fourth = layer[at + part.width + 1]! | 0
      if ((first | second | third | fourth) >>> 24 === 0) continue
      if ((first & second & third & fourth) >>> 24 < 255 || opacity < 1) {
        const cb = planes[chroma]!
        const cr = planes[chroma + chromaSize]!
        first = mix(colorOf(planes[place]!, cb, cr), first, x, y)
        second = mix(colorOf(planes[place + 1]!, cb, cr), second, x + 1, y)
        third = mix(colorOf(planes[below]!, cb, cr), third, x, y + 1)
        fourth = mix(colorOf(planes[below + 1]!, cb, cr), fourth, x + 1, y + 1)
      }
      planes[place] = lumaOf(first, 0)
      planes[place + 1] = lumaOf(second, 0)
      planes[below] = lumaOf(third, 0)
      planes[below + 1] = lumaOf(fourth, 0)
      const reds = sumOf(first, second, third, fourth, 0)
      const greens = sumOf(first, second, third, fourth, 8)
      const blues = sumOf(first, second, third, fourth, 16)
      planes[chroma] = chromaOf(CB, reds, greens, blues)
      planes[chroma + chromaSize] = chromaOf(CR, reds, greens, blues)
    }
  }
}

/** `red` and the others are where a colour lies in its word. */
function lumaOf(word: number, red: number): number {
  const [reds, greens, blues] = LUMA
  return (
    (reds * ((word >> red) & 255) +
      greens * ((word >> 8) & 255) +
      blues * ((word >> (16 - red)) & 255) +
      LUMA_START) >>
    16
  )
}

function sumOf(first: number, second: number, third: number, fourth: number, color: number): number {
  return (
    ((first >> color) & 255) +
    ((second >> color) & 255) +
    ((third >> color) & 255) +
    ((fourth >> color) & 255)
  )
}

/** Of the sums of four pixels. */
function chromaOf([red, green, blue]: Shares, reds: number, greens: number, blues: number): number {
  return (red * reds + green * greens + blue * blues + CHROMA_START) >> 18
}

/** As a word of red, green and blue. */
export function colorOf(luma: number, cb: number, cr: number): number {
  const level = LEVELS[luma]!
  const red = level + RED_OF_CR[cr]!
  const green = level + GREEN_OF_CR[cr]! + GREEN_OF_CB[cb]!
  const blue = level + BLUE_OF_CB[cb]!
  return OPAQUE | (toByte(blue) << 16) | (toByte(green) << 8) | toByte(red)
}

function toByte(value: number): number {
  return value <= 0 ? 0 : value >= 255 ? 255 : (value + 0.5) | 0
}

function roundShares(shares: Shares, range: number): Shares {
  const [red, green, blue] = shares
  return [Math.round(red * range), Math.round(green * range), Math.round(blue * range)]
}

function chromaLevels(reach: number): Float64Array {
  return levelsOf((2 * reach * 255) / 224, 128)
}

function levelsOf(unit: number, zero: number): Float64Array {
  return Float64Array.from({ length: 256 }, (_, code) => (code - zero) * unit)
}
