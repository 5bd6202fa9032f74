import { newId } from '@/base/ids'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import {
  byOrder,
  createTrack,
  normalizeTrackGroups,
  resolveTracks,
  trackKindOf,
} from '@/document/core/tracks'
import type { ItemType, TimelineItem, Track, TrackKind } from '@/document/records'

const LONGEST_GROUP_NAME = 100

export function kindOfItemType(itemType: ItemType): TrackKind {
  return itemType === 'audio' ? 'audio' : 'video'
}

export function acceptsItemType(track: Track, items: readonly TimelineItem[], itemType: ItemType): boolean {
  return !track.isGroup && trackKindOf(track, items) === kindOfItemType(itemType)
}

/** Whether the track follows ripple edits of other tracks. */
export function isSyncLocked(track: Track): boolean {
  return track.syncLock && !track.isGroup
}

/** In order from the top, the members of groups in the place of their group's row. */
export function mediaTracks(tracks: readonly Track[]): Track[] {
  const groups = new Set(tracks.filter((track) => track.isGroup).map((track) => track.id))
  const inOrder = [...tracks].sort(byOrder)
  return inOrder.flatMap((track) => {
    if (track.isGroup) return inOrder.filter((member) => member.parentTrackId === track.id)
    return track.parentTrackId && groups.has(track.parentTrackId) ? [] : [track]
  })
}

/** The nearest unlocked track of the kind on that side. */
export function nearestTrackOfKind(
  tracks: readonly Track[],
  reference: Track,
  kind: TrackKind,
  direction: 'above' | 'below',
): Track | undefined {
  const candidates = editableTracks(tracks).filter((track) => track.kind === kind)
  return direction === 'above'
    ? candidates.findLast((track) => track.order < reference.order)
    : candidates.find((track) => track.order > reference.order)
}

/** The preferred track, else the nearest one that takes the type; without a preferred one the top-most. */
export function chooseTrackForItem({
  tracks,
  items,
  itemType,
  preferredTrackId,
  includeLocked = false,
  includeHidden = true,
  allowPreferredTrackFallback = true,
}: {
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  itemType: ItemType
  preferredTrackId?: string
  includeLocked?: boolean
  includeHidden?: boolean
  allowPreferredTrackFallback?: boolean
}): Track | null {
  const eligible = (includeLocked ? [...tracks].sort(byOrder) : editableTracks(tracks)).filter(
    (track) => !track.isGroup && (includeHidden || track.visible !== false),
  )
  const compatible = eligible.filter((track) => acceptsItemType(track, items, itemType))
  const preferred = eligible.find((track) => track.id === preferredTrackId)
  if (!preferred) return compatible[0] ?? null
  if (compatible.includes(preferred)) return preferred
  if (!allowPreferredTrackFallback) return null
  const distance = (track: Track) => Math.abs(track.order - preferred.order)
  const byNearness = compatible.toSorted(
    (a, b) => distance(a) - distance(b) || (itemType === 'audio' ? b.order - a.order : a.order - b.order),
  )
  return byNearness[0] ?? null
}

/** A track where the item may start at the frame, else the first place that is free. */
export function chooseTrackForPlacement({
  tracks,
  items,
  activeTrackId,
  proposedFrame,
  durationInFrames,
  itemType,
}: {
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  activeTrackId?: string
  proposedFrame: number
  durationInFrames: number
  itemType: ItemType
}): { trackId: string; from: number; preservedTime: boolean } | null {
  const targeted =
    activeTrackId === undefined
      ? null
      : chooseTrackForItem({ tracks, items, itemType, preferredTrackId: activeTrackId })
  const compatible = editableTracks(tracks).filter((track) => acceptsItemType(track, items, itemType))
  const places = compatible
    .sort((a, b) => Number(b.id === targeted?.id) - Number(a.id === targeted?.id))
    .map((track) => {
      const from = findFreeStart(proposedFrame, durationInFrames, track.id, items)
      return { trackId: track.id, from, preservedTime: from === proposedFrame }
    })
  return places.find((place) => place.preservedTime) ?? places[0] ?? null
}

/** Where media go at a frame: footage on the main track, pictures above what is there; undefined asks for a new one. */
export function findTrackForMedia(
  itemType: ItemType,
  from: number,
  durationInFrames: number,
): Track | undefined {
  const { tracks, items } = ItemsStore.getState()
  const { activeTrackId } = SelectionStore.getState()
  if (itemType === 'audio') {
    const place = chooseTrackForPlacement({
      tracks,
      items,
      activeTrackId: activeTrackId ?? undefined,
      proposedFrame: from,
      durationInFrames,
      itemType,
    })
    return place?.preservedTime ? tracks.find(({ id }) => id === place.trackId) : undefined
  }
  const main = itemType === 'video' ? findFootageTrack(activeTrackId) : undefined
  if (main && findFreeStart(from, durationInFrames, main.id, items) === from) return main
  const free = freeTracksOnTop(tracks, from, durationInFrames)
  return free.find(({ id }) => id === activeTrackId) ?? free.at(-1)
}

