/*
 * One tool call hands the clips it found to the selection, the other moves the playhead; both
 * write to editor stores and leave the clips as they are.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { contentEndFrame } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { ToolResult } from '../records'
import { findClips } from './edit-transaction'
import { refuseInvalid } from './errors'

export async function selectClips({ args }: ToolCall<'select_clips'>): Promise<ToolResult> {
  const clips = findClips(args.itemIds)
  SelectionStore.getState().selectItems(clips.map(({ id }) => id))
  return { summary: `Selected ${clips.length} clips.` }
}

export async function seekTo({ args: { frame } }: ToolCall<'seek_to'>): Promise<ToolResult> {
  // The end frame itself is allowed: with content ending at frame 300, 300 passes and 301 is
  // refused.
  if (frame > contentEndFrame()) refuseInvalid('The requested frame is beyond the active timeline.')
  PlaybackStore.getState().setCurrentFrame(frame)
  return { summary: `Moved playhead to frame ${frame}.` }
}
