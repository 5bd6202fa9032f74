/*
 * Sums both inputs to one signal, delays it and sends it through two banks of filters, one for
 * each side, whose different lengths make the result stereo. The parameters live in the processor
 * and reach the combs with each sample, while the filters hold only their own rings and state, so
 * a new configuration leaves the tail sounding.
 */
import { DelayLine } from './delay-line'
import { type AudioEffectProcessor, type EffectParams, echoRounds, millisecondsToSamples } from './processor'

/** Delay lengths in samples at 44,100 Hz. They share no factors, so that their echoes do not pile up. */
const COMB_LENGTHS = [1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617]
const ALL_PASS_LENGTHS = [556, 441, 341, 225]
/**
 * Samples at the tuning rate by which each right filter is longer than its left one, so that
 * echoes reach the two sides at different times.
 */
const RIGHT_SPREAD = 23
const TUNING_RATE = 44_100

const INPUT_GAIN = 0.015
const WET_SCALE = 3
const ALL_PASS_FEEDBACK = 0.5
/**
 * The delay line is sized once from this, so the pre-delay has to fit within 210 ms.
 */
const LONGEST_PRE_DELAY_SECONDS = 0.21
/** A tail below this is silence: smaller and smaller numbers would slow the processor down. */
const SILENCE = 1e-15

/** A room: damped combs side by side, then all-passes one after another. */
export class ReverbProcessor implements AudioEffectProcessor {
  readonly latency = 0
  memorySeconds = 0
  private readonly preDelay: DelayLine
  private readonly leftCombs: CombFilter[]
  private readonly rightCombs: CombFilter[]
  private readonly leftAllPasses: AllPassFilter[]
  private readonly rightAllPasses: AllPassFilter[]
  private preDelaySamples = 0
  private feedback = 0
  private damping = 0
  private straight = 0
  private crossed = 0

  constructor(private readonly sampleRate: number) {
    // Keeps the delay times alike at other rates: 1116 samples at 44,100 Hz become 1215 at 48,000
    // Hz.
    const scaled = (length: number) => Math.max(1, Math.round((length * sampleRate) / TUNING_RATE))
    this.preDelay = new DelayLine(Math.ceil(LONGEST_PRE_DELAY_SECONDS * sampleRate))
    this.leftCombs = COMB_LENGTHS.map((length) => new CombFilter(scaled(length)))
    this.rightCombs = COMB_LENGTHS.map((length) => new CombFilter(scaled(length + RIGHT_SPREAD)))
    this.leftAllPasses = ALL_PASS_LENGTHS.map((length) => new AllPassFilter(scaled(length)))
    this.rightAllPasses = ALL_PASS_LENGTHS.map((length) => new AllPassFilter(scaled(length + RIGHT_SPREAD)))
  }

  configure(params: EffectParams<'preDelayMs' | 'roomSize' | 'damping' | 'width'>): void {
    this.preDelaySamples = Math.round(millisecondsToSamples(params.preDelayMs, this.sampleRate))
    // Room sizes from 0 to 1 give 0.7 to 0.98. It has to stay below 1, or the combs would never
    // die away.
    this.feedback = 0.7 + 0.28 * params.roomSize
    const longestRound = Math.max(...COMB_LENGTHS) / TUNING_RATE
    // A room size of 0.5 gives a feedback of 0.84, which takes about 40 rounds of 0.037 s to fall
    // by 60 dB: some 1.45 s on top of the pre-delay.
    this.memorySeconds = params.preDelayMs / 1000 + longestRound * echoRounds(this.feedback)
    this.damping = 0.4 * params.damping
    // A width of 1 leaves each side to itself, with factors 3 and 0; a width of 0 gives both sides
    // the same mix, with 1.5 and 1.5.
    this.straight = WET_SCALE * (params.width / 2 + 0.5)
    this.crossed = (WET_SCALE * (1 - params.width)) / 2
  }

  readonly run: AudioEffectProcessor['run'] = (inLeft, inRight, outLeft, outRight, count) => {
    for (let i = 0; i < count; i++) {
      this.preDelay.push((inLeft[i]! + inRight[i]!) * INPUT_GAIN)
      // The current sample has been pushed already, hence one more than the pre-delay.
      const input = this.preDelay.read(this.preDelaySamples + 1)
      let left = 0
      let right = 0
      for (let k = 0; k < COMB_LENGTHS.length; k++) {
        left += this.leftCombs[k]!.step(input, this.feedback, this.damping)
        right += this.rightCombs[k]!.step(input, this.feedback, this.damping)
      }
      for (let k = 0; k < ALL_PASS_LENGTHS.length; k++) {
        left = this.leftAllPasses[k]!.step(left)
        right = this.rightAllPasses[k]!.step(right)
      }
      outLeft[i] = left * this.straight + right * this.crossed
      outRight[i] = right * this.straight + left * this.crossed
    }
  }
}

/** An echo that loses its highs each time round. */
class CombFilter {
  private readonly samples: Float32Array
  private index = 0
  private dull = 0

  constructor(length: number) {
    this.samples = new Float32Array(length)
  }

  step(input: number, feedback: number, damping: number): number {
    // Reading the slot before it is overwritten makes the delay exactly as long as the ring.
    const output = this.samples[this.index]!
    // A one-pole low-pass inside the loop: a damping of 0 passes the echo unchanged, and more
    // damping takes more of the highs in each round.
    const dull = output * (1 - damping) + this.dull * damping
    this.dull = Math.abs(dull) < SILENCE ? 0 : dull
    this.samples[this.index] = input + this.dull * feedback
    this.index = this.index + 1 === this.samples.length ? 0 : this.index + 1
    return output
  }
}

/** Spreads echoes in time and leaves their colour. */
class AllPassFilter {
  private readonly samples: Float32Array
  private index = 0

  constructor(length: number) {
    this.samples = new Float32Array(length)
  }

  step(input: number): number {
    const delayed = this.samples[this.index]!
    const stored = input + delayed * ALL_PASS_FEEDBACK
    this.samples[this.index] = Math.abs(stored) < SILENCE ? 0 : stored
    this.index = this.index + 1 === this.samples.length ? 0 : this.index + 1
    // An impulse of 1 comes out as −1 at once, then as 1, 0.5, 0.25 and so on, each a ring's
    // length later.
    return delayed - input
  }
}
