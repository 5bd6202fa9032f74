import { fftInPlace } from '@/base/fft'

/** All series of an analysis have one value for each of these. */
export const FRAME_SECONDS = 0.01
export const SILENT_DB = -120

export const BAND_NAMES = ['low', 'low-mid', 'high-mid', 'high'] as const

type BandName = (typeof BAND_NAMES)[number]

/** Values that tell a frame's harmony and colour. */
export const VECTOR_SIZE = 24

export interface SoundFrames {
  count: number
  /** How much new sound begins; about 1 on average. */
  onsets: Float32Array
  /** dBFS of all channels together. */
  levels: Float32Array
  bands: Record<BandName, Float32Array>
  /** `VECTOR_SIZE` values a frame. */
  vectors: Float32Array
}

/** Hertz at which the bands end. */
const BAND_EDGES = [200, 1000, 5000]
const WINDOW_SECONDS = 0.03
const COLOURS = 12
const LOWEST_HERTZ = 40
const HIGHEST_HERTZ = 14_000
/** Below this a tone's semitone cannot be told. */
const LOWEST_TONE_HERTZ = 250
const HIGHEST_TONE_HERTZ = 2500
/** How strongly quiet sounds count beside loud ones. */
const COMPRESSION = 1000
/** Frames from which an onset's rise is measured. */
const RISE_FRAMES = 2
/** Frames around a place whose mean is taken off the onsets. */
const LOCAL_MEAN_FRAMES = 50
/** One bang must not outweigh the beat. */
const MOST_ONSET = 5

/** Where each bin of the spectrum belongs; −1 for nowhere. */
interface BinPlan {
  band: Int8Array
  colour: Int8Array
  tone: Int8Array
}

export function measureFrames(channels: readonly Float32Array[], sampleRate: number): SoundFrames {
  const length = channels[0]?.length ?? 0
  const hop = sampleRate * FRAME_SECONDS
  const count = Math.floor(length / hop)
  const size = 2 ** Math.round(Math.log2(WINDOW_SECONDS * sampleRate))
  const plan = planBins(size, sampleRate)
  const window = Float64Array.from({ length: size }, (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / size))
  const frames: SoundFrames = {
    count,
    onsets: new Float32Array(count),
    levels: new Float32Array(count),
    bands: Object.fromEntries(
      BAND_NAMES.map((name) => [name, new Float32Array(count)]),
    ) as SoundFrames['bands'],
    vectors: new Float32Array(count * VECTOR_SIZE),
  }
  const mono = mixDown(channels)
  const real = new Float64Array(size)
  const imag = new Float64Array(size)
  const colours = new Float32Array(count * COLOURS)

  // Two real frames go through one transform: the first as its real part, the second as its imaginary one.
  for (let frame = 0; frame < count; frame += 2) {
    for (const [offset, part] of [real, imag].entries()) {
      const start = Math.round((frame + offset + 0.5) * hop) - size / 2
      for (let i = 0; i < size; i++) part[i] = (mono[start + i] ?? 0) * window[i]!
    }
    fftInPlace(real, imag)
    for (let bin = 1; bin < size / 2; bin++) {
      const mirror = size - bin
      const sumReal = real[bin]! + real[mirror]!
      const sumImag = imag[bin]! - imag[mirror]!
      const difReal = imag[bin]! + imag[mirror]!
      const difImag = real[mirror]! - real[bin]!
      const scale = 1 / (size * size)
      addBin(frames, colours, plan, frame, bin, (sumReal ** 2 + sumImag ** 2) * scale)
      if (frame + 1 < count) {
        addBin(frames, colours, plan, frame + 1, bin, (difReal ** 2 + difImag ** 2) * scale)
      }
    }
  }
  measureLevels(channels, hop, frames.levels)
  describeFrames(frames, colours)
  return frames
}

/** The mean of the channels. */
export function mixDown(channels: readonly Float32Array[]): Float32Array {
  const [first, ...others] = channels
  if (!first || others.length === 0) return first ?? new Float32Array()
  const mono = first.slice()
  for (const channel of others) for (let i = 0; i < mono.length; i++) mono[i]! += channel[i]!
  for (let i = 0; i < mono.length; i++) mono[i]! /= channels.length
  return mono
}

