import { linearToSrgb, srgbToLinear } from '@/base/color'
import type { Size } from '@/base/geometry'
import { BLUE_LUMA, GREEN_LUMA, RED_LUMA } from './bt709-frame'
import { type Bt709Grade, bakeBt709Grade, gradeBt709 } from './bt709-grade'

/** By their matrices: shares of red and blue in the luma. */
const LUMA_SHARES: Record<string, readonly [red: number, blue: number]> = {
  bt709: [RED_LUMA, BLUE_LUMA],
  smpte170m: [0.299, 0.114],
  bt470bg: [0.299, 0.114],
}
/** Those of European television, which many phones name too. */
const EUROPEAN = 'bt470bg'
/** Browsers show the first two alike, and all of the transfers. */
const PRIMARIES = ['bt709', 'smpte170m', EUROPEAN]
const TRANSFERS = ['bt709', 'smpte170m', 'iec61966-2-1']

/** Whole numbers of 2^16, as a film has millions of pixels a second. */
const UNIT = 1 << 16
const GREY = 128

type ChromaLevels = readonly [luma: Int32Array, cb: Int32Array, cr: Int32Array]

/** By codes: the luma of each luma, and what each chroma adds to luma and chromas. */
interface Conversion {
  luma: Int32Array
  ofCb: ChromaLevels
  ofCr: ChromaLevels
}

const conversions = new Map<string, Conversion>()
let europeanGrade: Bt709Grade | null | undefined

/** The picture has planes that `changeToBt709` can change. */
export function canBecomeBt709({ format, colorSpace }: VideoFrame): boolean {
  const { primaries, transfer, matrix } = colorSpace
  const hasColors = PRIMARIES.includes(primaries ?? '') && TRANSFERS.includes(transfer ?? '')
  return format === 'I420' && hasColors && LUMA_SHARES[matrix ?? ''] !== undefined
}

/** Gives planes of an even size the colours of BT.709, in their place. */
export function changeToBt709(
  planes: Uint8Array<ArrayBuffer>,
  size: Size,
  { primaries, matrix, fullRange }: VideoColorSpace,
): void {
  if (matrix !== 'bt709' || fullRange) convert(planes, size, conversionOf(matrix!, fullRange === true))
  if (primaries !== EUROPEAN) return
  europeanGrade ??= bakeBt709Grade(fromEuropean)
  if (europeanGrade) gradeBt709(planes, size, europeanGrade)
}

function convert(
  planes: Uint8Array<ArrayBuffer>,
  { width, height }: Size,
  { luma, ofCb, ofCr }: Conversion,
): void {
  const [lumaOfCb, cbOfCb, crOfCb] = ofCb
  const [lumaOfCr, cbOfCr, crOfCr] = ofCr
  const codes = new Uint8ClampedArray(planes.buffer, planes.byteOffset, planes.length)
  const chromaSize = (width * height) / 4
  let chroma = width * height
  for (let row = 0; row < height; row += 2) {
    for (let at = row * width; at < (row + 1) * width; at += 2, chroma++) {
      const cb = codes[chroma]!
      const cr = codes[chroma + chromaSize]!
      const shift = lumaOfCb[cb]! + lumaOfCr[cr]!
      const below = at + width
      codes[at] = (luma[codes[at]!]! + shift) >> 16
      codes[at + 1] = (luma[codes[at + 1]!]! + shift) >> 16
      codes[below] = (luma[codes[below]!]! + shift) >> 16
      codes[below + 1] = (luma[codes[below + 1]!]! + shift) >> 16
      codes[chroma] = (cbOfCb[cb]! + cbOfCr[cr]!) >> 16
      codes[chroma + chromaSize] = (crOfCb[cb]! + crOfCr[cr]!) >> 16
    }
  }
}

function conversionOf(matrix: string, isFullRange: boolean): Conversion {
  const key = `${matrix} ${isFullRange}`
  const conversion = conversions.get(key) ?? makeConversion(matrix, isFullRange)
  conversions.set(key, conversion)
  return conversion
}

function makeConversion(matrix: string, isFullRange: boolean): Conversion {
  const [redShare, blueShare] = LUMA_SHARES[matrix]!
  const [black, lumaRange, chromaRange] = isFullRange ? [0, 255, 255] : [16, 219, 224]
  const levels = (start: number, zero: number, unit: number) =>
    Int32Array.from({ length: 256 }, (_, code) => Math.round((start + (code - zero) * unit) * UNIT))
  /** Of a chroma that adds so much red and blue; green makes up for them in the old luma. */
  const chromaLevels = (red: number, blue: number, [cb, cr]: readonly [cb: number, cr: number]) => {
    const green = -(redShare * red + blueShare * blue) / (1 - redShare - blueShare)
    const grey = RED_LUMA * red + GREEN_LUMA * green + BLUE_LUMA * blue
    const chroma = (start: number, color: number, share: number) =>
      levels(start, GREY, ((color - grey) * 112) / (1 - share) / chromaRange)
    return [
      levels(0, GREY, (grey * 219) / chromaRange),
      chroma(cb, blue, BLUE_LUMA),
      chroma(cr, red, RED_LUMA),
    ] as const
  }
  const start = GREY + 0.5
  return {
    luma: levels(16.5, black, 219 / lumaRange),
    ofCb: chromaLevels(0, 2 * (1 - blueShare), [start, 0]),
    ofCr: chromaLevels(2 * (1 - redShare), 0, [0, start]),
  }
}

/** European primaries differ from BT.709 in their green alone. */
function fromEuropean(pixels: ImageData): ImageData {
  const { data, width, height } = pixels
  const changed = new ImageData(data.slice(), width, height)
  const light = Float64Array.from({ length: 256 }, (_, code) => srgbToLinear(code / 255))
  const codeOf = (linear: number) => 255 * linearToSrgb(Math.max(0, linear))
  for (let at = 0; at < data.length; at += 4) {
    const [red, green, blue] = [light[data[at]!]!, light[data[at + 1]!]!, light[data[at + 2]!]!]
    changed.data[at] = codeOf(red + 0.044 * (red - green))
    changed.data[at + 2] = codeOf(blue + 0.0118 * (green - blue))
  }
  return changed
}
