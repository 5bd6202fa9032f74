import type { Size } from '@/base/geometry'

const RED_LUMA = 0.2126
const BLUE_LUMA = 0.0722
const GREEN_LUMA = 1 - RED_LUMA - BLUE_LUMA
/** Shares are whole numbers of 2^16, as a film has millions of pixels a second. */
const UNIT = 1 << 16
const LUMA_RANGE = (219 / 255) * UNIT
const CHROMA_RANGE = (224 / 255) * UNIT
const ROUNDING = UNIT / 2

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

function fillPlanes(
  data: Uint8Array,
  words: Uint32Array,
  { width, height }: Size,
  order: 'rgb' | 'bgr',
): void {
  const red = order === 'rgb' ? 0 : 16
  const blue = 16 - red
  const [lumaRed, lumaGreen, lumaBlue] = LUMA
  const lumaOf = (word: number) =>
    (lumaRed * ((word >> red) & 255) +
      lumaGreen * ((word >> 8) & 255) +
      lumaBlue * ((word >> blue) & 255) +
      LUMA_START) >>
    16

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
      data[at] = lumaOf(first)
      data[at + right] = lumaOf(second)
      data[at + below] = lumaOf(third)
      data[at + below + right] = lumaOf(fourth)
      const sumOf = (shift: number) =>
        ((first >> shift) & 255) +
        ((second >> shift) & 255) +
        ((third >> shift) & 255) +
        ((fourth >> shift) & 255)
      const reds = sumOf(red)
      const greens = sumOf(8)
      const blues = sumOf(blue)
      data[cb++] = (CB[0] * reds + CB[1] * greens + CB[2] * blues + CHROMA_START) >> 18
      data[cr++] = (CR[0] * reds + CR[1] * greens + CR[2] * blues + CHROMA_START) >> 18
    }
  }
}

function roundShares(shares: Shares, range: number): Shares {
  const [red, green, blue] = shares
  return [Math.round(red * range), Math.round(green * range), Math.round(blue * range)]
}
