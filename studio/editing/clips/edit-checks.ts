import { itemEnd } from '@/document/core/item-rules'
import { clipSourceTiming } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { frameInTransition } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { indexTransitionsByClip } from '../interaction/timeline-indexes'
import type { FrameRange } from '../records'
import { runsAcross } from './cuts'

/** Seconds by which linked clips may miss each other and still be in step. */
const LARGEST_SYNC_ERROR = 0.001

/** Whether a cut there would fall inside one of the clip's transitions, which take none. */
export function isCutInTransition(item: TimelineItem, frame: number): boolean {
  if (!runsAcross(item, frame)) return false
  const { transitionsByClipId } = indexTransitionsByClip(TransitionsStore.getState().transitions)
  const { incoming, outgoing } = transitionsByClipId.get(item.id) ?? {}
  const own = [incoming, outgoing].filter((transition) => transition !== undefined)
  return frameInTransition(frame - item.from, item, own)
}

/** Whether the timeline can hold the new start. Such checks answer the reason in one sentence, or undefined. */
export function checkNewStart(item: TimelineItem, from: number, limit: number): string | undefined {
  const holds = Number.isSafeInteger(from) && from >= 0 && from + item.durationInFrames <= limit
  return holds ? undefined : 'The clip would lie outside the timeline. Choose another start.'
}

export function checkGapEmpty(trackItems: readonly TimelineItem[], gap: FrameRange): string | undefined {
  const isEmpty = trackItems.every((item) => itemEnd(item) <= gap.start || item.from >= gap.end)
  return isEmpty ? undefined : 'The gap is not empty on its track. Read the timeline for the current gaps.'
}

/** Whether both show the same moment of the source. */
export function checkCompanionSync(item: TimelineItem, companion: TimelineItem): string | undefined {
  const startsAt = (clip: TimelineItem) => {
    const { sourceStart, sourceFps } = clipSourceTiming(clip)
    return sourceStart / (sourceFps ?? useTimelineStore.getState().fps)
  }
  const isInStep =
    item.from === companion.from &&
    item.durationInFrames === companion.durationInFrames &&
    (item.speed ?? 1) === (companion.speed ?? 1) &&
    !item.isReversed === !companion.isReversed &&
    Math.abs(startsAt(item) - startsAt(companion)) <= LARGEST_SYNC_ERROR
  return isInStep ? undefined : 'The linked sound is out of step with its picture. Put them in step first.'
}
