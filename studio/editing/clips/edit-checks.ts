import { itemEnd } from '@/document/core/item-rules'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { frameInTransition } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { FrameRange } from '../records'
import { followsItsClip, runsAcross } from './cuts'
import { framesRemovedBefore, mergeFrameIntervals } from './ripple'

type RangesByTrack = ReadonlyMap<string, readonly FrameRange[]>

/** Seconds by which linked clips may miss each other and still be in step. */
const LARGEST_SYNC_ERROR = 0.001

/** Whether the clip can lose that range. These checks answer the reason in one sentence, undefined when all is fine. */
export function checkRangeCut(item: TimelineItem, range: FrameRange, fps: number): string | undefined {
  const edges = [range.start, range.end].filter((frame) => runsAcross(item, frame))
  if (edges.length === 0) return undefined
  if (edges.some((frame) => isInTransition(item, frame))) {
    return 'A cut would fall inside a transition. Choose another range.'
  }
  if (isAnimatedOrEffected(item)) {
    return 'Cutting an animated or effected clip would break its motion. Choose whole clips or use the manual editor.'
  }
  if (item.type === 'composition' || item.type === 'lottie' || item.transformParent) {
    return 'This clip can only be cut by hand.'
  }
  const { speed, sourceFps = fps } = clipSourceTiming(item)
  const pieces = [Math.max(0, range.start - item.from), Math.max(0, itemEnd(item) - range.end)]
  const isTooShort = (frames: number) =>
    frames > 0 && timelineFramesToSourceFrames(frames, speed, sourceFps, fps) < 0.5
  return pieces.some(isTooShort)
    ? 'What would be left of the clip is shorter than a frame of its source.'
    : undefined
}

/** Whether the timeline can hold the new start. */
export function checkNewStart(item: TimelineItem, from: number, limit: number): string | undefined {
  const holds = Number.isSafeInteger(from) && from >= 0 && from + item.durationInFrames <= limit
  return holds ? undefined : 'The clip would lie outside the timeline. Choose another start.'
}

/** Whether the tracks stay in step when each loses its ranges. */
export function checkTrackRipple(items: readonly TimelineItem[], ranges: RangesByTrack): string | undefined {
  const union = mergeFrameIntervals([...ranges.values()].flat())
  const staysInStep = items.every((item) => {
    const own = ranges.get(item.trackId)
    if (!own || followsItsClip(item)) return true
    return framesRemovedBefore(own, item.from) === framesRemovedBefore(union, item.from)
  })
  return staysInStep
    ? undefined
    : 'The tracks would lose different stretches and fall out of step. Cut the same ranges on all of them.'
}

/** Whether linked clips stay in step when their tracks lose these ranges. */
export function checkGroupRipple(
  items: readonly TimelineItem[],
  affected: readonly TimelineItem[],
  ranges: RangesByTrack,
  linkedSelection: boolean,
): string | undefined {
  if (!linkedSelection) return undefined
  const removedBefore = (item: TimelineItem, frame: number) =>
    framesRemovedBefore(ranges.get(item.trackId) ?? [], frame)
  const losesTheSame = (item: TimelineItem, member: TimelineItem) =>
    [item.from, member.from, itemEnd(item), itemEnd(member)].every(
      (frame) => removedBefore(item, frame) === removedBefore(member, frame),
    )
  const staysInStep = affected.every((item) =>
    linkedGroupMembers(items, item.id).every(
      (member) => followsItsClip(member) || losesTheSame(item, member),
    ),
  )
  return staysInStep
    ? undefined
    : 'Linked clips would fall out of step. Turn on sync lock for their tracks or unlink them.'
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

/** Keys, motion or effects that a plain cut would not carry over. */
export function isAnimatedOrEffected(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined = KeyframesStore.getState().getKeyframesForItem(item.id),
): boolean {
  const lanes = [
    ...(keyframes?.properties ?? []),
    ...(keyframes?.vectorProperties ?? []),
    ...(keyframes?.discreteProperties ?? []),
  ]
  const drivers = [keyframes?.expressions, keyframes?.propertyLinks, keyframes?.behaviours]
  const motion = [item.motionLayers, item.motionModifiers, item.effects]
  return (
    lanes.some((lane) => lane.keyframes.length > 0) ||
    [...drivers, ...motion].some((list) => list !== undefined && list.length > 0)
  )
}

function isInTransition(item: TimelineItem, frame: number): boolean {
  return frameInTransition(frame - item.from, item, TransitionsStore.getState().transitions)
}
