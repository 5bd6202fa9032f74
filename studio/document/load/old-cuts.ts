import { patchItem } from '../core/item-patch'
import { itemEnd } from '../core/item-rules'
import { sourceOrigin } from '../core/linked-clips'
import { clipSourceTiming, timelineFramesToSourceFrames } from '../core/source-window'
import type { Canvas, TimelineItem } from '../records'
import type { TimelineLists } from './stored-timelines'

const SAME_VALUE = 1e-4
/** Source frames. A start that is off by more was not only rounded: the piece was trimmed as well. */
const MOST_MISTAKEN = 1.5

/**
 * Cuts once left whole source frames only, as other programs still do, and sound would click there. Each piece that goes
 * on from the one before it now begins where that one ends.
 */
export function closeOldCuts(
  { items, keyframes }: TimelineLists,
  { fps }: Canvas,
): Pick<TimelineLists, 'items'> {
  const hasOwnPace = new Set(
    keyframes.flatMap(({ itemId, properties }) =>
      properties.some(({ property }) => property === 'speedRamp' || property === 'timeRemap') ? itemId : [],
    ),
  )
  const isRounded = (item: TimelineItem) =>
    (item.type === 'audio' || item.type === 'video' || item.type === 'composition') &&
    item.sourceRemainder === undefined &&
    !hasOwnPace.has(item.id)
  // What plays the same at the same time stays in step; the sound leads.
  const inOrder = items
    .filter(isRounded)
    .sort((a, b) => a.from - b.from || Number(b.type === 'audio') - Number(a.type === 'audio'))
  const remainders = new Map<string, number>()
  const lastOfTrack = new Map<string, TimelineItem>()
  const closed = new Map<string, TimelineItem>()
  for (const item of inOrder) {
    const before = lastOfTrack.get(item.trackId)
    const moment = [sourceOf(item), item.from, sourceOrigin(item, fps), item.isReversed].join()
    const remainder = remainders.get(moment) ?? (before ? missingSource(before, item, fps) : 0)
    const exact = patchItem(item, { sourceRemainder: remainder || undefined })
    remainders.set(moment, remainder)
    lastOfTrack.set(item.trackId, exact)
    closed.set(item.id, exact)
  }
  return { items: items.map((item) => closed.get(item.id) ?? item) }
}

/** The part of a source frame from where a piece begins to where the one before it ends; 0 when it doesn't go on from there. */
function missingSource(before: TimelineItem, item: TimelineItem, fps: number): number {
  const { originId, ageAtStart, isReversed = false } = item
  const pace = paceOf(item, fps)
  const isNext = itemEnd(before) === item.from && sourceOf(before) === sourceOf(item)
  const isAlike =
    (before.isReversed ?? false) === isReversed && Math.abs(paceOf(before, fps) - pace) < SAME_VALUE
  if (!isNext || !isAlike || before.originId !== originId) return 0
  if (ageAtStart !== undefined) {
    const trimmed = Math.abs(ageAtStart - (before.ageAtStart ?? 0) - before.durationInFrames) * pace
    if (trimmed > 0 && trimmed < MOST_MISTAKEN) return 0
  }
  const missing = (sourceOrigin(item, fps) - sourceOrigin(before, fps)) * (isReversed ? -pace : pace)
  // Either the cut was rounded, or the length of the piece before it.
  const rounding = Math.min(Math.abs(missing), Math.abs(missing - (before.sourceRemainder ?? 0)))
  const isRounded = rounding < 0.5 + SAME_VALUE && Math.abs(missing) < 1 - SAME_VALUE
  return isRounded && Math.abs(missing) > SAME_VALUE ? missing : 0
}

/** Source frames in a frame of the timeline. */
function paceOf(item: TimelineItem, fps: number): number {
  const { speed, sourceFps = fps } = clipSourceTiming(item)
  return timelineFramesToSourceFrames(1, speed, sourceFps, fps)
}

function sourceOf({ compositionId, mediaId, src }: TimelineItem): string | undefined {
  return compositionId ?? mediaId ?? src
}
