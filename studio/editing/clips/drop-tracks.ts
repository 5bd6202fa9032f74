/*
 * Picks the tracks that dropped or dragged clips go to and makes those that are lacking. A lower
 * order means higher up, so picture tracks are added at the small end and sound tracks at the
 * large end. The given lists are never changed: a choice carries its own track list, and the next
 * step has to continue from that list, or the chosen id may name a track that isn't in it. Pairs
 * of picture and sound are matched by track number, while other dragged clips are moved as a block
 * that keeps its spacing where possible.
 */
import { endsOf } from '@/base/known-entries'
import { createTrack, renumberDefaultTrackNames } from '@/document/core/tracks'
import type { ItemType, Track, TrackKind } from '@/document/records'
import { idsOf } from './item-ids'
import { editableTracks, kindOfItemType, nearestTrackOfKind } from './placement'

export interface DraggedItem {
  id: string
  type: ItemType
  initialTrackId: string
}

export interface DragTrackPlan {
  tracks: Track[]
  /** By item id. */
  trackAssignments: ReadonlyMap<string, string>
}

export interface PairedTracks {
  tracks: Track[]
  videoTrackId: string
  audioTrackId: string
}

/**
 * The id belongs to this list; when a track was made, the list passed in doesn't contain it.
 */
interface TrackChoice {
  tracks: Track[]
  trackId: string
}

/** The number that pairs V2 with A2. */
const TRACK_NUMBER = /^[VA](\d+)$/

/** The dragged-over track, else the nearest of the kind in that direction, else a new one beside it. */
export function trackForDraggedKind(
  tracks: Track[],
  target: Track,
  kind: TrackKind,
  direction: 'above' | 'below',
): TrackChoice {
  const isFree = editableTracks(tracks).includes(target)
  // A target of the right kind that can't be edited falls through to the nearest one.
  if (isFree && target.kind === kind) return { tracks, trackId: target.id }
  const nearest = nearestTrackOfKind(tracks, target, kind, direction)
  return nearest ? { tracks, trackId: nearest.id } : addTrackBeside(tracks, target, kind, direction)
}

export function addTrackBeside(
  tracks: Track[],
  target: Track,
  kind: TrackKind,
  direction: 'above' | 'below',
  height = target.height,
): TrackChoice {
  const orders = tracks.map((track) => track.order)
  // The order of the closest neighbour on that side, but at most 2 away, so the midpoint lies
  // between the two, or 1 off at the edge. Above order 2 with a neighbour at 1 this gives 1.5;
  // without a neighbour it gives 1.
  const next =
    direction === 'above'
      ? Math.max(target.order - 2, ...orders.filter((order) => order < target.order))
      : Math.min(target.order + 2, ...orders.filter((order) => order > target.order))
  return addTrack(tracks, kind, (target.order + next) / 2, height)
}

/** Picture tracks grow upwards and sound tracks downwards. */
export function addOuterTrack(tracks: Track[], kind: TrackKind, height?: number): TrackChoice {
  // Counts tracks of both kinds, so the new one lies outside all of them. Orders 0 to 4 give -1
  // for picture and 5 for sound; an empty timeline gives 0 for either.
  const orders = tracks.map((track) => track.order)
  return addTrack(
    tracks,
    kind,
    kind === 'video' ? Math.min(1, ...orders) - 1 : Math.max(-1, ...orders) + 1,
    height,
  )
}

/** The i-th source goes to the i-th target; sound tracks are matched from the lowest up. */
export function assignTracksByIndex(
  sourceTrackIds: readonly string[],
  targetTracks: readonly Track[],
  zone: TrackKind,
): Map<string, string> {
  // Skips the upper sound tracks when there are more targets than sources: one source and two
  // targets give offset 1, the lower track.
  const offset = zone === 'audio' ? Math.max(0, targetTracks.length - sourceTrackIds.length) : 0
  // Takes the sources for which no target is left. Without targets it is undefined and the map
  // stays empty.
  const beyond = zone === 'audio' ? targetTracks[0] : targetTracks.at(-1)
  return new Map(
    sourceTrackIds.flatMap((id, at) => {
      const target = targetTracks[at + offset] ?? beyond
      return target ? [[id, target.id]] : []
    }),
  )
}

/** For clips that are dragged into the area where new tracks are made; they keep their distances. */
export function planDraggedTrackAssignments({
  tracks,
  draggedItems,
  zone,
  preferredTrackHeight,
}: {
  tracks: Track[]
  draggedItems: readonly DraggedItem[]
  zone: TrackKind
  preferredTrackHeight?: number
}): DragTrackPlan | null {
  // All clips must fit the zone; a single one of the other kind cancels the whole plan.
  if (draggedItems.length === 0 || draggedItems.some((item) => kindOfItemType(item.type) !== zone))
    return null
  const sourceIds = [...new Set(draggedItems.map((item) => item.initialTrackId))]
  const present = ofKind(tracks, zone)
  let next = tracks
  // Makes at least one track, and more if the clips come from more tracks than the zone has. Two
  // source tracks and three present ones still give one new track.
  for (let made = 0; made < Math.max(1, sourceIds.length - present.length); made++) {
    next = addOuterTrack(next, zone, preferredTrackHeight).tracks
  }
  const targets = ofKind(next, zone)
  // There is at least one target, as the loop above has just made one.
  const [top, lowest] = endsOf(targets)
  const fallback = zone === 'video' ? top : lowest
  const targetOf = assignKeepingDistance(sourceIds, present, targets, zone)
  // Distances can only be kept when every source track is among those present; otherwise the
  // sources are matched by position, sorted from the top down.
  const assigned =
    targetOf.size > 0 ? targetOf : assignTracksByIndex(inOrder(sourceIds, tracks), targets, zone)
  return {
    tracks: next,
    trackAssignments: new Map(
      draggedItems.map((item) => [item.id, assigned.get(item.initialTrackId) ?? fallback.id]),
    ),
  }
}

