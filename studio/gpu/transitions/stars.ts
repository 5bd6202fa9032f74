import { clamp } from '@/base/clamp'
import type { LookFrame } from './look-record'
import { hashAt, noiseAt, softStep } from './noise'
import type { PartGrid } from './part-grid'
import { transitionParamResolvers } from './transition-values'

const TURN = 2 * Math.PI
/** Stars are listed for each half of a cell, across and down: the shader then looks at a third less of them. */
const PARTS = 2
const { fround } = Math

/** A grid of cells that may each hold a star. All lengths are in cells. */
interface Stars {
  /** In the height of the frame. */
  cells: number
  base: number
  variance: number
  motion: number
  threshold: number
  phase: number
}

/** The large and the small stars of the sparkles. They reach into the cells next to theirs. */
export function starGrids({ progress, width, height, values }: LookFrame): PartGrid[] {
  const { density, sparkleScale: size } = transitionParamResolvers.sparkles(values)
  const large = { base: 0.15 * size, variance: 0.28 * size, motion: 0.18, threshold: 0.58, phase: 3.7 }
  const small = { base: 0.06 * size, variance: 0.14 * size, motion: 0.09, threshold: 0.7, phase: 11.4 }
  return [
    { cells: 5.5 + 5 * density, ...large },
    { cells: 10 + 9 * density, ...small },
  ].map((stars) => {
    const { cells } = stars
    const columns = Math.floor((cells * width) / height) + 1
    const rows = Math.floor(cells) + 1
    const parts: PartGrid['parts'][number][] = []
    for (let row = -1; row <= rows; row++) {
      for (let column = -1; column <= columns; column++) {
        const star = starOf(column, row, stars, progress)
        if (star) parts.push(star)
      }
    }
    return { cells: PARTS, columns: PARTS * columns, rows: PARTS * rows, parts }
  })
}

/** Null where none shines or glows. */
function starOf(
  column: number,
  row: number,
  { base, variance, motion, threshold, ...stars }: Stars,
  progress: number,
): PartGrid['parts'][number] | null {
  // All rounded as a shader does it: the least difference makes another star.
  const phase = fround(stars.phase)
  const seedAt = (x: number, y: number) => hashAt(column + fround(x), row + fround(y))
  const ownSeed = (x: number, y: number) => seedAt(phase + fround(x), phase + fround(y))
  const seed = seedAt(phase * fround(1.37), phase * fround(2.11))
  // Only seeds above the threshold light up. Ranked among themselves, their stars spread over the whole
  // transition: by the seeds alone none would show in its first half.
  const rank = (seed - threshold) / (1 - threshold)
  if (rank <= 0) return null
  const sizeSeed = ownSeed(2.4, 9.7)
  const life = 0.14 + 0.18 * sizeSeed
  const noise = noiseAt(0.17 * column + 0.31 * phase, 0.17 * row + 0.67 * phase)
  const ignition = 0.04 + 0.72 * ((5 * rank) % 1) + 0.16 * noise
  const q = clamp((progress - Math.min(ignition, 1 - life)) / life, 0, 1)
  if (q === 0) return null

  const activation = softStep(0, 0.4, rank)
  const pulse = softStep(0, 0.16, q) * (1 - softStep(0.3, 0.95, q))
  const heading = seed * TURN
  const [ahead, aside] = [Math.cos(heading), Math.sin(heading)]
  const moving = motion * pulse * (0.6 + 0.4 * Math.sin(progress * Math.PI))
  const drift = moving * (0.42 + 1.45 * sizeSeed)
  const orbitSeed = ownSeed(4.6, 11.2)
  const orbit = moving * 0.62 * (0.28 + orbitSeed)
  const orbitAngle = heading + q * (1.5 + 2.6 * orbitSeed) * Math.PI
  const x = column + 0.5 + 0.72 * (ownSeed(1.7, 6.2) - 0.5)
  const y = row + 0.5 + 0.72 * (ownSeed(8.4, 3.1) - 0.5)
  const centreX = x + ahead * drift - Math.sin(orbitAngle) * orbit
  const centreY = y + aside * drift + Math.cos(orbitAngle) * orbit
  const turn = heading + q * (1.2 + 3.1 * sizeSeed) * Math.PI
  const trail = motion * (0.6 + sizeSeed) * (0.25 + 0.95 * pulse)
  const size = base + sizeSeed * variance
  const twinkle = 0.35 + (0.65 * (Math.sin(TURN * (q * (2.8 + 4.5 * sizeSeed) + seed)) + 1)) / 2
  const dust = noiseAt(0.85 * column + 4.2 * q + phase, 0.85 * row + 0.37 * phase)
  const reach = pulse > 0 ? Math.max(1, 2.6 * size, 1.4 * size + trail) : 1
  const cellsBetween = (middle: number, home: number) =>
    [
      Math.max(PARTS * (home - 1), Math.floor(PARTS * (middle - reach))),
      Math.min(PARTS * (home + 2) - 1, Math.floor(PARTS * (middle + reach))),
    ] as const
  return {
    columns: cellsBetween(centreX, column),
    rows: cellsBetween(centreY, row),
    numbers: [
      ...[centreX, centreY, softStep(0.06, 0.72, q) * activation],
      ...[softStep(0.62, 1, dust) * (0.16 + 0.34 * sizeSeed)],
      ...[activation * twinkle * pulse, size, sizeSeed, seed],
      ...[Math.cos(turn), Math.sin(turn), ahead * trail, aside * trail],
    ],
  }
}
