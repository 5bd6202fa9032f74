import { formatHexColor } from '@/base/color'
import type { Rect } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { colorAt, distance, type PicturePixels, type PixelColor } from './palette'

/** A line of text as the pixels show it, px of the picture. */
export interface InkedLine {
  text: string
  /** Around its letters. */
  ink: Rect
  color: string
  /** How much of that box is ink. */
  inkShare: number
}

export interface FoundLine {
  text: string
  box: Rect
}

/** Colours nearer than this to what lies behind are no ink. */
const LEAST_CONTRAST = 24
/** Of the strongest contrast in the box. */
export const INK_SHARE = 0.4

/** Fills the letters in, and tells how each line looked; a line without ink is left out. */
export function takeOutLetters(pixels: PicturePixels, lines: readonly FoundLine[]): InkedLine[] {
  const mask = new Uint8Array(pixels.width * pixels.height)
  const inked = lines.flatMap((line) => readInk(pixels, line, mask) ?? [])
  for (const { box } of lines) fillMaskedPixels(pixels, mask, regionOf(pixels, box, 2))
  return inked
}

/** From the edge inwards: each pass takes the mean of the neighbours that are there already. */
function fillMaskedPixels({ data, width, height }: PicturePixels, mask: Uint8Array, box: Rect): void {
  const { x: left, y: top, width: across, height: down } = box
  let open: number[] = []
  for (let y = top; y < top + down; y++) {
    for (let x = left; x < left + across; x++) if (mask[y * width + x]) open.push(y * width + x)
  }
  while (open.length > 0) {
    const filled: [at: number, color: number[]][] = []
    for (const at of open) {
      const sum = [0, 0, 0, 0]
      let count = 0
      const [x, y] = [at % width, Math.floor(at / width)]
      for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++) {
        for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++) {
          const other = row * width + column
          if (mask[other]) continue
          for (let channel = 0; channel < 4; channel++) sum[channel]! += data[4 * other + channel]!
          count++
        }
      }
      if (count > 0) filled.push([at, sum.map((value) => value / count)])
    }
    if (filled.length === 0) return
    for (const [at, color] of filled) {
      data.set(color, 4 * at)
      mask[at] = 0
    }
    open = open.filter((at) => mask[at])
  }
}

function readInk(pixels: PicturePixels, { text, box }: FoundLine, mask: Uint8Array): InkedLine | null {
  const { data, width } = pixels
  const region = regionOf(pixels, box, 1)
  const inside = pixelsIn(region, width)
  const ground = borderColor(pixels, region)
  const contrast = inside.map((at) => distance(colorAt(data, at), ground))
  const strongest = contrast.reduce((most, value) => Math.max(most, value), 0)
  if (strongest < LEAST_CONTRAST) return null
  const isInk = new Set(inside.filter((_, index) => contrast[index]! >= strongest * INK_SHARE))
  const full = inside.filter((_, index) => contrast[index]! >= strongest * 0.85)
  let [left, top, right, bottom] = [Infinity, Infinity, 0, 0]
  for (const at of isInk) {
    const [x, y] = [at % width, Math.floor(at / width)]
    left = Math.min(left, x)
    right = Math.max(right, x + 1)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y + 1)
  }
  // The soft edges of the letters go with them.
  for (const [index, at] of inside.entries()) {
    if (contrast[index]! < LEAST_CONTRAST / 3) continue
    for (const other of [at, at - 1, at + 1, at - width, at + width]) mask[other] = 1
  }
  const ink = { x: left, y: top, width: right - left, height: bottom - top }
  const [red, green, blue] = mapTuple(middleColor(data, full), (channel) => channel / 255)
  const inkShare = isInk.size / (ink.width * ink.height)
  return { text, ink, inkShare, color: formatHexColor([red, green, blue]) }
}

/** In whole pixels, so many wider, within the picture's outermost ones. */
function regionOf({ width, height }: PicturePixels, box: Rect, margin: number): Rect {
  const left = Math.max(1, Math.floor(box.x) - margin)
  const top = Math.max(1, Math.floor(box.y) - margin)
  const right = Math.min(width - 1, Math.ceil(box.x + box.width) + margin)
  const bottom = Math.min(height - 1, Math.ceil(box.y + box.height) + margin)
  return { x: left, y: top, width: Math.max(0, right - left), height: Math.max(0, bottom - top) }
}

function pixelsIn({ x, y, width, height }: Rect, columns: number): number[] {
  return Array.from({ length: width * height }, (_, at) => {
    return (y + Math.floor(at / width)) * columns + x + (at % width)
  })
}

function borderColor({ data, width }: PicturePixels, region: Rect): PixelColor {
  const { x, y, width: across, height: down } = region
  const border = pixelsIn(region, width).filter((at) => {
    const [column, row] = [(at % width) - x, Math.floor(at / width) - y]
    return column === 0 || row === 0 || column === across - 1 || row === down - 1
  })
  return middleColor(data, border)
}

/** The middle value of each channel, which a few pixels of another colour don't move. */
function middleColor(data: Uint8ClampedArray, pixels: readonly number[]): PixelColor {
  const middle = (channel: number) =>
    pixels.map((at) => data[4 * at + channel]!).sort((a, b) => a - b)[pixels.length >> 1] ?? 0
  return [middle(0), middle(1), middle(2)]
}
