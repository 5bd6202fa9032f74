import { deltaE2000, formatHexColor, type Lab, labOf, type RgbUnit } from '@/base/color'
import { mapTuple } from '@/base/map-tuple'
import type { Picture } from '../../perception/backdrops'
import type { LayerEdges } from '../../records'

/** How far each pixel of a render is from the reference; regions are in its px. */
export interface PictureDifference {
  width: number
  height: number
  /** NaN where the reference covers nothing. */
  deltaE: Float32Array
  /** The bounds of what the reference covers. */
  covered: LayerEdges
}

export interface RegionDifference {
  deltaE: number
  differing: number
  pixels: number
}

/** Of a pixel, beyond what compression and smoothed edges bring. */
const PIXEL_DELTA_E = 5

/** Softer pixels lie on the edge of the fitted reference. */
const MIN_REFERENCE_ALPHA = 250

const MAIN_COLOURS = 3
const MIN_COLOUR_SHARE = 0.08
const SAME_COLOUR_DELTA_E = 8

/** Both pictures have one size. */
export function comparePictures(render: Picture, reference: Picture): PictureDifference {
  const { width, height } = render
  const deltaE = new Float32Array(width * height).fill(Number.NaN)
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let pixel = 0; pixel < deltaE.length; pixel++) {
    if (reference.data[pixel * 4 + 3]! < MIN_REFERENCE_ALPHA) continue
    const x = pixel % width
    const y = Math.floor(pixel / width)
    left = Math.min(left, x)
    right = Math.max(right, x + 1)
    top = Math.min(top, y)
    bottom = y + 1
    deltaE[pixel] = pixelDifference(render, reference, pixel)
  }
  const covered = { left, top, width: Math.max(0, right - left), height: Math.max(0, bottom - top) }
  return { width, height, deltaE, covered }
}

/** Null where the reference covers nothing of the region. */
export function regionDifference(
  { width, deltaE }: PictureDifference,
  region: LayerEdges,
): RegionDifference | null {
  let [sum, differing, pixels] = [0, 0, 0]
  eachPixel(region, width, (pixel) => {
    const difference = deltaE[pixel]!
    if (Number.isNaN(difference)) return
    pixels++
    sum += difference
    if (difference > PIXEL_DELTA_E) differing++
  })
  return pixels === 0 ? null : { deltaE: sum / pixels, differing: differing / pixels, pixels }
}

/** The colours that fill most of a region, as far as the reference covers it. */
export function mainColours(
  picture: Picture,
  { width, deltaE }: PictureDifference,
  region: LayerEdges,
): string[] {
  const pixels: number[] = []
  eachPixel(region, width, (pixel) => {
    if (!Number.isNaN(deltaE[pixel]!)) pixels.push(pixel)
  })
  const found: { colour: RgbUnit; lab: Lab }[] = []
  for (const { colour, share } of commonColours(picture, pixels)) {
    if (found.length === MAIN_COLOURS || share < MIN_COLOUR_SHARE) break
    const lab = labOf(colour)
    if (found.every((known) => deltaE2000(known.lab, lab) > SAME_COLOUR_DELTA_E)) found.push({ colour, lab })
  }
  return found.map(({ colour }) => formatHexColor(colour))
}

/** Similar colours count as their mean, the most frequent first. */
export function commonColours(
  picture: Picture,
  pixels: readonly number[],
): { colour: RgbUnit; share: number }[] {
  const groups = new Map<number, { sum: RgbUnit; count: number }>()
  for (const pixel of pixels) {
    const colour = colourAt(picture, pixel)
    const key = colour.reduce((bits, channel) => bits * 16 + Math.min(15, Math.floor(channel * 16)), 0)
    const group = groups.get(key) ?? { sum: [0, 0, 0], count: 0 }
    groups.set(key, group)
    group.count++
    for (const channel of [0, 1, 2] as const) group.sum[channel] += colour[channel]
  }
  return [...groups.values()]
    .sort((a, b) => b.count - a.count)
    .map(({ sum, count }) => ({
      colour: mapTuple(sum, (channel) => channel / count),
      share: count / pixels.length,
    }))
}

/** As the film shows it: over black. */
export function colourAt({ data }: Picture, pixel: number): RgbUnit {
  const at = pixel * 4
  const opacity = data[at + 3]! / 255 / 255
  return [data[at]! * opacity, data[at + 1]! * opacity, data[at + 2]! * opacity]
}

function eachPixel(
  { left, top, width, height }: LayerEdges,
  pictureWidth: number,
  visit: (pixel: number) => void,
): void {
  for (let y = top; y < top + height; y++) {
    for (let x = left; x < left + width; x++) visit(y * pictureWidth + x)
  }
}

function pixelDifference(render: Picture, reference: Picture, pixel: number): number {
  const drawn = colourAt(render, pixel)
  const wanted = colourAt(reference, pixel)
  const isSame = drawn.every((channel, index) => channel === wanted[index])
  return isSame ? 0 : deltaE2000(labOf(drawn), labOf(wanted))
}
