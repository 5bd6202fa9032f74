import type { VideoKind } from '@quobrix/agent-core/records'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { itemEnd } from '@/document/core/item-rules'
import type { SourceRange } from '@/storage/records'
import { findQuietPauses, levelBetween } from '@/text/speech/quiet-pauses'
import type { ReviewFinding } from '../records'
import type { ClipSourceSpan } from './clip-sources'
import { tellSeconds } from './wording'

/** The pause that a viewer of each kind of video waits through. */
const MAX_PAUSE_SECONDS: Record<VideoKind, number> = { promo: 0.8, social: 0.8, explainer: 1.5, other: 1.5 }

/** Kinds whose viewers leave when nothing happens at once. */
const IMPATIENT: ReadonlySet<VideoKind> = new Set(['promo', 'social'])

/** Silence between the words of the video, on its own clock. Pauses between words. */
export function* checkDeadAir(
  clips: readonly ClipSourceSpan[],
  fps: number,
  kind: VideoKind = 'other',
): Generator<void, ReviewFinding[]> {
  const spoken = clips.flatMap((clip) => spokenRanges(clip, fps)).sort((a, b) => a.start - b.start)
  if (spoken.length < 2 || !clips.some(({ source }) => source.level)) return []
  const levelOf = (start: number, end: number) => clipLevel(clips, fps, start, end)
  const levels: number[] = []
  for (const { start, end } of spoken) {
    const level = levelOf(start, end)
    if (level !== null) levels.push(level)
    yield
  }
  levels.sort((a, b) => a - b)
  const speechLevel = levels[Math.floor(levels.length / 2)]
  if (speechLevel === undefined) return []

  const limit = MAX_PAUSE_SECONDS[kind]
  const isImpatient = IMPATIENT.has(kind)
  // What sounds before anybody speaks, as music under a title, is no silence.
  const speaking = clips.filter(({ source }) => source.words.length > 0)
  const bounds = isImpatient ? { from: Math.min(...speaking.map(({ item }) => item.from)) / fps } : {}
  return findQuietPauses(spoken, levelOf, limit, speechLevel, bounds).map(({ start, end, where }) => {
    const place = where === 'before' ? 'before the first word' : 'inside the speech'
    const message = `${tellSeconds(end - start)} of silence ${place} (${tellSeconds(start)}–${tellSeconds(end)}); a ${kind} video keeps pauses under ${tellSeconds(limit)}. Remove it (remove_silence, or cut at the words either side) unless the pause carries the moment`
    return {
      category: 'pacing',
      code: 'dead_air',
      severity: isImpatient ? 'fail' : 'warn',
      message,
      frame: secondsToFrames(start, fps),
      toFrame: secondsToFrames(end, fps),
    }
  })
}

/** The words that a clip plays, in seconds of the timeline. Reversed speech has none. */
function spokenRanges(
  { item, source, sourceStart, sourceEnd, speed }: ClipSourceSpan,
  fps: number,
): SourceRange[] {
  const timeOf = (seconds: number) => item.from / fps + (seconds - sourceStart) / speed
  return source.words
    .filter((word) => word.start < sourceEnd && word.end > sourceStart)
    .map((word) => ({
      start: timeOf(Math.max(word.start, sourceStart)),
      end: timeOf(Math.min(word.end, sourceEnd)),
    }))
}

/** As loud as the loudest clip that plays at the start: the voice, when there is music under it. */
function clipLevel(clips: readonly ClipSourceSpan[], fps: number, start: number, end: number): number | null {
  const levels = clips.flatMap(({ item, source, sourceStart, speed }) => {
    const isPlaying = item.from <= start * fps && itemEnd(item) > start * fps
    if (!isPlaying || !source.level) return []
    const from = sourceStart + (start - item.from / fps) * speed
    const level = levelBetween(source.level, from, from + (end - start) * speed)
    return level === null ? [] : level + (item.volume ?? 0)
  })
  return levels.length > 0 ? Math.max(...levels) : null
}
