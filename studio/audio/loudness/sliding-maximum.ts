/** The largest of the last values. */
export class SlidingMaximum {
  /** Values that may still become the largest, falling from `first` on, with the pushes that brought them. */
  private readonly values: Float64Array
  private readonly pushes: Float64Array
  private first = 0
  private count = 0
  private pushed = 0

  constructor(private readonly length: number) {
    this.values = new Float64Array(length)
    this.pushes = new Float64Array(length)
  }

  push(value: number): number {
    if (this.count > 0 && this.pushes[this.first]! <= this.pushed - this.length) {
      this.first = (this.first + 1) % this.length
      this.count--
    }
    while (this.count > 0 && this.values[(this.first + this.count - 1) % this.length]! <= value) this.count--
    const at = (this.first + this.count) % this.length
    this.values[at] = value
    this.pushes[at] = this.pushed
    this.count++
    this.pushed++
    return this.values[this.first]!
  }
}
