/*
 * Reduces a picture to at most six dominant colours and a phrase that names them. The picture is
 * squeezed onto a small square canvas, its pixels are gathered in 64 coarse bins, and the fullest
 * bins become averaged Lab colours with weights. Names are collected in a set, so two bins of one
 * name give one word but two palette entries.
 */
import { labOf } from '@/base/color'
import { mapTuple } from '@/base/map-tuple'
import { isCalled, type PaletteColor } from '@/storage/library/scene-search'

const SIDE = 48
/** Of the picture. */
const SMALLEST_SHARE = 0.04
const MOST_COLORS = 6
/** Brown before the hues that it overlaps. */
const COLOR_NAMES = [
  ...['black', 'white', 'gray', 'brown', 'red', 'orange'],
  ...['yellow', 'green', 'teal', 'blue', 'purple', 'pink'],
]

interface Bin {
  count: number
  red: number
  green: number
  blue: number
}

/** The colours that fill most of a picture, also as words. Empty when it cannot be read. */
export function extractPalette(picture: CanvasImageSource): { phrase: string; palette: PaletteColor[] } {
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d')
  if (!context) return { phrase: '', palette: [] }
  context.drawImage(picture, 0, 0, SIDE, SIDE)
  const names = new Set<string>()
  const palette = largestBins(context.getImageData(0, 0, SIDE, SIDE).data).map(
    ({ count, ...sums }): PaletteColor => {
      const mean = mapTuple([sums.red, sums.green, sums.blue], (sum) => Math.round(sum / count) / 255)
      const [l, a, b] = mapTuple(labOf(mean), (value) => Math.round(value * 100) / 100)
      // The first name that matches wins, which makes the order of the list matter.
      names.add(COLOR_NAMES.find((name) => isCalled({ l, a, b }, name)) ?? 'yellow green')
      // A share of all pixels: 576 of 2304 give 0.25. Small bins are dropped, so the weights may
      // add up to less than 1.
      return { l, a, b, weight: Math.round((count / SIDE ** 2) * 1000) / 1000 }
    },
  )
  return { phrase: [...names].join(', '), palette }
}

/** Colours that share their two highest bits a channel are one. */
function largestBins(pixels: Uint8ClampedArray): Bin[] {
  const bins = Array.from({ length: 64 }, (): Bin => ({ count: 0, red: 0, green: 0, blue: 0 }))
  for (let at = 0; at < pixels.length; at += 4) {
    const [red, green, blue] = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!]
    // Each channel shifts down to 0 to 3, so (200, 100, 30) lands in bin 3 * 16 + 1 * 4 + 0 = 52.
    const bin = bins[(red >> 6) * 16 + (green >> 6) * 4 + (blue >> 6)]!
    bin.count++
    bin.red += red
    bin.green += green
    bin.blue += blue
  }
  // The threshold is 92.16 pixels, so a bin needs 93. Empty bins go too, which keeps the caller
  // from dividing by zero.
  return bins
    .filter(({ count }) => count >= SMALLEST_SHARE * SIDE ** 2)
    .sort((one, other) => other.count - one.count)
    .slice(0, MOST_COLORS)
}
