import { STRETCH_BLOCK, TimeStretcher } from '../effects/time-stretcher'
import { workletScope } from '../effects/worklet-scope'
import { STRETCH_WORKLET, type StretchMessage, type StretchSettings } from './stretch-messages'

/** Plays a row of samples at another tempo or pitch. What comes too late is passed over, so that the rest is in time. */
class TimeStretchProcessor extends workletScope.AudioWorkletProcessor {
  private readonly startFrame: number
  private readonly rate: number
  private readonly tempo: number
  private readonly stretcher: TimeStretcher
  private readonly pieces: Extract<StretchMessage, { type: 'sound' }>[] = []
  /** Samples of the first piece that are used up. */
  private taken = 0
  private lateSamples = 0

  private readonly blockLeft = new Float32Array(STRETCH_BLOCK)
  private readonly blockRight = new Float32Array(STRETCH_BLOCK)
  private used = STRETCH_BLOCK
  /** The place between the two stretched samples around the next one. */
  private place = 2
  private earlierLeft = 0
  private earlierRight = 0
  private laterLeft = 0
  private laterRight = 0
  private isDisposed = false

  constructor(options: AudioWorkletNodeOptions) {
    super()
    const { startTime, tempo, rate } = options.processorOptions as StretchSettings
    this.startFrame = Math.round(startTime * workletScope.sampleRate)
    this.tempo = tempo
    this.rate = rate
    this.stretcher = new TimeStretcher(tempo)
    this.port.onmessage = ({ data }: MessageEvent<StretchMessage>) => {
      if (data.type === 'sound') this.pieces.push(data)
      else this.isDisposed = true
    }
  }

  process(_inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    if (this.isDisposed) return false
    const [left, right] = outputs[0] as [Float32Array, Float32Array]
    const first = Math.max(0, this.startFrame - workletScope.currentFrame)
    for (let i = first; i < left.length; i++) {
      if (!this.moveOn()) {
        this.lateSamples += (left.length - i) * this.rate * this.tempo
        break
      }
      left[i] = this.earlierLeft + (this.laterLeft - this.earlierLeft) * this.place
      right[i] = this.earlierRight + (this.laterRight - this.earlierRight) * this.place
      this.place += this.rate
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
    while (this.stretcher.missing > 0) {
      const [piece] = this.pieces
      if (!piece) return false
      const { left, right } = piece
      const skipped = Math.min(Math.floor(this.lateSamples), left.length - this.taken)
      this.lateSamples -= skipped
      this.taken += skipped
      this.taken += this.stretcher.write(left, right, this.taken, left.length - this.taken)
      if (this.taken < left.length) continue
      this.pieces.shift()
      this.taken = 0
    }
    this.stretcher.read(this.blockLeft, this.blockRight)
    this.used = 0
    return true
  }
}

workletScope.registerProcessor(STRETCH_WORKLET, TimeStretchProcessor)
