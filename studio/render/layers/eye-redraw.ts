/*
 * Moves the irises in a drawn picture by repainting pixels. One block around all the eyes is read,
 * each eye is redrawn inside it in turn, and the block is written back once. For each eye, a copy
 * of its pixels is taken first, so that the colour of the white and the moved iris come from the
 * picture before that eye was touched. Distances are measured in the eye's own turned axes, and
 * soft steps blend the edges.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import type { Point, Size } from '@/base/geometry'
import type { EyeShape } from '@/document/records'

/** An eye in px of the picture, and how far its pupil moves. */
export interface EyeShift {
  eye: EyeShape
  shift: Point
}

interface Region extends Size {
  left: number
  top: number
}

type Rgba = [red: number, green: number, blue: number, alpha: number]

/** Share of half the eye's length. */
const IRIS_RADIUS = 0.42
const WHITE_OF_EYE: Rgba = [235, 235, 235, 255]

/** Moves the pupils of what is drawn; only the squares around the eyes are read and written. */
export function shiftEyes(context: Canvas2D, shifts: readonly EyeShift[]): void {
  const { width, height } = context.canvas
  const squares = shifts.map(({ eye }) => squareAround(eye, 2, width, height))
  const left = Math.min(...squares.map((square) => square.left))
  const top = Math.min(...squares.map((square) => square.top))
  const right = Math.max(...squares.map((square) => square.left + square.width))
  const bottom = Math.max(...squares.map((square) => square.top + square.height))
  // Without shifts the minimum is Infinity and the maximum -Infinity, so this returns; the negated
  // form also catches NaN. `getImageData` would throw on an empty block.
  if (!(right - left >= 2 && bottom - top >= 2)) return
  const picture = context.getImageData(left, top, right - left, bottom - top)
  for (const { eye, shift } of shifts) {
    if (shift.x === 0 && shift.y === 0) continue
    // The block has its own origin: a centre at 120 in a block starting at 90 becomes 30.
    const moved = { ...eye, cx: eye.cx - left, cy: eye.cy - top, px: eye.px - left, py: eye.py - top }
    redrawIris(picture.data, picture.width, picture.height, moved, shift)
  }
  context.putImageData(picture, left, top)
}

/** Paints the white of the eye over the iris, and the iris at its new place. */
function redrawIris(
  pixels: ImageDataArray,
  width: number,
  height: number,
  eye: EyeShape,
  shift: Point,
): void {
  const region = squareAround(eye, 1, width, height)
  if (region.width <= 0 || region.height <= 0) return
  // Must come before the loop, which overwrites the pixels it samples from.
  const sample = regionSampler(pixels, width, region)
  const radius = IRIS_RADIUS * eye.rx
  const white = scleraColor(sample, eye, radius, region)
  for (let y = region.top; y < region.top + region.height; y++) {
    for (let x = region.left; x < region.left + region.width; x++) {
      // 1 up to 0.88 of the way to the rim and 0 from the rim on, so the lids stay untouched.
      const inside = smoothStep(1, 0.88, distanceInEye(eye, x, y))
      if (inside === 0) continue
      // A disc with an edge 2 px wide: with `rx` 20 the radius is 8.4, full up to 7.4 and gone
      // from 9.4. `fresh` is the iris at its new place, `old` where it was.
      const fresh = smoothStep(radius + 1, radius - 1, Math.hypot(x - eye.px - shift.x, y - eye.py - shift.y))
      const old = smoothStep(radius + 1, radius - 1, Math.hypot(x - eye.px, y - eye.py))
      if (fresh === 0 && old === 0) continue
      // Tells whether the source pixel lay within the opening. Where it was lid, the white is used
      // instead, so no lid is dragged along with the iris.
      const lid = smoothStep(1, 0.9, distanceInEye(eye, x - shift.x, y - shift.y))
      const iris = sample(x - shift.x, y - shift.y)
      const at = (y * width + x) * 4
      for (let channel = 0; channel < 4; channel++) {
        const value = pixels[at + channel]!
        const cleared = value + (white[channel]! - value) * old
        const moved = white[channel]! + (iris[channel]! - white[channel]!) * lid
        // First the old iris gives way to white, then the new one goes on top, then the rim limits
        // both. With `old` 1, `fresh` 0 and `inside` 1, the pixel becomes plain white of the eye.
        pixels[at + channel] = value + (cleared + (moved - cleared) * fresh - value) * inside
      }
    }
  }
}

