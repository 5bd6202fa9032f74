/*
 * Removes time from the timeline, either by closing empty ranges on a track or by deleting clips
 * together with the time they took. Both ways return a plan that describes the effect and a commit
 * that repeats the checks on the live timeline before writing. Around the write, commit keeps the
 * item list from before and starts a watch on cuts, so the receipt and the closing message can
 * tell what changed.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import type { TimelineItem } from '@/document/records'
import { isCarried } from '@/editing/clips/in-step'
import { closeGapRanges, rippleDeleteItems } from '@/editing/clips/ripple'
import { findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { fact } from '../../core/facts'
import type { ToolPlan } from '../../records'
import { linkedNote, trackName, watchCutsAlong } from '../edit-targets'
import { accepted } from '../refusals'
import { changedSegments } from './changed-segments'
import { checkGapClosureImpact, type NamedRange } from './edit-impact'

export function closeGap(call: ToolCall<'close_gap'>): Promise<ToolPlan> {
  const { trackId, fromFrame, toFrame } = call.args
  // A single gap becomes a list of one, so both tools share the same checks and receipt.
  return planGapClosure(call, trackId, [{ fromFrame, toFrame }])
}

export function closeGaps(call: ToolCall<'close_gaps'>): Promise<ToolPlan> {
  const { trackId, gaps } = call.args
  return planGapClosure(call, trackId, gaps)
}

export async function rippleDeleteClips({
  callId,
  args: { itemIds },
}: ToolCall<'ripple_delete_clips'>): Promise<ToolPlan> {
  // Called at planning and again inside the commit, so clips that changed in between are looked up
  // and checked afresh.
  const named = () => {
    const found = findEditableClips(itemIds, { linked: true, compound: true })
    checkTakesTime(found)
    return found
  }
  const clips = named()
  const summary = `Delete ${counted(clips.length, 'clip')} and close the gaps`
  return {
    summary,
    details: [
      ...clips.map(
        ({ label, id, from, trackId }) =>
          `Delete ${quoteOutside(label || id)} at frame ${from} on ${trackName(trackId)}`,
      ),
      fact('closesUp', `Later clips on this track and on sync-locked ones move left${linkedNote(itemIds)}.`),
      'No media file is changed. One Undo step; no uploads or paid work.',
    ],
    commit() {
      // The watch has to start before the write; tellCuts is read for the final message.
      const tellCuts = watchCutsAlong(itemIds)
      const write = () => {
        // Taken before the delete, because receiptOf compares this list with the store as it
        // stands afterwards.
        const { items } = ItemsStore.getState()
        const { removedFrames } = accepted(rippleDeleteItems(named().map(({ id }) => id)))
        return receiptOf(items, removedFrames)
      }
      return runAgentEdit(callId, summary, write, () => `${summary}.${tellCuts()}`)
    },
  }
}

/** A title, an overlay or a sound alone leaves no gap: closing one would cut into the shots beside it. */
function checkTakesTime(clips: readonly TimelineItem[]): void {
  const { items } = ItemsStore.getState()
  // One clip that is not carried is enough to go on, so a title named together with a shot passes.
  // An empty list is refused, since every holds for it.
  if (!clips.every(({ id }) => isCarried(linkedGroupMembers(items, id)))) return
  refuseInvalid(
    'Other shots run on beside these clips, so they leave no gap to close. Delete them with delete_clips.',
  )
}

async function planGapClosure(
  { callId }: CapabilityCall,
  trackId: string,
  gaps: readonly NamedRange[],
): Promise<ToolPlan> {
  // This pass supplies the numbers for the description and refuses bad gaps before a plan exists;
  // commit does not reuse its ranges.
  const { removedTimelineFrames, movedCount, cutCount, transitionCount, trackRanges } = checkGapClosureImpact(
    trackId,
    gaps,
  )
  const summary = gaps.length === 1 ? 'Close a timeline gap' : `Close ${gaps.length} timeline gaps`
  return {
    summary,
    details: [
      fact(
        'closesUp',
        `${removedTimelineFrames} frames go; ${movedCount} later clips move left, on ${trackRanges.size} tracks.`,
      ),
      `${cutCount} clips are cut, on sync-locked tracks; ${transitionCount} touching transitions may be repaired or removed.`,
      'No media file is changed. One Undo step; no uploads or paid work.',
    ],
    commit() {
      // No clip is named here, so the watch is given the track instead.
      const tellCuts = watchCutsAlong([], [trackId])
      const write = () => {
        const { items } = ItemsStore.getState()
        // Checked again because the gap may have been filled since planning. The write uses the
        // ranges returned here, not the raw request.
        const { ranges } = checkGapClosureImpact(trackId, gaps)
        const { removedFrames } = accepted(closeGapRanges(trackId, ranges))
        return receiptOf(items, removedFrames)
      }
      return runAgentEdit(callId, summary, write, () => `${summary}.${tellCuts()}`)
    },
  }
}

/** Exactly these frames, which may be a part of a longer gap. */
function receiptOf(before: readonly TimelineItem[], removedTimelineFrames: number) {
  // Read after the write, so this must not be called earlier: the removed ids are those in the old
  // list that the store no longer knows.
  const { itemById } = ItemsStore.getState()
  return {
    segments: changedSegments(before),
    removedItemIds: before.flatMap(({ id }) => (itemById.has(id) ? [] : id)),
    removedTimelineFrames,
  }
}
