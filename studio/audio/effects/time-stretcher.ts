/** Samples that come out at once; two stretches of sound cross over within each. */
export const STRETCH_BLOCK = 1024
/** How far the next stretch may lie from its place, to meet the last one in phase: half a period of 50 Hz. */
const SEARCH = 480
/** What one stretch is chosen from. */
export const STRETCH_WINDOW = 2 * SEARCH + 2 * STRETCH_BLOCK

const COARSE_OFFSET_STEP = 4
const COARSE_SAMPLE_STEP = 4

/** Samples within which a beat has sounded, and the shortest crossing beside one. */
const ATTACK = 256
const SHORTEST_CROSSING = 64
/** What a lost beat weighs against a tail that goes on perfectly. */
const LOST_BEAT = 2

/**
 * Changes how fast a stereo sound plays and keeps its pitch. Give it as many samples as it is `missing`,
 * then take a block. It allocates next to nothing while it runs.
 */
export class TimeStretcher {
  /** The sound around the place of the next stretch. */
  private readonly left = new Float32Array(STRETCH_WINDOW)
  private readonly right = new Float32Array(STRETCH_WINDOW)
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
  /** The input sample at which the tail begins. */
  private tailStart = 0
  private readonly beats: BeatFinder | null

  /** `tempo` 2 plays twice as fast. */
  constructor(private readonly tempo: number) {
    this.beats = tempo > 1 ? new BeatFinder() : null
  }

  /** Input samples that the next block still needs. */
  get missing(): number {
    return this.skipping + STRETCH_WINDOW - this.filled
  }

  /** Takes samples from `from` on, at most those that are missing, and answers how many it took. */
  write(left: Float32Array, right: Float32Array, from: number, count: number): number {
    const skipped = Math.min(count, this.skipping)
    const taking = Math.min(count, this.missing)
    for (let i = 0; this.beats && i < taking; i++) this.beats.push(left[from + i]! + right[from + i]!)
    this.skipping -= skipped
    const taken = Math.min(count - skipped, STRETCH_WINDOW - this.filled)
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
    const [from, to] = this.crossingAt(start)
    for (let i = 0; i < STRETCH_BLOCK; i++) {
      const passed = Math.max(0, Math.min(1, (i + 0.5 - from) / (to - from)))
      const next = this.hasTail ? 0.5 - 0.5 * Math.cos(Math.PI * passed) : 1
      outLeft[i] = this.tailLeft[i]! * (1 - next) + this.left[start + i]! * next
      outRight[i] = this.tailRight[i]! * (1 - next) + this.right[start + i]! * next
      this.tailLeft[i] = this.left[start + STRETCH_BLOCK + i]!
      this.tailRight[i] = this.right[start + STRETCH_BLOCK + i]!
    }
    this.hasTail = true
    this.tailStart = this.windowStart + start + STRETCH_BLOCK
    this.moveWindow()
  }

  /** The offset at which the window looks most like the tail; of equally good ones that nearest to its place. */
  private bestMatch(): number {
    const lossWeight = LOST_BEAT * (this.tailLevel() + Number.EPSILON)
    const scoreOf = (offset: number, step: number) =>
      this.likeness(offset, step) - lossWeight * this.lostBeats(offset)
    let best = SEARCH
    let bestScore = Number.NEGATIVE_INFINITY
    for (let distance = 0; distance <= SEARCH; distance += COARSE_OFFSET_STEP) {
      for (const offset of [SEARCH - distance, SEARCH + distance]) {
        const score = scoreOf(offset, COARSE_SAMPLE_STEP)
        if (score > bestScore) {
          best = offset
          bestScore = score
        }
      }
    }
    const first = Math.max(0, best - COARSE_OFFSET_STEP + 1)
    const last = Math.min(2 * SEARCH, best + COARSE_OFFSET_STEP - 1)
    bestScore = Number.NEGATIVE_INFINITY
    for (let offset = first; offset <= last; offset++) {
      const score = scoreOf(offset, 1)
      if (score > bestScore) {
        best = offset
        bestScore = score
      }
    }
    return best
  }

  private tailLevel(): number {
    let energy = 0
    for (let i = 0; i < STRETCH_BLOCK; i += COARSE_SAMPLE_STEP) {
      energy += (this.tailLeft[i]! + this.tailRight[i]!) ** 2
    }
    return Math.sqrt(energy)
  }

  /** How much is lost of the beats that neither the tail nor the next stretches have whole. */
  private lostBeats(offset: number): number {
    if (!this.beats) return 0
    const start = this.windowStart + offset
    const nextStart = this.windowStart + STRETCH_BLOCK * this.tempo
    let lost = 0
    for (const beat of this.beats.found) {
      if (beat < this.tailStart || beat >= nextStart + SHORTEST_CROSSING) continue
      const inTail = (this.tailStart + STRETCH_BLOCK - beat) / ATTACK
      const inStretch = Math.min(
        (beat - start) / SHORTEST_CROSSING,
        (start + 2 * STRETCH_BLOCK - beat) / ATTACK,
      )
      lost += 1 - Math.max(0, Math.min(1, Math.max(inTail, inStretch)))
    }
    return lost
  }

  /** The samples of the block over which the tail gives way: all, but for a beat that one of the two has whole. */
  private crossingAt(offset: number): [from: number, to: number] {
    let from = 0
    let to = STRETCH_BLOCK
    for (const beat of this.beats?.found ?? []) {
      const inTail = beat - this.tailStart
      const inStretch = beat - this.windowStart - offset
      if (inTail >= 0 && inTail + ATTACK <= STRETCH_BLOCK) {
        from = Math.max(from, Math.min(inTail + ATTACK, STRETCH_BLOCK - SHORTEST_CROSSING))
      } else if (inStretch >= 0 && inStretch < to) {
        to = Math.max(SHORTEST_CROSSING, inStretch)
      }
    }
    return from < to ? [from, to] : [to - SHORTEST_CROSSING, to]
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
    // A stretch moves on at its own pace, and is in step in its middle, where it sounds alone.
    const lead = STRETCH_BLOCK * (this.tempo - 1)
    const start = Math.max(this.windowStart, Math.round(this.place + lead) - SEARCH)
    const shift = start - this.windowStart
    this.windowStart = start
    if (shift < STRETCH_WINDOW) {
      this.left.copyWithin(0, shift)
      this.right.copyWithin(0, shift)
      this.filled = STRETCH_WINDOW - shift
    } else {
      this.filled = 0
      this.skipping = shift - STRETCH_WINDOW
    }
  }
}

/** Samples whose level is taken together. */
const BEAT_STEP = 64
const BEAT_RISE = 8
const LEVEL_KEPT = 0.8
const QUIETEST_BEAT = BEAT_STEP * 1e-5

/** Finds where a sound rises suddenly. */
class BeatFinder {
  /** The input samples of the last ones, in no order. */
  readonly found = new Float64Array(8).fill(Number.NEGATIVE_INFINITY)
  private count = 0
  private position = 0
  private energy = 0
  private level = 0

  push(sample: number): void {
    this.energy += sample * sample
    if (++this.position % BEAT_STEP !== 0) return
    if (this.energy > Math.max(QUIETEST_BEAT, BEAT_RISE * this.level)) {
      this.found[this.count++ % this.found.length] = this.position - BEAT_STEP
    }
    this.level = Math.max(this.energy, this.level * LEVEL_KEPT)
    this.energy = 0
  }
}
