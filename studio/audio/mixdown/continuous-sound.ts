import { itemEnd } from '@/document/core/item-rules'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'

const CONTINUOUS_FRAMES = 2
const SAME_VALUE = 1e-4

/** The second clip goes on where the first one stops, so a crossfade would only double the sound. */
export function isContinuousSound(left: TimelineItem, right: TimelineItem, fps: number): boolean {
  if (left.isReversed || right.isReversed || !isSameSound(left, right, fps)) return false
  if (Math.abs(right.from - itemEnd(left)) > CONTINUOUS_FRAMES) return false
  const { sourceStart } = clipSourceTiming(right)
  return [sourceEntry(left, fps) + playedFrames(left, fps), clipSourceTiming(left).sourceEnd].some(
    (end) => end !== undefined && Math.abs(sourceStart - end) <= CONTINUOUS_FRAMES,
  )
}

/**
 * Clips begin at whole frames of their source, which a cut seldom meets. These are the source frames from there to where
 * the sound of the piece before goes on, by clip; less than one.
 */
export function soundShifts(items: readonly TimelineItem[], fps: number): Map<string, number> {
  const shifts = new Map<string, number>()
  const lastOfTrack = new Map<string, TimelineItem>()
  for (const item of items.toSorted((a, b) => a.from - b.from)) {
    const before = lastOfTrack.get(item.trackId)
    lastOfTrack.set(item.trackId, item)
    if (!before || itemEnd(before) !== item.from || !isSameSound(before, item, fps)) continue
    const played = playedFrames(before, fps) * (item.isReversed ? -1 : 1)
    const exact = sourceEntry(before, fps) + (shifts.get(before.id) ?? 0) + played
    const shift = exact - sourceEntry(item, fps)
    if (Math.abs(shift) < 1 - SAME_VALUE) shifts.set(item.id, shift)
  }
  return shifts
}

function isSameSound(left: TimelineItem, right: TimelineItem, fps: number): boolean {
  const mediumOf = ({ compositionId, mediaId, src }: TimelineItem) => compositionId ?? mediaId ?? src
  const isSameMedia = !!mediumOf(left) && mediumOf(left) === mediumOf(right)
  if (!isSameMedia || !left.isReversed !== !right.isReversed) return false
  if (left.originId && right.originId && left.originId !== right.originId) return false
  const first = clipSourceTiming(left)
  const second = clipSourceTiming(right)
  return (
    Math.abs(first.speed - second.speed) <= SAME_VALUE &&
    Math.abs((first.sourceFps ?? fps) - (second.sourceFps ?? fps)) <= SAME_VALUE
  )
}

/** The source frame at which a clip begins to play; a reversed one plays from its end. */
function sourceEntry(item: TimelineItem, fps: number): number {
  const { sourceStart, sourceEnd } = clipSourceTiming(item)
  return item.isReversed ? (sourceEnd ?? sourceStart + playedFrames(item, fps)) : sourceStart
}

function playedFrames(item: TimelineItem, fps: number): number {
  const { speed, sourceFps = fps } = clipSourceTiming(item)
  return timelineFramesToSourceFrames(item.durationInFrames, speed, sourceFps, fps)
}
