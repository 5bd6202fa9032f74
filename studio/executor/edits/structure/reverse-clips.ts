/*
 * Turns chosen clips and their linked companions to play backwards or forwards. A plan is built
 * first: the clips are collected and checked, reversed copies are made of videos that turn
 * backwards, and a summary is returned with a commit function. Commit collects and checks the
 * clips again from the live stores, then hands them over with the copies made at planning time. If
 * nothing would change, the plan is a no-op whose commit writes nothing.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { reverseItems } from '@/editing/clips/clip-modes'
import { followsItsClip } from '@/editing/clips/cuts'
import { checkCompanionSync } from '@/editing/clips/edit-checks'
import { hasTimeRemapKeys } from '@/editing/clips/time-lanes'
import type { ReverseConformResult } from '@/editing/records'
import { findClips, findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { HandlerContext, ToolPlan } from '../../records'
import { trackName } from '../edit-targets'
import { hasConsistentTiming } from './block-guards'

interface ReversePreparation {
  /**
   * Named clips and the companions that turn with them, including those that already play the
   * wanted way.
   */
  targets: TimelineItem[]
  /** Those that play the other way now. */
  changed: TimelineItem[]
}

/**
 * Counted after companions are added. The refusal text in prepareReverse repeats the number, so
 * both must change together.
 */
const MAX_TARGETS = 20
const MAX_VIDEO_SECONDS = 60

export async function reverseClips(
  { callId, args: { itemIds, reversed } }: ToolCall<'reverse_clips'>,
  { signal, assertCurrent, onProgress }: HandlerContext,
): Promise<ToolPlan> {
  const { targets, changed } = prepareReverse(itemIds, reversed)
  const direction = reversed ? 'backwards' : 'forwards'
  const summary = `Play ${counted(changed.length, 'clip')} ${direction}`
  if (changed.length === 0) {
    const already = `These clips already play ${direction}.`
    return { summary, details: [], noOp: { summary: already }, commit: () => ({ summary: already }) }
  }
  // Only videos turning backwards get a copy; sound, and clips turning forwards, are passed on
  // without one.
  const videoItems = reversed ? changed.filter(({ type }) => type === 'video') : []
  const copies = await makeReversedCopies(videoItems, signal, onProgress)
  // Preparing copies can take long, so the run is checked again after the await and before a plan
  // is handed out.
  assertCurrent()
  return {
    summary,
    details: [
      ...changed.map(
        ({ label, id, trackId }) => `Play ${quoteOutside(label || id)} on ${trackName(trackId)} ${direction}`,
      ),
      `${targets.length - changed.length} linked clips play that way already. ${copies.length} reversed copies are prepared in this device's cache.`,
      'Timing, source ranges, effects and keyframes stay as they are. One Undo step; no uploads or paid work.',
    ],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // Worked out anew because the timeline may have changed between plan and commit; the clips
        // from the plan could be stale.
        const turned = prepareReverse(itemIds, reversed).changed
        reverseItems(turned, copies, reversed)
        return { reversed, reversedItemIds: turned.map(({ id }) => id) }
      }),
  }
}

function prepareReverse(names: readonly string[], reversed: boolean): ReversePreparation {
  const named = findClips(names)
  if (named.length < names.length) refuseInvalid('Choose each clip only once.')
  const { items } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  // A set, so naming both halves of a linked pair yields each id once. A companion joins when
  // checkCompanionSync returns nothing against it.
  const ids = new Set(
    named.flatMap((clip) =>
      linkedGroupMembers(items, clip.id)
        .filter((member) => member.id === clip.id || !checkCompanionSync(clip, member))
        .map(({ id }) => id),
    ),
  )
  if (ids.size > MAX_TARGETS) refuseInvalid('Reverse at most 20 clips including linked companions.')
  const targets = findEditableClips([...ids], { compound: true })
  // A companion left out above makes its group incomplete, unless it is one that follows its clip.
  // Turning part of a group would set its members playing in different directions.
  const isComplete = ({ id }: TimelineItem) =>
    linkedGroupMembers(items, id).every((member) => ids.has(member.id) || followsItsClip(member))
  if (!targets.every(isComplete)) {
    refuseInvalid('The link group contains unsynchronized companions. Review and unlink it separately first.')
  }
  for (const clip of targets) checkDirectionChange(clip, fps)
  // A missing isReversed counts as forwards: asked for backwards, such a clip is changed; asked
  // for forwards, it is skipped.
  return { targets, changed: targets.filter(({ isReversed = false }) => isReversed !== reversed) }
}

function checkDirectionChange(clip: TimelineItem, fps: number): void {
  const { id, type, label, sourceFps, sourceDuration, speed = 1, durationInFrames } = clip
  if (!clip.mediaId && !clip.compositionId) refuseInvalid('Only video and audio clips play backwards.')
  if (clip.compositionId || (type === 'video' && clip.audioSrc && clip.audioSrc !== clip.src)) {
    refuseInvalid('Composition wrappers and separate replacement audio need manual reverse review.')
  }
  // Refuses undefined, NaN, infinity, zero and negatives. A missing speed passes, since it
  // defaults to 1 above.
  const isPositive = (value: number | undefined) => value !== undefined && Number.isFinite(value) && value > 0
  if (![sourceFps, sourceDuration, speed, durationInFrames].every(isPositive)) {
    refuseInvalid('Direction changes require positive source FPS, duration and speed.')
  }
  // The defaults are chosen to fail the next test: a missing start becomes -1, and a missing end
  // exceeds any finite duration.
  const { sourceStart = -1, sourceEnd = Number.POSITIVE_INFINITY } = clip
  if (sourceStart < 0 || sourceEnd > sourceDuration! || !hasConsistentTiming(clip, fps)) {
    refuseInvalid('Direction changes require explicit consistent source bounds, duration, speed and FPS.')
  }
  if (hasTimeRemapKeys(id)) {
    refuseInvalid(`${quoteOutside(label)} has a time remap, which sets its direction. Turn it off first.`)
  }
}

/** A copy of each video that plays backwards at full quality; those made before are found again. */
async function makeReversedCopies(
  videoItems: readonly TimelineItem[],
  signal: AbortSignal,
  onProgress: (text: string) => void,
): Promise<ReverseConformResult[]> {
  if (videoItems.length === 0) return []
  const { fps } = useTimelineStore.getState()
  // Measured per clip in timeline frames: at 30 fps, 1800 frames pass and 1801 are refused.
  if (videoItems.some(({ durationInFrames }) => durationInFrames > MAX_VIDEO_SECONDS * fps)) {
    refuseInvalid('Reverse at most 60 seconds of each video. Split it and reverse the part that you need.')
  }
  const { reverseConformService } = await import('@/media/reverse/reverse-conform-service')
  return reverseConformService.conform({
    videoItems,
    timelineFps: fps,
    quality: 'full',
    signal,
    onProgress: (percent) => onProgress(`Preparing reversed video: ${Math.round(percent)}%`),
  })
}
