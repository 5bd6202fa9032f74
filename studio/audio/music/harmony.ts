import { wrap } from '@/base/clamp'
import type { MusicStyle } from '../records'
import type { Section } from './arrangement'

export interface Key {
  /** MIDI note. */
  tonic: number
  minor: boolean
}

export interface Chord {
  /** MIDI notes from the root up in thirds. */
  tones: number[]
  /** The same notes in one register, so that a chord moves little to the next. */
  voicing: number[]
  /** The note so many scale steps above the root. */
  above(steps: number): number
}

/** Scale degrees from 0, one a chord. */
interface Progression {
  a: readonly number[]
  b: readonly number[]
}

const MAJOR = [0, 2, 4, 5, 7, 9, 11]
const MINOR = [0, 2, 3, 5, 7, 8, 10]

/** Roots lie in the octave from here, so that basses two octaves lower can still be heard. */
const LOWEST_ROOT = 60
const LOWEST_VOICE = 55

const PROGRESSIONS: Record<MusicStyle, { major: readonly Progression[]; minor: readonly Progression[] }> = {
  launch: {
    major: [
      { a: [0, 4, 5, 3], b: [3, 4, 5, 0] },
      { a: [5, 3, 0, 4], b: [3, 0, 4, 5] },
      { a: [3, 4, 5, 4], b: [0, 4, 5, 3] },
    ],
    minor: [
      { a: [0, 5, 2, 6], b: [5, 6, 0, 2] },
      { a: [0, 2, 6, 5], b: [3, 5, 0, 6] },
    ],
  },
  corporate: {
    major: [
      { a: [0, 5, 3, 4], b: [1, 4, 0, 5] },
      { a: [3, 0, 1, 4], b: [3, 4, 5, 0] },
      { a: [0, 3, 5, 4], b: [3, 4, 0, 5] },
    ],
    minor: [],
  },
  ambient: {
    major: [
      { a: [0, 3], b: [5, 3] },
      { a: [3, 0], b: [1, 5] },
    ],
    minor: [{ a: [0, 5], b: [3, 2] }],
  },
  cinematic: {
    major: [],
    minor: [
      { a: [0, 5, 2, 6], b: [3, 0, 5, 6] },
      { a: [0, 3, 5, 6], b: [0, 5, 3, 6] },
      { a: [0, 2, 5, 3], b: [5, 2, 6, 0] },
    ],
  },
}

/** Each lasts half of the build and leads on. */
const BUILD_DEGREES = { major: [3, 4], minor: [5, 6] }

const CHORD_SIZES: Record<MusicStyle, number> = { launch: 4, corporate: 5, ambient: 4, cinematic: 3 }

/** The harmony of a piece: its key, the chord of every bar and the one it ends on. */
export function composeHarmony(
  style: MusicStyle,
  bars: number,
  sections: readonly Section[],
  seed: number,
): { key: Key; chords: Chord[]; finalChord: Chord } {
  const { major, minor } = PROGRESSIONS[style]
  const choices = [...major, ...minor]
  const progression = choices[seed % choices.length]!
  // A fifth further with every seed, so that the next one never sounds like this one.
  const tonic = LOWEST_ROOT + ((7 * seed + Math.floor(seed / 12)) % 12)
  const key = { tonic, minor: minor.includes(progression) }
  const barsPerChord = style === 'ambient' ? 2 : 1
  const leading = BUILD_DEGREES[key.minor ? 'minor' : 'major']

  const degreeAt = (bar: number): number => {
    const index = sections.findLastIndex(({ from }) => from <= bar)
    const { name, from } = sections[index]!
    const end = sections[index + 1]?.from ?? bars
    if (name === 'build') return leading[Math.floor((2 * (bar - from)) / (end - from))]!
    if (bar === bars - 1 && barsPerChord === 1) return leading[1]!
    const chords = progression[name === 'b' ? 'b' : 'a']
    return chords[Math.floor((bar - from) / barsPerChord) % chords.length]!
  }
  const chordOn = (degree: number) => buildChord(key, degree, CHORD_SIZES[style])
  return {
    key,
    chords: Array.from({ length: bars }, (_, bar) => chordOn(degreeAt(bar - (bar % barsPerChord)))),
    finalChord: buildChord(key, 0, style === 'cinematic' ? 3 : 5),
  }
}

/** The notes spread over two octaves that stay the same for every chord; a ninth leaves the root to the bass. */
export function openVoicing(tones: readonly number[]): number[] {
  const heard = tones.length > 4 ? tones.slice(1) : tones
  return heard
    .map((tone) => LOWEST_VOICE + wrap(tone - LOWEST_VOICE, 12))
    .sort((a, b) => a - b)
    .map((tone, index) => (index % 2 === 1 ? tone + 12 : tone))
}

function buildChord(key: Key, degree: number, size: number): Chord {
  const scaleNote = (step: number) => {
    const scale = key.minor ? MINOR : MAJOR
    return key.tonic + scale[wrap(step, 7)]! + 12 * Math.floor(step / 7)
  }
  const root = LOWEST_ROOT + wrap(scaleNote(degree) - LOWEST_ROOT, 12)
  const above = (steps: number) => root + scaleNote(degree + steps) - scaleNote(degree)
  const tones = Array.from({ length: size }, (_, third) => above(2 * third))
  return { tones, voicing: openVoicing(tones), above }
}
