/*
 * Changes the tracks of the timeline on behalf of their headers and menus. The writes go through
 * changeTracks, which runs them as a named history command, so one call makes one step. Functions
 * that need a result, such as the id of a new track, work out the tracks first and then hand over
 * the finished list.
 */
import { firstOf } from '@/base/known-entries'
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { removeItems } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import {
  DEFAULT_TRACK_HEIGHT,
  normalizeTrackGroups,
  renumberDefaultTrackNames,
  ungroupTracks,
} from '@/document/core/tracks'
import type { Track, TrackKind } from '@/document/records'
import { addOuterTrack } from '@/editing/clips/drop-tracks'
import { groupTracks } from '@/editing/clips/placement'
import { revealTrack } from '../viewport/reveal'

export const TRACK_HEIGHT = { min: 32, max: 240 } as const

/** Sound tracks fall silent, the others neither draw nor sound. */
export function isTrackDisabled(track: Track): boolean {
  return track.kind === 'audio' ? track.muted : !track.visible
}

export function toggleTrackDisabled(track: Track): void {
  const isDisabled = isTrackDisabled(track)
  // Muted and visible run in opposite directions: a muted sound track gets muted false, a hidden
  // picture track gets visible true.
  updateTrack(track.id, track.kind === 'audio' ? { muted: !isDisabled } : { visible: isDisabled })
}

export function updateTrack(trackId: string, patch: Partial<Omit<Track, 'id'>>): void {
  changeTracks('UPDATE_TRACK', (tracks) =>
    tracks.map((track) => (track.id === trackId ? { ...track, ...patch } : track)),
  )
}

export function resizeTrack(trackId: string, height: number = DEFAULT_TRACK_HEIGHT): void {
  // An unchanged height, such as a reset of a track that already has the default, makes no history
  // step.
  if (ItemsStore.getState().tracks.some((track) => track.id === trackId && track.height === height)) return
  updateTrack(trackId, { height })
}

/** Picture tracks grow upwards and sound tracks downwards. */
export function addTrack(kind: TrackKind): void {
  const { tracks, trackId } = addOuterTrack(ItemsStore.getState().tracks, kind)
  changeTracks('ADD_TRACK', () => tracks)
  // Comes after the write, when the new track is in the store.
  revealTrack(trackId)
}

/** With its clips, unless it is locked. */
export function removeTrack(trackId: string): void {
  if (isTrackLocked(trackId)) return
  const items = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
  // Clips and track go within one command, so a single undo can bring both back.
  changeTracks('REMOVE_TRACK', (tracks) => {
    removeItems(items.map((item) => item.id))
    return renumberDefaultTrackNames(normalizeTrackGroups(tracks.filter((track) => track.id !== trackId)))
  })
  // The active track must not name a row that is gone.
  if (SelectionStore.getState().activeTrackId === trackId) SelectionStore.getState().setActiveTrack(null)
}

/** Only tracks of one kind, and none that is a group itself. */
export function canGroupTracks(trackIds: readonly string[]): boolean {
  const members = ItemsStore.getState().tracks.filter((track) => trackIds.includes(track.id))
  // Every member is compared with the first one. No members at all also give true, since the test
  // then never runs.
  return members.every((track) => !track.isGroup && track.kind === firstOf(members).kind)
}

/** Answers the id of the group's row. */
export function groupChosenTracks(trackIds: readonly string[], name: string): string {
  const { tracks, groupId } = groupTracks(ItemsStore.getState().tracks, trackIds, name)
  changeTracks('GROUP_TRACKS', () => tracks)
  return groupId
}

export function ungroupTrack(groupId: string): void {
  changeTracks('UNGROUP_TRACKS', (tracks) => ungroupTracks(tracks, groupId))
}

function changeTracks(name: StepName, change: (tracks: Track[]) => Track[]): void {
  // The tracks are read before change runs and written after it, so whatever change itself wrote
  // to the store's tracks would be overwritten.
  runHistoryCommand(name, () => ItemsStore.getState().setTracks(change(ItemsStore.getState().tracks)))
}