/** The picture and the sound track for a linked pair that is dragged over a track. */
export function resolveDropTracks({
  tracks,
  hoveredTrackId,
  zone,
  createNew = false,
  preferredTrackHeight,
}: {
  tracks: Track[]
  hoveredTrackId: string
  zone: TrackKind
  createNew?: boolean
  preferredTrackHeight?: number
}): PairedTracks | null {
  const hovered = tracks.find((track) => track.id === hoveredTrackId)
  if (!hovered) return null
  if (createNew) {
    const video = addOuterTrack(tracks, 'video', preferredTrackHeight)
    // Builds on the list that already holds the new picture track, so the result contains both.
    const audio = addOuterTrack(video.tracks, 'audio', preferredTrackHeight)
    return { tracks: audio.tracks, videoTrackId: video.trackId, audioTrackId: audio.trackId }
  }
  // Settles the track of the zone's own kind first. Over a track of the other kind, or one that
  // can't be edited, it is looked up by number like a partner.
  const own =
    hovered.kind === zone && editableTracks(tracks).includes(hovered)
      ? { tracks, trackId: hovered.id }
      : counterpartTrack(tracks, hovered, zone, preferredTrackHeight)
  const ownTrack = own.tracks.find((track) => track.id === own.trackId)!
  const otherKind = zone === 'video' ? 'audio' : 'video'
  // Starts from own.tracks, so that other.tracks holds any track made in either step. Over V3
  // without an A3, the first step keeps V3 and the second makes a sound track.
  const other = counterpartTrack(own.tracks, ownTrack, otherKind, preferredTrackHeight)
  const [video, audio] = zone === 'video' ? [own, other] : [other, own]
  return { tracks: other.tracks, videoTrackId: video.trackId, audioTrackId: audio.trackId }
}

/** The track of the kind with the same number, else at the same place within its kind; made where it lacks. */
function counterpartTrack(tracks: Track[], track: Track, kind: TrackKind, height?: number): TrackChoice {
  const number = TRACK_NUMBER.exec(track.name)?.[1]
  const candidates = ofKind(tracks, kind)
  // A track with a name of its own has no number, so its position counts: the third picture track
  // pairs with the third sound track.
  const found =
    number === undefined
      ? candidates[ofKind(tracks, track.kind).indexOf(track)]
      : candidates.find((entry) => TRACK_NUMBER.exec(entry.name)?.[1] === number)
  // A match that can't be edited is treated like a missing one and leads to a new outer track.
  const isFree = found && editableTracks(tracks).includes(found)
  return isFree ? { tracks, trackId: found.id } : addOuterTrack(tracks, kind, height)
}

function assignKeepingDistance(
  sourceIds: readonly string[],
  present: readonly Track[],
  targets: readonly Track[],
  zone: TrackKind,
): Map<string, string> {
  const places = sourceIds.map((id) => present.findIndex((track) => track.id === id))
  if (places.includes(-1)) return new Map()
  // Moves the block to the outer edge: the topmost picture source to the first target, the lowest
  // sound source to the last. Picture sources at places 1 and 2 get offset -1 and land on 0 and 1.
  const offset = zone === 'video' ? -Math.min(...places) : targets.length - 1 - Math.max(...places)
  return new Map(
    sourceIds.flatMap((id, at) => {
      const target = targets[places[at]! + offset]
      return target ? [[id, target.id]] : []
    }),
  )
}

function inOrder(trackIds: readonly string[], tracks: readonly Track[]): readonly string[] {
  const present = tracks.filter((track) => trackIds.includes(track.id)).sort((a, b) => a.order - b.order)
  // Ids without a track are left out; if none has one, the given order stands.
  return present.length > 0 ? idsOf(present) : trackIds
}

function ofKind(tracks: readonly Track[], kind: TrackKind): Track[] {
  // The filter makes a new array, so sorting leaves the caller's list alone.
  return tracks.filter((track) => !track.isGroup && track.kind === kind).sort((a, b) => a.order - b.order)
}

function addTrack(tracks: Track[], kind: TrackKind, order: number, height?: number): TrackChoice {
  const track = createTrack({ tracks, kind, order, height })
  // The new track goes to the end of the array whatever its order, so position on screen must be
  // read from order. Names are renumbered over the whole list; hold on to ids instead.
  return { tracks: renumberDefaultTrackNames([...tracks, track]), trackId: track.id }
}