/** Where footage goes: the active track if it is one for footage, else the main one, which lies below all others. */
export function findFootageTrack(activeTrackId: string | null): Track | undefined {
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  const pictureTracks = editableTracks(tracks).filter((track) => track.kind === 'video')
  const holdsFootage = ({ id }: Track) => itemsByTrackId.get(id)?.some(({ type }) => type === 'video')
  const active = pictureTracks.find(({ id }) => id === activeTrackId)
  const isForFootage = active && (holdsFootage(active) || !itemsByTrackId.has(active.id))
  return isForFootage ? active : (pictureTracks.findLast(holdsFootage) ?? pictureTracks.at(-1))
}

/** The tracks on which a picture would lie above all that shows meanwhile, from the top. */
export function freeTracksOnTop(tracks: readonly Track[], from: number, durationInFrames: number): Track[] {
  const { itemsByTrackId } = ItemsStore.getState()
  const isFree = ({ id }: Track) =>
    !(itemsByTrackId.get(id) ?? []).some(
      (item) => itemEnd(item) > from && item.from < from + durationInFrames,
    )
  const pictureTracks = mediaTracks(tracks).filter((track) => track.kind === 'video')
  const covering = pictureTracks.findIndex((track) => !isFree(track))
  const free = new Set(covering < 0 ? pictureTracks : pictureTracks.slice(0, covering))
  return editableTracks(tracks).filter((track) => free.has(track))
}

/**
 * Where a new layer goes at the playhead, above all that shows there: the active track when nothing follows on it, else
 * the top-most picture track when it is free for that long, else a new one. `tracks` may hold that new one.
 */
export function findFreeTrack(
  tracks: Track[],
  durationInFrames: number,
  activeTrackId?: string | null,
): { trackId: string; tracks: Track[] } {
  const { itemsByTrackId } = ItemsStore.getState()
  const { currentFrame } = PlaybackStore.getState()
  const free = freeTracksOnTop(tracks, currentFrame, durationInFrames)
  const isLast = ({ id }: Track) =>
    (itemsByTrackId.get(id) ?? []).every((item) => itemEnd(item) <= currentFrame)
  const active = free.find((track) => track.id === activeTrackId)
  if (active && isLast(active)) return { trackId: active.id, tracks }
  const top = tracks.reduce((order, track) => Math.min(order, track.order), 1)
  const highest = free[0]
  if (highest?.order === top) return { trackId: highest.id, tracks }
  const track = createTrack({ tracks, kind: 'video', order: top - 1 })
  return { trackId: track.id, tracks: [track, ...tracks] }
}

/** The first free start at or after the frame. */
export function findFreeStart(
  frame: number,
  durationInFrames: number,
  trackId: string,
  items: readonly Pick<TimelineItem, 'trackId' | 'from' | 'durationInFrames'>[],
): number {
  let start = Math.max(0, Math.round(frame))
  const onTrack = items.filter((item) => item.trackId === trackId).sort((a, b) => a.from - b.from)
  for (const item of onTrack) {
    if (item.from < start + durationInFrames && itemEnd(item) > start) start = itemEnd(item)
  }
  return start
}

/** New items, each at the first free start of its track; those that fit keep their record. */
export function placeWithoutOverlap(newItems: readonly TimelineItem[]): TimelineItem[] {
  const occupied = [...ItemsStore.getState().items]
  const placed = new Map<TimelineItem, TimelineItem>()
  for (const item of newItems.toSorted((a, b) => a.from - b.from)) {
    const from = findFreeStart(item.from, item.durationInFrames, item.trackId, occupied)
    const next = from === item.from ? item : { ...item, from }
    placed.set(item, next)
    occupied.push(next)
  }
  return newItems.map((item) => placed.get(item) ?? item)
}

/** Refuses in English, for agents: the interface offers only what can be grouped. */
export function groupTracks(
  tracks: readonly Track[],
  trackIds: readonly string[],
  name: string,
  groupId = `track-group-${newId()}`,
): { tracks: Track[]; groupId: string } {
  const members = trackIds.flatMap((id) => tracks.find((track) => track.id === id) ?? [])
  const [first, ...others] = members.toSorted(byOrder)
  const title = name.trim()
  if (new Set(trackIds).size < trackIds.length) throw new Error('Name each track once.')
  if (members.length < trackIds.length) {
    throw new Error('A track no longer exists. Read the track list for current IDs.')
  }
  if (!first) throw new Error('Choose at least one track to group.')
  if (members.some((track) => track.isGroup)) throw new Error('Groups do not nest: choose media tracks.')
  if (others.some((track) => track.kind !== first.kind)) {
    throw new Error('A group holds tracks of one kind: picture tracks or sound tracks, not both.')
  }
  if (!title) throw new Error('A group needs a name.')
  const group: Track = {
    ...createTrack({ tracks, kind: first.kind, order: first.order, height: first.height }),
    id: groupId,
    name: title.slice(0, LONGEST_GROUP_NAME),
    isGroup: true,
    isCollapsed: false,
  }
  const grouped = tracks.map((track) =>
    members.includes(track) ? { ...track, parentTrackId: groupId } : track,
  )
  return { tracks: normalizeTrackGroups([...grouped, group]), groupId }
}

/** From the top, without locked tracks and group rows. */
export function editableTracks(tracks: readonly Track[]): Track[] {
  const locked = new Set(
    resolveTracks(tracks)
      .filter((track) => track.locked)
      .map((track) => track.id),
  )
  return tracks.filter((track) => !track.isGroup && !locked.has(track.id)).sort(byOrder)
}
