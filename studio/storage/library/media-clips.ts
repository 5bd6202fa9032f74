import { CompositionsStore } from '@/document/core/compositions-store'
import { runHistoryCommand } from '@/document/core/history'
import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { clipSourceRange } from '@/document/core/new-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import type { MediaMetadata } from '../records'

/** After a relink the clips of a medium have to find its file again, and their reversed copies are outdated. */
export function forgetClipAddresses(mediaId: string): void {
  const { items, _updateItems } = ItemsStore.getState()
  const usesMedia = (item: TimelineItem) => item.mediaId === mediaId
  _updateItems(items.filter(usesMedia).map((item) => [item.id, withoutAddress(item)] as const))
  const { compositions, setCompositions } = CompositionsStore.getState()
  if (!compositions.some((composition) => composition.items.some(usesMedia))) return
  setCompositions(
    compositions.map((composition) => ({
      ...composition,
      items: composition.items.map((item) =>
        usesMedia(item) ? patchItem(item, withoutAddress(item)) : item,
      ),
    })),
  )
}

/** The clip with those of its link group that lost the same medium. */
export function getOrphanedRelinkTargetIds(itemId: string, mediaId: string): string[] {
  const { items, itemById } = ItemsStore.getState()
  const item = itemById.get(itemId)
  if (!item) return [itemId]
  const wanted = item.mediaId && item.mediaId !== mediaId ? item.mediaId : mediaId
  const ids = linkedGroupMembers(items, itemId)
    .filter((member) => member.mediaId === wanted)
    .map(({ id }) => id)
  return ids.length > 0 ? ids : [itemId]
}

/** Points clips at another medium, as one undo step. Answers the clips that exist. */
export function relinkClips(itemIds: readonly string[], media: MediaMetadata): string[] {
  const { itemById, _updateItems } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const clips = itemIds.map((id) => itemById.get(id)).filter((item) => item !== undefined)
  if (clips.length > 0) {
    runHistoryCommand('RELINK_CLIPS', () =>
      _updateItems(clips.map((clip) => [clip.id, relinkPatch(clip, media, fps)] as const)),
    )
  }
  return clips.map(({ id }) => id)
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
