import { SPECTRUM_BINS, spectralHopsPerSecond } from './spectral-frames'

/** The steady noise is followed over some 0.15 s, so that its own flicker does not count as sound. */
const AVERAGE_SECONDS = 0.15
export const LEARNING_SECONDS = 1
/** Within this time somebody who speaks takes a breath. */
export const NOISE_MEMORY_SECONDS = 2
const LEARNING_RISE_DB_PER_SECOND = 40
const STEADY_RISE_DB_PER_SECOND = 3
/** The first guess lies this far below the first sound, which may be a voice already. */
const FIRST_GUESS = 0.01
/** The lowest average of a steady noise lies some 3 dB below its mean. */
const BIAS = 2
/** Digital silence, some −115 dB, tells nothing about the noise. */
const SILENT_POWER = 1e-9

/** Learns the power of the steady noise in each bin: it follows pauses down at once and rises slowly. */
export class NoiseFloor {
  /** Estimated mean power of the noise. */
  readonly power = new Float64Array(SPECTRUM_BINS)
  private readonly average = new Float64Array(SPECTRUM_BINS)
  private readonly lowest = new Float64Array(SPECTRUM_BINS)
  private readonly keep: number
  private readonly learningRise: number
  private readonly steadyRise: number
  private readonly learningHops: number
  private hops = 0

  constructor(sampleRate: number) {
    const hopsPerSecond = spectralHopsPerSecond(sampleRate)
    this.keep = Math.exp(-1 / (AVERAGE_SECONDS * hopsPerSecond))
    this.learningRise = 10 ** (LEARNING_RISE_DB_PER_SECOND / 10 / hopsPerSecond)
    this.steadyRise = 10 ** (STEADY_RISE_DB_PER_SECOND / 10 / hopsPerSecond)
    this.learningHops = LEARNING_SECONDS * hopsPerSecond
  }

  learn(power: Float64Array): void {
    const rise = this.hops < this.learningHops ? this.learningRise : this.steadyRise
    let hasSound = false
    for (let bin = 0; bin < SPECTRUM_BINS; bin++) {
      const now = power[bin]!
      if (now < SILENT_POWER) continue
      hasSound = true
      if (this.lowest[bin] === 0) {
        this.average[bin] = now
        this.lowest[bin] = now * FIRST_GUESS
      } else {
        this.average[bin] = this.keep * this.average[bin]! + (1 - this.keep) * now
        this.lowest[bin] = Math.min(this.lowest[bin]! * rise, this.average[bin]!)
      }
      this.power[bin] = this.lowest[bin]! * BIAS
    }
    if (hasSound) this.hops++
  }
}
