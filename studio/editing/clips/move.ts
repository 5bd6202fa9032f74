/*
 * Moves, reorders and copies clips, each as one history command. Single moves work out how far a
 * clip and its linked companions can go; list moves take their places as given and check only
 * locks. The moves share applyMoves, which writes the items first and then brings transitions onto
 * the new track. Checks come before the command, so a refused edit leaves no undo step.
 */
import { runHistoryCommand } from '@/document/core/history'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, Track } from '@/document/records'
import { shiftCueTimes } from '@/document/values/cue-times'
import type { ItemMove, Outcome, Refusal } from '../records'
import { lockRefusal, trackLockRefusal } from '../refusals'
import { addCopies, takeClips } from './clip-copies'
import { followsItsClip } from './cuts'
import { collectLinkedTargets } from './edit-limits'
import { freeShift } from './free-space'
import { idsOf } from './item-ids'
import { acceptsItemType } from './placement'
import { rippleTrackIds } from './ripple'

/**
 * Moves a clip; its linked companions follow by the same frames on their own tracks. Where something is in the way, all
 * of them stop before it, or stay where the place must be exact.
 */
export function moveItem(
  itemId: string,
  from: number,
  trackId?: string,
  { isExact = false }: { isExact?: boolean } = {},
): Outcome {
  const { items, itemById, tracks } = ItemsStore.getState()
  const item = itemById.get(itemId)
  const noRoom: Refusal = { ok: false, reason: 'no-room' }
  const locked = lockRefusal([itemId])
  if (!item || locked) return locked ?? noRoom
  // Naming the clip's own track is the same as naming none, so the track checks are skipped.
  const target = trackId === undefined || trackId === item.trackId ? undefined : trackId
  if (target !== undefined) {
    const track = tracks.find((entry) => entry.id === target)
    if (!track || isTrackLocked(target) || !acceptsItemType(track, items, item.type)) return noRoom
  }
  // The start is rounded to a whole frame before the shift is taken: 32.4 for a clip at 20 gives
  // 12.
  const wanted = Math.round(from) - item.from
  // Such a clip may still change track, as long as its start stays the same.
  if (wanted !== 0 && followsItsClip(item)) return { ok: false, reason: 'captions' }
  // Without a shift in time nothing falls out of step, so a pure change of track leaves the
  // companions alone.
  const moving = wanted === 0 ? [item] : collectLinkedTargets(items, itemId)
  // Places before the move are compared, since all clips shift by the same amount and an overlap
  // now is an overlap afterwards. Without a new track target is undefined and matches no clip.
  const isInOwnWay = moving.some(
    (other) => other.trackId === target && other.from < itemEnd(item) && item.from < itemEnd(other),
  )
  if (isInOwnWay) return noRoom
  // The moved clip is measured on its new track, the companions on their own. The answer can be
  // shorter than wanted: 30 instead of 40 where a companion has only 30 free frames ahead.
  const shift = freeShift(moving, wanted, {
    trackOf: (entry) => (entry === item && target) || entry.trackId,
  })
  // A null means that no place was found; an exact move also turns down a shortened shift.
  if (shift === null || (isExact && shift !== wanted)) return noRoom
  runHistoryCommand(
    'MOVE_ITEM',
    () =>
      applyMoves(
        moving.map((entry) => ({
          id: entry.id,
          from: entry.from + shift,
          ...(entry === item && target && { trackId: target }),
        })),
      ),
    { id: itemId, newFrom: item.from + shift, newTrackId: trackId },
  )
  return { ok: true }
}

/** Exactly the given moves: the linked companions must be among them. */
export function moveItems(moves: readonly ItemMove[]): Outcome {
  return runMoves(moves, () => applyMoves(moves))
}

/** The same where clips change places: the lines of subtitles stay with the shots that they are heard over. */
export function reorderItems(moves: readonly ItemMove[]): Outcome {
  return runMoves(moves, () => {
    // Has to run before the clips move: it compares old starts with new ones and finds each line
    // by the shot's old place.
    moveLinesAlong(moves)
    applyMoves(moves)
  })
}

/** The same with a new list of tracks. */
export function moveItemsWithTracks(tracks: Track[], moves: readonly ItemMove[]): void {
  // A refusal ends the call without telling the caller.
  if (movesRefusal(moves)) return
  runHistoryCommand(
    'MOVE_ITEMS_WITH_TRACKS',
    () => {
      // The new list goes in first, because the moves may name tracks that only it contains.
      ItemsStore.getState().setTracks(tracks)
      applyMoves(moves)
    },
    { count: moves.length, trackCount: tracks.length },
  )
}

