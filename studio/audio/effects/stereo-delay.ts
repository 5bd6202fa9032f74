/*
 * Reads each channel's echo from its own delay line and pushes the input back in together with a
 * share of that echo. The output is the echo alone, without the dry sound.
 */
import { DelayLine } from './delay-line'
import { type AudioEffectProcessor, type EffectParams, echoRounds, millisecondsToSamples } from './processor'

const LONGEST_DELAY_SECONDS = 2.05

/** Echoes; each side repeats itself alone. */
export class StereoDelayProcessor implements AudioEffectProcessor {
  readonly latency = 0
  memorySeconds = 0
  private readonly left: DelayLine
  private readonly right: DelayLine
  private delaySamples = 1
  private feedback = 0

  constructor(private readonly sampleRate: number) {
    const size = Math.ceil(LONGEST_DELAY_SECONDS * sampleRate)
    this.left = new DelayLine(size)
    this.right = new DelayLine(size)
  }

  configure({ timeMs, feedback }: EffectParams<'timeMs' | 'feedback'>): void {
    // At least one sample, because run reads the line before it pushes the current input.
    this.delaySamples = Math.max(1, Math.round(millisecondsToSamples(timeMs, this.sampleRate)))
    this.feedback = feedback
    // The first echo comes after one delay and then fades round by round: 500 ms at a feedback of
    // 0.5 makes 0.5 × (1 + 10), about 5.5 s.
    this.memorySeconds = (timeMs / 1000) * (1 + echoRounds(feedback))
  }

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    for (let i = 0; i < count; i++) {
      const left = this.left.read(this.delaySamples)
      const right = this.right.read(this.delaySamples)
      this.left.push(inLeft[i]! + left * this.feedback)
      this.right.push(inRight[i]! + right * this.feedback)
      outLeft[i] = left
      outRight[i] = right
    }
  }
}
