/*
 * Works on square grids of logits, `side` cells each way and stored row by row, that stretch over
 * a picture of another shape. Strokes are stamped as ellipses into a copy, so the grid passed in
 * stays as it was, and box and area read a grid by the same rule of a logit above 0. For a matte
 * the logits are blended to the new size first and only then turned into bytes.
 */
import type { MatteStroke } from '@/document/records'

/** Far beyond what a model answers. */
const PAINTED_LOGIT = 20

/** Corners, as shares of the picture. */
export type CornerBox = [x0: number, y0: number, x1: number, y1: number]

/** What holds the object of a mask; a logit above 0 belongs to it. */
export function maskBox(logits: Float32Array, side: number): CornerBox {
  // Starts inside out, so the first cell found sets all four sides; `right` stays 0 only if no
  // cell belongs.
  let [left, top, right, bottom] = [side, side, 0, 0]
  logits.forEach((logit, cell) => {
    if (logit <= 0) return
    const column = cell % side
    const row = Math.floor(cell / side)
    left = Math.min(left, column)
    right = Math.max(right, column + 1)
    top = Math.min(top, row)
    // Cells come row by row, so the latest row is also the lowest and no maximum is needed.
    bottom = row + 1
  })
  return right === 0 ? [0, 0, 0, 0] : [left / side, top / side, right / side, bottom / side]
}

/** As a share of the picture. */
export function maskArea(logits: Float32Array): number {
  return logits.reduce((count, logit) => count + (logit > 0 ? 1 : 0), 0) / logits.length
}

/** A copy with the strokes of the brush in it. `aspect` is the picture's width over its height. */
export function paintStrokes(
  logits: Float32Array,
  side: number,
  aspect: number,
  strokes: readonly MatteStroke[],
): Float32Array<ArrayBuffer> {
  const painted = new Float32Array(logits)
  for (const { mode, radius, points } of strokes) {
    const value = mode === 'add' ? PAINTED_LOGIT : -PAINTED_LOGIT
    // Both radii are in cells, and `radius` is a share of the width. The floor of half a cell lets
    // a radius of 0 still mark a cell whose centre is near.
    const across = Math.max(0.5, radius * side)
    const down = Math.max(0.5, radius * side * aspect)
    const stamp = (x: number, y: number) => stampEllipse(painted, side, { x, y, across, down }, value)
    const [first, ...others] = points.map(([x, y]) => ({ x: x * side, y: y * side }))
    if (!first) continue
    if (others.length === 0) stamp(first.x, first.y)
    let from = first
    for (const to of others) {
      // Heights are stretched to the scale of the width, so stamps lie at most half a radius apart
      // in either direction.
      const length = Math.hypot(to.x - from.x, (to.y - from.y) * (across / down))
      // At least one step, as two equal points would otherwise divide by 0.
      const steps = Math.max(1, Math.ceil(length / (across / 2)))
      for (let step = 0; step <= steps; step++) {
        stamp(from.x + ((to.x - from.x) * step) / steps, from.y + ((to.y - from.y) * step) / steps)
      }
      from = to
    }
  }
  return painted
}

/** 255 is inside for sure. */
export function logitsToMatte(
  logits: Float32Array,
  side: number,
  width: number,
  height: number,
): Uint8Array<ArrayBuffer> {
  const grid = resizeGrid(logits, side, width, height)
  return Uint8Array.from(grid, (logit) => Math.round(255 / (1 + Math.exp(-logit))))
}

/** Blends the nearest cells, with the centres of the cells on each other. */
function resizeGrid(grid: Float32Array, side: number, width: number, height: number): Float32Array {
  const columns = sampledCells(side, width)
  const resized = new Float32Array(width * height)
  sampledCells(side, height).forEach((row, y) => {
    columns.forEach((column, x) => {
      const at = (cells: typeof row, rowStart: number) =>
        grid[rowStart + cells.low]! * (1 - cells.share) + grid[rowStart + cells.high]! * cells.share
      const upper = at(column, row.low * side)
      resized[y * width + x] = upper + (at(column, row.high * side) - upper) * row.share
    })
  })
  return resized
}

function sampledCells(side: number, count: number): { low: number; high: number; share: number }[] {
  return Array.from({ length: count }, (_, index) => {
    // Matches centres and holds the ends: for side 2 and count 5, index 1 gives 1.5 * 2 / 5 - 0.5
    // = 0.1, while index 0 gives -0.3 and becomes 0.
    const place = Math.min(side - 1, Math.max(0, ((index + 0.5) * side) / count - 0.5))
    const low = Math.floor(place)
    return { low, high: Math.min(side - 1, low + 1), share: place - low }
  })
}

function stampEllipse(
  grid: Float32Array,
  side: number,
  { x, y, across, down }: { x: number; y: number; across: number; down: number },
  value: number,
): void {
  const firstRow = Math.max(0, Math.floor(y - down))
  const firstColumn = Math.max(0, Math.floor(x - across))
  for (let row = firstRow; row < side && row <= y + down; row++) {
    for (let column = firstColumn; column < side && column <= x + across; column++) {
      const isInside = ((column + 0.5 - x) / across) ** 2 + ((row + 0.5 - y) / down) ** 2 <= 1
      if (isInside) grid[row * side + column] = value
    }
  }
}
