import type { Rect, Size } from '@/base/geometry'
import type { EffectValues } from '@/document/records'
import { vignette } from '@/effects/stylize/film'
import { softStep } from '@/gpu/transitions/noise'

/** Of the squared distance from the middle; half of a side has 1. */
const STEPS = 1 << 12
const UNIT = 1 << 16

/** Darkens planes in BT.709 with even sides towards the edges of a frame, of which they show a part. */
export function darkenEdges(
  planes: Uint8Array<ArrayBuffer>,
  { width, height }: Size,
  shown: Rect,
  frame: Size,
  params: EffectValues,
): void {
  const [amount, size, softness, roundness] = vignette.packUniforms(params, frame.width, frame.height, 0)!
  const kept = keptByDistance(amount!, size!, softness!, roundness!)
  let start = 0
  for (const [black, unit] of [
    [16, 1],
    [128, 2],
    [128, 2],
  ] as const) {
    const [columns, rows] = [width / unit, height / unit]
    const across = squaresOf(columns, shown.x / frame.width, shown.width / frame.width, 1)
    const down = squaresOf(rows, shown.y / frame.height, shown.height / frame.height, roundness!)
    const rounding = black * UNIT + UNIT / 2
    for (let y = 0, at = start; y < rows; y++) {
      const row = down[y]!
      for (let x = 0; x < columns; x++, at++) {
        planes[at] = ((planes[at]! - black) * kept[(across[x]! + row) | 0]! + rounding) >> 16
      }
    }
    start += columns * rows
  }
}

/** What the effect leaves of the light, by the squared distance in steps. */
function keptByDistance(amount: number, size: number, softness: number, roundness: number): Int32Array {
  return Int32Array.from({ length: Math.ceil((1 + roundness ** 2) * STEPS) + 1 }, (_, step) => {
    const darkened = softStep(size, size + softness, Math.sqrt((step + 0.5) / STEPS))
    return Math.round((1 - amount * darkened) * UNIT)
  })
}

/** Of the distances of samples from the middle, in steps; beyond the frame it gets no darker. */
function squaresOf(samples: number, from: number, length: number, stretch: number): Float64Array {
  return Float64Array.from({ length: samples }, (_, at) => {
    const place = 2 * (from + ((at + 0.5) / samples) * length) - 1
    return Math.min(1, place ** 2) * stretch ** 2 * STEPS
  })
}
