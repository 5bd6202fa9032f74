import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { mapTuple } from '@/base/map-tuple'
import { downmixChannels } from '../mixdown/downmix'
import { resample, resamplingReach } from '../resampling'
import type { SoundPiece } from './sound-track'

export type StereoBlock = [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>]

/** Time stamps stray by less than this; a larger gap is silence. */
const STRAY_SECONDS = 0.02

/**
 * Brings decoded pieces to stereo at one rate, in blocks of exactly `blockLength` samples. Every sample has its
 * own place on the media's time line, so that blocks and windows of one medium fit together.
 */
export class StorageBlocks {
  private held: StereoBlock = [new Float32Array(0), new Float32Array(0)]
  private heldCount = 0
  /** The place of the first held sample, in samples of the source. */
  private heldStart = 0
  private sourceRate = 0

  /** `next` is the place of the first sample of the next block. */
  constructor(
    private readonly sampleRate: number,
    private readonly blockLength: number,
    private next = 0,
  ) {}

  /** Answers the blocks that the piece completes. */
  *add({ time, sampleRate, channels }: SoundPiece): Generator<StereoBlock> {
    const isFirst = this.sourceRate === 0
    if (isFirst) this.begin(time, sampleRate)
    const [left, right] = downmixChannels(channels, 2) as StereoBlock
    const gap = Math.round(time * this.sourceRate) - this.end
    const isInPlace = !isFirst && Math.abs(gap) <= STRAY_SECONDS * this.sourceRate
    if (!isInPlace && gap > 0) yield* this.append(null, 0, gap)
    const repeated = isInPlace ? 0 : Math.min(Math.max(0, -gap), left.length)
    yield* this.append([left, right], repeated, left.length - repeated)
  }

  /** Behind the last piece, in samples of the source. */
  get end(): number {
    return this.heldStart + this.heldCount
  }

  /** What is left, shorter than a block; null when that is nothing. */
  finish(): StereoBlock | null {
    if (this.sourceRate === 0) return null
    const end = Math.round(this.end / this.step)
    return end > this.next ? this.take(end - this.next) : null
  }

  private get step(): number {
    return this.sourceRate / this.sampleRate
  }

  /** Samples around a place that its value is made of. */
  private get reach(): number {
    return this.step === 1 ? 0 : resamplingReach(this.step)
  }

  private begin(time: number, sampleRate: number): void {
    this.sourceRate = sampleRate
    this.heldStart = Math.min(Math.round(time * sampleRate), Math.floor(this.next * this.step))
    const capacity = Math.ceil((this.blockLength + 2) * this.step) + 2 * this.reach
    this.held = [new Float32Array(capacity), new Float32Array(capacity)]
  }

  private *append(samples: StereoBlock | null, from: number, count: number): Generator<StereoBlock> {
    for (let taken = 0; taken < count; ) {
      const part = Math.min(count - taken, this.held[0].length - this.heldCount)
      const end = this.heldCount + part
      this.held.forEach((channel, side) => {
        if (samples) channel.set(samples[side]!.subarray(from + taken, from + taken + part), this.heldCount)
        else channel.fill(0, this.heldCount, end)
      })
      this.heldCount = end
      taken += part
      this.forgetUnneeded()
      const needed = (this.next + this.blockLength) * this.step + this.reach
      if (this.end >= needed) yield this.take(this.blockLength)
    }
  }

  private take(length: number): StereoBlock {
    const position = this.next * this.step - this.heldStart
    const filled = mapTuple(this.held, (channel) => channel.subarray(0, this.heldCount))
    let block: StereoBlock
    if (this.step === 1) block = mapTuple(filled, (channel) => channel.slice(position, position + length))
    else {
      block = [new Float32Array(length), new Float32Array(length)]
      resample(filled, position, this.step, block)
    }
    this.next += length
    this.forgetUnneeded()
    return block
  }

  private forgetUnneeded(): void {
    const firstNeeded = Math.floor(this.next * this.step) - this.reach
    const count = Math.min(this.heldCount, firstNeeded - this.heldStart)
    if (count <= 0) return
    for (const channel of this.held) channel.copyWithin(0, count, this.heldCount)
    this.heldStart += count
    this.heldCount -= count
  }
}

export function joinBlocks(blocks: readonly Readonly<StereoBlock>[]): StereoBlock {
  return runAtOnce(joinInSteps(blocks))
}

/** Pauses between blocks: a song takes a third of a second. */
export function* joinInSteps(blocks: readonly Readonly<StereoBlock>[]): Generator<void, StereoBlock> {
  const length = blocks.reduce((sum, [left]) => sum + left.length, 0)
  const joined: StereoBlock = [new Float32Array(length), new Float32Array(length)]
  let at = 0
  for (const block of blocks) {
    joined[0].set(block[0], at)
    joined[1].set(block[1], at)
    at += block[0].length
    yield
  }
  return joined
}
