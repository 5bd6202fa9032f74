/** Samples that come out at once; two stretches of sound cross over within each. */
export const STRETCH_BLOCK = 1024
/** How far the next stretch may lie from its place, to meet the last one in phase: half a period of 50 Hz. */
const SEARCH = 480
const WINDOW = 2 * SEARCH + 2 * STRETCH_BLOCK

const COARSE_OFFSET_STEP = 4
const COARSE_SAMPLE_STEP = 4

/**
 * Changes how fast a stereo sound plays and keeps its pitch. Give it as many samples as it is `missing`,
 * then take a block. Nothing is allocated while it runs.
 */
export class TimeStretcher {
  /** The sound around the place of the next stretch. */
  private readonly left = new Float32Array(WINDOW)
  private readonly right = new Float32Array(WINDOW)
  private filled = 0
  /** Samples to be passed over before the window goes on. */
  private skipping = 0
  /** The input sample at which the window starts, and where the next stretch should lie. */
  private windowStart = 0
  private place = 0
  /** How the last stretch goes on. */
  private readonly tailLeft = new Float32Array(STRETCH_BLOCK)
  private readonly tailRight = new Float32Array(STRETCH_BLOCK)
  private hasTail = false
  private readonly crossing = Float32Array.from(
    { length: STRETCH_BLOCK },
    (_, i) => 0.5 - 0.5 * Math.cos((Math.PI * (i + 0.5)) / STRETCH_BLOCK),
  )

  /** `tempo` 2 plays twice as fast. */
  constructor(private readonly tempo: number) {}

  /** Input samples that the next block still needs. */
  get missing(): number {
    return this.skipping + WINDOW - this.filled
  }

  /** Takes samples from `from` on, at most those that are missing, and answers how many it took. */
  write(left: Float32Array, right: Float32Array, from: number, count: number): number {
    const skipped = Math.min(count, this.skipping)
    this.skipping -= skipped
    const taken = Math.min(count - skipped, WINDOW - this.filled)
    for (let i = 0; i < taken; i++) {
      this.left[this.filled + i] = left[from + skipped + i]!
      this.right[this.filled + i] = right[from + skipped + i]!
    }
    this.filled += taken
    return skipped + taken
  }

  /** Writes the next block; only when nothing is missing. */
  read(outLeft: Float32Array, outRight: Float32Array): void {
    const start = this.hasTail ? this.bestMatch() : 0
    for (let i = 0; i < STRETCH_BLOCK; i++) {
      const next = this.hasTail ? this.crossing[i]! : 1
      outLeft[i] = this.tailLeft[i]! * (1 - next) + this.left[start + i]! * next
      outRight[i] = this.tailRight[i]! * (1 - next) + this.right[start + i]! * next
      this.tailLeft[i] = this.left[start + STRETCH_BLOCK + i]!
      this.tailRight[i] = this.right[start + STRETCH_BLOCK + i]!
    }
    this.hasTail = true
    this.moveWindow()
  }

  /** The offset at which the window looks most like the tail. */
  private bestMatch(): number {
    let best = 0
    let bestScore = Number.NEGATIVE_INFINITY
    for (let offset = 0; offset <= 2 * SEARCH; offset += COARSE_OFFSET_STEP) {
      const score = this.likeness(offset, COARSE_SAMPLE_STEP)
      if (score > bestScore) {
        best = offset
        bestScore = score
      }
    }
    const first = Math.max(0, best - COARSE_OFFSET_STEP + 1)
    const last = Math.min(2 * SEARCH, best + COARSE_OFFSET_STEP - 1)
    bestScore = Number.NEGATIVE_INFINITY
    for (let offset = first; offset <= last; offset++) {
      const score = this.likeness(offset, 1)
      if (score > bestScore) {
        best = offset
        bestScore = score
      }
    }
    return best
  }

  private likeness(offset: number, step: number): number {
    let product = 0
    let energy = 1e-9
    for (let i = 0; i < STRETCH_BLOCK; i += step) {
      const x = this.left[offset + i]! + this.right[offset + i]!
      product += x * (this.tailLeft[i]! + this.tailRight[i]!)
      energy += x * x
    }
    return product / Math.sqrt(energy)
  }

  private moveWindow(): void {
    this.place += STRETCH_BLOCK * this.tempo
    // Within a block the sound moves on at its own pace: half a block's lead keeps it in step on average.
    const lead = (STRETCH_BLOCK * (this.tempo - 1)) / 2
    const start = Math.max(this.windowStart, Math.round(this.place + lead) - SEARCH)
    const shift = start - this.windowStart
    this.windowStart = start
    if (shift < WINDOW) {
      this.left.copyWithin(0, shift)
      this.right.copyWithin(0, shift)
      this.filled = WINDOW - shift
    } else {
      this.filled = 0
      this.skipping = shift - WINDOW
    }
  }
}
