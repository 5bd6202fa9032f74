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

/** What a join costs: for each second that the ending comes early or is cut off, and for what may be heard of it. */
const EARLY_COST = 2
const LATE_COST = 3
const REPEAT_COST = 0.4
const PHRASE_COST = 0.5
/** dB of difference in sound that cost 1. */
const HEARD_DIFFERENCE_DB = 8

/** Cuts or loops a piece on its bar lines so that its own ending falls on the end of the length. */
export function fitExistingMusic(analysis: TrackAnalysisSummary, targetSeconds: number): LoopSegment[] {
  const { duration, cues } = analysis
  const lastHeard = cues.findLast(({ kind }) => kind === 'end')?.time ?? duration
  const ending = Math.min(duration, lastHeard + RING_SECONDS)
  const join = Math.abs(ending - targetSeconds) > SAME_LENGTH && bestJoin(analysis, ending, targetSeconds)
  if (!join) return [{ sourceStart: 0, sourceEnd: duration, outputStart: 0 }]
  const segments: LoopSegment[] = [{ sourceStart: 0, sourceEnd: join.from, outputStart: 0 }]
  const loop = join.from - join.to
  let outputStart = join.from
  for (let repeat = 1; repeat < join.repeats; repeat++) {
    segments.push({ sourceStart: join.to, sourceEnd: join.from, outputStart })
    outputStart += loop
  }
  segments.push({ sourceStart: join.to, sourceEnd: duration, outputStart })
  return segments.filter(({ sourceStart, sourceEnd }) => sourceEnd > sourceStart)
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

function bestJoin(analysis: TrackAnalysisSummary, ending: number, target: number): Join | null {
  const lines = joinLines(analysis)
  const colours = lines.map((line) => colourAfter(analysis, line))
  let best: Join | null = null
  let lowestCost = Number.POSITIVE_INFINITY
  const consider = (first: number, second: number) => {
    const stretch = lines[second]! - lines[first]!
    const isLoop = target > ending
    const repeats = isLoop ? Math.max(1, Math.round((target - ending) / stretch)) : 0
    const length = ending + (isLoop ? repeats * stretch : -stretch)
    const late = length - target
    const cost =
      (late > 0 ? LATE_COST * late : -EARLY_COST * late) +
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
