/*
 * Mixes nothing itself: it puts out only the delayed copy, read from one delay line a side at a
 * distance that follows a sine on the left and a cosine on the right. The swing depends on the
 * position alone, so setting the position before a run gives any part of a clip the swing it has
 * in the whole.
 */
import { DelayLine } from './delay-line'
import { type AudioEffectProcessor, type EffectParams, millisecondsToSamples } from './processor'

const LONGEST_DELAY_SECONDS = 0.06

/** A copy whose delay swings; the right side is a quarter turn ahead. */
export class ChorusProcessor implements AudioEffectProcessor {
  readonly latency = 0
  readonly memorySeconds = LONGEST_DELAY_SECONDS
  position = 0
  private readonly left: DelayLine
  private readonly right: DelayLine
  private phasePerSample = 0
  private depthSamples = 0
  private delaySamples = 0

  constructor(private readonly sampleRate: number) {
    const size = Math.ceil(LONGEST_DELAY_SECONDS * sampleRate)
    this.left = new DelayLine(size)
    this.right = new DelayLine(size)
  }

  configure({ rateHz, depthMs, delayMs }: EffectParams<'rateHz' | 'depthMs' | 'delayMs'>): void {
    this.phasePerSample = (2 * Math.PI * rateHz) / this.sampleRate
    this.depthSamples = millisecondsToSamples(depthMs, this.sampleRate)
    this.delaySamples = millisecondsToSamples(delayMs, this.sampleRate)
  }

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    // A delay of 1 reads the sample just pushed. At 48 kHz, 10 ms of delay and 4 ms of depth swing
    // between 481 and 673 samples.
    const shortest = 1 + this.delaySamples
    for (let i = 0; i < count; i++) {
      const phase = this.position * this.phasePerSample
      this.left.push(inLeft[i]!)
      this.right.push(inRight[i]!)
      outLeft[i] = this.left.read(shortest + this.depthSamples * (0.5 + 0.5 * Math.sin(phase)))
      outRight[i] = this.right.read(shortest + this.depthSamples * (0.5 + 0.5 * Math.cos(phase)))
      this.position++
    }
  }
}
