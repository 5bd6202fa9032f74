import { lastOf } from '@/base/known-entries'
import type { TrackAnalysisSummary } from '../records'
import type { LoopSegment } from './joined-sound'

/** A place where the music is left and one where it goes on; seconds of the source. */
interface Join {
  from: number
  to: number
  /** How often the stretch between them is played again; 0 where it is left out. */
  repeats: number
}

/** Places for joins in music without a beat. */
const FREE_SPACING = 1
const RING_SECONDS = 0.4
/** Nobody hears that a song is longer or shorter by this. */
const SAME_LENGTH = 0.05
const PHRASE_BARS = 4

/** What a join costs: for each second that is missing from the beginning, and for what may be heard of it. */
const MISSING_COST = 2
const REPEAT_COST = 0.4
const PHRASE_COST = 0.5
/** dB of difference in sound that cost 1. */
const HEARD_DIFFERENCE_DB = 8

/**
 * Cuts or loops a piece on its bar lines, and lets it begin a little later, so that its own ending falls on the end of
 * the length.
 */
export function fitExistingMusic(analysis: TrackAnalysisSummary, targetSeconds: number): LoopSegment[] {
  const { duration, cues } = analysis
  const whole = { sourceStart: 0, sourceEnd: duration, outputStart: 0 }
  const lastHeard = cues.findLast(({ kind }) => kind === 'end')?.time ?? duration
  const ending = Math.min(duration, lastHeard + RING_SECONDS)
  if (Math.abs(ending - targetSeconds) <= SAME_LENGTH) return [whole]
  const join = bestJoin(analysis, ending, targetSeconds)
  const segments = join ? joinedStretches(join, duration) : [whole]
  const { sourceStart, outputStart } = lastOf(segments)
  const late = outputStart + ending - sourceStart - targetSeconds
  // The end of a ring may fade; the first beat may not be cut.
  return late > RING_SECONDS ? beginLater(segments, late) : segments.filter(isHeard)
}

function joinedStretches({ from, to, repeats }: Join, duration: number): LoopSegment[] {
  const segments: LoopSegment[] = [{ sourceStart: 0, sourceEnd: from, outputStart: 0 }]
  let outputStart = from
  for (let repeat = 1; repeat < repeats; repeat++) {
    segments.push({ sourceStart: to, sourceEnd: from, outputStart })
    outputStart += from - to
  }
  return [...segments, { sourceStart: to, sourceEnd: duration, outputStart }]
}

function beginLater(segments: readonly LoopSegment[], seconds: number): LoopSegment[] {
  return segments
    .map(({ sourceStart, sourceEnd, outputStart }) => ({
      sourceStart: sourceStart + Math.max(0, seconds - outputStart),
      sourceEnd,
      outputStart: Math.max(0, outputStart - seconds),
    }))
    .filter(isHeard)
}

function isHeard({ sourceStart, sourceEnd }: LoopSegment): boolean {
  return sourceEnd > sourceStart
}

/** Where moments of the source are heard in the fitted piece. */
export function fittedTimes(
  times: readonly number[],
  segments: readonly LoopSegment[],
  targetSeconds: number,
): number[] {
  return segments.flatMap(({ sourceStart, sourceEnd, outputStart }) =>
    times
      .filter((time) => time >= sourceStart && time < sourceEnd)
      .map((time) => time - sourceStart + outputStart)
      .filter((time) => time < targetSeconds),
  )
}

/** Null where the piece is best left whole. */
function bestJoin(analysis: TrackAnalysisSummary, ending: number, target: number): Join | null {
  const lines = joinLines(analysis)
  const colours = lines.map((line) => colourAfter(analysis, line))
  let best: Join | null = null
  const isLoop = target > ending
  let lowestCost = isLoop ? Number.POSITIVE_INFINITY : MISSING_COST * (ending - target)
  const consider = (first: number, second: number) => {
    const stretch = lines[second]! - lines[first]!
    const repeats = isLoop ? Math.ceil((target - SAME_LENGTH - ending) / stretch) : 0
    const missing = ending + (isLoop ? repeats * stretch : -stretch) - target
    if (missing < -SAME_LENGTH) return
    const cost =
      MISSING_COST * Math.max(0, missing) +
      colourDistance(colours[first]!, colours[second]!) / HEARD_DIFFERENCE_DB +
      REPEAT_COST * repeats +
      ((second - first) % PHRASE_BARS === 0 ? 0 : PHRASE_COST)
    if (cost >= lowestCost) return
    lowestCost = cost
    const [from, to] = isLoop ? [second, first] : [first, second]
    // The piece has gone through the stretch once before it is played again.
    best = { from: lines[from]!, to: lines[to]!, repeats }
  }
  for (let first = 0; first < lines.length; first++) {
    for (let second = first + 1; second < lines.length; second++) consider(first, second)
  }
  return best
}

function joinLines({ duration, downbeats }: TrackAnalysisSummary): number[] {
  if (downbeats.length > 2) return downbeats
  return Array.from({ length: Math.floor(duration / FREE_SPACING) }, (_, index) => index * FREE_SPACING)
}

/** The mean level of each band in the second after a moment. */
function colourAfter({ bands, step }: TrackAnalysisSummary, time: number): number[] {
  const from = Math.round(time / step)
  return Object.values(bands).map((levels) => {
    const part = levels.slice(from, from + Math.round(1 / step))
    return part.reduce((sum, level) => sum + level, 0) / Math.max(1, part.length)
  })
}

function colourDistance(a: readonly number[], b: readonly number[]): number {
  return a.reduce((sum, level, band) => sum + Math.abs(level - b[band]!), 0) / a.length
}
