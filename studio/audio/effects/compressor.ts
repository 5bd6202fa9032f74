/*
 * Measures the louder side of each sample in dB, works out the reduction it calls for, and moves
 * the current reduction towards that before turning both sides down alike. One class serves as
 * compressor and limiter, and the parameters given to configure decide which. The reduction lives
 * on between runs and through new settings.
 */
import { decibelsToGain, gainToDecibels } from '../gains'
import {
  type AudioEffectProcessor,
  type EffectParams,
  SMOOTHING_SPAN,
  smoothingCoefficient,
} from './processor'

type LimiterParams = EffectParams<'ceilingDb' | 'inputGainDb' | 'releaseMs'>
type CompressorParams = EffectParams<
  'thresholdDb' | 'ratio' | 'kneeDb' | 'makeupDb' | 'attackMs' | 'releaseMs'
>

/** Keeps a limited sample under its ceiling when it is rounded to 32 bits. */
const ROUNDING_MARGIN_DB = 1e-6

/** Turns the sound down above a threshold; as a limiter at once and without limit. */
export class CompressorProcessor implements AudioEffectProcessor {
  readonly latency = 0
  memorySeconds = 0
  private thresholdDb = 0
  private slope = 0
  private kneeDb = 0
  private inputGain = 1
  private makeup = 1
  private attack = 0
  private release = 0
  /** In dB, 0 or below. */
  private reduction = 0

  constructor(private readonly sampleRate: number) {}

  configure(params: CompressorParams | LimiterParams): void {
    this.release = smoothingCoefficient(params.releaseMs, this.sampleRate)
    this.memorySeconds = (SMOOTHING_SPAN * params.releaseMs) / 1000
    if ('ceilingDb' in params) {
      this.thresholdDb = params.ceilingDb - ROUNDING_MARGIN_DB
      // Every dB above the threshold is taken off again. The attack, knee and makeup stay at their
      // first values, and an attack of 0 lets the reduction reach its target within the same
      // sample.
      this.slope = -1
      this.inputGain = decibelsToGain(params.inputGainDb)
      return
    }
    this.thresholdDb = params.thresholdDb
    // A ratio of 4 gives -0.75, so 12 dB above the threshold lose 9.
    this.slope = 1 / params.ratio - 1
    this.kneeDb = params.kneeDb
    this.makeup = decibelsToGain(params.makeupDb)
    this.attack = smoothingCoefficient(params.attackMs, this.sampleRate)
  }

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    for (let i = 0; i < count; i++) {
      const left = inLeft[i]! * this.inputGain
      const right = inRight[i]! * this.inputGain
      const target = this.reductionFor(gainToDecibels(Math.max(Math.abs(left), Math.abs(right))))
      // Reductions are negative, so a lower target means turning down further.
      const coefficient = target < this.reduction ? this.attack : this.release
      this.reduction = coefficient * this.reduction + (1 - coefficient) * target
      const gain = this.reduction === 0 ? this.makeup : decibelsToGain(this.reduction) * this.makeup
      outLeft[i] = left * gain
      outRight[i] = right * gain
    }
  }

  private reductionFor(levelDb: number): number {
    const over = levelDb - this.thresholdDb
    if (2 * over < -this.kneeDb) return 0
    if (this.kneeDb > 0 && 2 * Math.abs(over) <= this.kneeDb) {
      // The curve bends from no reduction to the full slope across the knee. Right at the
      // threshold, a knee of 12 dB and a slope of -0.75 give -0.75 * 36 / 24 = -1.125 dB.
      return (this.slope * (over + this.kneeDb / 2) ** 2) / (2 * this.kneeDb)
    }
    return this.slope * over
  }
}
