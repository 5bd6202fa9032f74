/*
 * Listens to a band around the set frequency in the average of both sides, follows its level, and
 * derives one gain for each sample from how far that level lies over the threshold. Each side is
 * then split by two lowpass filters in a row, and the gain is applied to what they leave out. The
 * filters and the envelope carry over from one run to the next.
 */
import { decibelsToGain, gainToDecibels } from '../gains'
import { Biquad } from './biquad'
import {
  type AudioEffectProcessor,
  type EffectParams,
  SMOOTHING_SPAN,
  smoothingCoefficient,
} from './processor'

const ATTACK_MS = 1
const RELEASE_MS = 60
const SIDE_CHAIN_Q = 1.5
/** The sound above this share of the frequency is turned down. */
const SPLIT_SHARE = 0.7
/** Reduction for each dB above the threshold. */
const REDUCTION_SLOPE = 0.75

/** Turns the high sounds down while sharp s sounds are heard. */
export class DeEsserProcessor implements AudioEffectProcessor {
  readonly latency = 0
  readonly memorySeconds = (SMOOTHING_SPAN * RELEASE_MS) / 1000
  private readonly sideChain = new Biquad()
  private readonly firstSplit = new Biquad()
  private readonly secondSplit = new Biquad()
  private readonly attack: number
  private readonly release: number
  private thresholdDb = 0
  private maxReductionDb = 0
  /**
   * Level of the side chain as a plain gain, not in dB; both sides share it.
   */
  private envelope = 0

  constructor(private readonly sampleRate: number) {
    this.attack = smoothingCoefficient(ATTACK_MS, sampleRate)
    this.release = smoothingCoefficient(RELEASE_MS, sampleRate)
  }

  configure(params: EffectParams<'frequencyHz' | 'thresholdDb' | 'maxReductionDb'>): void {
    const { frequencyHz } = params
    // Setting a filter keeps its state, so new parameters do not interrupt the sound.
    this.sideChain.set('bandpass', frequencyHz, SIDE_CHAIN_Q, this.sampleRate)
    this.firstSplit.set('lowpass', frequencyHz * SPLIT_SHARE, Math.SQRT1_2, this.sampleRate)
    this.secondSplit.set('lowpass', frequencyHz * SPLIT_SHARE, Math.SQRT1_2, this.sampleRate)
    this.thresholdDb = params.thresholdDb
    this.maxReductionDb = params.maxReductionDb
  }

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    for (let i = 0; i < count; i++) {
      const left = inLeft[i]!
      const right = inRight[i]!
      const level = Math.abs(this.sideChain.step(0, (left + right) / 2))
      const coefficient = level > this.envelope ? this.attack : this.release
      this.envelope = coefficient * this.envelope + (1 - coefficient) * level
      const over = gainToDecibels(this.envelope) - this.thresholdDb
      // At 8 dB over the threshold the highs lose 6 dB, unless maxReductionDb is smaller.
      const gain = over > 0 ? decibelsToGain(-Math.min(this.maxReductionDb, over * REDUCTION_SLOPE)) : 1
      outLeft[i] = this.turnDownHighs(0, left, gain)
      outRight[i] = this.turnDownHighs(1, right, gain)
    }
  }

  private turnDownHighs(channel: 0 | 1, x: number, gain: number): number {
    // The filters have to step at a gain of 1 too, or their state would be stale when the next
    // sharp sound comes.
    const low = this.secondSplit.step(channel, this.firstSplit.step(channel, x))
    return low + (x - low) * gain
  }
}
