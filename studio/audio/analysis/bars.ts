import { type SoundFrames, VECTOR_SIZE } from './sound-frames'

const USUAL_BEATS_PER_BAR = 4
/** How much clearer a waltz must be than bars of four. */
const WALTZ_MARGIN = 1.3
const LOW_WEIGHT = 0.5
/** Changes as small as these are no changes at all. */
const LEAST_NOVELTY = 0.05
const LEAST_LOW_RISE = 0.01

/** How much the sound changes at each boundary, given in frames: 0 for none. */
function featureNovelty(vectors: Float32Array, boundaries: readonly number[]): number[] {
  const means = boundaries.slice(1).map((end, index) => meanVector(vectors, boundaries[index]!, end))
  return boundaries.map((_, index) => {
    const before = means[index - 1]
    const after = means[index]
    return before && after ? 1 - cosine(before, after) : 0
  })
}

/** Bars begin where the harmony changes and the bass comes in. */
export function findBars(
  frames: SoundFrames,
  beats: readonly number[],
): { beatsPerBar: number; downbeats: number[] } {
  const places = beats.map(Math.round)
  const novelty = relative(featureNovelty(frames.vectors, places), LEAST_NOVELTY)
  const lows = relative(
    places.map((place) => lowRise(frames.bands.low, place)),
    LEAST_LOW_RISE,
  )
  const strengths = novelty.map((value, index) => value + LOW_WEIGHT * lows[index]!)
  const four = bestPhase(strengths, USUAL_BEATS_PER_BAR)
  const three = bestPhase(strengths, 3)
  const isWaltz = three.contrast > WALTZ_MARGIN * four.contrast && three.contrast > 1
  const beatsPerBar = isWaltz ? 3 : USUAL_BEATS_PER_BAR
  const { phase } = isWaltz ? three : four
  return { beatsPerBar, downbeats: beats.filter((_, index) => index % beatsPerBar === phase) }
}

/** The beat of the bar that stands out most, and by how much. */
function bestPhase(strengths: readonly number[], beatsPerBar: number): { phase: number; contrast: number } {
  const means = Array.from({ length: beatsPerBar }, (_, phase) => {
    return mean(strengths.filter((_, index) => index % beatsPerBar === phase))
  })
  const phase = means.indexOf(Math.max(...means))
  return { phase, contrast: means[phase]! - mean(means.filter((_, index) => index !== phase)) }
}

function lowRise(low: Float32Array, frame: number): number {
  const rise = Math.max(...[0, 1, 2, 3].map((offset) => low[frame + offset] ?? 0)) - (low[frame - 3] ?? 0)
  return Math.sqrt(Math.max(0, rise))
}

function relative(values: readonly number[], least: number): number[] {
  const usual = Math.max(least, mean(values))
  return values.map((value) => value / usual)
}

function meanVector(vectors: Float32Array, from: number, to: number): Float64Array {
  const sum = new Float64Array(VECTOR_SIZE)
  for (let frame = from; frame < to; frame++) {
    for (let i = 0; i < VECTOR_SIZE; i++) sum[i]! += vectors[frame * VECTOR_SIZE + i] ?? 0
  }
  return sum.map((value) => value / Math.max(1, to - from))
}

function cosine(a: Float64Array, b: Float64Array): number {
  let [product, squareA, squareB] = [0, 0, 0]
  for (let i = 0; i < a.length; i++) {
    product += a[i]! * b[i]!
    squareA += a[i]! ** 2
    squareB += b[i]! ** 2
  }
  return squareA > 0 && squareB > 0 ? product / Math.sqrt(squareA * squareB) : 1
}

function mean(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / Math.max(1, values.length)
}