export function powerToLevel(power: number): number {
  return power > 0 ? Math.max(SILENT_DB, 10 * Math.log10(power)) : SILENT_DB
}

function planBins(size: number, sampleRate: number): BinPlan {
  const bins = size / 2
  const plan = { band: new Int8Array(bins), colour: new Int8Array(bins), tone: new Int8Array(bins) }
  const octaves = Math.log2(HIGHEST_HERTZ / LOWEST_HERTZ)
  for (let bin = 0; bin < bins; bin++) {
    const hertz = (bin * sampleRate) / size
    const above = BAND_EDGES.findIndex((edge) => hertz < edge)
    plan.band[bin] = above === -1 ? BAND_EDGES.length : above
    const colour = Math.floor((COLOURS * Math.log2(hertz / LOWEST_HERTZ)) / octaves)
    plan.colour[bin] = colour >= 0 && colour < COLOURS ? colour : -1
    const isTone = hertz >= LOWEST_TONE_HERTZ && hertz <= HIGHEST_TONE_HERTZ
    plan.tone[bin] = isTone ? ((Math.round(12 * Math.log2(hertz / 440)) % 12) + 12) % 12 : -1
  }
  return plan
}

function addBin(
  { bands, vectors }: SoundFrames,
  colours: Float32Array,
  plan: BinPlan,
  frame: number,
  bin: number,
  power: number,
): void {
  bands[BAND_NAMES[plan.band[bin]!]!][frame]! += power
  const colour = plan.colour[bin]!
  if (colour >= 0) colours[frame * COLOURS + colour]! += power
  const tone = plan.tone[bin]!
  if (tone >= 0) vectors[frame * VECTOR_SIZE + tone]! += power
}

function measureLevels(channels: readonly Float32Array[], hop: number, levels: Float32Array): void {
  for (let frame = 0; frame < levels.length; frame++) {
    const start = Math.round(frame * hop)
    const end = Math.round((frame + 1) * hop)
    let power = 0
    for (const channel of channels) for (let i = start; i < end; i++) power += channel[i]! ** 2
    levels[frame] = powerToLevel(power / (channels.length * (end - start)))
  }
}

/** Turns the powers into what the ear hears of them, and their rises into onsets. */
function describeFrames({ count, onsets, vectors }: SoundFrames, colours: Float32Array): void {
  const loudness = colours.map((power) => Math.log1p(COMPRESSION * Math.sqrt(power)))
  for (let frame = 0; frame < count; frame++) {
    const before = frame - RISE_FRAMES
    let heard = 0
    for (let colour = 0; colour < COLOURS; colour++) {
      const value = loudness[frame * COLOURS + colour]!
      heard += value / COLOURS
      onsets[frame]! += Math.max(0, value - (loudness[before * COLOURS + colour] ?? 0))
    }
    const at = frame * VECTOR_SIZE
    const tones = vectors.subarray(at, at + 12)
    const strongest = Math.max(...tones)
    const weight = strongest > 0 ? Math.min(1, heard) / Math.sqrt(strongest) : 0
    for (let tone = 0; tone < 12; tone++) tones[tone] = weight * Math.sqrt(tones[tone]!)
    for (let colour = 0; colour < COLOURS; colour++) {
      vectors[at + 12 + colour] = loudness[frame * COLOURS + colour]! / 8
    }
  }
  onsets.set(withoutLocalMean(onsets))
}

/** A steady texture has rises all the time; only what stands out of them is an onset. */
function withoutLocalMean(series: Float32Array): Float32Array {
  const sums = new Float64Array(series.length + 1)
  for (const [i, value] of series.entries()) sums[i + 1] = sums[i]! + value
  const rises = series.map((value, i) => {
    const from = Math.max(0, i - LOCAL_MEAN_FRAMES)
    const to = Math.min(series.length, i + LOCAL_MEAN_FRAMES + 1)
    return Math.max(0, value - (sums[to]! - sums[from]!) / (to - from))
  })
  const spread = Math.sqrt(rises.reduce((sum, value) => sum + value * value, 0) / Math.max(1, rises.length))
  return spread > 0 ? rises.map((value) => Math.min(MOST_ONSET, value / spread)) : rises
}
