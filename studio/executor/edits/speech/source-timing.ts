/*
 * Translates between the seconds of a source and the frames of the timeline for one clip.
 * resolveClipSourceTiming checks the clip and gathers its rates, the source range it plays and the
 * function that places source seconds on the timeline. sourceRangeToClipFrames uses that record to
 * place a word or another range, and resolveSourceWindow narrows a source range to the part
 * requested. Clips with speed keys get both their range and their placing function from the keys,
 * others from their constant speed.
 */
import { clipFrameMapping } from '@/animation/values/source-time'
import type { PositionOfSource } from '@/document/core/caption-timing'
import { itemEnd } from '@/document/core/item-rules'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { timelineFrameOfSource } from '@/document/core/source-window'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { MediaMetadata, SourceRange } from '@/storage/records'
import { keyedPositionOfSource } from '@/text/captions/keyed-clip-times'
import { refuseInvalid } from '../../core/errors'

/** How a clip lays its source on the timeline. */
export interface SourceOnTimeline {
  clip: TimelineItem
  /** Of the timeline. */
  fps: number
  sourceFps: number
  /**
   * Tells how far sourceFps can be relied on, as the fallback is merely the timeline's own rate.
   */
  sourceFpsBasis: 'clip' | 'asset' | 'timeline-fallback'
  speed: number
  /** What it plays, in source seconds. */
  range: SourceRange
  /** Its speed keys and time remap, where it has any. */
  keyframes: ItemKeyframes | undefined
  frameOf: PositionOfSource
}

/** Refuses a clip whose recorded timing cannot be right. */
export function resolveClipSourceTiming(
  clip: TimelineItem,
  asset: Pick<MediaMetadata, 'fps' | 'duration'>,
  fps: number,
): SourceOnTimeline {
  const { from, durationInFrames, speed = 1 } = clip
  const [sourceFps, sourceFpsBasis] =
    clip.sourceFps !== undefined
      ? ([clip.sourceFps, 'clip'] as const)
      : asset.fps > 0
        ? ([asset.fps, 'asset'] as const)
        : ([fps, 'timeline-fallback'] as const)
  const isPositive = [sourceFps, fps, speed, durationInFrames].every(
    (value) => Number.isFinite(value) && value > 0,
  )
  if (!isPositive || !Number.isInteger(from) || from < 0 || !Number.isInteger(durationInFrames)) {
    refuseInvalid('This clip has invalid source timing. Check its source and speed in the editor.')
  }
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  const keyedFrameOf = keyedPositionOfSource(keyframes)
  const { start, end } = keyedFrameOf
    ? keyedRange(clipFrameMapping(clip, fps, keyframes), sourceFps)
    : playedRange(clip, sourceFps, (durationInFrames / fps) * speed)
  const isKnown = Number.isFinite(start) && Number.isFinite(end)
  // The end may pass the asset's duration by up to one source frame: at 30 fps and 60 s, 60.03 is
  // accepted and then cut to 60, but 60.04 is refused.
  if (!isKnown || start < 0 || end <= start || end > asset.duration + 1 / sourceFps) {
    refuseInvalid('The clip’s source range is unavailable or outside the recorded asset duration.')
  }
  const range = { start, end: Math.min(end, asset.duration) }
  return {
    clip,
    fps,
    sourceFps,
    sourceFpsBasis,
    speed,
    range,
    keyframes: keyedFrameOf && keyframes,
    frameOf: keyedFrameOf ?? timelineFrameOfSource,
  }
}

function playedRange(clip: TimelineItem, sourceFps: number, played: number): SourceRange {
  const start = (clip.sourceStart ?? clip.trimStart ?? 0) / sourceFps
  const end = clip.sourceEnd === undefined ? start + played : clip.sourceEnd / sourceFps
  // A reversed clip is measured back from its end: with source 0–10 s and 8 s played it covers
  // 2–10, and forwards 0–8.
  return clip.isReversed
    ? { start: Math.max(start, end - played), end }
    : { start, end: Math.min(end, start + played) }
}

function keyedRange(frames: readonly number[], sourceFps: number): SourceRange {
  // The extremes are taken, so the frames may come in any order. Without frames the start stays
  // infinite, which the caller refuses as unknown.
  const [first, last] = frames.reduce(
    ([low, high], frame) => [Math.min(low, frame), Math.max(high, frame)],
    [Number.POSITIVE_INFINITY, 0],
  )
  // The last frame is played in full, hence the extra one: frames 0–59 at 30 fps give 0–2 s.
  return { start: first / sourceFps, end: (last + 1) / sourceFps }
}

/** The stretch of source that a read covers. */
export function resolveSourceWindow(
  base: SourceRange,
  requested?: { startSeconds: number; endSeconds: number },
): SourceRange {
  if (!Number.isFinite(base.end) || base.end <= base.start) {
    refuseInvalid('The source duration is not available yet. Wait for import or relink the asset.')
  }
  if (!requested) return base
  const { startSeconds: start, endSeconds: end } = requested
  if (end <= start || start < base.start || end > base.end) {
    refuseInvalid('Use a non-empty source-time range inside this asset or clip. The end is exclusive.')
  }
  return { start, end }
}

/** Whole frames inside the clip; a very short word may get none. */
export function sourceRangeToClipFrames(
  { clip, fps, frameOf }: SourceOnTimeline,
  { start, end }: SourceRange,
): { fromFrame: number; toFrame: number } {
  // Both ends are rounded, then held within the clip. On a clip at frames 0–120 that plays from
  // source zero at normal speed and 30 fps, 3.9–4.4 s becomes 117–120 rather than 117–132.
  const frames = [start, end].map((seconds) =>
    Math.min(itemEnd(clip), Math.max(clip.from, Math.round(frameOf(clip, seconds, fps)))),
  )
  // In a reversed clip the later second lands on the earlier frame, so the two are put in order.
  return { fromFrame: Math.min(...frames), toFrame: Math.max(...frames) }
}
