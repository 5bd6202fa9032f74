/** A filter whose cutoff may move from sample to sample; resonance from 0 to 1. */
export class StateVariableFilter {
  private state1 = 0
  private state2 = 0
  private band = 0
  private cutoff = 0
  private resonance = -1
  private damping = 0
  private a1 = 0
  private a2 = 0
  private a3 = 0

  constructor(private readonly sampleRate: number) {}

  /**
   * Each call moves the filter on by one sample, so call just one of the three passes per sample.
   */
  lowPass(input: number, cutoff: number, resonance = 0): number {
    return this.step(input, cutoff, resonance)
  }

  bandPass(input: number, cutoff: number, resonance = 0): number {
    this.step(input, cutoff, resonance)
    return this.band
  }

  highPass(input: number, cutoff: number, resonance = 0): number {
    const low = this.step(input, cutoff, resonance)
    return input - this.damping * this.band - low
  }

  private step(input: number, cutoff: number, resonance: number): number {
    // Tuning costs a tangent, so moves within 0.1 % of the last tuned cutoff are let pass: at 1000
    // Hz, up to 1 Hz. Slow drift still adds up to a new tuning.
    if (resonance !== this.resonance || Math.abs(cutoff - this.cutoff) > this.cutoff * 0.001) {
      this.tune(cutoff, resonance)
    }
    const difference = input - this.state2
    const band = this.a1 * this.state1 + this.a2 * difference
    const low = this.state2 + this.a2 * this.state1 + this.a3 * difference
    this.state1 = 2 * band - this.state1
    this.state2 = 2 * low - this.state2
    this.band = band
    return low
  }

  private tune(cutoff: number, resonance: number): void {
    const used = Math.min(0.45 * this.sampleRate, Math.max(10, cutoff))
    const g = Math.tan((Math.PI * used) / this.sampleRate)
    // Kept as asked, not as limited: otherwise a cutoff beyond the limits could tune anew at each
    // sample.
    this.cutoff = cutoff
    this.resonance = resonance
    // Runs from 2 without resonance down to 0.04 at 0.98 and above; at 0 the filter would ring on
    // without end.
    this.damping = 2 - 2 * Math.min(0.98, Math.max(0, resonance))
    this.a1 = 1 / (1 + g * (g + this.damping))
    this.a2 = g * this.a1
    this.a3 = g * this.a2
  }
}