/** Copies at their places, with all that hangs on the clips. */
export function duplicateItems(
  itemIds: readonly string[],
  placements: readonly { from: number; trackId: string }[],
): TimelineItem[] {
  const { itemById, tracks } = ItemsStore.getState()
  // One locked or missing track among the places refuses the whole copy, not just the clip that
  // would land there.
  const hasRefusedTrack = placements.some(
    ({ trackId }) => isTrackLocked(trackId) || !tracks.some((track) => track.id === trackId),
  )
  // Ids and places belong together by index. An unknown id drops out with its place, so the pairs
  // behind it do not slip; a repeated id keeps its last place.
  const placeOf = new Map(
    itemIds.flatMap((id, at) => (itemById.has(id) && placements[at] ? [[id, placements[at]] as const] : [])),
  )
  const ids = [...placeOf.keys()]
  if (ids.length === 0 || hasRefusedTrack) return []
  return runHistoryCommand('DUPLICATE_ITEMS', () => addCopies(takeClips(ids), [...placeOf.values()]), { ids })
}

function runMoves(moves: readonly ItemMove[], write: () => void): Outcome {
  const refusal = movesRefusal(moves)
  if (refusal) return refusal
  runHistoryCommand('MOVE_ITEMS', write, { count: moves.length })
  return { ok: true }
}

/** Linked companions hold back only what would fall out of step with them. */
function movesRefusal(moves: readonly ItemMove[]): Refusal | undefined {
  const { itemById } = ItemsStore.getState()
  // A clip that only changes track keeps its start and is left out, so its companions' locks do
  // not matter for it.
  const retimed = moves.filter(({ id, from }) => itemById.get(id)?.from !== from)
  // Both the track a clip leaves and the one it goes to must be open.
  const trackIds = moves.flatMap(({ id, trackId }) => [itemById.get(id)?.trackId, trackId])
  return lockRefusal(idsOf(retimed)) ?? trackLockRefusal(trackIds)
}

function moveLinesAlong(moves: readonly ItemMove[]): void {
  const { itemById, itemsByTrackId, _updateItems } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  // The shift in seconds, as cues are timed in seconds: from frame 90 to 30 at 30 fps is -2. Sound
  // clips do not count as shots.
  const shots = moves.flatMap(({ id, from }) => {
    const clip = itemById.get(id)
    return clip && clip.type !== 'audio' ? [{ clip, seconds: (from - clip.from) / fps }] : []
  })
  // Captions that are moved themselves, or that follow their clip, are left out so that their
  // lines do not shift twice.
  const moved = new Set(idsOf(moves))
  const captions = rippleTrackIds([])
    .flatMap((trackId) => itemsByTrackId.get(trackId) ?? [])
    .filter((item) => item.type === 'subtitle')
    .filter((item) => !moved.has(item.id) && !followsItsClip(item))
  _updateItems(
    captions.flatMap((item) => {
      const cues = item.cues.map((cue) => {
        // A cue belongs to the shot under its middle. With the item at frame 60 and 30 fps, a cue
        // from 1 to 3 seconds has its middle at frame 120.
        const middle = item.from + ((cue.startSeconds + cue.endSeconds) / 2) * fps
        const shot = shots.find(({ clip }) => coversFrame(clip, middle))
        // A cue over no moved shot, or over one that keeps its start, stays the same object, which
        // the check below depends on.
        return shot?.seconds ? shiftCueTimes(cue, shot.seconds) : cue
      })
      if (cues.every((cue, at) => cue === item.cues[at])) return []
      // Shots that swap places can reverse the order of their lines, so the cues are sorted by
      // start again. The sort works on the new array from map, not on the stored one.
      return [[item.id, { cues: cues.sort((a, b) => a.startSeconds - b.startSeconds) }]]
    }),
  )
}

/** A transition whose two clips move to another track goes with them. */
function applyMoves(moves: readonly ItemMove[]): void {
  ItemsStore.getState()._moveItems(moves)
  // Read after the move, so that the track ids below are the new ones.
  const { itemById } = ItemsStore.getState()
  const moved = new Set(idsOf(moves))
  const { transitions, setTransitions } = TransitionsStore.getState()
  const next = transitions.map((transition) => {
    const { leftClipId, rightClipId } = transition
    const trackId = itemById.get(leftClipId)?.trackId
    // Both clips must be among the moves and end up on one track; otherwise the transition is left
    // as it is here.
    const isCarried =
      moved.has(leftClipId) && moved.has(rightClipId) && itemById.get(rightClipId)?.trackId === trackId
    return isCarried && trackId && trackId !== transition.trackId ? { ...transition, trackId } : transition
  })
  // A move that changes no transition's track leaves the transitions store unwritten.
  if (next.some((transition, at) => transition !== transitions[at])) setTransitions(next)
}