/** The mean of the brighter half of what is neither lid nor iris. */
function scleraColor(
  sample: (x: number, y: number) => Rgba,
  eye: EyeShape,
  radius: number,
  region: Region,
): Rgba {
  const found: Rgba[] = []
  for (let y = region.top; y < region.top + region.height; y++) {
    for (let x = region.left; x < region.left + region.width; x++) {
      // The extra 15% keeps the blurred edge of the iris out of the mean.
      const isWhite = Math.hypot(x - eye.px, y - eye.py) >= 1.15 * radius
      if (isWhite && distanceInEye(eye, x, y) <= 0.85) found.push(sample(x, y))
    }
  }
  if (found.length === 0) return WHITE_OF_EYE
  const brightness = ([red, green, blue]: Rgba) => red + green + blue
  // Rounded up, so that a single sample still counts: 1 keeps 1, and 5 keep 3. The darker half,
  // such as lashes or shadow, is left out.
  const bright = found.sort((a, b) => brightness(b) - brightness(a)).slice(0, Math.ceil(found.length / 2))
  const mean = (channel: number) => bright.reduce((sum, color) => sum + color[channel]!, 0) / bright.length
  return [mean(0), mean(1), mean(2), mean(3)]
}

/** Reads between pixels of the region as it was before. */
function regionSampler(
  pixels: ImageDataArray,
  width: number,
  region: Region,
): (x: number, y: number) => Rgba {
  const { left, top, width: columns, height: rows } = region
  const copy = new Float32Array(columns * rows * 4)
  for (let row = 0; row < rows; row++) {
    const start = ((top + row) * width + left) * 4
    copy.set(pixels.subarray(start, start + columns * 4), row * columns * 4)
  }
  return (x, y) => {
    // Points outside the region take the colour of its nearest edge.
    const column = Math.min(columns - 1, Math.max(0, x - left))
    const row = Math.min(rows - 1, Math.max(0, y - top))
    const x0 = Math.floor(column)
    const y0 = Math.floor(row)
    // On the last column or row the neighbour is the pixel itself, which keeps the reads within
    // the copy.
    const right = Math.min(columns - 1, x0 + 1)
    const below = Math.min(rows - 1, y0 + 1)
    const read = (channel: number) => {
      const at = (c: number, r: number) => copy[(r * columns + c) * 4 + channel]!
      // Weighted by nearness: column 2.25 takes three quarters of column 2 and one quarter of
      // column 3.
      const upper = at(x0, y0) + (at(right, y0) - at(x0, y0)) * (column - x0)
      const lower = at(x0, below) + (at(right, below) - at(x0, below)) * (column - x0)
      return upper + (lower - upper) * (row - y0)
    }
    return [read(0), read(1), read(2), read(3)]
  }
}

/** 1 on the rim of the opening. */
function distanceInEye({ cx, cy, rx, ry, angle }: EyeShape, x: number, y: number): number {
  // Turns the offset from the centre into the eye's long and short axes; `angle` is in radians.
  const along = (x - cx) * Math.cos(angle) + (y - cy) * Math.sin(angle)
  const across = (y - cy) * Math.cos(angle) - (x - cx) * Math.sin(angle)
  return Math.hypot(along / rx, across / ry)
}

function squareAround({ cx, cy, rx, ry }: EyeShape, margin: number, width: number, height: number): Region {
  // The longer half axis covers the eye at any angle. Cut to the picture, the size can be zero or
  // negative for an eye outside it, so callers check before use.
  const reach = Math.max(rx, ry) + margin
  const left = Math.max(0, Math.floor(cx - reach))
  const top = Math.max(0, Math.floor(cy - reach))
  return {
    left,
    top,
    width: Math.min(width, Math.ceil(cx + reach)) - left,
    height: Math.min(height, Math.ceil(cy + reach)) - top,
  }
}

/** From 0 at `low` to 1 at `high`, which may lie below it. */
function smoothStep(low: number, high: number, value: number): number {
  // With `low` 1 and `high` 0.88, both differences are negative and the share still rises: 0.94
  // gives 0.5.
  const share = clampUnit((value - low) / (high - low))
  return share * share * (3 - 2 * share)
}
