/*
 * Adds and moves tracks, and checks or finds the track that an item is to be placed on. Every
 * change goes through one history command that replaces the whole track list in the items store,
 * while the checks only read that store and throw messages that tell the caller how to go on. A
 * track's place is its order number, so moving one means renumbering the list. Nothing is written
 * until the new list is complete, so a failed check leaves the tracks as they were.
 */
import { runHistoryCommand } from '@/document/core/history'
import { firstOverlap } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { trackKindOf } from '@/document/core/tracks'
import type { TimelineItem, Track, TrackKind } from '@/document/records'
import { acceptsItemType, editableTracks } from '@/editing/clips/placement'
import { addNamedTrack } from '@/executor/edits/track-operations'
import type { EditOf } from './edit-of'

type Side = 'above' | 'below'

interface TrackNeighbour {
  trackId: string
  where: Side
}

export function addTrack({ kind = 'video', name, above, below, order }: EditOf<'addTrack'>): object {
  const { tracks } = ItemsStore.getState()
  const { trackId, ...added } = addNamedTrack(tracks, kind, name)
  // An explicit order is set first; if a neighbour is named too, the placement below renumbers the
  // tracks and the neighbour decides.
  const next = added.tracks.map((track) =>
    track.id === trackId && order !== undefined ? { ...track, order } : track,
  )
  const neighbour = neighbourOf({ above, below })
  setTracks('ADD_TRACK', neighbour ? placeTrackNextTo(next, trackId, neighbour) : next, trackId)
  return { trackId, name: next.find((track) => track.id === trackId)!.name }
}

export function moveTrack({ trackId, above, below }: EditOf<'moveTrack'>): object {
  const { tracks } = ItemsStore.getState()
  const neighbour = neighbourOf({ above, below })
  if (!neighbour) throw new Error('moveTrack: name the track that it goes above or below.')
  // Checked here because placeTrackNextTo takes for granted that the moving track is in the list.
  if (!tracks.some((track) => track.id === trackId)) throw unknownTrack('trackId', trackId)
  setTracks('MOVE_TRACK', placeTrackNextTo(tracks, trackId, neighbour), trackId)
  return { trackId }
}

/** The track that an edit places items on. */
function requireItemTrack(trackId: string, field = 'trackId'): Track {
  const track = ItemsStore.getState().tracks.find((entry) => entry.id === trackId)
  if (!track) {
    const fix = `Add one in the same apply with {"op": "addTrack", "kind": "video", "callerId": "bg"} (above or below a track, "below": "<track id>") and refer to it as {"$ref": "bg#/trackId"}.`
    throw new Error(`${unknownTrack(field, trackId).message} ${fix}`)
  }
  // Groups and locked tracks do exist, so they get messages of their own instead of the list of
  // tracks.
  if (track.isGroup) throw new Error(`${field}: track "${trackId}" is a group and cannot contain items`)
  if (isTrackLocked(trackId)) throw new Error(`${field}: track "${track.name}" is locked. Unlock it first.`)
  return track
}

export function requireTrackFor({ type }: Pick<TimelineItem, 'type'>, trackId: string): void {
  const track = requireItemTrack(trackId)
  // The items go along because whether a track takes a type can depend on what it already holds.
  if (acceptsItemType(track, ItemsStore.getState().items, type)) return
  throw new Error(`trackId: track "${track.name}" takes no ${type} layer.`)
}

/** Only one item at a time lies on a track: the next load would move the later one. */
export function requireFreeSpan(
  trackId: string,
  from: number,
  durationInFrames: number,
  ownId?: string,
): void {
  const onTrack = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
  // An item that is moved or resized would otherwise collide with its own old span; a new item
  // passes no ownId.
  const others = onTrack.filter((item) => item.id !== ownId)
  // The end is the frame after the last: 60 frames from 30 give the span 30 to 90.
  const taken = firstOverlap(others, from, from + durationInFrames)
  if (!taken) return
  const span = `frames ${taken.from} to ${taken.from + taken.durationInFrames}`
  throw new Error(
    `Track "${trackId}" already holds "${taken.id}" at ${span}. Choose other frames or another track.`,
  )
}

