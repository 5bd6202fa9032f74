import { removeItemsFromTimeline, type TimelineContent } from '@/document/compositions/composition-rules'
import { changeEveryTimeline } from '@/document/compositions/every-timeline'
import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import { transcriptClipIdOf } from '@/document/core/item-rules'
import type { ClipMedia } from '@/document/core/new-clips'
import {
  clipSourceTiming,
  isLimitedBySource,
  sourceWindowPatch,
  timelineFramesToSourceFrames,
} from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { idsOf } from './item-ids'

export interface OtherMedium extends ClipMedia {
  id: string
  fileName: string
  src?: string
  isSilent: boolean
}

/** What was worked out for the pictures of the old medium. */
const NOTHING_KNOWN: ItemPatch = {
  thumbnailUrl: undefined,
  sourceLaneId: undefined,
  motionTracks: undefined,
  cameraSolve: undefined,
  subjectMatte: undefined,
  stabilization: undefined,
  eyeContact: undefined,
  reverseConformSrc: undefined,
  reverseConformPreviewSrc: undefined,
}

/** Source frames are whole, and so the length of a file may miss its last one. */
const ROUNDING_SECONDS = 0.05

/** The longest part that one of the clips plays, if a medium of this length has less; otherwise 0. */
export function secondsBeyond(clips: readonly TimelineItem[], duration: number): number {
  const longest = Math.max(0, ...clips.map(playedSeconds))
  return longest > duration + ROUNDING_SECONDS ? longest : 0
}

/** How much of its medium the clip plays; 0 for stills. */
function playedSeconds(clip: TimelineItem): number {
  if (!isLimitedBySource(clip)) return 0
  const { fps } = useTimelineStore.getState()
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  const frames = timelineFramesToSourceFrames(clip.durationInFrames, speed, sourceFps, fps)
  return ((sourceEnd ?? sourceStart + frames) - sourceStart) / sourceFps
}

/**
 * These clips show and sound another medium, on whatever timeline they lie. Place, length and look stay, and so does the
 * moment of the medium, as far as it is long enough. Words that were said in the old one go. Inside a command.
 */
export function replaceMedia(clips: readonly TimelineItem[], medium: OtherMedium, oldName: string): void {
  const ids = new Set(idsOf(clips))
  const change = <Content extends TimelineContent>(content: Content): Content => {
    const gone = content.items.filter(
      (item) =>
        ids.has(transcriptClipIdOf(item) ?? '') ||
        (medium.isSilent && item.type === 'audio' && ids.has(item.id)),
    )
    const goneIds = new Set(idsOf(gone))
    const looks = content.items.filter(({ captionLook }) => goneIds.has(captionLook?.captionId ?? ''))
    const left = removeItemsFromTimeline(content, new Set([...goneIds, ...idsOf(looks)]))
    if (!left.items.some(({ id }) => ids.has(id))) return left
    return {
      ...left,
      items: left.items.map((item) => (ids.has(item.id) ? withMedium(item, medium, oldName) : item)),
    }
  }
  changeEveryTimeline(change)
}

function withMedium(clip: TimelineItem, medium: OtherMedium, oldName: string): TimelineItem {
  const { id: mediaId, fileName, src, width, height, duration = 0 } = medium
  const size = clip.type !== 'audio' && width && height && { sourceWidth: width, sourceHeight: height }
  const label = clip.label === oldName ? fileName : clip.label
  const { audioDucking } = clip
  const replaced = patchItem(clip, {
    ...NOTHING_KNOWN,
    mediaId,
    label,
    src,
    ...size,
    ...(audioDucking?.voicedRanges && {
      audioDucking: { ...audioDucking, voicedRanges: [], hearsWholeSource: undefined },
    }),
  })
  if (!isLimitedBySource(clip)) return replaced
  const { sourceStart, sourceFps: oldFps = useTimelineStore.getState().fps } = clipSourceTiming(clip)
  const sourceFps = medium.fps || oldFps
  const length = Math.min(playedSeconds(clip), duration)
  const start = Math.min(sourceStart / oldFps, duration - length)
  return patchItem(replaced, {
    sourceFps,
    sourceDuration: Math.floor(duration * sourceFps),
    ...sourceWindowPatch(clip, start * sourceFps, (start + length) * sourceFps),
  })
}
