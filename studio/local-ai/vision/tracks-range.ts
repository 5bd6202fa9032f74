import { clipFrameMapping } from '@/animation/values/source-time'
import { newReason, TextError } from '@/base/text-error'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { clipSourceTiming } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'

/** What a clip shows of its medium. */
export interface ShownRange {
  mediaId: string
  sourceFps: number
  /** Source frames, as `toFrame`, which is the first one left out. */
  fromFrame: number
  toFrame: number
}

/** The source frame that shows at each frame of the clip. */
export function shownSourceFrames(clip: TimelineItem, fps: number): number[] {
  return clipFrameMapping(clip, fps, KeyframesStore.getState().getKeyframesForItem(clip.id))
}

/** Of the timeline frames from `from` to before `to`, as far as the clip has them. */
export function shownRangeOf(
  clip: TimelineItem,
  fps: number,
  from = clip.from,
  to = clip.from + clip.durationInFrames,
): ShownRange {
  const { mediaId, type } = clip
  if (type !== 'video' || !mediaId) throw new TextError(newReason('errors.trackVideo'))
  const frames = shownSourceFrames(clip, fps).slice(
    Math.max(0, from - clip.from),
    Math.max(0, to - clip.from),
  )
  if (frames.length === 0) throw new TextError(newReason('errors.trackHidden'))
  const [first, last] = frames.reduce(
    ([least, most], frame) => [Math.min(least, frame), Math.max(most, frame)],
    [Number.POSITIVE_INFINITY, 0],
  )
  return { mediaId, sourceFps: clipSourceTiming(clip).sourceFps ?? fps, fromFrame: first, toFrame: last + 1 }
}

export function rangeSeconds({ fromFrame, toFrame, sourceFps }: ShownRange): {
  start: number
  end: number
} {
  return { start: fromFrame / sourceFps, end: toFrame / sourceFps }
}
