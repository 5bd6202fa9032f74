/*
 * Settles which track new clips go to and what they would do to the clips already there. A target
 * is first resolved to a track of the wanted kind; the prepared edit is then checked as a whole
 * for open tracks, number of clips, length, ripple and links. Whatever passes comes back as a list
 * of affected and replaced clips. The items are read from the store at each call, so an answer
 * holds for that moment only.
 */
import type { MediaTrackTarget } from '@quobrix/agent-core/operations/placement'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import { trackKindOf } from '@/document/core/tracks'
import type { TimelineItem, Track, TrackKind } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import type { PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { insertRefusal } from '@/editing/clips/ripple'
import { refuseInvalid } from '../../core/errors'
import { refuseFor } from '../refusals'
import { LAST_FRAME, openMediaTracks } from '../structure/block-guards'
import { checkSourceBoundary, countTouchedTransitions } from '../structure/edit-impact'
import { addNamedTrack } from '../track-operations'

const MAX_AFFECTED = 400

/** The named track, or a new one of that name in the list that comes back. */
export function resolvePlacementTrack(
  target: MediaTrackTarget,
  kind: TrackKind,
  tracks: readonly Track[],
): { trackId: string; tracks: Track[]; isNew: boolean } {
  if (target.type === 'new') return { ...addNamedTrack(tracks, kind, target.name), isNew: true }
  const { items } = ItemsStore.getState()
  const track = openMediaTracks(tracks).get(target.trackId)
  // An unknown ID, a track that isn't open and one of another kind all end in the same refusal.
  if (!track || trackKindOf(track, items) !== kind) {
    return refuseInvalid(`Choose an unlocked ${kind} track, or a new one.`)
  }
  return { trackId: track.id, tracks: [...tracks], isNew: false }
}

/** What new clips would cut, move or replace; refuses what they may not. */
export function checkPlacementImpact(edit: PreparedSourceEdit): {
  affectedIds: string[]
  /** Replaced whole. */
  removedIds: string[]
  transitionCount: number
  trackIds: string[]
} {
  const { mode, items: added, tracks, rippleTrackIds = [], atFrame, durationFrames, maxFrame } = edit
  const trackIds = [...new Set([...added.map(({ trackId }) => trackId), ...rippleTrackIds])]
  const open = openMediaTracks(tracks)
  if (!trackIds.every((id) => open.has(id))) {
    refuseInvalid('A target or sync-locked track is missing or locked.')
  }
  const { items } = ItemsStore.getState()
  const end = atFrame + durationFrames
  // With a placement at frame 100 for 50 frames, a clip at 80–120 is reached in either mode. One
  // that starts at 200 is reached only by an insert, which moves later clips; one that ends at 100
  // is never reached.
  const isReached = (item: TimelineItem) =>
    trackIds.includes(item.trackId) && itemEnd(item) > atFrame && (mode === 'insert' || item.from < end)
  // An append counts as touching nothing, so its caller must have found free spans beforehand.
  const affected = mode === 'append' ? [] : items.filter(isReached)
  if (affected.length > MAX_AFFECTED) {
    refuseInvalid('This placement affects too many clips. Use a smaller edit or the manual editor.')
  }
  // An insert moves the furthest clip too: if that one ends at 900, inserting 60 frames gives 960.
  const lastEnd = mode === 'insert' ? Math.max(atFrame, ...affected.map(itemEnd)) + durationFrames : end
  if (lastEnd > (maxFrame ?? LAST_FRAME)) {
    refuseInvalid(
      'This insertion would push clips past the active composition or supported timeline duration.',
    )
  }
  if (mode === 'insert') refuseFor(insertRefusal(trackIds, atFrame, durationFrames))
  else checkLinkedReplaced(affected, new Set(trackIds))
  for (const clip of affected) {
    // An overwrite can cut a clip at both of its edges, the other modes only at the start.
    for (const frame of mode === 'overwrite' ? [atFrame, end] : [atFrame]) {
      checkSourceBoundary(clip, frame)
    }
  }
  // Clips that are only cut don't count: for 100–150, a clip at 110–140 is replaced, one at 80–120
  // merely affected.
  const isReplaced = (clip: TimelineItem) =>
    mode === 'overwrite' && clip.from >= atFrame && itemEnd(clip) <= end
  const affectedIds = affected.map(({ id }) => id)
  return {
    affectedIds,
    removedIds: affected.filter(isReplaced).map(({ id }) => id),
    transitionCount: countTouchedTransitions(new Set(affectedIds)),
    trackIds,
  }
}

/** Replaced pictures don't leave their linked sound behind. */
function checkLinkedReplaced(replaced: readonly TimelineItem[], trackIds: ReadonlySet<string>): void {
  if (!useTimelineStore.getState().linkedSelectionEnabled) return
  const { items } = ItemsStore.getState()
  // A group is complete if each member lies on a track of this edit or follows its clip anyway.
  const isComplete = ({ id }: TimelineItem) =>
    linkedGroupMembers(items, id).every((member) => trackIds.has(member.trackId) || followsItsClip(member))
  if (replaced.every(isComplete)) return
  refuseInvalid(
    'A clip that would be replaced is linked with one on another track. Place the new clip on a track above, place its sound there too, or unlink the clips first.',
  )
}
