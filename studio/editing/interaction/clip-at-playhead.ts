/*
 * Answers which clips lie under the playhead and which track an edit without a selection should
 * use. Both read the stores at the moment of the call and look at visible tracks only, with the
 * lowest order in front.
 */
import { coversFrame } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { visibleTracks } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'

/** The selected ones come first, then from front to back. */
export function clipsAtPlayhead(): TimelineItem[] {
  const { itemsByTrackId, tracks } = ItemsStore.getState()
  const { selectedItemIdSet } = SelectionStore.getState()
  const { currentFrame } = PlaybackStore.getState()
  const clips = visibleTracks(tracks)
    .toSorted((a, b) => a.order - b.order)
    .flatMap((track) => itemsByTrackId.get(track.id) ?? [])
    .filter((item) => coversFrame(item, currentFrame))
  // The sort is stable, so clips that are alike in selection keep their order from front to back.
  return clips.toSorted((a, b) => Number(selectedItemIdSet.has(b.id)) - Number(selectedItemIdSet.has(a.id)))
}

/** Where edits without a selection go: the active track, else the footage below titles and overlays. */
export function findStoryTrackId(): string | undefined {
  const { itemsByTrackId, tracks } = ItemsStore.getState()
  const { activeTrackId } = SelectionStore.getState()
  const editable = visibleTracks(tracks)
    .filter(({ id }) => itemsByTrackId.has(id) && !isTrackLocked(id))
    .toSorted((a, b) => a.order - b.order)
  const active = editable.find(({ id }) => id === activeTrackId)
  // The list runs from front to back, so findLast takes the rearmost video track. Without one the
  // frontmost editable track serves, and with none at all the answer is undefined.
  return (active ?? editable.findLast(({ kind }) => kind === 'video') ?? editable[0])?.id
}
