import { linearToSrgb, srgbToLinear } from '@/base/color'
import type { Point } from '@/base/geometry'
import type { ChannelBlend } from '@/gpu/compositing/channel-blends'
import type { ColorBlend } from '@/gpu/compositing/color-blends'

export const BRIGHTEST = 0xffff
const OPAQUE = 0xff000000
/** The word of a pixel that its light tells more of. It isn't opaque, so that it is always mixed. */
const COVERED = 0x01000000
export const DITHER_SIDE = 64

/** Light of each 8-bit code. */
export const LIGHT_OF_CODE = Float32Array.from(
  { length: 256 },
  (_, code) => srgbToLinear(code / 255) * BRIGHTEST,
)
/** The code of each light, in steps of 1/256. */
export const CODE_OF_LIGHT = Uint16Array.from({ length: BRIGHTEST + 1 }, (_, light) =>
  Math.round(linearToSrgb(light / BRIGHTEST) * 255 * 256),
)
/** Breaks up the bands of soft gradients, yet too weak to move a colour that 8 bits hold exactly. */
const DITHER = Uint8Array.from({ length: DITHER_SIDE ** 2 }, (_, at) => {
  const noise =
    52.9829189 * fract((at % DITHER_SIDE) * 0.06711056 + Math.floor(at / DITHER_SIDE) * 0.00583715)
  return Math.round((0.5 + (fract(noise) - 0.5) * 0.8) * 256)
})

/** How light blends with what lies below it, other than by covering it. */
export type Blend = ChannelBlend | ColorBlend

/** Lays a picture in straight colour over a part of another one, as light mixes or blends. */
export function mixLight(
  below: ImageData,
  above: ImageData,
  at: Point,
  opacity: number,
  blend?: Blend,
): void {
  const { width, height } = above
  const base = new Uint32Array(below.data.buffer)
  const layer = new Uint32Array(above.data.buffer)
  const mix = lightMixer(opacity, blend)
  const codes = typeof blend !== 'object' && (opacity < 1 || blend) ? mixedCodes(opacity, blend) : null
  for (let y = 0, from = 0; y < height; y++) {
    const row = (at.y + y) * below.width + at.x
    for (let x = 0; x < width; x++, from++) {
      const bottom = base[row + x]!
      const top = layer[from]!
      base[row + x] =
        codes && top >= OPAQUE
          ? ditheredWord(
              codes[((top & 255) << 8) | (bottom & 255)]!,
              codes[(top & 0xff00) | ((bottom >> 8) & 255)]!,
              codes[((top >> 8) & 0xff00) | ((bottom >> 16) & 255)]!,
              x,
              y,
            )
          : mix(bottom, top, x, y)
    }
  }
}

const PAIRS = 1 << 16
const blended: { blend?: ChannelBlend; lights: Float32Array } = { lights: new Float32Array(PAIRS) }
const mixed: { opacity: number; blend?: ChannelBlend; codes: Uint16Array } = {
  opacity: 1,
  codes: new Uint16Array(PAIRS),
}

/** What a code over another one comes to, for all pairs of them: there are far fewer than a faded picture has pixels. */
export function mixedCodes(opacity: number, blend?: ChannelBlend): Uint16Array {
  const { codes } = mixed
  if (mixed.opacity === opacity && mixed.blend === blend) return codes
  Object.assign(mixed, { opacity, blend })
  const lights = blend && blendedLights(blend)
  for (let pair = 0; pair < PAIRS; pair++) {
    const light = lights ? lights[pair]! : LIGHT_OF_CODE[pair >> 8]!
    codes[pair] = codeOf(light * opacity + LIGHT_OF_CODE[pair & 255]! * (1 - opacity))
  }
  return codes
}

/** The light that a code blends to with another one, for the same pairs. */
function blendedLights(blend: ChannelBlend): Float32Array {
  const { lights } = blended
  if (blended.blend === blend) return lights
  blended.blend = blend
  for (let pair = 0; pair < PAIRS; pair++) {
    const [base, source] = [LIGHT_OF_CODE[pair & 255]! / BRIGHTEST, LIGHT_OF_CODE[pair >> 8]! / BRIGHTEST]
    lights[pair] = blend(base, source) * BRIGHTEST
  }
  return lights
}

/** Mixes two colours at a place, of which the upper one covers a share. */
type ColorMixer = (bottom: number, top: number, share: number, x: number, y: number) => number

