/*
 * Measures loudness and peaks of sound that arrives in pieces of any length. Samples pass through
 * two filters per channel, and their weighted energy gathers into 100 ms blocks that are kept for
 * the meter's lifetime. The results are computed anew from overlapping windows of those blocks, so
 * they can be asked for at any time between pushes. Filter state, block fill and peaks carry over
 * from push to push, which makes a meter good for one continuous sound.
 */
import { mapTuple } from '@/base/map-tuple'
import type { FilterSection } from '@/document/values/audio-eq'
import { gainToDecibels } from '../gains'
import type { LoudnessSummary } from '../records'
import { kWeightingFilters } from './k-weighting'
import { TruePeakMeter } from './true-peak-meter'

const BLOCKS_PER_SECOND = 10
export const MOMENTARY_BLOCKS = 4
const SHORT_TERM_BLOCKS = 30

const ABSOLUTE_GATE_LUFS = -70
/**
 * The relative gates are offsets in LU from the mean loudness of what passed the absolute gate,
 * not levels of their own.
 */
const RELATIVE_GATE_LU = -10
const RANGE_GATE_LU = -20
const RANGE_PERCENTILES = [0.1, 0.95] as const

/** Loudness by ITU-R BS.1770 and EBU R128. */
export class LoudnessMeter {
  private readonly channels: MeteredChannel[]
  private readonly blockLength: number
  /** The weighted power of each 100 ms. */
  private readonly blocks: number[] = []
  /**
   * Energy and length of the block still being filled; it enters no loudness result until it is
   * complete.
   */
  private blockEnergy = 0
  private blockFill = 0
  private sampleCount = 0
  private readonly measuresTruePeak: boolean

  constructor(
    private readonly sampleRate: number,
    channelCount: number,
    options: { truePeak?: boolean } = {},
  ) {
    const filters = kWeightingFilters(sampleRate)
    const weights = channelWeights(channelCount)
    this.measuresTruePeak = options.truePeak ?? true
    this.channels = weights.map((weight) => new MeteredChannel(filters, weight, this.measuresTruePeak))
    this.blockLength = Math.round(sampleRate / BLOCKS_PER_SECOND)
  }

  /** Takes the next piece; all channels are equally long. */
  push(channels: readonly Float32Array[]): void {
    // The first channel's length stands for all, so a piece needs one array for each channel the
    // meter was built with. Without channels the loop does not run.
    const length = channels[0]?.length ?? 0
    for (let start = 0; start < length; ) {
      // A stretch ends where the block does. With blocks of 4800 samples and 4000 already filled,
      // a piece of 7001 is split into 800, 4800 and 1401.
      const end = Math.min(length, start + this.blockLength - this.blockFill)
      this.channels.forEach((channel, index) => {
        this.blockEnergy += channel.push(channels[index]!, start, end)
      })
      this.blockFill += end - start
      if (this.blockFill === this.blockLength) {
        this.blocks.push(this.blockEnergy / this.blockLength)
        this.blockEnergy = 0
        this.blockFill = 0
      }
      start = end
    }
    this.sampleCount += length
  }

  /** Null when nothing is loud enough to count. */
  integrated(): number | null {
    // Silent windows have a loudness of −Infinity and drop out here. If none is left, the mean is
    // 0, the second gate is −Infinity too, and the result is null.
    const powers = this.windowPowers(MOMENTARY_BLOCKS).filter((power) => lufs(power) > ABSOLUTE_GATE_LUFS)
    // Means are taken of powers, not of decibels: equal times at −20 and −30 LUFS average to about
    // −22.6, which puts the gate at −32.6.
    const gate = lufs(mean(powers)) + RELATIVE_GATE_LU
    const counted = powers.filter((power) => lufs(power) > gate)
    return counted.length > 0 ? lufs(mean(counted)) : null
  }

  /** The loudness of every window of so many 100 ms, one each 100 ms. */
  windowLoudness(blocks: number): (number | null)[] {
    return this.windowPowers(blocks).map((power) => (power > 0 ? lufs(power) : null))
  }

  summary(): LoudnessSummary {
    const samplePeak = Math.max(0, ...this.channels.map((channel) => channel.samplePeak))
    // With true peak measurement off this stays 0 and is reported as null, just as for silence.
    const truePeak = Math.max(0, ...this.channels.map((channel) => channel.truePeak))
    return {
      durationSeconds: this.sampleCount / this.sampleRate,
      integratedLufs: this.integrated(),
      loudnessRangeLu: this.loudnessRange(),
      truePeakDbtp: truePeak > 0 ? gainToDecibels(truePeak) : null,
      samplePeakDbfs: samplePeak > 0 ? gainToDecibels(samplePeak) : null,
      maxMomentaryLufs: loudestOf(this.windowPowers(MOMENTARY_BLOCKS)),
      maxShortTermLufs: loudestOf(this.windowPowers(SHORT_TERM_BLOCKS)),
    }
  }

