import { kaiserWindow } from '../kaiser-window'

const PHASES = 4
const TAPS = 32
const KAISER_BETA = 7

/** The signal between the samples, four times as fine; the taps of each phase begin at the oldest sample. */
const PHASE_TAPS = Array.from({ length: PHASES }, (_, phase) => phaseTaps(phase))
const [FIRST_TAPS, SECOND_TAPS, THIRD_TAPS, FOURTH_TAPS] = PHASE_TAPS as [
  Float64Array,
  Float64Array,
  Float64Array,
  Float64Array,
]

/** Samples by which an estimate lags the signal that it belongs to. */
export const TRUE_PEAK_DELAY = TAPS / 2

/** No estimate is larger than this many times the largest sample it is made of. */
const LARGEST_OVERSHOOT = Math.max(
  ...PHASE_TAPS.map((taps) => taps.reduce((sum, tap) => sum + Math.abs(tap), 0)),
)

/** Estimates the peaks of one channel between its samples. */
export class TruePeakMeter {
  /** The last samples twice, so that they always lie in one row from `cursor` on. */
  private readonly history = new Float64Array(2 * TAPS)
  private cursor = 0
  /** The largest magnitudes of this round through the history and of the last one. */
  private largestNow = 0
  private largestBefore = 0

  /**
   * Takes a sample and answers the peak around the middle of the last 32, or 0 when it cannot pass `above`:
   * an estimate costs far more than that test.
   */
  push(sample: number, above = 0): number {
    this.feed(sample)
    const largest = Math.max(this.largestNow, this.largestBefore)
    return largest * LARGEST_OVERSHOOT > above ? this.evaluate() : 0
  }

  feed(sample: number): void {
    if (this.cursor === 0) {
      this.largestBefore = this.largestNow
      this.largestNow = 0
    }
    this.largestNow = Math.max(this.largestNow, Math.abs(sample))
    this.history[this.cursor] = sample
    this.history[this.cursor + TAPS] = sample
    this.cursor = (this.cursor + 1) % TAPS
  }

  evaluate(): number {
    const { history, cursor } = this
    let first = 0
    let second = 0
    let third = 0
    let fourth = 0
    for (let r = 0; r < TAPS; r++) {
      const sample = history[cursor + r]!
      first += FIRST_TAPS[r]! * sample
      second += SECOND_TAPS[r]! * sample
      third += THIRD_TAPS[r]! * sample
      fourth += FOURTH_TAPS[r]! * sample
    }
    return Math.max(Math.abs(first), Math.abs(second), Math.abs(third), Math.abs(fourth))
  }
}

function phaseTaps(phase: number): Float64Array {
  const centre = (PHASES * TAPS - 1) / 2
  const taps = Float64Array.from({ length: TAPS }, (_, r) => {
    const offset = PHASES * r + (PHASES - 1 - phase) - centre
    return sinc(offset / PHASES) * kaiserWindow(offset / centre, KAISER_BETA)
  })
  const sum = taps.reduce((total, tap) => total + tap, 0)
  return taps.map((tap) => tap / sum)
}

function sinc(x: number): number {
  return x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x)
}
