/** The random patterns of the looks' shaders, the same on the processor. */

const floats = new Float32Array(2)
/**
 * Shares its memory with `floats`, so a number written there can be read here as its 32 raw bits.
 */
const bits = new Uint32Array(floats.buffer)

/** From 0 to below 1. */
export function hashAt(x: number, y: number): number {
  // Adding 0 turns -0 into 0. The two are equal but differ in their bits, and would otherwise give
  // different hashes.
  floats[0] = x + 0
  floats[1] = y + 0
  // Keeps the upper 24 bits, so the largest result is 16777215 / 16777216, still below 1.
  return (pcgHash(bits[0]! ^ pcgHash(bits[1]!)) >>> 8) / 16777216
}

/** Smooth between whole numbers, from 0 to 1. */
export function noiseAt(x: number, y: number): number {
  const [column, row] = [Math.floor(x), Math.floor(y)]
  const [across, down] = [softStep(0, 1, x - column), softStep(0, 1, y - row)]
  const lineAt = (at: number) => hashAt(column, at) * (1 - across) + hashAt(column + 1, at) * across
  return lineAt(row) * (1 - down) + lineAt(row + 1) * down
}

const OCTAVES = [
  { scale: 1, shift: 0, weight: 8 },
  { scale: 2.03, shift: 17, weight: 4 },
  { scale: 4.01, shift: 43, weight: 2 },
  { scale: 8.05, shift: 71, weight: 1 },
]

/** Four octaves, from 0 to 1, for a line of pixels that lie `step` apart. */
export function fractalNoiseLine(y: number, step: number, line: Float64Array): void {
  // The octaves are added up in place, so whatever a reused line held must go first.
  line.fill(0)
  for (const { scale, shift, weight } of OCTAVES) {
    const row = Math.floor(y * scale + shift)
    const down = softStep(0, 1, y * scale + shift - row)
    const cornerAt = (column: number) => hashAt(column, row) * (1 - down) + hashAt(column, row + 1) * down
    // NaN equals no number, so the first pixel always works out its corners; later ones do so only
    // on entering a new column.
    let [column, left, right] = [Number.NaN, 0, 0]
    for (let pixel = 0; pixel < line.length; pixel++) {
      const x = (pixel + 0.5) * step * scale + shift
      if (Math.floor(x) !== column) {
        column = Math.floor(x)
        left = cornerAt(column)
        right = cornerAt(column + 1)
      }
      const t = x - column
      line[pixel]! += (left + (right - left) * t * t * (3 - 2 * t)) * weight
    }
  }
  for (let pixel = 0; pixel < line.length; pixel++) {
    // The weights add up to 15. The contrast is then raised around the middle: 0.8 becomes 0.95,
    // while 0.9 would become 1.1 and is cut to 1.
    line[pixel] = Math.min(1, Math.max(0, (line[pixel]! / 15 - 0.5) * 1.5 + 0.5))
  }
}

export function softStep(start: number, end: number, value: number): number {
  // Equal ends would divide by zero, so they make a hard step.
  if (start === end) return value >= end ? 1 : 0
  const t = Math.min(1, Math.max(0, (value - start) / (end - start)))
  return t * t * (3 - 2 * t)
}

function pcgHash(value: number): number {
  const state = (Math.imul(value, 747796405) + 2891336453) >>> 0
  const word = Math.imul((state >>> ((state >>> 28) + 4)) ^ state, 277803737) >>> 0
  return ((word >>> 22) ^ word) >>> 0
}
