/*
 * Builds the pitched sounds of the styles as notes that carry their duration, their pan and an
 * `open` function. What stays fixed, such as frequency and envelope, is worked out once; `open`
 * then makes the oscillators and filters of one playing and returns a function from time to
 * sample. Where it holds a sawtooth or a filter, each call moves them on by one sample, so the
 * times must come in order and one sample apart. Electric piano and bell keep no such state and
 * follow from the time alone.
 */
import { StateVariableFilter } from './state-variable-filter'
import { type HeldEnvelope, heldLevel, noteFrequency, type PlayedNote, Sawtooth, TURN } from './voice'

/** `pitch` as a MIDI note, `length` in seconds without the release. */
interface Note {
  pitch: number
  length: number
  gain: number
}

interface PluckedNote {
  pitch: number
  gain: number
  pan?: number
  /** Seconds. */
  decay?: number
}

interface HeldChord {
  pitches: readonly number[]
  length: number
  gain: number
  /** Hertz. */
  cutoff: number
  attack?: number
  release?: number
  /** How far the cutoff sways, 0 to 1. */
  motion?: number
  /** Seconds of the piece at which the chord begins: the sway goes on from one chord to the next. */
  start: number
}

const PAD_VOICES = [
  { cents: -9, pan: -0.75 },
  { cents: 0, pan: 0 },
  { cents: 8, pan: 0.75 },
]

/** Time constants after which a plucked sound is gone. */
const PLUCK_DECAYS = 5

export function bass({
  pitch,
  length,
  gain,
  cutoff,
  envelopeAmount = 2,
  sub = 0.7,
  release = 0.06,
}: Note & { cutoff: number; envelopeAmount?: number; sub?: number; release?: number }): PlayedNote {
  const envelope = { attack: 0.004, decay: 0.25, sustain: 0.75, release }
  const frequency = noteFrequency(pitch)
  return {
    seconds: length + release,
    pan: 0,
    open(sampleRate) {
      const saw = new Sawtooth()
      const filter = new StateVariableFilter(sampleRate)
      return (time) => {
        const tone = 0.55 * saw.next(frequency / sampleRate) + sub * Math.sin(TURN * (frequency / 2) * time)
        // Opens at the strike and closes quickly: with 300 Hz and an amount of 3 it goes from 1200
        // Hz to about 631 Hz after 0.08 s and on towards 300 Hz.
        const opened = cutoff * (1 + envelopeAmount * Math.exp(-time / 0.08))
        return gain * filter.lowPass(tone, opened, 0.15) * heldLevel(time, length, envelope)
      }
    },
  }
}

/** A round bass under slow chords. */
export function heldBass({
  pitch,
  length,
  gain,
  cutoff = 240,
  release = 0.5,
}: Note & { cutoff?: number; release?: number }): PlayedNote {
  const envelope = { attack: 0.06, decay: 1.5, sustain: 0.85, release }
  const frequency = noteFrequency(pitch)
  return {
    seconds: length + release,
    pan: 0,
    open(sampleRate) {
      const saw = new Sawtooth()
      const filter = new StateVariableFilter(sampleRate)
      return (time) => {
        const overtones = filter.lowPass(saw.next(frequency / sampleRate), cutoff, 0.1)
        const tone = 1.2 * Math.sin(TURN * frequency * time) + 0.9 * overtones
        return gain * tone * heldLevel(time, length, envelope)
      }
    },
  }
}

export function pad({
  pitches,
  length,
  gain,
  cutoff,
  attack = 0.35,
  release = 0.9,
  motion = 0.25,
  start,
}: HeldChord): PlayedNote[] {
  const envelope: HeldEnvelope = { attack, decay: 1.2, sustain: 0.85, release }
  // Three voices for each pitch sound at once; dividing by the root of their number keeps the
  // loudness about the same for any chord size. Four pitches at 0.24 give 0.069 for each voice.
  const level = gain / Math.sqrt(3 * pitches.length)
  return pitches.flatMap((pitch, note) =>
    PAD_VOICES.map(({ cents, pan }, voice): PlayedNote => {
      const frequency = noteFrequency(pitch + cents / 100)
      return {
        seconds: length + release,
        pan: pan * (note % 2 === 1 ? 0.8 : 1),
        open(sampleRate) {
          const saw = new Sawtooth((note * 0.137 + voice * 0.31) % 1)
          const filter = new StateVariableFilter(sampleRate)
          return (time) => {
            // One sway takes about 7.7 s; the note's number shifts it, so the pitches don't
            // brighten all at once.
            const sway = 1 + motion * Math.sin(TURN * 0.13 * (start + time) + note)
            const tone = filter.lowPass(saw.next(frequency / sampleRate), cutoff * sway, 0.1)
            return level * tone * heldLevel(time, length, envelope)
          }
        },
      }
    }),
  )
}

