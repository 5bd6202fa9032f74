/*
 * Looks up the requested clips and merges several partial descriptions of each into one record.
 * The timeline fps is read once and handed down, because the source window needs it to be told in
 * seconds. The result also carries the revision from the handler context, next to the fps that the
 * frame numbers belong to.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { clipSourceSeconds } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { findClips, summarizeClip } from '../core/edit-transaction'
import { findCaption } from '../edits/caption-styles'
import { soundDetails } from '../edits/finishing/inspect-finishing'
import { transformDetails } from '../edits/finishing/layer-details'
import type { HandlerContext, ToolResult } from '../records'

/** Timing, place, sound and captions as they are stored. */
export async function inspectClips(
  { args }: ToolCall<'inspect_clips'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const { fps } = useTimelineStore.getState()
  // Later spreads win when two parts share a key. A clip without a mediaId spreads a falsy value,
  // which adds no source key at all.
  const clips = findClips(args.itemIds).map((clip) => ({
    ...summarizeClip(clip),
    ...(clip.mediaId && { source: sourceDetails(clip, fps) }),
    ...transformDetails(clip),
    audio: soundDetails(clip),
    captions: captionDetails(clip),
  }))
  return {
    summary: `Inspected ${counted(clips.length, 'clip')}.`,
    data: { revision, fps, clips },
  }
}

function sourceDetails(clip: TimelineItem, fps: number) {
  // A clip that stores neither speed nor direction is told as speed 1 and not reversed.
  const { sourceStart, sourceEnd, sourceDuration, sourceFps, speed = 1, isReversed = false } = clip
  const { start, end } = clipSourceSeconds(clip, fps)
  return {
    startSeconds: start,
    endSeconds: end,
    startFrame: sourceStart,
    endFrame: sourceEnd,
    durationFrames: sourceDuration,
    fps: sourceFps,
    speed,
    reversed: isReversed,
  }
}

function captionDetails({ id }: TimelineItem) {
  // Without a caption the empty lookup result is passed on. A caption that has no hidden flag
  // counts as enabled.
  const caption = findCaption(id)
  return (
    caption && {
      captionId: caption.id,
      lineCount: caption.cues.length,
      enabled: !caption.hidden,
      presentation: caption.captionPresentation,
    }
  )
}
