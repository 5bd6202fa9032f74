/*
 * Turns a batch of track operations into a new list of tracks without storing it. Operations run
 * in order, each on the list that the one before it left, and a refusal at any step throws, so no
 * partial result gets out. Records that an operation leaves alone keep their identity, and the
 * final comparison depends on that to tell whether anything changed. Clips are only read: to name
 * groups, tell kinds of tracks apart and find out which tracks are empty.
 */
import type { TrackOperation, TrackPatch } from '@quobrix/agent-core/operations/tracks'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf } from '@/base/known-entries'
import {
  byOrder,
  createTrack,
  editableTrack,
  normalizeTrackGroups,
  trackKindOf,
  ungroupTracks,
} from '@/document/core/tracks'
import type { ItemType, TimelineItem, Track, TrackKind } from '@/document/records'
import { addOuterTrack } from '@/editing/clips/drop-tracks'
import { groupTracks } from '@/editing/clips/placement'
import { refuseInvalid } from '../core/errors'
import { refusingErrors } from './refusals'

/**
 * One clip of these types is enough for contentsName to call a group without audio tracks Video.
 */
const FOOTAGE: ReadonlySet<ItemType> = new Set(['video', 'image', 'composition'])

/** Works out the list of tracks after all operations, or refuses them all. What stays as it was keeps its record. */
export function applyTrackOperations(
  tracks: readonly Track[],
  items: readonly TimelineItem[],
  operations: readonly TrackOperation[],
): { tracks: Track[]; changed: boolean } {
  // Sorted as a copy, because the caller's list is readonly and the comparison at the end goes
  // position by position.
  const before = [...tracks].sort(byOrder)
  const edited = new Set<string>()
  let next = before
  for (const operation of operations) {
    const named = namedTrackIds(operation)
    // Tested before this operation's own ids are recorded, so an id given twice within one
    // operation is not caught here; removal and reordering look for that themselves. Unlocking V2
    // and then renaming it is refused, as the second operation names V2 again.
    if (named.some((id) => edited.has(id))) {
      refuseInvalid(
        'Edit each existing track only once per batch. Unlocking and later edits need separate requests.',
      )
    }
    // An update has its own lock rule because it is the way to unlock a track. For other
    // operations, each named track must be editable before the operation is applied.
    if (operation.type === 'update') checkTrackUpdate(next, operation.trackId, operation.patch)
    else for (const id of named) requireEditableTrack(next, id)
    for (const id of named) edited.add(id)
    next = applyOperation(next, items, operation)
  }
  const after = normalizeTrackGroups([...next]).sort(byOrder)
  // A changed or moved record differs from the one that was at its position. The lengths are
  // compared as well, because removing the last track leaves the remaining positions equal.
  const changed = after.length !== before.length || after.some((track, at) => track !== before[at])
  return { tracks: after, changed }
}

/** A picture track above all others or a sound track below them; a taken name gets a number. */
export function addNamedTrack(
  tracks: readonly Track[],
  kind: TrackKind,
  name?: string,
): { tracks: Track[]; trackId: string } {
  const added = addOuterTrack([...tracks], kind)
  if (name === undefined) return added
  // createTrack is called just for the name it works out, and the rest of its track is thrown
  // away. It gets the list from before the addition, so the name that addOuterTrack gave does not
  // count as taken.
  const rename = (track: Track) =>
    track.id === added.trackId
      ? { ...track, name: createTrack({ tracks, kind, order: track.order, name }).name }
      : track
  return { ...added, tracks: added.tracks.map(rename) }
}

/**
 * The first rule that fits names the group: one audio track makes it Audio even beside picture
 * tracks, and tracks without clips give Video. A subtitle and a text clip together give Graphics,
 * since Captions needs subtitles alone.
 */
function contentsName(
  tracks: readonly Track[],
  items: readonly TimelineItem[],
  trackIds: readonly string[],
): string {
  const held = items.filter(({ trackId }) => trackIds.includes(trackId))
  if (tracks.some(({ id, kind }) => kind === 'audio' && trackIds.includes(id))) return 'Audio'
  if (held.length === 0 || held.some(({ type }) => FOOTAGE.has(type))) return 'Video'
  return held.every(({ type }) => type === 'subtitle') ? 'Captions' : 'Graphics'
}

/**
 * An added track has no id that a request could name, so an add neither meets the lock checks nor
 * blocks later operations.
 */
function namedTrackIds(operation: TrackOperation): readonly string[] {
  if (operation.type === 'add') return []
  return 'trackIds' in operation ? operation.trackIds : [operation.trackId]
}

function applyOperation(tracks: Track[], items: readonly TimelineItem[], operation: TrackOperation): Track[] {
  switch (operation.type) {
    case 'add':
      return addNamedTrack(tracks, operation.kind, operation.name).tracks
    case 'update':
      return patchTrack(tracks, operation.trackId, trackFieldsOf(operation.patch))
    case 'remove_empty':
      return removeEmptyTracks(tracks, items, operation.trackIds)
    case 'reorder':
      return reorderTracks(tracks, items, operation.trackIds)
    case 'group': {
      const { trackIds, name = contentsName(tracks, items, operation.trackIds) } = operation
      return refusingErrors(() => groupTracks(tracks, trackIds, name).tracks)
    }
    case 'ungroup':
      return ungroupTracks(tracks, requireGroup(tracks, operation.trackId).id)
    case 'collapse':
    case 'expand': {
      // Collapsing a group that is collapsed already leaves its record as it is, so it does not
      // count as a change.
      const { id } = requireGroup(tracks, operation.trackId)
      return patchTrack(tracks, id, { isCollapsed: operation.type === 'collapse' })
    }
  }
}

