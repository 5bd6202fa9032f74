import type { SourceRange } from '@/storage/records'

/** How loud a sound is over time. */
export interface LevelTrack {
  hopSeconds: number
  /** dBFS, one value a hop. */
  db: Float32Array
}

interface ReadSamples {
  samples: Float32Array
  rate: number
}

interface QuietPause extends SourceRange {
  where: 'before' | 'inside' | 'after'
}

const LEVEL_FLOOR_DB = -100
const HOP_SECONDS = 0.01
/** Read beside each stretch, so that its edges have a level too. */
const SPAN_PAD_SECONDS = 0.25
/** Shorter gaps between words tell little of the room. */
const ROOM_GAP_MIN_SECONDS = 0.15
/** Below the voice by more than this is quiet in any room. */
const QUIET_MARGIN_DB = 20
const ROOM_MARGIN_DB = 6
/** Nothing this near the voice is a pause, however loud the room. */
const NEAR_SPEECH_MARGIN_DB = 8

/** The level of stretches of a source and what was read of it; null when there was no sound. */
export async function buildLevelEnvelope(
  spans: readonly SourceRange[],
  read: (startSeconds: number, durationSeconds: number) => Promise<ReadSamples | null>,
): Promise<{
  level: LevelTrack
  rate: number
  between(start: number, end: number): Float32Array | null
} | null> {
  const reads: (ReadSamples & { first: number })[] = []
  for (const span of spans) {
    const start = Math.max(0, span.start - SPAN_PAD_SECONDS)
    const part = await read(start, span.end + SPAN_PAD_SECONDS - start)
    if (part?.samples.length) reads.push({ ...part, first: Math.round(start * part.rate) })
  }
  const rate = reads[0]?.rate
  if (!rate) return null

  const hop = Math.max(1, Math.round(rate * HOP_SECONDS))
  const end = reads.reduce((latest, { first, samples }) => Math.max(latest, first + samples.length), 0)
  const db = new Float32Array(Math.floor(end / hop)).fill(LEVEL_FLOOR_DB)
  for (const { first, samples } of reads) {
    const until = Math.floor((first + samples.length) / hop)
    for (let at = Math.ceil(first / hop); at < until; at++) {
      db[at] = levelOfSamples(samples.subarray(at * hop - first, (at + 1) * hop - first))
    }
  }
  return {
    level: { hopSeconds: hop / rate, db },
    rate,
    between(start, stop) {
      const [from, to] = [Math.round(start * rate), Math.round(stop * rate)]
      const whole = reads.find(({ first, samples }) => first <= from && to <= first + samples.length)
      return whole?.samples.subarray(from - whole.first, to - whole.first) ?? null
    },
  }
}

/** The mean power of a stretch in dBFS; null outside of what was measured. */
export function levelBetween({ hopSeconds, db }: LevelTrack, start: number, end: number): number | null {
  const from = Math.max(0, Math.floor(start / hopSeconds))
  const hops = db.subarray(from, Math.max(from + 1, Math.ceil(end / hopSeconds)))
  return hops.length > 0 ? meanLevel(hops) : null
}

/** How loud somebody speaks here: the mean of the words; null without words. */
export function speechLevelOf(level: LevelTrack, words: readonly SourceRange[]): number | null {
  const levels = words.flatMap(({ start, end }) => levelBetween(level, start, end) ?? [])
  return levels.length > 0 ? meanLevel(levels) : null
}

/** The gaps between spoken stretches, sorted by start, in which nothing is heard but the room. */
export function findQuietPauses(
  segments: readonly SourceRange[],
  levelOf: (start: number, end: number) => number | null,
  minPauseSeconds: number,
  speechLevelDb: number,
  { from, to }: { from?: number; to?: number } = {},
): QuietPause[] {
  const first = segments[0]
  if (!first) return []
  const inside: QuietPause[] = []
  let spokenUntil = first.end
  for (const { start, end } of segments.slice(1)) {
    if (start > spokenUntil) inside.push({ start: spokenUntil, end: start, where: 'inside' })
    spokenUntil = Math.max(spokenUntil, end)
  }
  const gaps: QuietPause[] = [
    ...(from === undefined ? [] : [{ start: from, end: first.start, where: 'before' as const }]),
    ...inside,
    ...(to === undefined ? [] : [{ start: spokenUntil, end: to, where: 'after' as const }]),
  ]
  const room = inside
    .filter(({ start, end }) => end - start > ROOM_GAP_MIN_SECONDS)
    .flatMap(({ start, end }) => levelOf(start, end) ?? [])
    .sort((a, b) => a - b)
  const roomLevel = room[Math.floor(room.length / 4)] ?? LEVEL_FLOOR_DB
  return gaps.filter(({ start, end }) => {
    if (end - start <= minPauseSeconds) return false
    const level = levelOf(start, end)
    if (level === null) return false
    const below = speechLevelDb - level
    return below > QUIET_MARGIN_DB || (level <= roomLevel + ROOM_MARGIN_DB && below > NEAR_SPEECH_MARGIN_DB)
  })
}

function levelOfSamples(samples: Float32Array): number {
  let power = 0
  for (const sample of samples) power += sample * sample
  return toDecibels(power / Math.max(1, samples.length))
}

function meanLevel(levels: ArrayLike<number>): number {
  let power = 0
  for (let at = 0; at < levels.length; at++) power += 10 ** (levels[at]! / 10)
  return toDecibels(power / levels.length)
}

function toDecibels(power: number): number {
  return power > 0 ? Math.max(LEVEL_FLOOR_DB, 10 * Math.log10(power)) : LEVEL_FLOOR_DB
}