const layOver: ColorMixer = (bottom, top, share, x, y) => {
  const red = LIGHT_OF_CODE[top & 255]! * share
  const green = LIGHT_OF_CODE[(top >> 8) & 255]! * share
  const blue = LIGHT_OF_CODE[(top >> 16) & 255]! * share
  return addOver(bottom, red, green, blue, share, x, y)
}

function colorMixer(blend: Blend | undefined): ColorMixer {
  if (!blend) return layOver
  if (typeof blend === 'function') {
    const blended = blendedLights(blend)
    return (bottom, top, share, x, y) => {
      const red = blended[((top & 255) << 8) | (bottom & 255)]! * share
      const green = blended[(top & 0xff00) | ((bottom >> 8) & 255)]! * share
      const blue = blended[((top >> 8) & 0xff00) | ((bottom >> 16) & 255)]! * share
      return addOver(bottom, red, green, blue, share, x, y)
    }
  }
  const lights = new Float64Array(6)
  return (bottom, top, share, x, y) => {
    for (let channel = 0; channel < 3; channel++) {
      lights[channel] = LIGHT_OF_CODE[(bottom >> (8 * channel)) & 255]! / BRIGHTEST
      lights[channel + 3] = LIGHT_OF_CODE[(top >> (8 * channel)) & 255]! / BRIGHTEST
    }
    blend.blend(lights)
    const unit = BRIGHTEST * share
    return addOver(bottom, lights[0]! * unit, lights[1]! * unit, lights[2]! * unit, share, x, y)
  }
}

/** Mixes the words of two pixels at a place, of which the lower one is opaque. */
export function lightMixer(opacity: number, blend?: Blend) {
  const mix = colorMixer(blend)
  return (bottom: number, top: number, x: number, y: number): number => {
    const share = ((top >>> 24) / 255) * opacity
    if (share === 0) return bottom
    return share === 1 && !blend ? top : mix(bottom, top, share, x, y)
  }
}

/** The same for opaque pixels of which a share shows; two rows of them, by the row that they lie on. */
export function sharedMixer(shares: Float32Array, width: number, row: number, blend?: Blend) {
  const mix = colorMixer(blend)
  return (bottom: number, top: number, x: number, y: number): number =>
    mix(bottom, top, shares[y * width + x]!, x, row + y)
}

/** The same for a layer as light, `width` pixels wide, whose soft edges need more than 8 bits. */
export function softLightMixer(light: Uint16Array, width: number, opacity: number) {
  return (bottom: number, _top: number, x: number, y: number): number => {
    const at = (y * width + x) * 4
    const red = light[at]! * opacity
    const green = light[at + 1]! * opacity
    const blue = light[at + 2]! * opacity
    return addOver(bottom, red, green, blue, (light[at + 3]! / BRIGHTEST) * opacity, x, y)
  }
}

/** Of a pixel that covers something, at its place: what an opaque one comes to is the same over all others. */
export function softLightWord(light: Uint16Array, at: number, x: number, y: number): number {
  if (light[at + 3]! < BRIGHTEST) return COVERED
  return ditheredWord(
    CODE_OF_LIGHT[light[at]!]!,
    CODE_OF_LIGHT[light[at + 1]!]!,
    CODE_OF_LIGHT[light[at + 2]!]!,
    x,
    y,
  )
}

/** Adds premultiplied light over an opaque pixel, of which it hides a share. */
function addOver(
  bottom: number,
  red: number,
  green: number,
  blue: number,
  share: number,
  x: number,
  y: number,
): number {
  const rest = 1 - share
  return ditheredWord(
    codeOf(red + LIGHT_OF_CODE[bottom & 255]! * rest),
    codeOf(green + LIGHT_OF_CODE[(bottom >> 8) & 255]! * rest),
    codeOf(blue + LIGHT_OF_CODE[(bottom >> 16) & 255]! * rest),
    x,
    y,
  )
}

function ditheredWord(red: number, green: number, blue: number, x: number, y: number): number {
  const dither = DITHER[(y % DITHER_SIDE) * DITHER_SIDE + (x % DITHER_SIDE)]!
  return OPAQUE | (((blue + dither) >> 8) << 16) | (((green + dither) >> 8) << 8) | ((red + dither) >> 8)
}

/** Glows add up to more than white. */
function codeOf(light: number): number {
  return CODE_OF_LIGHT[light < BRIGHTEST ? light | 0 : BRIGHTEST]!
}

function fract(value: number): number {
  return value - Math.floor(value)
}
