import { ItemsStore } from '@/document/core/items-store'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { framesRemovedBefore } from '@/editing/clips/ripple'
import type { FrameRange } from '@/editing/records'
import { refuseInvalid } from '../../core/errors'

/** A piece of a clip that an edit leaves, and where it comes to lie. */
export interface KeptSpan {
  original: TimelineItem
  /** Frames before the edit, `toFrame` exclusive. */
  fromFrame: number
  toFrame: number
  atFrame: number
  /** The edit cuts the clip. */
  split: boolean
}

/** A clip that was cut or moved, as the receipt tells it. */
interface ClipSegment {
  originalItemId: string
  itemId: string
  trackId: string
  fromFrame: number
  durationFrames: number
}

/** Source frames by which a boundary may miss a whole one. */
const ALIGNMENT_SLACK = 1e-6

/** What is left of a clip when these ranges, merged and in order, are taken out and the rest moves up. */
export function keptSpans(clip: TimelineItem, ranges: readonly FrameRange[]): KeptSpan[] {
  if (followsItsClip(clip)) return []
  const end = clip.from + clip.durationInFrames
  const split = ranges.some((range) => range.start < end && range.end > clip.from)
  const spans: KeptSpan[] = []
  const keep = (fromFrame: number, toFrame: number) => {
    if (toFrame <= fromFrame) return
    const atFrame = fromFrame - framesRemovedBefore(ranges, fromFrame)
    spans.push({ original: clip, fromFrame, toFrame, atFrame, split })
  }
  let cursor = clip.from
  for (const range of ranges) {
    if (range.end <= cursor) continue
    if (range.start >= end) break
    keep(cursor, Math.min(range.start, end))
    cursor = Math.max(cursor, range.end)
  }
  keep(cursor, end)
  return spans
}

/** What the edit has made of the clips that it cut or moved. */
export function changedSegments(spans: readonly KeptSpan[]): ClipSegment[] {
  const { itemsByTrackId } = ItemsStore.getState()
  return spans.flatMap(({ original, atFrame, split }) => {
    const { id: originalItemId, trackId, from } = original
    const onTrack = split || atFrame !== from ? itemsByTrackId.get(trackId) : undefined
    const item = onTrack?.find((clip) => clip.from === atFrame && !followsItsClip(clip))
    if (!item) return []
    const { id: itemId, durationInFrames: durationFrames } = item
    return [{ originalItemId, itemId, trackId, fromFrame: atFrame, durationFrames }]
  })
}

/** Refuses cuts through a clip that could not be made exactly. */
export function checkPartialCut(
  clip: TimelineItem,
  spans: readonly Pick<KeptSpan, 'fromFrame' | 'toFrame' | 'split'>[],
  fps: number,
): void {
  if (!spans.some(({ split }) => split)) return
  if (clip.audioFadeIn || clip.audioFadeOut) {
    refuseInvalid(
      'Partially cutting a faded clip would repeat its fade on new segments. Choose whole-clip boundaries or use the manual editor.',
    )
  }
  if (clip.type === 'subtitle' || (clip.type === 'text' && clip.textRole === 'caption')) {
    refuseInvalid(
      'A partial cut through imported subtitles needs manual review. Transcript captions follow their clips.',
    )
  }
  if (clip.type !== 'video' && clip.type !== 'audio') return
  const { sourceStart, sourceEnd, sourceFps, speed = 1, isReversed, from, durationInFrames } = clip
  if (isReversed || sourceStart === undefined || sourceEnd === undefined || !sourceFps) {
    refuseInvalid('Partial ripple cuts require forward media with explicit source bounds and FPS.')
  }
  const sourceFrames = (frames: number) => timelineFramesToSourceFrames(frames, speed, sourceFps, fps)
  const isAligned = (frames: number) => {
    const covered = sourceFrames(frames)
    return Math.abs(covered - Math.round(covered)) <= ALIGNMENT_SLACK
  }
  const boundaries = spans.flatMap(({ fromFrame, toFrame }) => [fromFrame - from, toFrame - from])
  if (![durationInFrames, ...boundaries].every(isAligned)) {
    refuseInvalid(
      'A ripple cut falls between source frames. Choose source-aligned boundaries or use the manual editor.',
    )
  }
  if (Math.abs(sourceEnd - sourceStart - sourceFrames(durationInFrames)) > ALIGNMENT_SLACK) {
    refuseInvalid('A partially cut clip has inconsistent source bounds. Correct its timing first.')
  }
}

/** Whether the clip's bounds and length agree, up to the rounding with which clips are placed. */
export function hasConsistentTiming(clip: TimelineItem, fps: number): boolean {
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  if (sourceEnd === undefined) return false
  const covered = timelineFramesToSourceFrames(clip.durationInFrames, speed, sourceFps, fps)
  const rounding = Math.max(1, timelineFramesToSourceFrames(1, speed, sourceFps, fps)) / 2
  return Math.abs(sourceEnd - sourceStart - covered) <= rounding + ALIGNMENT_SLACK
}
