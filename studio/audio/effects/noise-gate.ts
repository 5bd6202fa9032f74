import { NoiseFloor } from './noise-floor'
import { SPECTRUM_BINS, spectralHopsPerSecond } from './spectral-frames'

const LEVEL_SECONDS = 0.012
const CLOSE_SECONDS = 0.05

/** Turns down each part of the spectrum that rises no more than a margin above the steady noise. */
export class NoiseGate {
  private readonly floor: NoiseFloor
  private readonly level = new Float64Array(SPECTRUM_BINS)
  private readonly opening = new Float64Array(SPECTRUM_BINS).fill(1)
  private readonly keepLevel: number
  private readonly keepOpening: number

  constructor(sampleRate: number) {
    this.floor = new NoiseFloor(sampleRate)
    this.keepLevel = Math.exp(-1 / (LEVEL_SECONDS * spectralHopsPerSecond(sampleRate)))
    this.keepOpening = Math.exp(-1 / (CLOSE_SECONDS * spectralHopsPerSecond(sampleRate)))
  }

  /** `margin` as a power ratio, `closed` as the linear gain of a shut part. */
  fillGains(power: Float64Array, gains: Float64Array, margin: number, closed: number): void {
    this.floor.learn(power)
    for (let bin = 0; bin < SPECTRUM_BINS; bin++) {
      const level = this.keepLevel * this.level[bin]! + (1 - this.keepLevel) * power[bin]!
      this.level[bin] = level
      const threshold = this.floor.power[bin]! * margin
      const ratio = level < threshold ? level / threshold : 1
      const target = Math.max(closed, ratio * ratio * ratio)
      const opening = this.opening[bin]!
      this.opening[bin] =
        target > opening ? target : this.keepOpening * opening + (1 - this.keepOpening) * target
    }
    // Single open bins would ring like tones: each takes part in its neighbours.
    for (let bin = 0; bin < SPECTRUM_BINS; bin++) {
      const below = this.opening[Math.max(0, bin - 1)]!
      const above = this.opening[Math.min(SPECTRUM_BINS - 1, bin + 1)]!
      gains[bin] = (below + 2 * this.opening[bin]! + above) / 4
    }
  }
}
