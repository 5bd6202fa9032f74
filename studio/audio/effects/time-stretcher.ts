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

/** Blocks after which a new row of stretches begins, so that nothing depends on what was heard long before. */
const ROW_BLOCKS = 128
/** Samples by which the last row may come nearer to the new one in a block: with more, one would hear its pitch change. */
const LARGEST_APPROACH = 8
/** The same as a share of what is still between them: with more, high tones would lose their phase. */
const APPROACH_SHARE = 1 / 6
/** How far the last row, which is still heard, may lie from the new one, block by block. */
const JOINING_REACHES = joiningReaches()
/** Input samples before a row after which its beats are found as if all had been heard. */
const BEAT_RUN_UP = 4 * STRETCH_BLOCK
/** How long before its start a stretcher may have to hear the sound, in output samples. */
export const STRETCH_RUN_UP = (ROW_BLOCKS + JOINING_REACHES.length + 1) * STRETCH_BLOCK + BEAT_RUN_UP

/** How a row of stretches goes on behind its last block. */
interface Tail {
  readonly left: Float32Array
  readonly right: Float32Array
  /** The input sample at which it begins. */
  start: number
}

/**
 * Changes how fast a stereo sound plays and keeps its pitch. Give it as many samples as it is `missing`,
 * then take a block. It allocates next to nothing while it runs. Wherever it starts, it plays the same.
 */
export class TimeStretcher {
  /** The first input sample that it takes. */
  readonly inputStart: number
  /** Output samples that it gives before the one that was asked for. */
  readonly surplus: number
  /** The sound around the place of the next stretch. */
  private readonly left = new Float32Array(STRETCH_WINDOW)
  private readonly right = new Float32Array(STRETCH_WINDOW)
  private filled = 0
  /** Samples to be passed over before the window goes on. */
  private skipping: number
  /** The input sample at which the window starts. */
  private windowStart: number
  private block: number
  private readonly firstBlock: number
  private row = makeTail()
  private lastRow = makeTail()
  private readonly beats: BeatFinder | null

  /** `tempo` 2 plays twice as fast; `from` is the output sample that is wanted first. */
  constructor(
    private readonly tempo: number,
    from = 0,
  ) {
    const rows = Math.max(0, Math.floor((from / STRETCH_BLOCK - JOINING_REACHES.length) / ROW_BLOCKS))
    this.firstBlock = rows * ROW_BLOCKS
    this.block = this.firstBlock
    this.surplus = from - this.block * STRETCH_BLOCK
    this.windowStart = this.windowStartOf(this.block)
    const beatStart = BEAT_STEP * Math.max(0, Math.floor((this.windowStart - BEAT_RUN_UP) / BEAT_STEP))
    this.beats = tempo > 1 ? new BeatFinder(beatStart) : null
    this.inputStart = this.beats ? beatStart : this.windowStart
    this.skipping = this.windowStart - this.inputStart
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
    const isFirst = this.block === this.firstBlock
    const isNewRow = this.block % ROW_BLOCKS === 0
    if (isNewRow && !isFirst) [this.row, this.lastRow] = [this.lastRow, this.row]
    const reach = this.block < ROW_BLOCKS ? 0 : (JOINING_REACHES[this.block % ROW_BLOCKS] ?? 0)
    const place = this.block === 0 ? 0 : SEARCH
    const next = isNewRow ? place : this.bestMatch(this.row, SEARCH, SEARCH - reach)
    const isJoining = reach > 0 && this.block >= this.firstBlock + ROW_BLOCKS
    const tail = isJoining ? this.lastRow : this.row
    const start = isJoining ? this.bestMatch(tail, next, reach) : next
    const [from, to] = this.crossingAt(tail, start)
    for (let i = 0; i < STRETCH_BLOCK; i++) {
      const passed = Math.max(0, Math.min(1, (i + 0.5 - from) / (to - from)))
      const share = isFirst ? 1 : 0.5 - 0.5 * Math.cos(Math.PI * passed)
      outLeft[i] = tail.left[i]! * (1 - share) + this.left[start + i]! * share
      outRight[i] = tail.right[i]! * (1 - share) + this.right[start + i]! * share
    }
    this.keepTail(this.row, next)
    if (isJoining) this.keepTail(this.lastRow, start)
    this.moveWindow()
  }

  private keepTail(tail: Tail, offset: number): void {
    const start = offset + STRETCH_BLOCK
    tail.left.set(this.left.subarray(start, start + STRETCH_BLOCK))
    tail.right.set(this.right.subarray(start, start + STRETCH_BLOCK))
    tail.start = this.windowStart + start
  }

