/** The last samples of one channel; silent at first. */
export class DelayLine {
  private readonly samples: Float32Array
  private next = 0

  constructor(size: number) {
    this.samples = new Float32Array(size)
  }

  push(sample: number): void {
    this.samples[this.next] = sample
    this.next = this.next + 1 === this.samples.length ? 0 : this.next + 1
  }

  /** The sample pushed `delay` pushes ago, 1 being the newest. Between two samples it lies on their line. */
  read(delay: number): number {
    const whole = Math.floor(delay)
    const part = delay - whole
    const nearer = this.at(whole)
    return part === 0 ? nearer : nearer + (this.at(whole + 1) - nearer) * part
  }

  private at(delay: number): number {
    const index = this.next - delay
    return this.samples[index < 0 ? index + this.samples.length : index]!
  }
}
