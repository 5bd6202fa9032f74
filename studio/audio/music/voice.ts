/** One note of one instrument. */
export interface PlayedNote {
  /** Until it is silent. */
  seconds: number
  /** −1 (left) to 1 (right). */
  pan: number
  /** Begins to sound; to be called for every sample in order, with the seconds since the start. */
  open(sampleRate: number, random: () => number): (time: number) => number
}

export const TURN = 2 * Math.PI

export function noteFrequency(pitch: number): number {
  return 440 * 2 ** ((pitch - 69) / 12)
}

/** A sawtooth without the harmonics that a sampled sound cannot hold; `phase` in turns. */
export class Sawtooth {
  constructor(private phase = 0) {}

  /** `step` is the frequency over the sample rate. */
  next(step: number): number {
    const phase = this.phase
    const after = phase + step
    this.phase = after - Math.floor(after)
    return 2 * phase - 1 - roundedStep(phase, step)
  }
}

/** The level of a struck sound: a straight rise, then a fall to 1/e within each `decay`; all in seconds. */
export function struckLevel(
  time: number,
  { length, attack, decay, release }: { length: number; attack: number; decay: number; release: number },
): number {
  if (time < 0 || time >= length) return 0
  const level = time < attack ? time / attack : Math.exp((attack - time) / decay)
  return level * Math.min(1, (length - time) / release)
}

export interface HeldEnvelope {
  attack: number
  decay: number
  /** 0 to 1. */
  sustain: number
  release: number
}

/** The level of a note that is held for `length` seconds and then released. */
export function heldLevel(time: number, length: number, envelope: HeldEnvelope): number {
  if (time <= length) return levelWhileHeld(time, envelope)
  const left = Math.max(0, 1 - (time - length) / envelope.release)
  return levelWhileHeld(length, envelope) * left * left
}

function levelWhileHeld(time: number, { attack, decay, sustain }: HeldEnvelope): number {
  if (time < attack) return time / attack
  return sustain + (1 - sustain) * Math.exp((-4 * (time - attack)) / decay)
}

/** What softens the jump of the sawtooth over the two samples around it. */
function roundedStep(phase: number, step: number): number {
  if (phase < step) {
    const x = phase / step
    return 2 * x - x * x - 1
  }
  if (phase > 1 - step) {
    const x = (phase - 1) / step
    return x * x + 2 * x + 1
  }
  return 0
}