function checkTrackUpdate(tracks: readonly Track[], trackId: string, patch: TrackPatch): void {
  // A field that is present but undefined counts as missing, so { name: undefined } is refused as
  // an empty patch.
  const fields = Object.entries(patch).filter(([, value]) => value !== undefined)
  if (fields.length === 0) refuseInvalid('Specify a track property to update.')
  const track = requireTrack(tracks, trackId)
  // This comes before the track's own lock, so a child of a locked group can be neither renamed
  // nor unlocked, whatever its own flag says.
  if (tracks.some((group) => group.id === track.parentTrackId && group.locked)) {
    refuseInvalid('The parent group is locked. Changing a child cannot clear the inherited lock.')
  }
  // On a locked track the patch must be exactly { locked: false }. Adding muted makes two fields
  // and is refused, and so is a rename by itself.
  if (track.locked && (fields.length > 1 || patch.locked !== false)) {
    refuseInvalid('A locked track only accepts an explicit unlock, separate from other changes.')
  }
  if (track.isGroup && (patch.syncLock !== undefined || patch.volumeDb !== undefined)) {
    refuseInvalid('Group gain and sync lock are not exposed; target a media lane.')
  }
}

/**
 * The patch's volumeDb is stored as the track's volume. It is compared with undefined, so 0 is
 * written too, while a patch without it does not touch the volume.
 */
function trackFieldsOf({ volumeDb, ...patch }: TrackPatch): Partial<Track> {
  return { ...patch, ...(volumeDb !== undefined && { volume: volumeDb }) }
}

/** The same list when the track is like that already. */
function patchTrack(tracks: Track[], trackId: string, patch: Partial<Track>): Track[] {
  const track = requireTrack(tracks, trackId)
  const fields = Object.keys(patch) as (keyof Track)[]
  const isSame = fields.every((field) => patch[field] === undefined || patch[field] === track[field])
  return isSame ? tracks : tracks.map((other) => (other === track ? { ...track, ...patch } : other))
}

function removeEmptyTracks(
  tracks: Track[],
  items: readonly TimelineItem[],
  trackIds: readonly string[],
): Track[] {
  const gone = new Set(trackIds)
  if (gone.size < trackIds.length) refuseInvalid('Choose each empty track only once.')
  if (items.some((item) => gone.has(item.trackId))) {
    refuseInvalid('Only empty tracks can be removed. Clips must be edited explicitly first.')
  }
  // A group may go only together with its children; one child that stays behind stops the removal.
  const isOrphaned = ({ id, parentTrackId }: Track) => !gone.has(id) && gone.has(parentTrackId ?? '')
  if (tracks.some(isOrphaned)) {
    refuseInvalid('A group still contains tracks. Include every empty child explicitly or leave the group.')
  }
  const left = tracks.filter(({ id }) => !gone.has(id))
  // A trial run: if tidying the groups would drop yet another track, this removal has left a group
  // empty. With a group whose only child is V3, removing V3 makes the trial list one shorter. The
  // list is returned untidied, as applyTrackOperations does that after the last operation.
  if (normalizeTrackGroups(left).length < left.length) {
    refuseInvalid('Removing the last child would also remove its group. Include that empty group explicitly.')
  }
  return left
}

/** The order numbers that the tracks have among them are handed out anew. */
function reorderTracks(
  tracks: Track[],
  items: readonly TimelineItem[],
  trackIds: readonly string[],
): Track[] {
  if (new Set(trackIds).size < trackIds.length) refuseInvalid('Track order must contain unique IDs.')
  const wanted = trackIds.map((id) => requireTrack(tracks, id))
  if (wanted.some((track) => track.isGroup)) refuseInvalid('Reorder media siblings, not group headers.')
  const kindAndParent = (track: Track) => `${trackKindOf(track, items)} ${track.parentTrackId ?? ''}`
  const siblings = tracks.filter(
    (track) => !track.isGroup && kindAndParent(track) === kindAndParent(firstOf(wanted)),
  )
  // The ids are unique by now, so equal lengths and membership together mean that the wanted
  // tracks are exactly the siblings in another order.
  if (siblings.length !== wanted.length || !wanted.every((track) => siblings.includes(track))) {
    refuseInvalid(
      'Provide every media sibling of one kind and parent in the desired order, without adding tracks from other groups.',
    )
  }
  // Reusing the siblings' own numbers leaves their places among other tracks alone. If A, B and C
  // hold 3, 7 and 8 and the wanted order is C, A, B, then C gets 3, A gets 7 and B gets 8.
  const orders = siblings.map(({ order }) => order).sort((a, b) => a - b)
  // Handing out two equal numbers would not settle which of the two tracks comes first.
  if (new Set(orders).size < orders.length) {
    refuseInvalid('These track order slots are ambiguous. Reorder them in the manual editor first.')
  }
  return tracks.map((track) => {
    // A track that is not being reordered has index -1, which reads undefined from the array and
    // so keeps its record. Finding tracks by identity works because wanted was taken from this
    // same list.
    const order = orders[wanted.indexOf(track)]
    return order === undefined || order === track.order ? track : { ...track, order }
  })
}

function requireGroup(tracks: readonly Track[], trackId: string): Track {
  const track = requireTrack(tracks, trackId)
  return track.isGroup
    ? track
    : refuseInvalid(`${quoteOutside(track.name)} is a track, not a group of tracks.`)
}

function requireTrack(tracks: readonly Track[], trackId: string): Track {
  return (
    tracks.find(({ id }) => id === trackId) ??
    refuseInvalid('A track no longer exists. Read the track list for current IDs.')
  )
}

function requireEditableTrack(tracks: readonly Track[], trackId: string): Track {
  return refusingErrors(() => editableTrack(tracks, trackId))
}