  /** The spread of the short-term loudness, without its quietest and loudest parts. */
  private loudnessRange(): number | null {
    const powers = this.windowPowers(SHORT_TERM_BLOCKS).filter((power) => lufs(power) > ABSOLUTE_GATE_LUFS)
    const gate = lufs(mean(powers)) + RANGE_GATE_LU
    const counted = powers.map(lufs).filter((loudness) => loudness > gate)
    if (counted.length === 0) return null
    counted.sort((a, b) => a - b)
    const last = counted.length - 1
    // Positions are rounded to the nearest value, without interpolation: of 201 sorted values,
    // those at 20 and 190 are taken.
    const [low, high] = mapTuple(RANGE_PERCENTILES, (share) => counted[Math.round(last * share)]!)
    return high - low
  }

  private windowPowers(size: number): number[] {
    const powers: number[] = []
    // Windows overlap by all but one block: 10 blocks give 7 windows of 4. A sound shorter than
    // one window gives none, hence the null results further up.
    for (let start = 0; start + size <= this.blocks.length; start++) {
      let sum = 0
      for (let i = start; i < start + size; i++) sum += this.blocks[i]!
      powers.push(sum / size)
    }
    return powers
  }
}

/** Measures whole channels. The true peak costs most of the time: turn it off when it is not used. */
export function loudnessOfChannels(
  channels: readonly Float32Array[],
  sampleRate: number,
  options?: { truePeak?: boolean },
): LoudnessSummary {
  const meter = new LoudnessMeter(sampleRate, channels.length, options)
  meter.push(channels)
  return meter.summary()
}

/** Measures how loud a sound is in the mix, where a lone channel plays on both sides. */
export class PlayedLoudness {
  private readonly meter: LoudnessMeter

  constructor(sampleRate: number, channelCount: number) {
    // At least two channels, to match the doubling in `push`; a lone channel therefore reads about
    // 3 dB louder than in a plain one-channel meter.
    this.meter = new LoudnessMeter(sampleRate, Math.max(2, channelCount), { truePeak: false })
  }

  push(channels: readonly Float32Array[]): void {
    this.meter.push(channels.length === 1 ? [...channels, ...channels] : channels)
  }

  summary(): LoudnessSummary {
    return this.meter.summary()
  }
}

class MeteredChannel {
  samplePeak = 0
  truePeak = 0
  private readonly peakMeter = new TruePeakMeter()
  private shelf1 = 0
  private shelf2 = 0
  private cut1 = 0
  private cut2 = 0

  constructor(
    private readonly filters: readonly [FilterSection, FilterSection],
    private readonly weight: number,
    private readonly measuresTruePeak: boolean,
  ) {}

  /** The weighted energy of a stretch. */
  push(samples: Float32Array, start: number, end: number): number {
    const [shelf, cut] = this.filters
    // The filter state is worked on in locals and must be written back after the loop, or the next
    // stretch would start with a jump.
    let { shelf1, shelf2, cut1, cut2, samplePeak } = this
    let energy = 0
    for (let i = start; i < end; i++) {
      const x = samples[i]!
      const magnitude = Math.abs(x)
      if (magnitude > samplePeak) samplePeak = magnitude
      // Each filter keeps two delayed sums. The order matters: the first sum takes the old value
      // of the second before that is replaced.
      const y = shelf.b0 * x + shelf1
      shelf1 = shelf.b1 * x - shelf.a1 * y + shelf2
      shelf2 = shelf.b2 * x - shelf.a2 * y
      const z = cut.b0 * y + cut1
      cut1 = cut.b1 * y - cut.a1 * z + cut2
      cut2 = cut.b2 * y - cut.a2 * z
      energy += z * z
    }
    Object.assign(this, { shelf1, shelf2, cut1, cut2, samplePeak })
    if (this.measuresTruePeak) this.followTruePeak(samples, start, end)
    return energy * this.weight
  }

  private followTruePeak(samples: Float32Array, start: number, end: number): void {
    let peak = this.truePeak
    for (let i = start; i < end; i++) {
      const estimate = this.peakMeter.push(samples[i]!, peak)
      if (estimate > peak) peak = estimate
    }
    this.truePeak = peak
  }
}

/** Sound from the sides counts more, and the low-frequency channel not at all. */
function channelWeights(count: number): number[] {
  // From six channels on, the fourth is the low-frequency one with weight 0. Five channels have
  // none, so the sides move up one place; channels without an entry count as 1.
  const surround = count >= 6 ? [1, 1, 1, 0, 1.41, 1.41] : count === 5 ? [1, 1, 1, 1.41, 1.41] : []
  return Array.from({ length: count }, (_, channel) => surround[channel] ?? 1)
}

function lufs(power: number): number {
  // The offset cancels the filters' gain near 1 kHz, so a 1 kHz tone at −23 dB in both of two
  // channels reads −23 LUFS. A power of 0 gives −Infinity, which callers filter out or turn into
  // null.
  return -0.691 + 10 * Math.log10(power)
}

function mean(values: readonly number[]): number {
  // The divisor of at least 1 makes the mean of nothing 0 instead of NaN.
  return values.reduce((sum, value) => sum + value, 0) / Math.max(1, values.length)
}

function loudestOf(powers: readonly number[]): number | null {
  const largest = powers.reduce((most, power) => Math.max(most, power), 0)
  return largest > 0 ? lufs(largest) : null
}
