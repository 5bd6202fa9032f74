import type { AudioEqSettings } from '@/document/records'
import { audioEqSections, type FilterSection } from '@/document/values/audio-eq'
import { decibelsToGain } from '../gains'

/** Equaliser stages one after another, for a stereo sound that comes in pieces. */
export class Equaliser {
  private readonly filters: readonly { section: FilterSection; left: Float64Array; right: Float64Array }[]
  private readonly gain: number

  constructor(stages: readonly AudioEqSettings[], sampleRate: number) {
    this.filters = stages
      .flatMap((stage) => audioEqSections(stage, sampleRate))
      .map((section) => ({ section, left: new Float64Array(2), right: new Float64Array(2) }))
    this.gain = decibelsToGain(stages.reduce((sum, stage) => sum + stage.outputGainDb, 0))
  }

  /** Works in place. */
  process(left: Float32Array, right: Float32Array): void {
    for (const filter of this.filters) {
      runSection(filter.section, filter.left, left)
      runSection(filter.section, filter.right, right)
    }
    if (this.gain === 1) return
    for (let i = 0; i < left.length; i++) {
      left[i]! *= this.gain
      right[i]! *= this.gain
    }
  }
}

function runSection({ b0, b1, b2, a1, a2 }: FilterSection, state: Float64Array, samples: Float32Array): void {
  let z1 = state[0]!
  let z2 = state[1]!
  for (let i = 0; i < samples.length; i++) {
    const x = samples[i]!
    const y = b0 * x + z1
    z1 = b1 * x - a1 * y + z2
    z2 = b2 * x - a2 * y
    samples[i] = y
  }
  state[0] = z1
  state[1] = z2
}
