import { groupBy } from '@/base/group-by'
import {
  allCompositions,
  compositionIndex,
  getTimelineForComposition,
  removeProjectItems,
  updateProjectItem,
} from '@/document/compositions/compositions'
import { changeEveryTimelineForGood } from '@/document/compositions/every-timeline'
import { runHistoryCommand } from '@/document/core/history'
import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import { expandToLinkGroups, linkedGroupMembers } from '@/document/core/linked-clips'
import { clipSourceRange } from '@/document/core/new-clips'
import type { TimelineItem } from '@/document/records'
import type { MediaMetadata } from '../records'

/** After a relink the clips of these media have to find their files again, and their reversed copies are outdated. */
export function forgetClipAddresses(mediaIds: ReadonlySet<string>): void {
  changeEveryTimelineForGood('RELINK_CLIPS', (timeline) => {
    const usesMedia = ({ mediaId }: TimelineItem) => mediaId !== undefined && mediaIds.has(mediaId)
    if (!timeline.items.some(usesMedia)) return timeline
    const items = timeline.items.map((item) =>
      usesMedia(item) ? patchItem(item, withoutAddress(item)) : item,
    )
    return { ...timeline, items }
  })
}

/** The clips on all timelines that show or play one of these media. */
export function clipsUsing(mediaIds: readonly string[]): TimelineItem[] {
  const wanted = new Set(mediaIds)
  const timelines = [getTimelineForComposition(null), ...allCompositions()]
  const clips = timelines.flatMap(({ items }) =>
    items.filter(({ mediaId }) => mediaId && wanted.has(mediaId)),
  )
  return [...new Map(clips.map((clip) => [clip.id, clip])).values()]
}

/** The same without captions, which belong to the words of a medium. */
export function clipsPlaying(mediaId: string): TimelineItem[] {
  return clipsUsing([mediaId]).filter(({ type }) => type !== 'subtitle')
}

interface ProjectClip {
  clip: TimelineItem
  layers: readonly TimelineItem[]
  fps: number
}

/** Clips in whichever timelines of the project hold them, with those beside them. */
export function projectClips(itemIds: readonly string[]): ProjectClip[] {
  if (itemIds.length === 0) return []
  const wanted = new Set(itemIds)
  const found = new Map<string, ProjectClip>()
  for (const { layers, canvas } of compositionIndex().byId.values()) {
    for (const clip of layers) {
      if (wanted.has(clip.id) && !found.has(clip.id)) found.set(clip.id, { clip, layers, fps: canvas.fps })
    }
  }
  return itemIds.flatMap((id) => found.get(id) ?? [])
}

export function projectClip(itemId: string): ProjectClip | undefined {
  return projectClips([itemId])[0]
}

/** The clip with those of its link group that lost the same medium. */
export function getOrphanedRelinkTargetIds(itemId: string, mediaId: string): string[] {
  const found = projectClip(itemId)
  if (!found) return [itemId]
  const { clip, layers } = found
  const wanted = clip.mediaId && clip.mediaId !== mediaId ? clip.mediaId : mediaId
  const ids = linkedGroupMembers(layers, itemId)
    .filter((member) => member.mediaId === wanted)
    .map(({ id }) => id)
  return ids.length > 0 ? ids : [itemId]
}

/** Points clips at another medium, as one undo step. Answers the clips that exist. */
export function relinkClips(itemIds: readonly string[], media: MediaMetadata): string[] {
  const found = projectClips(itemIds)
  runHistoryCommand('RELINK_CLIPS', () => {
    for (const { clip, fps } of found) updateProjectItem(clip.id, relinkPatch(clip, media, fps))
  })
  return found.map(({ clip }) => clip.id)
}

/** Takes clips out together with those that are linked with them. Answers all that went. */
export function removeClips(itemIds: readonly string[]): string[] {
  const byTimeline = groupBy(projectClips(itemIds), ({ layers }) => layers)
  const linked = Array.from(byTimeline, ([layers, found]) =>
    expandToLinkGroups(
      layers,
      found.map(({ clip }) => clip.id),
    ),
  )
  const removed = [...new Set([...itemIds, ...linked.flat()])]
  removeProjectItems(removed)
  return removed
}

/** The clip keeps showing the same seconds of its source. */
function relinkPatch(clip: TimelineItem, media: MediaMetadata, fps: number): ItemPatch {
  const patch: ItemPatch = { ...withoutAddress(clip), thumbnailUrl: undefined, mediaId: media.id }
  if (clip.type !== 'video' && clip.type !== 'audio' && clip.type !== 'image') return patch
  const { sourceFps, sourceDuration } = clipSourceRange({ media, mediaType: clip.type, projectFps: fps })
  const toNewRate = (frame: number) => Math.round((frame * sourceFps) / (clip.sourceFps ?? fps))
  const sourceStart = toNewRate(clip.sourceStart)
  return {
    ...patch,
    sourceFps,
    sourceDuration,
    sourceStart,
    ...(clip.sourceEnd !== undefined && { sourceEnd: toNewRate(clip.sourceEnd) }),
    ...(clip.type !== 'audio' && { sourceWidth: media.width, sourceHeight: media.height }),
  }
}

function withoutAddress(item: TimelineItem): ItemPatch {
  const copies = Object.keys(item).filter((field) => field.startsWith('reverseConform'))
  return Object.fromEntries(['src', ...copies].map((field) => [field, undefined]))
}