  /**
   * The offset at which the window looks most like the tail, at most so far from a middle; of equally good ones that
   * nearest to its place.
   */
  private bestMatch(tail: Tail, middle: number, reach: number): number {
    const lowest = Math.max(0, middle - reach)
    const highest = Math.min(2 * SEARCH, middle + reach)
    const lossWeight = LOST_BEAT * (levelOf(tail) + Number.EPSILON)
    const scoreOf = (offset: number, step: number) =>
      this.likeness(tail, offset, step) - lossWeight * this.lostBeats(tail, offset)
    const nearest = Math.max(lowest, Math.min(highest, SEARCH))
    let best = nearest
    let bestScore = Number.NEGATIVE_INFINITY
    for (let distance = 0; distance <= highest - lowest; distance += COARSE_OFFSET_STEP) {
      for (const offset of [nearest - distance, nearest + distance]) {
        if (offset < lowest || offset > highest) continue
        const score = scoreOf(offset, COARSE_SAMPLE_STEP)
        if (score > bestScore) {
          best = offset
          bestScore = score
        }
      }
    }
    const first = Math.max(lowest, best - COARSE_OFFSET_STEP + 1)
    const last = Math.min(highest, best + COARSE_OFFSET_STEP - 1)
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

  /** How much is lost of the beats that neither the tail nor the next stretches have whole. */
  private lostBeats(tail: Tail, offset: number): number {
    if (!this.beats) return 0
    const start = this.windowStart + offset
    const nextStart = this.windowStart + STRETCH_BLOCK * this.tempo
    let lost = 0
    for (const beat of this.beats.found) {
      if (beat < tail.start || beat >= nextStart + SHORTEST_CROSSING) continue
      const inTail = (tail.start + STRETCH_BLOCK - beat) / ATTACK
      const inStretch = Math.min(
        (beat - start) / SHORTEST_CROSSING,
        (start + 2 * STRETCH_BLOCK - beat) / ATTACK,
      )
      lost += 1 - Math.max(0, Math.min(1, Math.max(inTail, inStretch)))
    }
    return lost
  }

  /** The samples of the block over which the tail gives way: all, but for a beat that one of the two has whole. */
  private crossingAt(tail: Tail, offset: number): [from: number, to: number] {
    let from = 0
    let to = STRETCH_BLOCK
    for (const beat of this.beats?.found ?? []) {
      const inTail = beat - tail.start
      const inStretch = beat - this.windowStart - offset
      if (inTail >= 0 && inTail + ATTACK <= STRETCH_BLOCK) {
        from = Math.max(from, Math.min(inTail + ATTACK, STRETCH_BLOCK - SHORTEST_CROSSING))
      } else if (inStretch >= 0 && inStretch < to) {
        to = Math.max(SHORTEST_CROSSING, inStretch)
      }
    }
    return from < to ? [from, to] : [to - SHORTEST_CROSSING, to]
  }

  private likeness(tail: Tail, offset: number, step: number): number {
    let product = 0
    let energy = 1e-9
    for (let i = 0; i < STRETCH_BLOCK; i += step) {
      const x = this.left[offset + i]! + this.right[offset + i]!
      product += x * (tail.left[i]! + tail.right[i]!)
      energy += x * x
    }
    return product / Math.sqrt(energy)
  }

  private moveWindow(): void {
    const start = this.windowStartOf(++this.block)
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

  private windowStartOf(block: number): number {
    if (block === 0) return 0
    // A stretch moves on at its own pace, and is in step in its middle, where it sounds alone.
    const lead = STRETCH_BLOCK * (this.tempo - 1)
    return Math.max(0, Math.round(block * STRETCH_BLOCK * this.tempo + lead) - SEARCH)
  }
}

function makeTail(): Tail {
  return { left: new Float32Array(STRETCH_BLOCK), right: new Float32Array(STRETCH_BLOCK), start: 0 }
}

function levelOf({ left, right }: Tail): number {
  let energy = 0
  for (let i = 0; i < STRETCH_BLOCK; i += COARSE_SAMPLE_STEP) energy += (left[i]! + right[i]!) ** 2
  return Math.sqrt(energy)
}

function joiningReaches(): number[] {
  const reaches: number[] = []
  for (let reach = SEARCH; reach >= 0.5; reach -= Math.min(LARGEST_APPROACH, APPROACH_SHARE * reach)) {
    reaches.push(Math.round(reach))
  }
  return reaches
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
  private energy = 0
  private level = 0

  /** `position` is the input sample that it hears next. */
  constructor(private position: number) {}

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
