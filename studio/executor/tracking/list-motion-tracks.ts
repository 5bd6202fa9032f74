/*
 * Answers a tool call with the motion tracks of the named clips, or of the whole timeline when
 * none are named, and with the items that follow a track. Both lists come from the same set of
 * items, so a follower outside the named clips is left out.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { ItemsStore } from '@/document/core/items-store'
import { findClips } from '../core/edit-transaction'
import type { HandlerContext, ToolResult } from '../records'
import { timelineFramesOfTrack } from './track-frames'

export async function listMotionTracks(
  { args: { itemIds } }: ToolCall<'list_motion_tracks'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const items = itemIds ? findClips(itemIds) : ItemsStore.getState().items
  // A track without samples reports source frames 0 to 0, just like one whose only sample is on
  // frame 0.
  const tracks = items.flatMap((clip) =>
    (clip.motionTracks ?? []).map(({ id, kind, label, leans = false, samples }) => ({
      trackId: id,
      clipId: clip.id,
      kind,
      label,
      leans,
      sourceFrames: [samples[0]?.frame ?? 0, samples.at(-1)?.frame ?? 0],
      timelineFrames: timelineFramesOfTrack(clip, id),
    })),
  )
  const follows = items.flatMap(({ id, trackFollow }) =>
    trackFollow ? [{ itemId: id, ...trackFollow }] : [],
  )
  return {
    summary: `${tracks.length} motion tracks, ${follows.length} layers following them.`,
    data: { revision, tracks, follows },
  }
}
