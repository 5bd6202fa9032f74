import { TURN } from './voice'

interface PingPongSettings {
  delaySeconds: number
  /** Hertz above which every echo loses some of its sound. */
  tone: number
  /** 0 to below 1. */
  feedback: number
}

/** Echoes that fall to the left and to the right in turn. */
export class PingPongDelay {
  private readonly input: Float32Array
  private readonly left: Float32Array
  private readonly right: Float32Array
  private readonly feedback: number
  private readonly dulling: number
  private index = 0
  private dullLeft = 0
  private dullRight = 0

  constructor(sampleRate: number, { delaySeconds, tone, feedback }: PingPongSettings) {
    const length = Math.max(1, Math.round(delaySeconds * sampleRate))
    this.input = new Float32Array(length)
    this.left = new Float32Array(length)
    this.right = new Float32Array(length)
    this.feedback = feedback
    this.dulling = 1 - Math.exp((-TURN * tone) / sampleRate)
  }

  /** Takes a sample of both sides together and answers the echoes alone. */
  step(input: number): [left: number, right: number] {
    const { index } = this
    const crossing = this.left[index]!
    this.dullLeft += this.dulling * (this.input[index]! + this.right[index]! * this.feedback - this.dullLeft)
    this.dullRight += this.dulling * (crossing * this.feedback - this.dullRight)
    this.input[index] = input
    this.left[index] = this.dullLeft
    this.right[index] = this.dullRight
    this.index = index + 1 === this.input.length ? 0 : index + 1
    return [this.dullLeft, this.dullRight]
  }
}
