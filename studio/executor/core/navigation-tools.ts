import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { SeekToArgs, SelectClipsArgs } from '@quobrix/agent-core/tools/lists'
import { contentEndFrame } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { ToolResult } from '../records'
import { findClips } from './edit-transaction'
import { refuseInvalid } from './errors'

export async function selectClips({ args }: CapabilityCall): Promise<ToolResult> {
  const clips = findClips((args as SelectClipsArgs).itemIds)
  SelectionStore.getState().selectItems(clips.map(({ id }) => id))
  return { summary: `Selected ${clips.length} clips.` }
}

export async function seekTo({ args }: CapabilityCall): Promise<ToolResult> {
  const { frame } = args as SeekToArgs
  if (frame > contentEndFrame()) refuseInvalid('The requested frame is beyond the active timeline.')
  PlaybackStore.getState().setCurrentFrame(frame)
  return { summary: `Moved playhead to frame ${frame}.` }
}