export function electricPiano({
  pitch,
  length,
  gain,
  velocity = 0.8,
  pan = 0,
}: Note & { velocity?: number; pan?: number }): PlayedNote[] {
  const envelope = { attack: 0.002, decay: 0.9, sustain: 0.15, release: 0.35 }
  const frequency = noteFrequency(pitch)
  // Two copies spread 0.35 to each side, held within the range of the pan: 0.3 gives -0.05 and
  // 0.65.
  return [-1, 1].map(
    (side): PlayedNote => ({
      seconds: length + envelope.release,
      pan: Math.max(-1, Math.min(1, pan + 0.35 * side)),
      open: () => (time) => {
        // The modulation depth sets the brightness: at velocity 0.75 it falls from 2.5 at the
        // strike towards 0.25, so harder notes start brighter and mellow as they ring.
        const index = (0.6 + 2.2 * velocity) * Math.exp(-time / 0.35) + 0.25
        const turn = TURN * frequency * time
        const tine = 0.12 * Math.sin(14 * turn) * Math.exp(-time / 0.02)
        const tremolo = 1 + side * 0.12 * Math.sin(TURN * 4.5 * time)
        const tone = Math.sin(turn + index * Math.sin(turn)) + tine
        return 0.5 * gain * velocity * tone * tremolo * heldLevel(time, length, envelope)
      },
    }),
  )
}

/** `brightness` from 0 to 1. */
export function pluck({
  pitch,
  gain,
  pan = 0,
  decay = 0.15,
  brightness = 0.5,
}: PluckedNote & { brightness?: number }): PlayedNote {
  const frequency = noteFrequency(pitch)
  const seconds = PLUCK_DECAYS * decay
  return {
    seconds,
    pan,
    open(sampleRate) {
      const saws = [new Sawtooth(), new Sawtooth(0.4)]
      const filter = new StateVariableFilter(sampleRate)
      return (time) => {
        const tone = saws[0]!.next(frequency / sampleRate) + saws[1]!.next((frequency * 1.006) / sampleRate)
        // Follows the pitch, so low and high notes keep a like timbre: at brightness 0.5 it falls
        // from 8.5 times the frequency towards 1.5 times.
        const cutoff = frequency * (1.5 + 14 * brightness * Math.exp(-time / (0.7 * decay)))
        return 0.6 * gain * filter.lowPass(tone, cutoff, 0.25) * pluckedLevel(time, decay, seconds)
      }
    },
  }
}

export function bell({ pitch, gain, pan = 0, decay = 1.2 }: PluckedNote): PlayedNote {
  const frequency = noteFrequency(pitch)
  const seconds = PLUCK_DECAYS * decay
  return {
    seconds,
    pan,
    open: () => (time) => {
      const turn = TURN * frequency * time
      const strike = 1.3 * Math.exp(-time / (0.12 * decay)) * Math.sin(3 * turn)
      const tone = Math.sin(turn + strike) + 0.3 * Math.sin(2.004 * turn) * Math.exp(-time / (0.4 * decay))
      return 0.8 * gain * tone * pluckedLevel(time, decay, seconds)
    },
  }
}

/**
 * Rises over 2.5 ms, decays, and fades out over the last fifth, because after five time constants
 * 0.7 % of the level would still be cut off at once. With a decay of 0.16 s the note lasts 0.8 s
 * and fades from 0.64 s. Past `seconds` the last factor turns negative, so the time must not go
 * beyond it.
 */
function pluckedLevel(time: number, decay: number, seconds: number): number {
  return (
    Math.min(1, time / 0.0025) * Math.exp(-time / decay) * Math.min(1, (seconds - time) / (0.2 * seconds))
  )
}
