/*
 * Adds and reorders tracks in the items store, and settles which track an item may go on. A change
 * reads the current list, builds a new one and hands it to setTracks, which stores it as a history
 * command. When a neighbour is named, placeTrack works out the new order between those two steps.
 * Unknown ids throw while the list is still being built, so a refused edit leaves the store as it
 * was.
 */
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { firstOverlap } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { byOrder, trackKindOf } from '@/document/core/tracks'
import type { Track, TrackKind } from '@/document/records'
import { editableTracks } from '@/editing/clips/placement'
import { addNamedTrack } from '@/executor/edits/track-operations'
import type { EditOf } from '../lib/contract'

interface Neighbours {
  above?: string
  below?: string
}

/**
 * The new track and its place are stored by one command. A given order lasts only when no
 * neighbour is named: with above or below, placeTrack sorts by it first and then renumbers the
 * whole list.
 */
export function addTrack({ kind = 'video', name, order, ...beside }: EditOf<'addTrack'>): object {
  const { trackId, tracks } = addNamedTrack(ItemsStore.getState().tracks, kind, name)
  const added = tracks.find(({ id }) => id === trackId)!
  const placed = order === undefined ? tracks : tracks.with(tracks.indexOf(added), { ...added, order })
  setTracks('ADD_TRACK', placeTrack(placed, trackId, beside), trackId)
  return { trackId, name: added.name }
}

/**
 * The id is checked here because placeTrack looks the moving track up with a non-null assertion
 * and would fail there without a readable message.
 */
export function moveTrack({ trackId, above, below }: EditOf<'moveTrack'>): object {
  const { tracks } = ItemsStore.getState()
  if (!above && !below) throw new Error('moveTrack: name the track that it goes above or below.')
  if (!tracks.some(({ id }) => id === trackId)) throw unknownTrack('trackId', trackId)
  setTracks('MOVE_TRACK', placeTrack(tracks, trackId, { above, below }), trackId)
  return { trackId }
}

/** Refuses a track that no edit can place items on. */
export function requireItemTrack(trackId: string): void {
  const track = ItemsStore.getState().tracks.find(({ id }) => id === trackId)
  if (track?.isGroup) throw new Error(`trackId: track "${trackId}" is a group and cannot contain items`)
  if (track) return
  const fix = `Add one in the same apply with {"op": "addTrack", "kind": "video", "callerId": "bg"} (above or below a track, "below": "<track id>") and refer to it as {"$ref": "bg#/trackId"}.`
  throw new Error(`${unknownTrack('trackId', trackId).message} ${fix}`)
}

/** The outermost track of the kind when it is free at these frames, else a new one beyond it. */
export function provideFreeTrack(kind: TrackKind, from: number, durationInFrames: number): string {
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  const ofKind = editableTracks(tracks).filter((track) => track.kind === kind)
  const outermost = kind === 'video' ? ofKind.at(0) : ofKind.at(-1)
  const end = from + durationInFrames
  if (outermost && !firstOverlap(itemsByTrackId.get(outermost.id) ?? [], from, end)) return outermost.id
  const added = addNamedTrack(tracks, kind)
  setTracks('ADD_TRACK', added.tracks, added.trackId)
  return added.trackId
}

/** Beside another track of its kind and group; a higher one draws in front. */
function placeTrack(tracks: Track[], trackId: string, { above, below }: Neighbours): Track[] {
  // If both neighbours are given, above wins and below is ignored.
  const targetId = above ?? below
  if (targetId === undefined) return tracks
  if (trackId === targetId) throw new Error('A track cannot go next to itself')
  const where = above === undefined ? 'below' : 'above'
  const { items } = ItemsStore.getState()
  const moving = tracks.find(({ id }) => id === trackId)!
  const target = tracks.find(({ id, isGroup }) => id === targetId && !isGroup)
  if (!target) throw unknownTrack(where, targetId)

  const kind = trackKindOf(moving, items)
  const inOrder = tracks.toSorted(byOrder)
  const siblings = inOrder.filter(
    (track) =>
      !track.isGroup && track.parentTrackId === moving.parentTrackId && trackKindOf(track, items) === kind,
  )
  if (!siblings.includes(target)) {
    const names = siblings.map(({ name }) => name).join(', ')
    throw new Error(
      `${where}: "${target.name}" is not ${kind === 'audio' ? 'an audio' : 'a video'} track in the same group as "${moving.name}"; a track moves among its own kind (${names}).`,
    )
  }
  const others = siblings.filter((track) => track !== moving)
  // The index is taken in the list without the moving track, so it needs no correction for the gap
  // that the track leaves behind.
  const place = others.indexOf(target) + (where === 'below' ? 1 : 0)
  const sequence = others.toSpliced(place, 0, moving).values()
  return inOrder.map((track, order) => ({
    ...(siblings.includes(track) ? sequence.next().value! : track),
    order,
  }))
}

function setTracks(name: StepName, tracks: Track[], trackId: string): void {
  runHistoryCommand(name, () => ItemsStore.getState().setTracks(tracks), { trackId })
}

/**
 * Returns the error instead of throwing it, so that requireItemTrack can extend its message with a
 * hint.
 */
function unknownTrack(field: string, trackId: string): Error {
  const { tracks, items } = ItemsStore.getState()
  const names = tracks.map((track) => `${track.name} (${track.id}, ${trackKindOf(track, items)})`)
  return new Error(`${field}: track "${trackId}" does not exist. Tracks: ${names.join(', ') || 'none'}.`)
}
