/*
 * Turns equaliser stages into a chain of filter sections and a single gain, and runs both over
 * each piece of a stereo sound. Each section keeps separate state for left and right from one call
 * to the next, so pieces must come in order, and another sound needs its own instance.
 */
import type { AudioEqSettings } from '@/document/records'
import { audioEqSections, type FilterSection, runFilterSection } from '@/document/values/audio-eq'
import { decibelsToGain } from '../gains'

/** Equaliser stages one after another, for a stereo sound that comes in pieces. */
export class Equaliser {
  private readonly filters: readonly { section: FilterSection; left: Float64Array; right: Float64Array }[]
  private readonly gain: number

  constructor(stages: readonly AudioEqSettings[], sampleRate: number) {
    this.filters = stages
      .flatMap((stage) => audioEqSections(stage, sampleRate))
      .map((section) => ({ section, left: new Float64Array(2), right: new Float64Array(2) }))
    // Decibels add where gains multiply: stages of -6 and 2 dB end in one gain of -4 dB.
    this.gain = decibelsToGain(stages.reduce((sum, stage) => sum + stage.outputGainDb, 0))
  }

  /** Works in place. */
  process(left: Float32Array, right: Float32Array): void {
    for (const filter of this.filters) {
      runFilterSection(filter.section, filter.left, left)
      runFilterSection(filter.section, filter.right, right)
    }
    if (this.gain === 1) return
    for (let i = 0; i < left.length; i++) {
      left[i]! *= this.gain
      right[i]! *= this.gain
    }
  }
}