/** The outermost track of the kind when it is free at these frames, else a new one beyond it. */
export function provideFreeTrack(kind: TrackKind, from: number, durationInFrames: number): string {
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  const ofKind = editableTracks(tracks).filter((track) => track.kind === kind)
  // Video takes the first of its kind and other kinds the last, so the two grow away from each
  // other.
  const outermost = kind === 'video' ? ofKind.at(0) : ofKind.at(-1)
  const end = from + durationInFrames
  // Only this one track is tried. If it is taken, a new one is added even where an inner track has
  // room.
  if (outermost && !firstOverlap(itemsByTrackId.get(outermost.id) ?? [], from, end)) return outermost.id
  const added = addNamedTrack(tracks, kind)
  setTracks('ADD_TRACK', added.tracks, added.trackId)
  return added.trackId
}

/** Moves a track beside another of its kind and group; a higher one draws in front. */
function placeTrackNextTo(
  tracks: readonly Track[],
  trackId: string,
  { trackId: targetId, where }: TrackNeighbour,
): Track[] {
  if (trackId === targetId) throw new Error('A track cannot go next to itself')
  const { items } = ItemsStore.getState()
  const moving = tracks.find((track) => track.id === trackId)!
  const target = tracks.find((track) => track.id === targetId && !track.isGroup)
  if (!target) throw unknownTrack(where, targetId)

  const kind = trackKindOf(moving, items)
  const inOrder = tracks.toSorted((a, b) => a.order - b.order)
  // A track trades places only with tracks of its own kind under the same parent. Groups are left
  // out.
  const candidates = inOrder.filter(
    (track) =>
      !track.isGroup && track.parentTrackId === moving.parentTrackId && trackKindOf(track, items) === kind,
  )
  if (!candidates.includes(target)) {
    const names = candidates.map((track) => track.name).join(', ')
    throw new Error(
      `${where}: "${target.name}" is not ${kind === 'audio' ? 'an audio' : 'a video'} track in the same group as "${moving.name}"; a track moves among its own kind (${names}).`,
    )
  }
  // The moving track is taken out before the target's index is looked up, so the index is right
  // whichever side it came from.
  const others = candidates.filter((track) => track !== moving)
  const place = others.indexOf(target) + (where === 'below' ? 1 : 0)
  const sequence = others.toSpliced(place, 0, moving).values()
  // Only the slots of the candidates are refilled; all other tracks keep their position. With V1,
  // A1, V2, V3 and V3 going above V1, the candidates become V3, V1, V2 and the list V3, A1, V1,
  // V2. Orders are then numbered from 0, and a track whose number is unchanged stays the same
  // object.
  return inOrder
    .map((track) => (candidates.includes(track) ? sequence.next().value! : track))
    .map((track, order) => (track.order === order ? track : { ...track, order }))
}

function neighbourOf({ above, below }: Partial<Record<Side, string>>): TrackNeighbour | null {
  // If both sides are given, above wins and below is ignored.
  if (above !== undefined) return { trackId: above, where: 'above' }
  return below === undefined ? null : { trackId: below, where: 'below' }
}

function setTracks(name: string, tracks: Track[], trackId: string): void {
  // Running as a named command puts the change into the history as one step.
  runHistoryCommand(name, () => ItemsStore.getState().setTracks(tracks), { trackId })
}

function unknownTrack(field: string, trackId: string): Error {
  const { tracks, items } = ItemsStore.getState()
  // The message lists every track with its id and kind, so the caller can correct the id without
  // another request.
  const names = tracks.map((track) => `${track.name} (${track.id}, ${trackKindOf(track, items)})`)
  return new Error(`${field}: track "${trackId}" does not exist. Tracks: ${names.join(', ') || 'none'}.`)
}
