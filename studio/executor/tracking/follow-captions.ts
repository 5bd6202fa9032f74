/*
 * Lets captions follow the face of the clip they belong to, or ends that follow. Planning finds
 * the captions and their speaking clips and picks out the clips without a face track. `validate`
 * tracks a face in each of those, and `commit` stores the new tracks and then attaches the
 * captions, all in one edit. Stopping takes a shorter way with nothing to validate.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import {
  endTrackFollow,
  followCaptions,
  speakingClipOf,
  storeMotionTrack,
} from '@/animation/follow/track-follow'
import { hasVisionFramework } from '@/base/desktop-bridge'
import { firstOf } from '@/base/known-entries'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CaptionItem, MotionTrack, TimelineItem } from '@/document/records'
import { findEditableClips, runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { executorPorts } from '../core/ports'
import { findCaption } from '../edits/caption-styles'
import { refusingErrors } from '../edits/refusals'
import type { HandlerContext, ToolPlan } from '../records'
import { refusingFailures } from './tracking-jobs'

/** Captions stay with the face that speaks them, or go back to their own place. */
export async function followSpeaker(
  { callId, args: { itemIds, place, trackId, smoothing, behind, stop } }: ToolCall<'follow_captions'>,
  { signal, onProgress, assertCurrent }: HandlerContext,
): Promise<ToolPlan> {
  const captions = captionsOf(itemIds)
  // Comes before the speaker is looked up, so a caption that belongs to no clip can still be told
  // to stop.
  if (stop) return stopFollowing(callId, captions)
  const clips = captions.map(speakingClip)
  // A given track makes face tracking needless. The set keeps a clip with several captions from
  // being tracked more than once.
  const unseen = trackId ? [] : [...new Set(clips)].filter((clip) => !faceTrackOf(clip))
  // This tool takes no box, so the face has to be found by the device itself. Refusing here spares
  // the user a plan that could not be carried out.
  if (unseen.length > 0 && !hasVisionFramework()) {
    refuseInvalid(
      `${firstOf(unseen).id} has no face track. Track the speaker's face from a box first (edit_motion_tracks).`,
    )
  }
  // Filled by `validate` and read by `commit`, by the id of the clip.
  const found = new Map<string, MotionTrack>()
  const summary = `Let ${captions.length} caption(s) follow the speaker`
  return {
    summary,
    details: [
      `The captions stay ${place} the speaker's head, keyed on every frame${behind ? ', behind the speaker' : ''}.`,
      'Faces are tracked on this device: no upload, no credits. One Undo step.',
    ],
    async validate() {
      const { fps } = useTimelineStore.getState()
      for (const [index, clip] of unseen.entries()) {
        // The run may have ended while the previous clip was tracked.
        assertCurrent()
        onProgress(`Tracking ${index + 1}/${unseen.length}`)
        found.set(
          clip.id,
          await refusingFailures(executorPorts.trackMotion({ clip, kind: 'face', fps, signal })),
        )
      }
    },
    commit: () =>
      runAgentEdit(callId, summary, () =>
        refusingErrors(() => {
          // The tracks must be stored first, because the lookup below reads each caption's track
          // from its clip.
          for (const [clipId, track] of found) storeMotionTrack(clipId, track)
          // Attached one by one, as captions may belong to different clips and so need different
          // tracks. The speaking clip is looked up again to see the track just stored; the one
          // found while planning predates it.
          const captionIds = captions.flatMap((caption) =>
            followCaptions([caption.id], {
              trackId: trackId ?? faceTrackOf(speakingClip(caption))?.id,
              place,
              smoothing,
              behind,
            }),
          )
          return { captionIds }
        }),
      ),
  }
}

/**
 * All or nothing: one caption that follows no speaker refuses the whole call, and the message
 * names every such caption.
 */
function stopFollowing(callId: string, captions: readonly CaptionItem[]): ToolPlan {
  const idle = captions.filter(({ trackFollow }) => !trackFollow)
  if (idle.length > 0) refuseInvalid(`${idle.map(({ id }) => id).join(', ')} follow no speaker.`)
  const summary = `Stop ${captions.length} caption(s) following the speaker`
  return {
    summary,
    details: ['The captions go back to their own place; their follow keys go.'],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // Without baking, the keys go with the follow, which puts the caption back in its own
        // place.
        for (const { id } of captions) endTrackFollow(id, { bake: false })
        return { captionIds: captions.map(({ id }) => id) }
      }),
  }
}

/** The captions among the items, and those that belong to the clips among them. */
function captionsOf(itemIds: readonly string[]): CaptionItem[] {
  const captions = findEditableClips(itemIds).flatMap(({ id }) => findCaption(id) ?? [])
  // A clip and its caption may both be named, which finds the same caption twice; the set keeps it
  // once, so it is neither counted nor keyed double.
  return captions.length > 0 ? [...new Set(captions)] : refuseInvalid('These clips have no captions.')
}

/**
 * Used while planning and again in the commit, so a caption that lost its clip in between is
 * refused there too.
 */
function speakingClip(caption: CaptionItem): TimelineItem {
  return (
    speakingClipOf(caption) ??
    refuseInvalid(`Caption ${caption.id} belongs to no clip, so it has no speaker to follow.`)
  )
}

/**
 * The last face track wins, so a newer one replaces an older one without the older being removed.
 */
function faceTrackOf({ motionTracks = [] }: TimelineItem): MotionTrack | undefined {
  return motionTracks.findLast(({ kind }) => kind === 'face')
}
