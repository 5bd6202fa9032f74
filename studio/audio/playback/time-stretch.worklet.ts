import { STRETCH_BLOCK, TimeStretcher } from '../effects/time-stretcher'
import { workletScope } from '../effects/worklet-scope'
import { resample, resampledPart } from '../resampling'
import { STRETCH_WORKLET, type StretchMessage, type StretchSettings } from './stretch-messages'

type SoundPiece = Extract<StretchMessage, { type: 'sound' }>

/** Blocks made at once of what is not heard; other sounds go on meanwhile. */
const MOST_UNHEARD_BLOCKS = 16

/** Plays a row of samples at another tempo or pitch, as an export does. What comes too late is passed over, so that the rest is in time. */
class TimeStretchProcessor extends workletScope.AudioWorkletProcessor {
  private readonly startFrame: number
  private readonly rate: number
  private readonly stretcher: TimeStretcher
  private readonly input: PitchedInput

  private readonly blockLeft = new Float32Array(STRETCH_BLOCK)
  private readonly blockRight = new Float32Array(STRETCH_BLOCK)
  private used = STRETCH_BLOCK
  /** Stretched samples to be passed over, which only the later ones depend on. */
  private unheard: number
  /** The place between the two stretched samples around the next one. */
  private place = 2
  private earlierLeft = 0
  private earlierRight = 0
  private laterLeft = 0
  private laterRight = 0
  private isDisposed = false

  constructor(options: AudioWorkletNodeOptions) {
    super()
    const { startTime, from, position, pitch, tempo, rate } = options.processorOptions as StretchSettings
    this.startFrame = Math.round(startTime * workletScope.sampleRate)
    this.rate = rate
    this.stretcher = new TimeStretcher(tempo, from)
    this.unheard = this.stretcher.surplus
    this.input = new PitchedInput(position + this.stretcher.inputStart * pitch, pitch)
    this.port.onmessage = ({ data }: MessageEvent<StretchMessage>) => {
      if (data.type === 'sound') this.input.pieces.push(data)
      else this.isDisposed = true
    }
  }

  process(_inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    if (this.isDisposed) return false
    const [left, right] = outputs[0] as [Float32Array, Float32Array]
    const isReady = this.passOver()
    const first = Math.max(0, this.startFrame - workletScope.currentFrame)
    for (let i = first; i < left.length; i++) {
      if (!isReady || !this.moveOn()) {
        this.unheard += (left.length - i) * this.rate
        break
      }
      left[i] = this.earlierLeft + (this.laterLeft - this.earlierLeft) * this.place
      right[i] = this.earlierRight + (this.laterRight - this.earlierRight) * this.place
      this.place += this.rate
    }
    return true
  }

  /** False while there is more to pass over. */
  private passOver(): boolean {
    for (let blocks = 0; this.unheard >= 1; ) {
      if (this.used === STRETCH_BLOCK && (blocks++ === MOST_UNHEARD_BLOCKS || !this.readBlock())) return false
      const count = Math.min(Math.floor(this.unheard), STRETCH_BLOCK - this.used)
      this.used += count
      this.unheard -= count
    }
    return true
  }

  /** False when samples are missing. */
  private moveOn(): boolean {
    while (this.place >= 1) {
      if (this.used === STRETCH_BLOCK && !this.readBlock()) return false
      this.earlierLeft = this.laterLeft
      this.earlierRight = this.laterRight
      this.laterLeft = this.blockLeft[this.used]!
      this.laterRight = this.blockRight[this.used]!
      this.used++
      this.place--
    }
    return true
  }

  private readBlock(): boolean {
    while (this.stretcher.missing > 0) if (!this.input.feed(this.stretcher)) return false
    this.stretcher.read(this.blockLeft, this.blockRight)
    this.used = 0
    return true
  }
}

/** The source at its new pitch. */
class PitchedInput {
  /** In their order, and without a gap. */
  readonly pieces: SoundPiece[] = []
  private readonly left = new Float32Array(STRETCH_BLOCK)
  private readonly right = new Float32Array(STRETCH_BLOCK)
  private readonly sourceLeft: Float32Array
  private readonly sourceRight: Float32Array
  private taken = 0

  constructor(
    private readonly start: number,
    private readonly step: number,
  ) {
    const { length } = resampledPart(0, step, STRETCH_BLOCK)
    this.sourceLeft = new Float32Array(length)
    this.sourceRight = new Float32Array(length)
  }

  /** Gives the stretcher some of what it misses; false when the source has not come yet. */
  feed(stretcher: TimeStretcher): boolean {
    const { left, right, sourceLeft, sourceRight, step } = this
    const count = Math.min(STRETCH_BLOCK, stretcher.missing)
    const position = this.start + this.taken * step
    if (step === 1) {
      if (!this.read(position, left, right, count)) return false
    } else {
      const part = resampledPart(position, step, count)
      if (!this.read(part.first, sourceLeft, sourceRight, part.length)) return false
      const output = [left.subarray(0, count), right.subarray(0, count)]
      resample([sourceLeft, sourceRight], position - part.first, step, output)
    }
    this.taken += stretcher.write(left, right, 0, count)
    return true
  }

  /** Before the first piece lies silence. */
  private read(first: number, left: Float32Array, right: Float32Array, count: number): boolean {
    const last = this.pieces.at(-1)
    if (!last || last.first + last.left.length < first + count) return false
    while (this.pieces[0]!.first + this.pieces[0]!.left.length <= first) this.pieces.shift()
    left.fill(0)
    right.fill(0)
    for (const piece of this.pieces) {
      const from = Math.max(first, piece.first)
      const to = Math.min(first + count, piece.first + piece.left.length)
      if (from >= to) break
      left.set(piece.left.subarray(from - piece.first, to - piece.first), from - first)
      right.set(piece.right.subarray(from - piece.first, to - piece.first), from - first)
    }
    return true
  }
}

workletScope.registerProcessor(STRETCH_WORKLET, TimeStretchProcessor)
