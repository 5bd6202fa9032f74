/** The random patterns of the looks' shaders, the same on the processor. */

const floats = new Float32Array(2)
const bits = new Uint32Array(floats.buffer)

/** From 0 to below 1. */
export function hashAt(x: number, y: number): number {
  floats[0] = x + 0
  floats[1] = y + 0
  return (pcgHash(bits[0]! ^ pcgHash(bits[1]!)) >>> 8) / 16777216
}

/** Four octaves, from 0 to 1. */
export function fractalNoise(x: number, y: number): number {
  const sum =
    noiseAt(x, y) * 8 +
    noiseAt(x * 2.03 + 17, y * 2.03 + 17) * 4 +
    noiseAt(x * 4.01 + 43, y * 4.01 + 43) * 2 +
    noiseAt(x * 8.05 + 71, y * 8.05 + 71)
  return Math.min(1, Math.max(0, (sum / 15 - 0.5) * 1.5 + 0.5))
}

export function softStep(start: number, end: number, value: number): number {
  if (start === end) return value >= end ? 1 : 0
  const t = Math.min(1, Math.max(0, (value - start) / (end - start)))
  return t * t * (3 - 2 * t)
}

function noiseAt(x: number, y: number): number {
  const column = Math.floor(x)
  const row = Math.floor(y)
  const across = softStep(0, 1, x - column)
  const down = softStep(0, 1, y - row)
  const top = hashAt(column, row) * (1 - across) + hashAt(column + 1, row) * across
  const bottom = hashAt(column, row + 1) * (1 - across) + hashAt(column + 1, row + 1) * across
  return top * (1 - down) + bottom * down
}

function pcgHash(value: number): number {
  const state = (Math.imul(value, 747796405) + 2891336453) >>> 0
  const word = Math.imul((state >>> ((state >>> 28) + 4)) ^ state, 277803737) >>> 0
  return ((word >>> 22) ^ word) >>> 0
}
