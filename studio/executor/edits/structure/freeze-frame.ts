/*
 * Holds one frame of a video clip as a still and moves what lies behind it on the same track to
 * the right. The request is checked, the still is prepared outside the edit, and commit checks the
 * request again before it inserts the still. Until then the plan owns the still: dispose discards
 * it unless the edit went through, after which it is listed in the media library.
 */
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip, runsAcross } from '@/editing/clips/cuts'
import { commitFreezeFrame } from '@/editing/clips/freeze-frame'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { HandlerContext, ToolPlan } from '../../records'
import { trackName } from '../edit-targets'
import { checkBlockDestinations } from './block-guards'
import { checkSourceBoundary } from './edit-impact'

interface FreezePreparation {
  item: TimelineItem
  /** The clip, and those behind it on its track. */
  affected: TimelineItem[]
}

const MAX_HOLD_SECONDS = 10
const MAX_SHIFTED = 200

export async function freezeFrame(
  { callId, args, scope }: ToolCall<'freeze_frame'>,
  { signal, assertCurrent }: HandlerContext,
): Promise<ToolPlan> {
  const request = args
  const { atFrame, durationFrames } = request
  // Runs before the still is made, so a request that can't work costs no preparation.
  const { item, affected } = prepareFreeze(request)
  // Loaded on demand, so the module is fetched only once a freeze is asked for.
  const { prepareFreezeFrame } = await import('@/media/frames/freeze-frame')
  const guard = { signal, assertCurrent }
  const still = await prepareFreezeFrame(item, atFrame, durationFrames, scope.projectId, guard)
  const summary = `Hold a frame of ${quoteOutside(item.label || 'the clip')} for ${durationFrames} frames`
  let isPlaced = false
  return {
    summary,
    details: [
      `Split ${item.id} at frame ${atFrame} and hold the source picture at ${still.sampleTimeSeconds.toFixed(3)} s as a silent still.`,
      `${affected.length - 1} later clips on ${trackName(item.trackId)} move ${durationFrames} frames right. Other tracks stay.`,
      'The still is a new image in the project library. One Undo step; no uploads or paid work.',
    ],
    commit() {
      const result = runAgentEdit(callId, summary, () => {
        // Called for its refusals alone; what gets inserted is the still from the planning step.
        prepareFreeze(request)
        return (
          commitFreezeFrame(still) ??
          refuseInvalid('The clip changed, so the still could not be inserted. Try again.')
        )
      })
      // An edit that throws never gets here, so the flag stays false and dispose still discards
      // the still.
      isPlaced = true
      MediaLibraryStore.getState().prependMediaItem(still.media)
      return result
    },
    dispose: () => (isPlaced ? undefined : still.discard()),
  }
}

function prepareFreeze({ itemId, atFrame, durationFrames }: ToolArgs<'freeze_frame'>): FreezePreparation {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const item = firstOf(findEditableClips([itemId], { compound: true }))
  if (item.type !== 'video') refuseInvalid('Choose one video clip for a source-frame hold.')
  if (!runsAcross(item, atFrame)) refuseInvalid('Freeze a frame inside the clip, after its first frame.')
  checkSourceBoundary(item, atFrame)
  // The limit is in seconds and so follows the frame rate: at 30 fps, up to 300 frames pass.
  if (durationFrames > MAX_HOLD_SECONDS * fps) refuseInvalid('Hold a frame for at most 10 seconds.')
  // The clip itself is among these, as it ends after the frame. That is why the plan's details
  // count one less as later clips.
  const behind = (itemsByTrackId.get(item.trackId) ?? []).filter(
    (clip) => itemEnd(clip) > atFrame && !followsItsClip(clip),
  )
  if (behind.length > MAX_SHIFTED) {
    refuseInvalid('This freeze shifts too many clips. Use a smaller timeline section.')
  }
  const affected = findEditableClips(
    behind.map(({ id }) => id),
    { compound: true },
  )
  // This covers the frozen clip too. A linked partner on another track would stay where it is
  // while this track moves.
  if (affected.some(({ id }) => linkedGroupMembers(items, id).length > 1)) {
    refuseInvalid(
      'Freeze shifts one track only. Review and unlink affected groups separately to avoid sync drift.',
    )
  }
  // The frozen clip keeps its start, and the ones behind it move by the whole hold.
  const positions = affected.map(({ id, from, trackId }) => ({
    id,
    trackId,
    from: id === item.id ? from : from + durationFrames,
  }))
  // The hold is checked as if the clip itself grew. One of 50 frames from 100, held for 60, takes
  // up 100 to 210, and a neighbour that started at 150 now starts at 210, so the two only touch.
  const lengthened = affected.map((clip) =>
    clip === item ? { ...clip, durationInFrames: clip.durationInFrames + durationFrames } : clip,
  )
  checkBlockDestinations(lengthened, positions, false)
  return { item, affected }
}
