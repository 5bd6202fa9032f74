import { toThousandths } from '@/base/rounding'
import type { MusicStyle } from '../records'

/** Whole 4/4 bars up to the final hit, and the seconds that ring out after it. */
export interface BarGrid {
  bpm: number
  bars: number
  ring: number
}

interface MoodTempo {
  /** BPM. */
  range: [low: number, high: number]
  target: number
  /** Seconds. */
  ring: [shortest: number, longest: number]
}

const MUSIC_MOOD_TEMPOS: Record<MusicStyle, MoodTempo> = {
  launch: { range: [116, 128], target: 122, ring: [1.6, 2.8] },
  corporate: { range: [96, 112], target: 104, ring: [1.8, 3] },
  ambient: { range: [68, 84], target: 76, ring: [3, 5.5] },
  cinematic: { range: [84, 100], target: 92, ring: [2.4, 4.5] },
}

const MAX_BARS = 512
/** What can be played, in BPM. */
const SLOWEST = 60
const FASTEST = 180
const SHORTEST_RING_SECONDS = 0.5
/** BPM; a tempo outside its style's range is worse than any inside it. */
const OUT_OF_RANGE_COST = 1000

/** The tempo and the number of bars that fill a duration exactly. */
export function fitMusicBars(
  style: MusicStyle,
  durationSeconds: number,
  bpm?: number,
  bars?: number,
): BarGrid {
  if (bpm && bars && bars * barSeconds(bpm) + SHORTEST_RING_SECONDS <= durationSeconds)
    return gridOf(durationSeconds, bpm, bars)
  if (bpm) {
    const [shortestRing] = MUSIC_MOOD_TEMPOS[style].ring
    const whole = Math.floor((durationSeconds - shortestRing) / barSeconds(bpm))
    return gridOf(durationSeconds, bpm, Math.max(1, whole))
  }
  const best = findTempo(MUSIC_MOOD_TEMPOS[style], durationSeconds)
  return gridOf(durationSeconds, Math.round(best.bpm * 100) / 100, best.bars)
}

export function barSeconds(bpm: number): number {
  return 240 / bpm
}

/** Where the beats fall; seconds. */
export function gridTimes({ bpm, bars }: Pick<BarGrid, 'bpm' | 'bars'>): {
  beats: number[]
  downbeats: number[]
  finalHit: number
} {
  const bar = barSeconds(bpm)
  return {
    beats: Array.from({ length: 4 * bars }, (_, index) => toThousandths((index * bar) / 4)),
    downbeats: Array.from({ length: bars }, (_, index) => toThousandths(index * bar)),
    finalHit: toThousandths(bars * bar),
  }
}

function findTempo({ range, target, ring }: MoodTempo, duration: number): { bpm: number; bars: number } {
  const [low, high] = range
  const [shortest, longest] = ring
  const middle = (shortest + longest) / 2
  let best = { bpm: target, bars: 1 }
  let lowestCost = Number.POSITIVE_INFINITY
  for (let bars = 1; bars <= MAX_BARS; bars++) {
    for (const tail of [middle, shortest, longest]) {
      const bpm = (240 * bars) / (duration - tail)
      if (!(bpm >= SLOWEST && bpm <= FASTEST)) continue
      const outside = Math.max(low - bpm, bpm - high)
      const cost =
        Math.abs(bpm - target) +
        (outside > 0 ? OUT_OF_RANGE_COST + 10 * outside : 0) +
        Math.abs(tail - middle)
      if (cost >= lowestCost) continue
      lowestCost = cost
      best = { bpm, bars }
    }
    if ((240 * bars) / (duration - longest) > 2 * high) break
  }
  return best
}

/** A piece too short for its bar and a ring plays the bar faster. */
function gridOf(duration: number, bpm: number, bars: number): BarGrid {
  const ring = duration - bars * barSeconds(bpm)
  if (ring >= SHORTEST_RING_SECONDS) return { bpm, bars, ring }
  const shortRing = Math.min(SHORTEST_RING_SECONDS, duration / 2)
  return { bpm: (240 * bars) / (duration - shortRing), bars, ring: shortRing }
}
