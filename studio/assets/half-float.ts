import { linearToSrgb } from '@/base/color'

export const HALF_ONE = 0x3c00
/** The largest half float, which all brighter light becomes. */
export const HALF_MAX = 65504
const HALF_MAX_BITS = 0x7bff
const SMALLEST_NORMAL = 2 ** -14

let table: Float32Array | undefined
let srgbBytes: Uint8Array | undefined

/** The value of every bit pattern. */
export function halfFloatTable(): Float32Array {
  table ??= Float32Array.from({ length: 0x10000 }, (_, bits) => decodeHalf(bits))
  return table
}

/** The sRGB byte of every bit pattern; light above white is cut off. */
export function srgbByteTable(): Uint8Array {
  srgbBytes ??= Uint8Array.from(halfFloatTable(), (light) =>
    Math.round(linearToSrgb(Math.min(1, Math.max(0, light))) * 255),
  )
  return srgbBytes
}

export function halfToFloat(bits: number): number {
  return halfFloatTable()[bits]!
}

/** Of light: nothing below 0, and the largest half float for all above it. */
export function lightToHalf(value: number): number {
  if (Object.is(value, -0)) return 0x8000
  if (!(value > 0)) return 0
  if (value >= HALF_MAX) return HALF_MAX_BITS
  if (value < SMALLEST_NORMAL) return roundToEven(value * 2 ** 24)
  let exponent = Math.floor(Math.log2(value))
  // The logarithm of a value just below a power of 2 rounds up to it.
  if (2 ** exponent > value) exponent--
  // A mantissa that rounds up to 1024 carries into the exponent by itself.
  return ((exponent + 15) << 10) + roundToEven((value / 2 ** exponent - 1) * 1024)
}

function decodeHalf(bits: number): number {
  const sign = bits & 0x8000 ? -1 : 1
  const exponent = (bits >> 10) & 0x1f
  const mantissa = bits & 0x3ff
  if (exponent === 0) return sign * mantissa * 2 ** -24
  if (exponent === 0x1f) return mantissa ? Number.NaN : sign * Number.POSITIVE_INFINITY
  return sign * (1 + mantissa / 1024) * 2 ** (exponent - 15)
}

function roundToEven(value: number): number {
  const whole = Math.floor(value)
  const rest = value - whole
  return rest > 0.5 || (rest === 0.5 && whole % 2 === 1) ? whole + 1 : whole
}
