/*
 * Finds captions that run early or late against the voice of their clip. Entries are grouped by
 * source clip; the clip's sound becomes a row of speaking and silent windows, the words become a
 * second row on the same grid, and the second is slid along the first until they fit best. That
 * shift is the lag, positive for late captions, and a lag that is large enough gives one finding
 * for each entry of the clip.
 */
import { groupBy } from '@/base/group-by'
import { type CaptionEntry, captionEntries } from '@/text/captions/caption-items'
import { levelBetween } from '@/text/speech/quiet-pauses'
import type { ReviewFinding } from '../../records'
import { type ClipSourceSpan, type EditReviewContext, sourceSpanOf } from '../clip-sources'
import { tellSeconds } from '../wording'

/** Seconds of the timeline. */
const WINDOW_SECONDS = 0.02
/** Below the louder windows by more than this nobody speaks. */
const VOICE_MARGIN_DB = 15
const MIN_SYNC_WORDS = 12
const MIN_SYNC_VOICE_SECONDS = 4
const MAX_SYNC_LAG_SECONDS = 1.5
/** Of the windows that fit. */
const MIN_SYNC_GAIN = 0.08
const MIN_SYNC_OFFSET_SECONDS = 0.15

/**
 * Captions that run before or behind the voice. Without a voice or enough words there is nothing to hold them against.
 * Pauses between clips.
 */
export function* checkCaptionSync(context: EditReviewContext): Generator<void, ReviewFinding[]> {
  const { items, fps } = context.view
  const made = captionEntries(items, fps).filter(({ source }) => source.type !== 'subtitle-import')
  const itemById = new Map(items.map((item) => [item.id, item]))
  const findings: ReviewFinding[] = []
  for (const [clipId, entries] of groupBy(made, ({ source }) => source.clipId)) {
    const clip = clipId === undefined ? undefined : itemById.get(clipId)
    const span = clip && sourceSpanOf(clip, context)
    const lag = span ? captionLag(entries, span, fps) : 0
    yield
    if (Math.abs(lag) < MIN_SYNC_OFFSET_SECONDS) continue
    const [state, remedy] = lag > 0 ? ['late', 'earlier'] : ['early', 'later']
    const length = tellSeconds(Math.abs(lag))
    const message = `the captions run ${length} ${state} against the voice; set the caption timing offset back to 0, or shift the cues ${remedy} by ${length}`
    const about = { category: 'typography', code: 'captions_out_of_sync', severity: 'fail' } as const
    for (const { from } of entries) findings.push({ ...about, message, frame: from, itemId: clipId })
  }
  return findings
}

/** Seconds by which the words are late; 0 when no other lag fits clearly better. */
function captionLag(entries: readonly CaptionEntry[], clip: ClipSourceSpan, fps: number): number {
  const words = entries.flatMap((entry) => entry.words)
  const voice = voiceActivity(clip, fps)
  const voiceSeconds = voice.filter((isActive) => isActive > 0).length * WINDOW_SECONDS
  if (words.length < MIN_SYNC_WORDS || voiceSeconds < MIN_SYNC_VOICE_SECONDS) return 0

  const start = clip.item.from / fps
  const windowAt = (seconds: number) => Math.round((seconds - start) / WINDOW_SECONDS)
  const reach = Math.round(MAX_SYNC_LAG_SECONDS / WINDOW_SECONDS)
  // Padded by reach (75 windows) at both ends, so that at + reach + lag stays inside even for the
  // furthest shifts.
  const captioned = new Int8Array(voice.length + 2 * reach).fill(-1)
  for (const word of words) {
    // fill counts negative indices from the end of the array, hence the zeros for words before the
    // clip.
    captioned.fill(1, Math.max(0, windowAt(word.start) + reach), Math.max(0, windowAt(word.end) + reach))
  }
  // A positive lag reads the captions later than the voice: speech in window 100 whose word stands
  // in window 125 fits at lag 25, which is 0.5 s late.
  const scoreOf = (lag: number) =>
    voice.reduce((sum, isActive, at) => sum + isActive * captioned[at + reach + lag]!, 0) / voice.length
  const inStep = scoreOf(0)
  let best = { lag: 0, score: inStep }
  for (let lag = -reach; lag <= reach; lag++) {
    const score = scoreOf(lag)
    if (score > best.score) best = { lag, score }
  }
  return best.score - inStep < MIN_SYNC_GAIN ? 0 : best.lag * WINDOW_SECONDS
}

/** 1 for each window of the clip in which somebody speaks, else −1. */
function voiceActivity({ item, source, sourceStart, speed }: ClipSourceSpan, fps: number): Int8Array {
  const { level } = source
  if (!level) return new Int8Array()
  const count = Math.floor(item.durationInFrames / fps / WINDOW_SECONDS)
  const step = WINDOW_SECONDS * speed
  const levels = Float32Array.from({ length: count }, (_, window) => {
    const from = sourceStart + window * step
    return levelBetween(level, from, from + step) ?? Number.NEGATIVE_INFINITY
  })
  // The level nine tenths up the sorted list stands for the loud windows: if it is −20 dB, speech
  // is what exceeds −35 dB. toSorted leaves levels in order of time, which the next line needs.
  const threshold = (levels.toSorted()[Math.floor(0.9 * count)] ?? 0) - VOICE_MARGIN_DB
  return Int8Array.from(levels, (value) => (value > threshold ? 1 : -1))
}
