import { firstOf } from '@/base/known-entries'
import { kaiserWindow } from './kaiser-window'
import loopsCode from './resampling.wat'

/** Samples on each side of a place that its value is made of, at full bandwidth. */
const REACH = 24
const STEPS = 512
const KAISER_BETA = 9
/** The passed band ends a little below half the lower rate. */
const PASSED_BAND = 0.95
/** Places that are made at once. */
const ROUND = 64
const LONGEST_ROUND = 4096
/** In samples: how far a place may stray until the end of the output. */
const MAX_STRAY = 1e-7
/** The loops take so many samples at once. */
const VECTOR = 8
const SAMPLE_BYTES = 4
const MEMORY_PAGE = 1 << 16

/** Those of `resampling.wat`; they take places in their memory. */
interface Loops {
  memory: WebAssembly.Memory
  weigh(firsts: number, weights: number, taps: number, part: number, output: number, end: number): void
}

/** Made when the first sound needs them, as they would hold a page that starts. */
let kernel: Float64Array | undefined
let loops: Loops | undefined

/** Source samples that a resampled place needs on each side. */
export function resamplingReach(step: number): number {
  return Math.ceil(REACH / bandwidth(step)) + 1
}

/** The source samples that so many resampled ones from a position on are made of. */
export function resampledPart(
  position: number,
  step: number,
  length: number,
): { first: number; length: number } {
  const reach = resamplingReach(step)
  return { first: Math.floor(position) - reach, length: Math.ceil(length * step) + 2 * reach + 1 }
}

/**
 * Fills each output with its source, read every `step` samples from `position` on. The sources must hold
 * the `resampledPart`; what they lack counts as silence.
 */
export function resample(
  sources: readonly Float32Array[],
  position: number,
  step: number,
  outputs: readonly Float32Array[],
): void {
  const { length } = firstOf(outputs)
  const reach = REACH / bandwidth(step)
  const taps = Math.ceil((2 * reach + 1) / VECTOR) * VECTOR
  const repeated = repeatedRound(step, length)
  const round = repeated || Math.min(ROUND, length)
  const rounds = repeated ? Math.floor(LONGEST_ROUND / round) : 1
  const { weigh, firsts, weights, part, made } = reserve(round, rounds, taps, step)
  const firstAt = (place: number) => Math.ceil(place - reach)

  for (let at = 0; at < length; at += made.length) {
    const start = repeated ? firstAt(position) + Math.round(at * step) : firstAt(position + at * step)
    for (let k = 0; k < round && (at === 0 || !repeated); k++) {
      const place = position + (at + k) * step
      const first = firstAt(place)
      firsts[k] = (first - start) * SAMPLE_BYTES
      writeWeights(weights, k * taps, taps, place - first, step)
    }
    const from = Math.max(0, start)
    for (const [channel, source] of sources.entries()) {
      const held = source.subarray(from, Math.max(from, start + part.length))
      if (held.length < part.length) part.fill(0)
      if (held.length > 0) part.set(held, from - start)
      for (let k = 0; k < made.length; k += round) {
        const samples = part.byteOffset + Math.round(k * step) * SAMPLE_BYTES
        const output = made.byteOffset + k * SAMPLE_BYTES
        const end = output + round * SAMPLE_BYTES
        weigh(firsts.byteOffset, weights.byteOffset, taps * SAMPLE_BYTES, samples, output, end)
      }
      outputs[channel]!.set(made.subarray(0, length - at), at)
    }
  }
}

/** After so many places, the same weights come again a whole number of samples further; 0 where that takes too many. */
function repeatedRound(step: number, length: number): number {
  const longest = Math.min(LONGEST_ROUND, length / 2)
  for (let round = ROUND; round <= longest; round++) {
    const stray = Math.abs(round * step - Math.round(round * step))
    if (stray * (length / round) < MAX_STRAY) return round
  }
  return 0
}

/** Room for rounds with the same weights in the memory of the loops. */
function reserve(round: number, rounds: number, taps: number, step: number) {
  loops ??= new WebAssembly.Instance(new WebAssembly.Module(loopsCode)).exports as unknown as Loops
  const { memory, weigh } = loops
  const madeLength = round * rounds
  const partLength = Math.ceil(madeLength * step) + taps + 1
  const missing = (round * (taps + 1) + madeLength + partLength) * SAMPLE_BYTES - memory.buffer.byteLength
  if (missing > 0) memory.grow(Math.ceil(missing / MEMORY_PAGE))
  const weights = new Float32Array(memory.buffer, 0, round * taps)
  const firsts = new Int32Array(memory.buffer, weights.byteLength, round)
  const made = new Float32Array(memory.buffer, firsts.byteOffset + firsts.byteLength, madeLength)
  const part = new Float32Array(memory.buffer, made.byteOffset + made.byteLength, partLength)
  return { weigh, firsts, weights, part, made }
}

/** What samples count for a place that lies `distance` behind the first of them. */
function writeWeights(
  weights: Float32Array,
  start: number,
  taps: number,
  distance: number,
  step: number,
): void {
  kernel ??= makeKernel()
  const values = kernel
  const scale = bandwidth(step)
  const places = scale * STEPS
  for (let tap = 0; tap < taps; tap++) {
    const at = Math.abs(distance - tap) * places
    const index = at | 0
    const before = values[index]!
    weights[start + tap] = scale * (before + (values[index + 1]! - before) * (at - index))
  }
}

/** Half of the windowed sinc, `STEPS` values a sample, and the silence behind it that whole vectors reach into. */
function makeKernel(): Float64Array {
  return Float64Array.from({ length: (REACH + VECTOR) * STEPS + 2 }, (_, i) => {
    const x = i / STEPS
    if (x >= REACH) return 0
    const sinc = x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x)
    return sinc * kaiserWindow(x / REACH, KAISER_BETA)
  })
}

function bandwidth(step: number): number {
  return PASSED_BAND / Math.max(1, step)
}
