/*
 * Renders a score's notes to stereo, ten seconds at a time. For each piece, mixScore draws the
 * notes that begin in it onto one stereo buffer per bus, works out the dip around the kicks and
 * lets Space add levels, echoes and room to the output. What rings past the piece stays in the
 * buffers for the next one. Space keeps the state of its filters, delay and reverb between pieces,
 * so they must be mixed in order and by the same instance.
 */
import { mapTuple } from '@/base/map-tuple'
import { seededRandom } from '@/base/seeded-random'
import { ReverbProcessor } from '../effects/reverb'
import type { MusicStyle } from '../records'
import { kickDuckEnvelope } from './kick-duck'
import { PingPongDelay } from './ping-pong-delay'
import { BUS_NAMES, type BusName, type Score, type ScoredNote } from './score'
import { StateVariableFilter } from './state-variable-filter'
import { TURN } from './voice'

type Stereo = readonly [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>]

interface BusMix {
  /** Shares that go to the room and to the echo. */
  reverb: number
  echo: number
  /** How far the kicks press it down, 0 to 1. */
  duck: number
}

const BUSES: Record<BusName, BusMix> = {
  drums: { reverb: 0.05, echo: 0, duck: 0 },
  bass: { reverb: 0, echo: 0, duck: 0.9 },
  music: { reverb: 0.3, echo: 0, duck: 0.7 },
  lead: { reverb: 0.3, echo: 0.32, duck: 0.35 },
  fx: { reverb: 0.28, echo: 0, duck: 0 },
}

/** Gains that put the instruments of a style side by side. */
const LEVELS: Record<MusicStyle, Record<BusName, number>> = {
  launch: { drums: 0.85, bass: 1.3, music: 1.15, lead: 1.9, fx: 0.8 },
  corporate: { drums: 0.9, bass: 1.3, music: 1.5, lead: 2, fx: 1 },
  ambient: { drums: 0.85, bass: 1, music: 1.4, lead: 2, fx: 1 },
  cinematic: { drums: 1, bass: 0.8, music: 1.2, lead: 3.2, fx: 0.9 },
}

const DUCK = { depthDb: 7, release: 0.22 }
const ROOM = { roomSize: 0.72, damping: 0.45, preDelayMs: 20, width: 1 }
/** Hertz; a boom would make the room muddy. */
const ROOM_LOW_CUT = 200
/** Three quarters of a beat: the echoes fall between the notes. */
const ECHO_BEATS = 0.75
const ECHO = { tone: 3200, feedback: 0.38 }

/** Hertz; what lies below only takes room from the rest. */
const RUMBLE = 36
const RUMBLE_RESONANCE = 0.3

/** Notes are drawn piece by piece: a long one would need gigabytes at once. */
const PIECE_SECONDS = 10

/** Plays a score into stereo samples of exactly the length. */
export function mixScore(score: Score, length: number, sampleRate: number): [Float32Array, Float32Array] {
  const output: [Float32Array, Float32Array] = [new Float32Array(length), new Float32Array(length)]
  // The seed is the note's place in the score before sorting, so its random numbers depend on the
  // order in which notes were added. Notes that would start before zero are moved to zero. Sorting
  // lets the loop below pass through the list once.
  const notes = score.notes
    .map((note, seed) => ({ ...note, seed, first: Math.max(0, Math.round(note.start * sampleRate)) }))
    .sort((a, b) => a.first - b.first)
  const longest = Math.max(0, ...notes.map(({ voice }) => voice.seconds))
  const pieceLength = PIECE_SECONDS * sampleRate
  // A note may begin on the last frame of a piece and must still fit whole. At 48,000 Hz with a
  // longest note of 4 s, that takes 480,000 + 192,000 frames.
  const buses = openBuses(pieceLength + Math.ceil(longest * sampleRate))
  const space = new Space(sampleRate, score.beat)

  let next = 0
  for (let start = 0; start < length; start += pieceLength) {
    for (; next < notes.length && notes[next]!.first < start + pieceLength; next++) {
      const note = notes[next]!
      drawNote(note, buses[note.bus], note.first - start, sampleRate, seededRandom(note.seed))
    }
    const count = Math.min(pieceLength, length - start)
    // Kicks outside the piece are kept, as their dips can reach into it. One at 9.9 s becomes -0.1
    // s in the second piece, and its 0.22 s release still presses the first 0.12 s.
    const kicks = score.kicks.map((kick) => kick - start / sampleRate)
    const ducked = kickDuckEnvelope(count, sampleRate, kicks, DUCK)
    space.mix(buses, LEVELS[score.request.style], ducked, output, start)
    for (const sides of Object.values(buses)) {
      // Moves the tails of long notes to the front, where the next piece begins, and clears a
      // piece's length behind them. Otherwise old notes would sound again.
      for (const side of sides) side.copyWithin(0, pieceLength).fill(0, side.length - pieceLength)
    }
  }
  return output
}

function openBuses(length: number): Record<BusName, Stereo> {
  const entries = BUS_NAMES.map((name) => [name, [new Float32Array(length), new Float32Array(length)]])
  return Object.fromEntries(entries) as Record<BusName, Stereo>
}

