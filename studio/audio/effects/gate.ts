/*
 * Follows the louder of both channels with a peak detector and moves one shared gain in straight
 * decibel ramps between 0 and the range. Detector, gain and hold count last from one run to the
 * next, so that blocks join without a jump.
 */
import { decibelsToGain } from '../gains'
import {
  type AudioEffectProcessor,
  type EffectParams,
  millisecondsToSamples,
  SMOOTHING_SPAN,
  smoothingCoefficient,
} from './processor'

const DETECTOR_DECAY_MS = 5

/** Turns the sound down while it stays below a threshold. */
export class GateProcessor implements AudioEffectProcessor {
  readonly latency = 0
  memorySeconds = 0
  private readonly decay: number
  private threshold = 0
  private rangeDb = 0
  private openStepDb = 0
  private closeStepDb = 0
  private holdSamples = 0
  private detector = 0
  private gainDb = 0
  private holding = 0

  constructor(private readonly sampleRate: number) {
    this.decay = smoothingCoefficient(DETECTOR_DECAY_MS, sampleRate)
  }

  configure(params: EffectParams<'thresholdDb' | 'rangeDb' | 'attackMs' | 'releaseMs' | 'holdMs'>): void {
    this.threshold = decibelsToGain(params.thresholdDb)
    this.rangeDb = params.rangeDb
    // The range is expected at or below zero, which makes the steps positive: −40 dB over 100
    // samples opens by 0.4 dB a sample. The floor of one sample keeps a time of zero from dividing
    // by zero.
    this.openStepDb = -this.rangeDb / Math.max(1, millisecondsToSamples(params.attackMs, this.sampleRate))
    this.closeStepDb = -this.rangeDb / Math.max(1, millisecondsToSamples(params.releaseMs, this.sampleRate))
    this.holdSamples = Math.round(millisecondsToSamples(params.holdMs, this.sampleRate))
    // With a smaller range the gain rises at once to the new lowest value; otherwise it stays
    // where it is.
    this.gainDb = Math.max(this.gainDb, this.rangeDb)
    this.memorySeconds = (SMOOTHING_SPAN * DETECTOR_DECAY_MS + params.holdMs + params.releaseMs) / 1000
  }

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    for (let i = 0; i < count; i++) {
      const left = inLeft[i]!
      const right = inRight[i]!
      this.detector = Math.max(Math.abs(left), Math.abs(right), this.detector * this.decay)
      // The extra one covers the loud sample itself: with a hold of 0 the gate opens on it and
      // closes from the next quiet sample on.
      if (this.detector > this.threshold) this.holding = this.holdSamples + 1
      else if (this.holding > 0) this.holding--
      this.gainDb =
        this.holding > 0
          ? Math.min(0, this.gainDb + this.openStepDb)
          : Math.max(this.rangeDb, this.gainDb - this.closeStepDb)
      const gain = this.gainDb === 0 ? 1 : decibelsToGain(this.gainDb)
      outLeft[i] = left * gain
      outRight[i] = right * gain
    }
  }
}
