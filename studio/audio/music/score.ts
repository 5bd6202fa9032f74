/*
 * Collects the notes of a piece and answers a style's questions about time, harmony and sections.
 * The constructor turns the grid into seconds, then arranges the sections, which the harmony is
 * composed from. Style functions read this plan bar by bar and add notes to the shared lists,
 * which keep the order of adding rather than of time.
 */
import { lastOf } from '@/base/known-entries'
import { seededRandom } from '@/base/seeded-random'
import type { MusicGenerateRequest } from '../records'
import { arrangeSections, type Section, type SectionName } from './arrangement'
import { type BarGrid, barSeconds } from './bar-grid'
import { type Chord, composeHarmony } from './harmony'
import type { PlayedNote } from './voice'

export const BUS_NAMES = ['drums', 'bass', 'music', 'lead', 'fx'] as const

export type BusName = (typeof BUS_NAMES)[number]

export interface ScoredNote {
  bus: BusName
  /** Seconds. */
  start: number
  voice: PlayedNote
}

const ENERGY = { low: 0.72, medium: 1, high: 1.25 }

/** A piece as its style writes it down; times in seconds. */
export class Score {
  readonly notes: ScoredNote[] = []
  /** When the kicks fall: the other instruments make room for them. */
  readonly kicks: number[] = []
  readonly beat: number
  readonly bar: number
  readonly bars: number
  readonly finalHit: number
  /** Seconds after the final hit. */
  readonly ring: number
  readonly finalChord: Chord
  readonly energy: number
  readonly sections: readonly Section[]
  /**
   * One stream for the whole piece: each draw moves it on, so another order or number of draws
   * changes what follows.
   */
  readonly random: () => number
  private readonly chords: readonly Chord[]

  constructor(
    readonly request: Required<Pick<MusicGenerateRequest, 'style' | 'energy' | 'ending' | 'seed'>>,
    { bpm, bars, ring }: BarGrid,
  ) {
    this.bar = barSeconds(bpm)
    this.beat = this.bar / 4
    this.bars = bars
    // The hit falls where the bar after the last would begin: nine bars at 120 bpm put it at 18 s.
    this.finalHit = bars * this.bar
    this.ring = ring
    this.energy = ENERGY[request.energy]
    this.random = seededRandom(request.seed)
    this.sections = arrangeSections(request.style, bars)
    const { chords, finalChord } = composeHarmony(request.style, bars, this.sections, request.seed)
    this.chords = chords
    this.finalChord = finalChord
  }

  chordAt(bar: number): Chord {
    return this.chords[bar]!
  }

  sectionOf(bar: number): SectionName {
    // The last section begun by this bar wins, which needs the sections in order of `from`: with
    // starts at 0, 2 and 6, bar 5 belongs to the second.
    return lastOf(this.sections.filter(({ from }) => from <= bar)).name
  }

  /** Few instruments play here. */
  isSparse(bar: number): boolean {
    const name = this.sectionOf(bar)
    return name === 'intro' || name === 'break'
  }

  /** The piece opens here, or another section begins. */
  isSectionStart(bar: number): boolean {
    return this.sections.some(({ from }) => from === bar)
  }

  add(bus: BusName, start: number, ...voices: PlayedNote[]): void {
    for (const voice of voices) this.notes.push({ bus, start, voice })
  }

  /**
   * Records the time as well; a kick put in through `add` alone sounds, but nothing makes room for
   * it.
   */
  addKick(start: number, voice: PlayedNote): void {
    this.add('drums', start, voice)
    this.kicks.push(start)
  }
}
