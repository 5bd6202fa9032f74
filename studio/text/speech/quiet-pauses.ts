import type { SourceRange } from '@/storage/records'

/** How loud a sound is over time. */
export interface LevelTrack {
  hopSeconds: number
  /** dBFS, one value a hop. */
  db: Float32Array<ArrayBuffer>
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
/** An hour at once would take a gigabyte. */
const READ_SECONDS = 60
/** Shorter gaps between words tell little of the room. */
const ROOM_GAP_MIN_SECONDS = 0.15
/** Below the voice by more than this is quiet in any room. */
const QUIET_MARGIN_DB = 20
const ROOM_MARGIN_DB = 6
/** Nothing this near the voice is a pause, however loud the room. */
const NEAR_SPEECH_MARGIN_DB = 8
const LONGEST_TAIL_SECONDS = 0.3

/** The level of stretches of a source, which is read in parts; null when there was no sound. */
export async function buildLevelEnvelope(
  spans: readonly SourceRange[],
  read: (startSeconds: number, durationSeconds: number) => Promise<ReadSamples | null>,
): Promise<LevelTrack | null> {
  const until = Math.max(0, ...spans.map(({ end }) => end)) + SPAN_PAD_SECONDS
  let meter: LevelMeter | null = null
  for (const span of spans) {
    const end = span.end + SPAN_PAD_SECONDS
    for (let start = Math.max(0, span.start - SPAN_PAD_SECONDS); start < end; start += READ_SECONDS) {
      const part = await read(start, Math.min(READ_SECONDS, end - start))
      if (!part?.samples.length) break
      meter ??= new LevelMeter(part.rate, until)
      meter.add(part.samples, start)
    }
  }
  return meter?.finish() ?? null
}

class LevelMeter {
  private readonly hop: number
  private readonly power: Float32Array
  private readonly counts: Uint32Array

  constructor(
    private readonly rate: number,
    seconds: number,
  ) {
    this.hop = Math.max(1, Math.round(rate * HOP_SECONDS))
    const hops = Math.ceil((seconds * rate) / this.hop) + 1
    this.power = new Float32Array(hops)
    this.counts = new Uint32Array(hops)
  }

  add(samples: Float32Array, startSeconds: number): void {
    const { hop, power, counts } = this
    const first = Math.round(startSeconds * this.rate)
    for (let from = 0; from < samples.length; ) {
      const at = Math.floor((first + from) / hop)
      const to = Math.min(samples.length, (at + 1) * hop - first)
      let sum = 0
      for (let sample = from; sample < to; sample++) sum += samples[sample]! ** 2
      power[at]! += sum
      counts[at]! += to - from
      from = to
    }
  }

  finish(): LevelTrack {
    const end = this.counts.findLastIndex((count) => count > 0) + 1
    const db = this.power.subarray(0, end).map((sum, at) => toDecibels(sum / Math.max(1, this.counts[at]!)))
    return { hopSeconds: this.hop / this.rate, db }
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
  const withoutTails = (gap: QuietPause) => withoutWordTails(gap, levelOf, speechLevelDb)
  const between = inside.map(withoutTails)
  const gaps: QuietPause[] = [
    ...(from === undefined ? [] : [withoutTails({ start: from, end: first.start, where: 'before' })]),
    ...between,
    ...(to === undefined ? [] : [withoutTails({ start: spokenUntil, end: to, where: 'after' })]),
  ]
  const room = between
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

/** Recognisers end words early and begin them late: what is heard of them at the edges of a gap is no pause. */
function withoutWordTails(
  gap: QuietPause,
  levelOf: (start: number, end: number) => number | null,
  speechLevelDb: number,
): QuietPause {
  const quarter = (gap.end - gap.start) / 4
  const middle = levelOf(gap.start + quarter, gap.end - quarter)
  if (middle === null) return gap
  const loud = Math.max(middle + ROOM_MARGIN_DB, speechLevelDb - QUIET_MARGIN_DB)
  const isHeard = (at: number) => (levelOf(at, at + HOP_SECONDS) ?? LEVEL_FLOOR_DB) > loud
  const longest = Math.min(quarter, LONGEST_TAIL_SECONDS)
  let { start, end } = gap
  while (gap.where !== 'before' && start < gap.start + longest && isHeard(start)) start += HOP_SECONDS
  while (gap.where !== 'after' && end > gap.end - longest && isHeard(end - HOP_SECONDS)) end -= HOP_SECONDS
  return { ...gap, start, end }
}

function meanLevel(levels: ArrayLike<number>): number {
  let power = 0
  for (let at = 0; at < levels.length; at++) power += 10 ** (levels[at]! / 10)
  return toDecibels(power / levels.length)
}

function toDecibels(power: number): number {
  return power > 0 ? Math.max(LEVEL_FLOOR_DB, 10 * Math.log10(power)) : LEVEL_FLOOR_DB
}
