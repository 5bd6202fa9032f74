export interface BalancedGrade {
  lift: number
  gain: number
  temperature: number
  tint: number
}

const LIFT = { min: -0.25, max: 0.25 }
const GAIN = { min: 0.5, max: 2 }
/** How much of a cast goes at once, in steps of the white balance: a sunset is meant to be warm. */
const LARGEST_WHITE_STEP = 40

/** A grade that spreads the frame from black to white and makes its mean colour grey. */
export function autoBalanceGrade({ data }: Pick<ImageData, 'data'>, current: BalancedGrade): BalancedGrade {
  const { lift, gain, temperature, tint } = current
  const { lumas, red, green, blue } = measureFrame(data)
  const count = lumas.length
  if (count === 0) return { lift, gain, temperature, tint }
  const low = sortedShare(lumas, 0.01)
  const high = sortedShare(lumas, 0.99)
  const nextGain = roundInto(gain / Math.max(high - low, 0.05), GAIN)
  const { warmer, pinker } = missingWhite(red / count, green / count, blue / count)
  // The gain comes after the white balance, and multiplies what is left of a cast.
  const balance = (current: number, missing: number) => {
    const left = missing - Math.min(LARGEST_WHITE_STEP, Math.max(-LARGEST_WHITE_STEP, missing))
    return Math.round(Math.min(100, Math.max(-100, current + missing / gain - left / nextGain)))
  }
  return {
    lift: roundInto(lift - low, LIFT),
    gain: nextGain,
    temperature: balance(temperature, warmer),
    tint: balance(tint, pinker),
  }
}

/** Sums of the channels and the lumas in ascending order, all in 0 to 1. */
export function measureFrame(data: Uint8ClampedArray) {
  const lumas = new Float32Array(data.length / 4)
  let [red, green, blue] = [0, 0, 0]
  for (let pixel = 0; pixel < lumas.length; pixel++) {
    const [r, g, b] = [data[4 * pixel]! / 255, data[4 * pixel + 1]! / 255, data[4 * pixel + 2]! / 255]
    lumas[pixel] = 0.299 * r + 0.587 * g + 0.114 * b
    red += r
    green += g
    blue += b
  }
  return { lumas: lumas.sort(), red, green, blue }
}

export function sortedShare(sorted: Float32Array, share: number): number {
  return sorted[Math.round(share * (sorted.length - 1))] ?? 0
}

/** What the temperature and tint of the colour wheels add to the channels, solved for equal ones. */
function missingWhite(red: number, green: number, blue: number): { warmer: number; pinker: number } {
  return {
    warmer: ((blue - red) / 0.2) * 100,
    pinker: ((2 * green - red - blue) / 0.3) * 100,
  }
}

function roundInto(value: number, { min, max }: { min: number; max: number }): number {
  return Math.min(max, Math.max(min, Math.round(value * 100) / 100))
}
