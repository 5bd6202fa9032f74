import type { Point, Size } from '@/base/geometry'

interface PartlyCovered {
  /** RGBA. */
  pixels: Uint8ClampedArray
  /** Not 0 where something covers the scene. */
  hole: Uint8Array
}

/** px of a side of the cells in which large movements are found. */
const CELL = 4
const REACH_CELLS = 6
/** A standing camera is likelier than one that makes the picture fit only a little better. */
const CLEARLY_BETTER = 0.8
/** So much of the picture has to be seen in both frames. */
const SMALLEST_OVERLAP = 0.2

/** How far the scene moved from one frame to the next, in pixels, measured on what nothing covers. */
export function shiftBetween(earlier: PartlyCovered, later: PartlyCovered, size: Size): Point {
  const coarse = bestShift(
    cellsOf(earlier, size, CELL),
    cellsOf(later, size, CELL),
    { x: 0, y: 0 },
    REACH_CELLS,
    1,
  )
  const centre = { x: coarse.x * CELL, y: coarse.y * CELL }
  const [before, after] = [cellsOf(earlier, size, 1), cellsOf(later, size, 1)]
  const fine = bestShift(before, after, centre, CELL, CELL)
  const cost = (x: number, y: number) => difference(before, after, x, y, CELL)
  const least = cost(fine.x, fine.y)
  if (least >= cost(0, 0) * CLEARLY_BETTER) return { x: 0, y: 0 }
  return {
    x: fine.x + between(cost(fine.x - 1, fine.y), least, cost(fine.x + 1, fine.y)),
    y: fine.y + between(cost(fine.x, fine.y - 1), least, cost(fine.x, fine.y + 1)),
  }
}

interface Cells extends Size {
  /** The mean green of each cell; not a number where it is covered. */
  values: Float32Array
}

function cellsOf({ pixels, hole }: PartlyCovered, size: Size, side: number): Cells {
  const width = Math.floor(size.width / side)
  const height = Math.floor(size.height / side)
  const values = new Float32Array(width * height)
  for (let y = 0; y < height * side; y++) {
    for (let x = 0; x < width * side; x++) {
      const pixel = y * size.width + x
      const cell = Math.floor(y / side) * width + Math.floor(x / side)
      values[cell]! += hole[pixel] ? Number.NaN : pixels[4 * pixel + 1]! / side ** 2
    }
  }
  return { width, height, values }
}

function bestShift(before: Cells, after: Cells, centre: Point, reach: number, step: number): Point {
  let best = centre
  let least = difference(before, after, centre.x, centre.y, step)
  for (let y = centre.y - reach; y <= centre.y + reach; y++) {
    for (let x = centre.x - reach; x <= centre.x + reach; x++) {
      const cost = difference(before, after, x, y, step)
      if (cost < least) {
        least = cost
        best = { x, y }
      }
    }
  }
  return best
}

/** The mean difference of the cells that both frames show; every `step`th of them is enough. */
function difference(before: Cells, after: Cells, x: number, y: number, step: number): number {
  const { width, height } = before
  let sum = 0
  let count = 0
  for (let row = Math.max(0, -y); row < Math.min(height, height - y); row += step) {
    for (let column = Math.max(0, -x); column < Math.min(width, width - x); column += step) {
      const gap = before.values[row * width + column]! - after.values[(row + y) * width + column + x]!
      if (Number.isNaN(gap)) continue
      sum += Math.abs(gap)
      count++
    }
  }
  return count < (SMALLEST_OVERLAP * width * height) / step ** 2 ? Number.POSITIVE_INFINITY : sum / count
}

/** Where a parabola through three neighbours has its lowest point. */
function between(left: number, middle: number, right: number): number {
  const bend = left - 2 * middle + right
  return Number.isFinite(bend) && bend > 0 ? (left - right) / (2 * bend) : 0
}
