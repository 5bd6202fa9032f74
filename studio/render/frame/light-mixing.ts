import { linearToSrgb, srgbToLinear } from '@/base/color'

const BRIGHTEST = 0xffff
const OPAQUE = 0xff000000
const DITHER_SIDE = 64

/** Light of each 8-bit code. */
export const LIGHT = Float32Array.from({ length: 256 }, (_, code) => srgbToLinear(code / 255) * BRIGHTEST)
/** And back, in steps of 1/256 of a code. */
export const CODES = Uint16Array.from({ length: BRIGHTEST + 1 }, (_, light) =>
  Math.round(linearToSrgb(light / BRIGHTEST) * 255 * 256),
)
/** Breaks up the bands of soft gradients, yet too weak to move a colour that 8 bits hold exactly. */
const DITHER = Uint8Array.from({ length: DITHER_SIDE ** 2 }, (_, at) => {
  const noise =
    52.9829189 * fract((at % DITHER_SIDE) * 0.06711056 + Math.floor(at / DITHER_SIDE) * 0.00583715)
  return Math.round((0.5 + (fract(noise) - 0.5) * 0.8) * 256)
})

/**
 * Lays a picture in straight colour over one of the same size, as light mixes. Where that one is not opaque, its colours
 * are those that it has on black, as a canvas shows them.
 */
export function mixLight(below: ImageData, above: ImageData, opacity: number): void {
  const { width, height } = below
  const base = new Uint32Array(below.data.buffer)
  const layer = new Uint32Array(above.data.buffer)
  for (let row = 0; row < height; row++) {
    const ditherRow = (row % DITHER_SIDE) * DITHER_SIDE
    for (let column = 0, at = row * width; column < width; column++, at++) {
      const top = layer[at]!
      const share = ((top >>> 24) / 255) * opacity
      if (share === 0) continue
      if (share === 1) {
        base[at] = top
        continue
      }
      const bottom = base[at]!
      if (bottom >>> 24 < 255) {
        base[at] = mixThin(bottom, top, share)
        continue
      }
      const rest = 1 - share
      const dither = DITHER[ditherRow + (column % DITHER_SIDE)]!
      const red = LIGHT[top & 255]! * share + LIGHT[bottom & 255]! * rest
      const green = LIGHT[(top >> 8) & 255]! * share + LIGHT[(bottom >> 8) & 255]! * rest
      const blue = LIGHT[(top >> 16) & 255]! * share + LIGHT[(bottom >> 16) & 255]! * rest
      base[at] =
        OPAQUE |
        (((CODES[blue | 0]! + dither) >> 8) << 16) |
        (((CODES[green | 0]! + dither) >> 8) << 8) |
        ((CODES[red | 0]! + dither) >> 8)
    }
  }
}

/** Over a colour that is not opaque. */
function mixThin(bottom: number, top: number, share: number): number {
  const cover = (bottom >>> 24) / 255
  const rest = cover * (1 - share)
  const alpha = share + rest
  let mixed = Math.round(alpha * 255) << 24
  for (const shift of [0, 8, 16]) {
    const code = cover > 0 ? Math.min(255, Math.round(((bottom >> shift) & 255) / cover)) : 0
    const light = (LIGHT[(top >> shift) & 255]! * share + LIGHT[code]! * rest) / alpha
    mixed |= Math.round((CODES[light | 0]! / 256) * alpha) << shift
  }
  return mixed
}

function fract(value: number): number {
  return value - Math.floor(value)
}
