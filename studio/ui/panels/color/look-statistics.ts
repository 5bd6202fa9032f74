/*
 * Measures brightness, contrast, saturation, warmth and the share of skin in a frame, and picks up
 * to four looks whose conditions these numbers meet. The lumas and channel totals come from the
 * measurement shared with the auto balance; a second pass over the bytes adds saturation and skin.
 * The conditions are tried in table order, so a row's place is its priority, and the last row
 * holds for every frame.
 */
import { LOOKS, type Look } from '@/effects/color/looks'
import { measureFrame, sortedShare } from './auto-balance'

interface LookStatistics {
  meanLuma: number
  contrast: number
  saturation: number
  warmth: number
  skinFraction: number
}

const FEWEST_PIXELS = 64
const SUGGESTIONS = 4

/** All from 0 to 1, the warmth from −1; null for a frame too small to tell anything. */
export function measureLookStatistics({ data }: Pick<ImageData, 'data'>): LookStatistics | null {
  const { lumas, red, green, blue } = measureFrame(data)
  const count = lumas.length
  if (count < FEWEST_PIXELS) return null
  let [spread, skin] = [0, 0]
  for (let at = 0; at < data.length; at += 4) {
    const [r, g, b] = [data[at]!, data[at + 1]!, data[at + 2]!]
    // The gap between the strongest and weakest channel: (200, 100, 50) adds 150 / 255 = 0.59, any
    // grey adds 0.
    spread += (Math.max(r, g, b) - Math.min(r, g, b)) / 255
    if (isSkin(r, g, b)) skin++
  }
  return {
    meanLuma: (0.299 * red + 0.587 * green + 0.114 * blue) / count,
    contrast: Math.max(0, sortedShare(lumas, 0.95) - sortedShare(lumas, 0.05)),
    saturation: spread / count,
    warmth: (red - blue) / count,
    skinFraction: skin / count,
  }
}

/** When a look suits the picture; the first that do are suggested. */
const SUITS: readonly (readonly [id: string, suits: (frame: LookStatistics) => boolean])[] = [
  ['crisp', ({ contrast }) => contrast < 0.45],
  ['neonNight', ({ meanLuma, saturation }) => meanLuma < 0.25 && saturation > 0.15],
  ['moonlight', ({ meanLuma }) => meanLuma < 0.25],
  ['tealOrange', ({ skinFraction }) => skinFraction > 0.06],
  ['goldenHour', ({ warmth }) => warmth > 0.04],
  ['noir', ({ saturation }) => saturation < 0.08],
  ['deepForest', ({ warmth, saturation }) => warmth < 0 && saturation > 0.1],
  ['pastel', ({ meanLuma }) => meanLuma > 0.55],
  ['bleachBypass', ({ contrast }) => contrast > 0.6],
  ['fadedFilm', () => true],
]

export function suggestLooks(frame: LookStatistics): Look[] {
  const suited = SUITS.filter(([, suits]) => suits(frame)).slice(0, SUGGESTIONS)
  // An id without an entry in LOOKS drops out after the cut to four, so fewer looks may come back.
  return suited.flatMap(([suitedId]) => LOOKS.find(({ id }) => id === suitedId) ?? [])
}

/** Bytes. Skin of every shade is reddest, and its green lies above its blue. */
function isSkin(red: number, green: number, blue: number): boolean {
  // (200, 140, 110) passes with differences of 60 and 90; a grey fails, as its red does not exceed
  // its green.
  return red > 60 && red - green > 10 && red - green < 90 && green > blue && red - blue > 20
}
