import { decibelsToGain, gainToDecibels } from '../gains'
import { SlidingMaximum } from './sliding-maximum'
import { TRUE_PEAK_DELAY, TruePeakMeter } from './true-peak-meter'

const LOOK_AHEAD_SECONDS = 0.0015
const RELEASE_SECONDS = 0.08
/** The gain stands still so many samples around a peak, as the peak is made of its neighbours too. */
const STILL_SAMPLES = 8
/** Reductions below this, some −120 dB, end. */
const SMALLEST_REDUCTION = 1e-6

/** Keeps the peaks between the samples under a ceiling; all channels get one gain. */
export class TruePeakLimiter {
  /** Samples by which the output lags the input. */
  readonly latency: number
  /** The largest reduction so far, in dB. */
  maxReductionDb = 0
  private readonly ceiling: number
  private readonly release: number
  private readonly meters: TruePeakMeter[]
  private readonly delays: Float64Array[]
  private readonly held: SlidingMaximum
  /** The reductions over which the gain is averaged, so that it moves in a straight line. */
  private readonly ramp: Float64Array
  private rampSum = 0
  private rampActive = 0
  /** 1 less the gain. */
  private reduction = 0
  private position = 0

  constructor(sampleRate: number, channelCount: number, ceilingDbtp: number) {
    const lookAhead = Math.max(2 * STILL_SAMPLES, Math.round(LOOK_AHEAD_SECONDS * sampleRate))
    const rampLength = lookAhead - STILL_SAMPLES
    this.latency = TRUE_PEAK_DELAY - 1 + lookAhead
    this.ceiling = decibelsToGain(ceilingDbtp)
    this.release = Math.exp(-1 / (RELEASE_SECONDS * sampleRate))
    this.meters = Array.from({ length: channelCount }, () => new TruePeakMeter())
    this.delays = Array.from({ length: channelCount }, () => new Float64Array(this.latency))
    this.held = new SlidingMaximum(rampLength + 2 * STILL_SAMPLES + 1)
    this.ramp = new Float64Array(rampLength)
  }

  /** Takes the next samples times a gain and gives as many, which lag by the latency. */
  process(channels: readonly Float32Array[], gain: number): Float32Array[] {
    const length = channels[0]?.length ?? 0
    const output = channels.map(() => new Float32Array(length))
    for (let i = 0; i < length; i++) {
      let peak = 0
      for (let c = 0; c < this.meters.length; c++) {
        const estimate = this.meters[c]!.push(channels[c]![i]! * gain, this.ceiling)
        if (estimate > peak) peak = estimate
      }
      const outputGain = this.nextGain(peak > this.ceiling ? 1 - this.ceiling / peak : 0)
      const at = this.position % this.latency
      for (let c = 0; c < this.delays.length; c++) {
        const delay = this.delays[c]!
        output[c]![i] = delay[at]! * outputGain
        delay[at] = channels[c]![i]! * gain
      }
      this.position++
    }
    return output
  }

  /** The samples that are still on their way. */
  flush(): Float32Array[] {
    const silence = new Float32Array(this.latency)
    return this.process(
      this.delays.map(() => silence),
      1,
    )
  }

  private nextGain(wanted: number): number {
    const held = this.held.push(wanted)
    const released = this.reduction * this.release
    this.reduction = Math.max(held, released > SMALLEST_REDUCTION ? released : 0)
    const at = this.position % this.ramp.length
    const leaving = this.ramp[at]!
    this.ramp[at] = this.reduction
    this.rampActive += (this.reduction > 0 ? 1 : 0) - (leaving > 0 ? 1 : 0)
    if (this.rampActive === 0) {
      this.rampSum = 0
      return 1
    }
    this.rampSum += this.reduction - leaving
    const gain = 1 - this.rampSum / this.ramp.length
    this.maxReductionDb = Math.max(this.maxReductionDb, -gainToDecibels(gain))
    return gain
  }
}

/** Limits whole channels, in step with what was given. */
export function limitTruePeaks(
  channels: readonly Float32Array[],
  sampleRate: number,
  { ceilingDbtp, gainDb }: { ceilingDbtp: number; gainDb: number },
): { channels: Float32Array[]; maxReductionDb: number } {
  const limiter = new TruePeakLimiter(sampleRate, channels.length, ceilingDbtp)
  const late = limiter.process(channels, decibelsToGain(gainDb))
  const rest = limiter.flush()
  const limited = late.map((samples, c) => {
    const inStep = new Float32Array(samples.length)
    inStep.set(samples.subarray(limiter.latency))
    const missing = Math.min(samples.length, limiter.latency)
    inStep.set(rest[c]!.subarray(limiter.latency - missing), samples.length - missing)
    return inStep
  })
  return { channels: limited, maxReductionDb: limiter.maxReductionDb }
}
