/*
 * Applies an edit whose clips and places were worked out beforehand, on a timeline that may have
 * changed since. The checks of tracks, clips and filled span come first and throw, while an insert
 * can also be refused by a returned value. The rest is one history command: the tracks are set,
 * room is made on them, the clips are added and the transitions repaired.
 */
import { runHistoryCommand } from '@/document/core/history'
import { firstOverlap, itemChanges, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { resolveTracks } from '@/document/core/tracks'
import { repairTransitionsAfterEdit } from '@/document/core/transition-repair'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, Track } from '@/document/records'
import type { Outcome } from '../records'
import { cutTracksAtFrame } from './cuts'
import { idsOf } from './item-ids'
import { mediaTracks } from './placement'
import { clearRangeOnTrack, insertRefusal, rippleInsert } from './ripple'

/** New clips with their places, and the whole list of tracks that the edit leaves. */
export interface PreparedSourceEdit {
  mode: 'insert' | 'overwrite' | 'append'
  items: TimelineItem[]
  /**
   * Must hold every track there is now, by id, and may add new ones.
   */
  tracks: Track[]
  atFrame: number
  durationFrames: number
  /** Further tracks that an insert cuts and moves too. */
  rippleTrackIds?: string[]
  /** Where the timeline must end at the latest. */
  maxFrame?: number
}

interface SourceEditResult {
  insertedIds: string[]
  /** The right pieces of what was cut. */
  splitIds: string[]
  movedIds: string[]
  removedIds: string[]
  removedTransitionIds: string[]
}

/** Throws a sentence, before anything is written, when the timeline no longer is what the edit was made for. */
export function applyPreparedSourceEdit(edit: PreparedSourceEdit): Outcome<SourceEditResult> {
  checkTracks(edit)
  for (const item of edit.items) checkItem(item, edit)
  checkFill(edit)
  const refusal =
    edit.mode === 'insert'
      ? insertRefusal(targetTrackIds(edit), edit.atFrame, edit.durationFrames)
      : undefined
  if (refusal) return refusal
  return runHistoryCommand(
    'APPLY_SOURCE_EDIT',
    () => {
      // Both lists are taken before the first write, to be compared with what the edit leaves.
      const { items: before, setTracks } = ItemsStore.getState()
      const { transitions } = TransitionsStore.getState()
      // Comes first because a new clip may lie on a track that only the edit brings.
      setTracks(edit.tracks)
      // Must come before the clips are added: clearing or moving the span afterwards would hit the
      // new clips as well.
      const room = makeRoom(edit)
      ItemsStore.getState()._addItems(edit.items)
      const { changed, added, removed } = itemChanges(before, ItemsStore.getState().items)
      repairTransitionsAfterEdit([...changed, ...added], removed)
      // Taken after the repair, so the result names the transitions lost in either step, making
      // room or repairing.
      const left = new Set(idsOf(TransitionsStore.getState().transitions))
      return {
        ok: true,
        insertedIds: idsOf(edit.items),
        ...room,
        removedTransitionIds: transitions.flatMap(({ id }) => (left.has(id) ? [] : id)),
      }
    },
    { mode: edit.mode, count: edit.items.length, atFrame: edit.atFrame },
  )
}

function makeRoom(edit: PreparedSourceEdit): Pick<SourceEditResult, 'splitIds' | 'movedIds' | 'removedIds'> {
  const { mode, atFrame, durationFrames } = edit
  const trackIds = targetTrackIds(edit)
  if (mode === 'append') return { splitIds: [], movedIds: [], removedIds: [] }
  if (mode === 'insert') return rippleInsert({ trackIds, atFrame, durationInFrames: durationFrames })
  const end = atFrame + durationFrames
  // Cutting at both edges first lets clips that cross them keep their outer parts. For a span from
  // 20 to 70, a clip from 60 to 100 is cut at 70, and only its first ten frames are cleared.
  const splits = [...cutTracksAtFrame(trackIds, atFrame), ...cutTracksAtFrame(trackIds, end)]
  const removedIds = trackIds.flatMap(
    (trackId) => clearRangeOnTrack(trackId, { start: atFrame, end }).removedIds,
  )
  TransitionsStore.getState()._removeTransitionsForItems(removedIds)
  return { splitIds: splits.map(({ result }) => result.rightItem.id), movedIds: [], removedIds }
}

function targetTrackIds({ mode, items, rippleTrackIds = [] }: PreparedSourceEdit): string[] {
  // The set names a track once even if several new clips lie on it, so it is not cut twice at the
  // same frame. Ripple tracks count for an insert only.
  return [...new Set([...items.map((item) => item.trackId), ...(mode === 'insert' ? rippleTrackIds : [])])]
}

function checkTracks(edit: PreparedSourceEdit): void {
  const ids = new Set(idsOf(edit.tracks))
  const itemIds = new Set(idsOf(edit.items))
  const keepsTracks = ItemsStore.getState().tracks.every((track) => ids.has(track.id))
  if (ids.size < edit.tracks.length || itemIds.size < edit.items.length || !keepsTracks) {
    throw new Error('Prepared source edit cannot replace existing tracks or reuse IDs')
  }
  // Locks are read from the resolved tracks, so that of a group counts for its members. Ripple
  // tracks of an insert must be open too.
  const open = new Set(
    mediaTracks(resolveTracks(edit.tracks))
      .filter((track) => !track.locked)
      .map((track) => track.id),
  )
  if (!targetTrackIds(edit).every((id) => open.has(id))) {
    throw new Error('Source edit target must be an unlocked media track, not a group header')
  }
}

function checkItem(item: TimelineItem, { mode, atFrame, durationFrames }: PreparedSourceEdit): void {
  const { itemById, itemsByTrackId } = ItemsStore.getState()
  const { from, durationInFrames } = item
  // Rules out fractions, NaN and infinite values.
  const isWhole = Number.isSafeInteger(from) && Number.isSafeInteger(durationInFrames)
  const isInside = from >= atFrame && itemEnd(item) <= atFrame + durationFrames
  if (itemById.has(item.id) || !isWhole || durationInFrames < 1 || !isInside) {
    throw new Error('Prepared source items no longer match their placement')
  }
  const beside = itemsByTrackId.get(item.trackId) ?? []
  // Only an append needs the place to be empty, as the other modes make room themselves.
  if (mode === 'append' && firstOverlap(beside, from, itemEnd(item))) {
    throw new Error('Append placement is no longer empty')
  }
}

function checkFill({ items, atFrame, durationFrames }: PreparedSourceEdit): void {
  // Without items the minimum is Infinity, so an empty edit is refused here. The bounds are taken
  // over all tracks together: a gap between two clips passes.
  const start = Math.min(...items.map((item) => item.from))
  const end = Math.max(...items.map(itemEnd))
  if (start !== atFrame || end !== atFrame + durationFrames) {
    throw new Error('Prepared source items do not fill the declared placement bounds')
  }
  const inOrder = items.toSorted((a, b) => a.from - b.from)
  // Clips that touch pass: one may start at 30 where another ends at 30.
  const overlaps = inOrder.some((item, at) =>
    inOrder.slice(at + 1).some((later) => later.trackId === item.trackId && later.from < itemEnd(item)),
  )
  if (overlaps) throw new Error('Prepared source segments overlap on the same track')
}
