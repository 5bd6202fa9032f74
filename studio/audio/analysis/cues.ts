/*
 * Gathers the moments of a sound from measurements made elsewhere and puts them in one list
 * ordered by time. Sections, level shifts and tempo changes are only converted, while silences,
 * quiet stretches and builds are searched for here in the level curves. Two curves with different
 * steps are in play: the frame levels for silences and the end, the momentary loudness for quiet
 * stretches and builds. Both searches return plain start and end seconds, which become cues at the
 * end.
 */
import { toThousandths } from '@/base/rounding'
import type { AudioCue, TrackAnalysisSummary } from '../records'
import { FRAME_SECONDS } from './sound-frames'

type Measured = Pick<
  TrackAnalysisSummary,
  'duration' | 'loudness' | 'step' | 'momentary' | 'shifts' | 'tempo' | 'downbeats' | 'sections'
>

interface Passage {
  start: number
  end: number
}

/** What counts as sound at all. */
const HEARD_DB = -45
const LEAST_DROP_DB = 6
const DROP_TO_BAR_SECONDS = 0.3
const SILENCE_DB = -60
const SILENCE_SECONDS = 1
const QUIET_BELOW_DB = 12
const QUIET_SECONDS = 1.5
const BUILD_SECONDS = 3
const BUILD_DB = 6
/** A build may stand still, but not fall. */
const BUILD_DIP_DB = 0.5

/** The moments of a sound that an edit can be cut to, in order. */
export function findCues(measured: Measured, levels: Float32Array): AudioCue[] {
  const { duration, step, momentary, shifts, tempo, downbeats, sections, loudness } = measured
  const silences = passages(levels, FRAME_SECONDS, (level) => level < SILENCE_DB, SILENCE_SECONDS)
  const usual = loudness.integratedLufs
  // Quiet is relative to the whole sound: at −14 LUFS, it takes 1.5 s below −26. Without an
  // integrated loudness there is nothing to compare with, so no stretch is quiet.
  const quiet =
    usual === null
      ? []
      : passages(momentary, step, (level) => (level ?? SILENCE_DB) < usual - QUIET_BELOW_DB, QUIET_SECONDS)
  const lastHeard = levels.findLastIndex((level) => level >= HEARD_DB)
  const cues: AudioCue[] = [
    ...sections.map(({ start, end, bars, levelDb }): AudioCue => {
      const note = `${bars} ${bars === 1 ? 'bar' : 'bars'} at ${levelDb} dB`
      return { time: toThousandths(start), end: toThousandths(end), kind: 'section', note }
    }),
    ...shifts
      .filter(({ db, fromDb }) => db >= LEAST_DROP_DB && fromDb > HEARD_DB)
      .map(({ time, db }): AudioCue => {
        // A drop moves to the first downbeat within 0.3 s, so one at 10.2 s with a bar at 10 s is
        // cued at 10 s; with no bar that near it keeps its own time.
        const bar = downbeats.find((downbeat) => Math.abs(downbeat - time) <= DROP_TO_BAR_SECONDS)
        return { time: bar ?? time, kind: 'drop', note: `${db} dB up` }
      }),
    ...risingPassages(momentary, step).map((range) => cueOf('build', range, 'rising')),
    ...quiet
      .filter(({ start, end }) => !silences.some((silence) => start >= silence.start && end <= silence.end))
      .map((range) => cueOf('quiet', range)),
    ...silences.map((range) => cueOf('silence', range)),
    ...tempo.changes.map(({ time, bpm }): AudioCue => ({ time, kind: 'tempo', note: `${bpm} BPM` })),
  ]
  if (lastHeard >= 0) {
    // The end of the last heard frame, not its start; a last frame that reaches past the sound is
    // held to the duration.
    const end = Math.min(duration, (lastHeard + 1) * FRAME_SECONDS)
    cues.push({ time: Math.round(end * 100) / 100, kind: 'end' })
  }
  return cues.sort((a, b) => a.time - b.time)
}

/** Stretches over which the sound grows louder and louder. */
function risingPassages(momentary: readonly (number | null)[], step: number): Passage[] {
  // Values in a second, at least one. Each mean below covers one second, so that indices into the
  // means serve as seconds; an incomplete last second is left out.
  const second = Math.max(1, Math.round(1 / step))
  const means: number[] = []
  for (let start = 0; start + second <= momentary.length; start += second) {
    const part = momentary
      .slice(start, start + second)
      .map((level) => Math.max(SILENCE_DB, level ?? SILENCE_DB))
    means.push(part.reduce((sum, level) => sum + level, 0) / second)
  }
  const found: Passage[] = []
  for (let start = 0; start < means.length; ) {
    let end = start
    // The end runs on while no second falls by more than 0.5 dB, then the start skips the flat
    // lead-in. Means of −30, −30, −27, −24, −21 give start 1 and end 4: 3 s and 9 dB, a build from
    // 1 s to 5 s.
    while (end + 1 < means.length && means[end + 1]! >= means[end]! - BUILD_DIP_DB) end++
    while (start < end && means[start + 1]! <= means[start]! + BUILD_DIP_DB) start++
    const isBuild =
      end - start >= BUILD_SECONDS && means[end]! - means[start]! >= BUILD_DB && means[start]! > HEARD_DB
    if (isBuild) found.push({ start, end: end + 1 })
    start = end + 1
  }
  return found
}

function passages<Level>(
  levels: ArrayLike<Level>,
  step: number,
  isInside: (level: Level) => boolean,
  leastSeconds: number,
): Passage[] {
  const found: Passage[] = []
  let first = -1
  // Goes one index past the levels, where nothing is inside, so that a run lasting to the very end
  // is closed as well.
  for (let i = 0; i <= levels.length; i++) {
    const inside = i < levels.length && isInside(levels[i]!)
    if (inside && first < 0) first = i
    if (inside || first < 0) continue
    if ((i - first) * step >= leastSeconds) found.push({ start: first * step, end: i * step })
    first = -1
  }
  return found
}

function cueOf(kind: AudioCue['kind'], { start, end }: Passage, note?: string): AudioCue {
  return { time: toThousandths(start), end: toThousandths(end), kind, ...(note && { note }) }
}
