import { wrap } from '@/base/clamp'
import { fftInPlace } from '@/base/fft'

/** All series of an analysis have one value for each of these. */
export const FRAME_SECONDS = 0.01
const SILENT_DB = -120

export const BAND_NAMES = ['low', 'low-mid', 'high-mid', 'high'] as const

type BandName = (typeof BAND_NAMES)[number]

/** Values that tell a frame's harmony and colour. */
export const VECTOR_SIZE = 24

export const MAINS_HERTZ = [50, 60]
export const HUM_SIZE = 2 * MAINS_HERTZ.length

export interface SoundFrames {
  count: number
  /** How much new sound begins; about 1 on average. */
  onsets: Float32Array
  /** dBFS of all channels together. */
  levels: Float32Array
  bands: Record<BandName, Float32Array>
  /** `VECTOR_SIZE` values a frame. */
  vectors: Float32Array
  /** `HUM_SIZE` values a frame: how far it swings with each of the mains, as two parts of a sum. */
  hums: Float32Array
}

/** Powers of some of the frames. */
type FramePart = Pick<SoundFrames, 'levels' | 'bands' | 'vectors' | 'hums'> & { colours: Float32Array }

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

/** Measures a sound that comes piece by piece; of the samples it keeps only those of the next frame. */
export class FrameMeter {
  private readonly hop: number
  private readonly size: number
  private readonly plan: BinPlan
  private readonly window: Float64Array
  private held: Float32Array[]
  /** The place of the first held sample. */
  private heldStart = 0
  private measured = 0
  private readonly parts: FramePart[] = []

  constructor(
    private readonly sampleRate: number,
    channelCount: number,
  ) {
    this.hop = sampleRate * FRAME_SECONDS
    const size = 2 ** Math.round(Math.log2(WINDOW_SECONDS * sampleRate))
    this.size = size
    this.plan = planBins(size, sampleRate)
    this.window = Float64Array.from(
      { length: size },
      (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / size),
    )
    this.held = Array.from({ length: channelCount }, () => new Float32Array())
  }

  push(channels: readonly Float32Array[]): void {
    this.held = this.held.map((samples, channel) => joinFloats([samples, channels[channel]!]))
    const windowed = Math.floor((this.heldEnd - this.size / 2) / this.hop - 0.5)
    // An even number: `addSpectra` takes two frames at a time.
    this.measure(windowed - (windowed % 2))
    const needed = Math.max(this.heldStart, this.startOf(this.measured) - this.size)
    this.held = this.held.map((samples) => samples.slice(needed - this.heldStart))
    this.heldStart = needed
  }

  finish(): SoundFrames {
    this.measure(Math.floor(this.heldEnd / this.hop))
    const join = (valuesOf: (part: FramePart) => Float32Array) => joinFloats(this.parts.map(valuesOf))
    const frames: SoundFrames = {
      count: this.measured,
      onsets: new Float32Array(this.measured),
      levels: join(({ levels }) => levels),
      bands: bandsFrom((name) => join(({ bands }) => bands[name])),
      vectors: join(({ vectors }) => vectors),
      hums: join(({ hums }) => hums),
    }
    const colours = join((part) => part.colours)
    describeFrames(frames, colours)
    return frames
  }

  private get heldEnd(): number {
    return this.heldStart + (this.held[0]?.length ?? 0)
  }

  private startOf(frame: number): number {
    return Math.round(frame * this.hop)
  }

  private measure(end: number): void {
    const first = this.measured
    const count = end - first
    if (count <= 0) return
    const part: FramePart = {
      levels: new Float32Array(count),
      bands: bandsFrom(() => new Float32Array(count)),
      vectors: new Float32Array(count * VECTOR_SIZE),
      colours: new Float32Array(count * COLOURS),
      hums: new Float32Array(count * HUM_SIZE),
    }
    const mono = mixDown(this.held)
    this.addSpectra(part, count, mono)
    for (let frame = 0; frame < count; frame++) {
      const [start, stop] = [this.startOf(first + frame), this.startOf(first + frame + 1)]
      const [from, to] = [start - this.heldStart, stop - this.heldStart]
      let power = 0
      for (const channel of this.held) for (let i = from; i < to; i++) power += channel[i]! ** 2
      part.levels[frame] = powerToLevel(power / (this.held.length * (to - from)))
      for (const [index, hertz] of MAINS_HERTZ.entries()) {
        const turn = (2 * Math.PI * hertz) / this.sampleRate
        part.hums.set(swingOf(mono.subarray(from, to), turn, turn * start), frame * HUM_SIZE + index * 2)
      }
    }
    this.parts.push(part)
    this.measured = end
  }

  /** Two real frames go through one transform: the first as its real part, the second as its imaginary one. */
  private addSpectra(part: FramePart, count: number, mono: Float32Array): void {
    const { size, window, plan } = this
    const real = new Float64Array(size)
    const imag = new Float64Array(size)
    const scale = 1 / (size * size)
    for (let frame = 0; frame < count; frame += 2) {
      for (const [offset, wave] of [real, imag].entries()) {
        const middle = this.startOf(this.measured + frame + offset + 0.5)
        const start = middle - size / 2 - this.heldStart
        for (let i = 0; i < size; i++) wave[i] = (mono[start + i] ?? 0) * window[i]!
      }
      fftInPlace(real, imag)
      for (let bin = 1; bin < size / 2; bin++) {
        const mirror = size - bin
        const sumReal = real[bin]! + real[mirror]!
        const sumImag = imag[bin]! - imag[mirror]!
        const difReal = imag[bin]! + imag[mirror]!
        const difImag = real[mirror]! - real[bin]!
        addBin(part, plan, frame, bin, (sumReal ** 2 + sumImag ** 2) * scale)
        if (frame + 1 < count) addBin(part, plan, frame + 1, bin, (difReal ** 2 + difImag ** 2) * scale)
      }
    }
  }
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
    plan.tone[bin] = isTone ? wrap(Math.round(12 * Math.log2(hertz / 440)), 12) : -1
  }
  return plan
}

function addBin(
  { bands, vectors, colours }: FramePart,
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

/** How far the samples swing with a tone that turns so much from one to the next: two parts of a sum. */
function swingOf(samples: Float32Array, turn: number, start: number): [real: number, imag: number] {
  const [stepReal, stepImag] = [Math.cos(turn), Math.sin(turn)]
  let [toneReal, toneImag] = [Math.cos(start), Math.sin(start)]
  let real = 0
  let imag = 0
  for (let i = 0; i < samples.length; i++) {
    real += samples[i]! * toneReal
    imag += samples[i]! * toneImag
    const next = toneReal * stepReal - toneImag * stepImag
    toneImag = toneReal * stepImag + toneImag * stepReal
    toneReal = next
  }
  return [real, imag]
}

function bandsFrom(valuesOf: (name: BandName) => Float32Array): Record<BandName, Float32Array> {
  return Object.fromEntries(BAND_NAMES.map((name) => [name, valuesOf(name)])) as Record<
    BandName,
    Float32Array
  >
}

function joinFloats(parts: readonly Float32Array[]): Float32Array {
  const joined = new Float32Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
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
