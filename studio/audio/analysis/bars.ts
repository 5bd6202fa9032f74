import { type SoundFrames, VECTOR_SIZE } from './sound-frames'

const USUAL_BEATS_PER_BAR = 4
/** How much clearer a waltz must be than bars of four. */
const WALTZ_MARGIN = 1.3
const LOW_WEIGHT = 0.5
/** Changes as small as these are no changes at all. */
const LEAST_NOVELTY = 0.05
const LEAST_RISE = 0.01
/** A clap or snare marks the beats after the one on which a bar begins. */
const BACKBEAT_WEIGHT = 0.25
/** Music seldom starts within a bar: where nothing else tells, its first beat is one. */
const FIRST_BEAT_BONUS = 0.3
/** How much bass and harmony have to move between the beats, next to how they do on them, to change places with them. */
const OFFBEAT_BASS = 1.5
const OFFBEAT_HARMONY = 0.8
/** A beat that falls so little before the sound is its start. */
const START_FRAMES = 3

/** How much the sound changes at each boundary, given in frames: 0 for none. */
function featureNovelty(vectors: Float32Array, boundaries: readonly number[]): number[] {
  const means = boundaries.slice(1).map((end, index) => meanVector(vectors, boundaries[index]!, end))
  return boundaries.map((_, index) => {
    const before = means[index - 1]
    const after = means[index]
    return before && after ? 1 - cosine(before, after) : 0
  })
}

/** Hats between the beats can be the loudest of a soft piece: the beat is where bass and harmony move. */
export function groundBeats(frames: SoundFrames, beats: readonly number[]): number[] {
  const between = beats.slice(1).map((beat, index) => (beat + beats[index]!) / 2)
  const isBetween = (share: number, measure: (places: readonly number[]) => number[]) =>
    mean(measure(between.map(Math.round))) > share * mean(measure(beats.map(Math.round)))
  const isOffBeat =
    isBetween(OFFBEAT_BASS, (places) => places.map((place) => rise(frames.bands.low, place))) &&
    isBetween(OFFBEAT_HARMONY, (places) => featureNovelty(frames.vectors, places))
  if (!isOffBeat) return [...beats]
  const before = 1.5 * beats[0]! - 0.5 * beats[1]!
  return before > -START_FRAMES ? [Math.max(0, before), ...between] : between
}

/** Bars begin where the harmony changes and the bass comes in. */
export function findBars(
  frames: SoundFrames,
  beats: readonly number[],
): { beatsPerBar: number; downbeats: number[] } {
  const places = beats.map(Math.round)
  const novelty = relative(featureNovelty(frames.vectors, places), LEAST_NOVELTY)
  const risesOf = (band: Float32Array) =>
    relative(
      places.map((place) => rise(band, place)),
      LEAST_RISE,
    )
  const lows = risesOf(frames.bands.low)
  const highs = risesOf(frames.bands.high)
  const strengths = novelty.map(
    (value, index) => value + LOW_WEIGHT * lows[index]! - BACKBEAT_WEIGHT * highs[index]!,
  )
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
    const strength = mean(strengths.filter((_, index) => index % beatsPerBar === phase))
    return phase === 0 ? strength + FIRST_BEAT_BONUS : strength
  })
  const phase = means.indexOf(Math.max(...means))
  return { phase, contrast: means[phase]! - mean(means.filter((_, index) => index !== phase)) }
}

function rise(band: Float32Array, frame: number): number {
  const highest = Math.max(...[0, 1, 2, 3].map((offset) => band[frame + offset] ?? 0))
  return Math.sqrt(Math.max(0, highest - (band[frame - 3] ?? 0)))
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
