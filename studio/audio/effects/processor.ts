/** The parameters that an effect reads. */
export type EffectParams<Name extends string> = Readonly<Record<Name, number>>

/** One effect of a clip's sound. Its output depends only on its parameters and the samples it was given. */
export interface AudioEffectProcessor {
  /** Samples by which the wet sound lags the input. */
  readonly latency: number
  /** For how long a sound goes on to matter, until what is left of it can't be heard. */
  readonly memorySeconds: number
  /** The absolute sample, for effects that follow a clock. */
  position?: number
  /** Takes complete parameters; what runs goes on sounding. */
  configure(params: EffectParams<string>): void
  /** Drops the sound so far and keeps what it taught; only effects that learn have it. */
  forgetSound?(): void
  /** Writes the wet sound. Inputs and outputs are different arrays, and nothing is allocated. */
  run(
    inLeft: Float32Array,
    inRight: Float32Array,
    outLeft: Float32Array,
    outRight: Float32Array,
    count: number,
  ): void
}

/** Rounds after which an echo that keeps this much of itself is 60 dB lower. */
export function echoRounds(feedback: number): number {
  return feedback > 0 ? Math.log(1000) / -Math.log(feedback) : 1
}

/** How much of its state a one-pole smoother keeps a sample, to follow within this time. */
export function smoothingCoefficient(milliseconds: number, sampleRate: number): number {
  return milliseconds > 0 ? Math.exp(-1000 / (milliseconds * sampleRate)) : 0
}

/** Times its constant that a one-pole smoother needs to come to rest. */
export const SMOOTHING_SPAN = 7

export function millisecondsToSamples(milliseconds: number, sampleRate: number): number {
  return (milliseconds / 1000) * sampleRate
}