function drawNote(
  { voice }: ScoredNote,
  [left, right]: Stereo,
  at: number,
  sampleRate: number,
  random: () => number,
): void {
  // Maps pan from -1 to 1 onto a quarter turn, so that the power stays the same across the field.
  // In the middle both gains are 1; at the far left they are 1.41 and 0.
  const angle = ((voice.pan + 1) * Math.PI) / 4
  const leftGain = Math.SQRT2 * Math.cos(angle)
  const rightGain = Math.SQRT2 * Math.sin(angle)
  const sound = voice.open(sampleRate, random)
  const count = Math.floor(voice.seconds * sampleRate)
  for (let i = 0; i < count; i++) {
    const sample = sound(i / sampleRate)
    left[at + i]! += leftGain * sample
    right[at + i]! += rightGain * sample
  }
}

/** The room and the echoes around the buses; they ring on from one piece to the next. */
class Space {
  private readonly reverb: ReverbProcessor
  private readonly echo: PingPongDelay
  private readonly lowCut: number
  /**
   * The low part of each side's send, carried over so that the low cut does not jump between
   * pieces.
   */
  private readonly lows = [0, 0]
  private readonly rumble: [StateVariableFilter, StateVariableFilter]

  constructor(sampleRate: number, beat: number) {
    this.reverb = new ReverbProcessor(sampleRate)
    this.reverb.configure(ROOM)
    this.echo = new PingPongDelay(sampleRate, { delaySeconds: ECHO_BEATS * beat, ...ECHO })
    this.rumble = [new StateVariableFilter(sampleRate), new StateVariableFilter(sampleRate)]
    this.lowCut = 1 - Math.exp((-TURN * ROOM_LOW_CUT) / sampleRate)
  }

  mix(
    buses: Record<BusName, Stereo>,
    levels: Record<BusName, number>,
    ducked: Float32Array,
    [outLeft, outRight]: [Float32Array, Float32Array],
    start: number,
  ): void {
    // The envelope is as long as the piece, so it also keeps a shorter last piece within the
    // output.
    const { length } = ducked
    const sends: Stereo = [new Float32Array(length), new Float32Array(length)]
    const echoes = new Float32Array(length)
    for (const name of BUS_NAMES) {
      const { reverb, echo, duck } = BUSES[name]
      const [left, right] = buses[name]
      for (let i = 0; i < length; i++) {
        // The duck share sets how much of the dip a bus follows. Where the envelope is 0.5, the
        // bass with 0.9 falls to 1 - 0.9 * 0.5 = 0.55 of its level, while drums with 0 stay as
        // they are.
        const level = levels[name] * (1 - duck * (1 - ducked[i]!))
        const sideLeft = level * left[i]!
        const sideRight = level * right[i]!
        outLeft[start + i]! += sideLeft
        outRight[start + i]! += sideRight
        sends[0][i]! += reverb * sideLeft
        sends[1][i]! += reverb * sideRight
        echoes[i]! += (echo * (sideLeft + sideRight)) / 2
      }
    }
    // The echoes come first because they add to the sends that the room reads. The room comes last
    // because its rumble filter has to take in the complete sum.
    this.addEchoes(echoes, sends, outLeft, outRight, start)
    this.addRoom(sends, outLeft, outRight, start)
  }

  private addEchoes(
    input: Float32Array,
    sends: Stereo,
    outLeft: Float32Array,
    outRight: Float32Array,
    start: number,
  ): void {
    for (let i = 0; i < input.length; i++) {
      const [left, right] = this.echo.step(input[i]!)
      outLeft[start + i]! += left
      outRight[start + i]! += right
      // A share of each echo also goes to the room, so that the repeats get reverb like the notes.
      sends[0][i]! += 0.3 * left
      sends[1][i]! += 0.3 * right
    }
  }

  private addRoom(sends: Stereo, outLeft: Float32Array, outRight: Float32Array, start: number): void {
    const [wetLeft, wetRight] = mapTuple(sends, (side) => new Float32Array(side.length))
    sends.forEach((side, channel) => {
      let low = this.lows[channel]!
      for (let i = 0; i < side.length; i++) {
        low += this.lowCut * (side[i]! - low)
        // Taking the smoothed signal away leaves what lies above the low cut. The sends are
        // changed in place, just before the reverb reads them.
        side[i]! -= low
      }
      this.lows[channel] = low
    })
    this.reverb.run(sends[0], sends[1], wetLeft, wetRight, wetLeft.length)
    const [cutLeft, cutRight] = this.rumble
    for (let i = 0; i < wetLeft.length; i++) {
      // Replaces the output and does not add to it: dry sound, echoes and room pass the filter
      // together. Each sample may go through only once and in order, as the filter lives on
      // between pieces.
      outLeft[start + i] = cutLeft.highPass(outLeft[start + i]! + wetLeft[i]!, RUMBLE, RUMBLE_RESONANCE)
      outRight[start + i] = cutRight.highPass(outRight[start + i]! + wetRight[i]!, RUMBLE, RUMBLE_RESONANCE)
    }
  }
}
