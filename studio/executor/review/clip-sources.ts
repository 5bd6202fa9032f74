import type { VideoKind } from '@quobrix/agent-core/records'
import { clipSourceSeconds } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import type { LevelTrack } from '@/text/speech/quiet-pauses'
import type { ReviewTimeline, ShotRecord } from '../records'

/** What is known of the source of a clip; seconds of the source. */
export interface ReviewSource {
  words: readonly { text: string; start: number; end: number }[]
  level?: LevelTrack
  shots?: readonly ShotRecord[]
  /** The share of the samples of a range that sit in flat tops at the recording's limit. */
  clipping?(start: number, end: number): number | undefined
}

export interface EditReviewContext {
  view: ReviewTimeline
  kind?: VideoKind
  sourceOf: SourceLookup
}

/** Undefined for a medium of which nothing is known. */
export type SourceLookup = (mediaId: string) => ReviewSource | undefined

/** A clip seen from its source: the seconds that play at its first frame and at its end. */
export interface ClipSourceSpan {
  item: TimelineItem
  source: ReviewSource
  sourceStart: number
  sourceEnd: number
  speed: number
}

/** A reversed clip plays the end of its source first. */
export function sourceSpanOf(
  item: TimelineItem,
  { view, sourceOf }: EditReviewContext,
): ClipSourceSpan | undefined {
  const source = item.mediaId === undefined ? undefined : sourceOf(item.mediaId)
  if (!source) return undefined
  const { start, end } = clipSourceSeconds(item, view.fps)
  const [sourceStart, sourceEnd] = item.isReversed ? [end, start] : [start, end]
  return { item, source, sourceStart, sourceEnd, speed: item.speed ?? 1 }
}
