import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { firstPlace } from '@/base/binary-search'
import { groupBy } from '@/base/group-by'
import { lastOf, lookUp } from '@/base/known-entries'
import { runHistoryCommand } from '@/document/core/history'
import { itemEnd, transcriptClipIdOf } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups, spreadLinkedMoves } from '@/document/core/linked-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import { resolveTracks } from '@/document/core/tracks'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import type { EditResult, FrameRange, ItemMove, Outcome, RangeEdit, Refusal, SplitRecord } from '../records'
import { lockRefusal, trackLockRefusal } from '../refusals'
import { cutTracksAtFrame, cutTracksInSteps, followsItsClip } from './cuts'
import { idsOf } from './item-ids'
import { handBondsToPiecesLeft } from './layer-bonds'
import { isSyncLocked } from './placement'

/** Whole frames in order; ranges that touch are one. */
export function mergeFrameIntervals(ranges: readonly FrameRange[]): FrameRange[] {
  const wholeFrame = (frame: number) => Math.max(0, Math.round(frame))
  const sorted = ranges
    .map(({ start, end }) => ({ start: wholeFrame(start), end: wholeFrame(end) }))
    .filter(({ start, end }) => end > start)
    .sort((a, b) => a.start - b.start)
  const merged: FrameRange[] = []
  for (const range of sorted) {
    const last = merged.at(-1)
    if (last && range.start <= last.end) last.end = Math.max(last.end, range.end)
    else merged.push(range)
  }
  return merged
}

/** The frames that these ranges, merged and in order, take away before a frame. */
export function framesRemovedBefore(ranges: readonly FrameRange[], frame: number): number {
  const next = firstPlace(ranges.length, (at) => ranges[at]!.end > frame)
  const { start } = ranges[next] ?? { start: frame }
  return lengthsBefore(ranges)[next]! + Math.max(0, frame - start)
}

const lengthsByRanges = new WeakMap<readonly FrameRange[], number[]>()

/** How long all ranges before each are together. An edit of an hour asks for it by hundreds of clips and ranges. */
function lengthsBefore(ranges: readonly FrameRange[]): readonly number[] {
  const known = lengthsByRanges.get(ranges)
  if (known) return known
  const lengths = [0]
  for (const { start, end } of ranges) lengths.push(lastOf(lengths) + end - start)
  lengthsByRanges.set(ranges, lengths)
  return lengths
}

/** The tracks that move along with an edit of these. */
export function rippleTrackIds(editedTrackIds: readonly string[]): string[] {
  return resolveTracks(ItemsStore.getState().tracks)
    .filter((track) => isSyncLocked(track) && !track.locked && !editedTrackIds.includes(track.id))
    .map((track) => track.id)
}

/** Cuts and removes what lies in the range; nothing moves. Inside a command, as the next three. */
export function clearRangeOnTrack(trackId: string, range: FrameRange): RangeEdit {
  return runAtOnce(clearRanges([trackId], mergeFrameIntervals([range])))
}

/** Takes the ranges out of the tracks that move along with the edited ones. */
export function rippleDeleteRanges({
  editedTrackIds,
  intervals,
}: {
  editedTrackIds: readonly string[]
  intervals: readonly FrameRange[]
}): RangeEdit {
  return takeOutRanges(rippleTrackIds(editedTrackIds), mergeFrameIntervals(intervals))
}

/** Cuts these tracks at the frame and moves the rest to the right. */
export function rippleInsert({
  trackIds,
  atFrame,
  durationInFrames,
}: {
  trackIds: readonly string[]
  atFrame: number
  durationInFrames: number
}): { splitIds: string[]; movedIds: string[]; removedIds: string[] } {
  const { splits, affectedIds } = openTime(trackIds, atFrame, durationInFrames)
  const cut = new Set(splits.map((record) => record.originalId))
  return {
    splitIds: splits.map((record) => record.result.rightItem.id),
    movedIds: affectedIds.filter((id) => !cut.has(id)),
    removedIds: [],
  }
}

/**
 * The moves of clips that shift to the left, by frames: a linked group takes the largest shift of its clips, and the
 * captions of a clip go along.
 */
export function rippleShiftsForLinkedGroups(
  items: readonly TimelineItem[],
  shiftById: ReadonlyMap<string, number>,
  keepsGroups: boolean,
): ItemMove[] {
  const shifts = new Map(shiftById)
  if (keepsGroups) {
    const spread = new Map(spreadLinkedMoves(items, shiftById).map(({ id, from }) => [id, from]))
    for (const { id, from } of items) {
      const shifted = spread.get(id)
      if (shifted !== undefined) shifts.set(id, shifted - from)
    }
  }
  return items.flatMap((item): ItemMove[] => {
    const shift = Math.max(shifts.get(item.id) ?? 0, shifts.get(transcriptClipIdOf(item) ?? '') ?? 0)
    return shift > 0 ? [{ id: item.id, from: item.from - shift }] : []
  })
}

/** Removes clips with their linked companions and closes the time they took, on the tracks that move along too. */
export function rippleDeleteItems(itemIds: readonly string[]): Outcome<EditResult> {
  const { items, itemById } = ItemsStore.getState()
  const ids = useTimelineStore.getState().linkedSelectionEnabled
    ? expandToLinkGroups(items, itemIds)
    : [...new Set(itemIds)]
  const removed = ids.flatMap((id) => itemById.get(id) ?? [])
  const from = Math.min(...removed.map(itemEnd))
  const trackIds = [...new Set(removed.map((item) => item.trackId))]
  const locked = lockRefusal(ids) ?? rippleRefusal(trackIds, from)
  if (locked) return locked
  return runHistoryCommand(
    'RIPPLE_DELETE_ITEMS',
    () => {
      const rangesOf = new Map<string, FrameRange[]>()
      for (const item of removed.filter((entry) => !followsItsClip(entry))) {
        const ranges = rangesOf.get(item.trackId) ?? []
        rangesOf.set(item.trackId, [...ranges, { start: item.from, end: itemEnd(item) }])
      }
      removeWithKeyframes(idsOf(removed))
      const intervals = closableRanges(rangesOf)
      const rippled = rippleDeleteRanges({ editedTrackIds: [...rangesOf.keys()], intervals })
      const inStep = new Set(rippleTrackIds([]))
      const moved = Array.from(rangesOf).flatMap(([trackId, ranges]) =>
        closeRanges(
          [trackId],
          inStep.has(trackId) ? intervals : mergeFrameIntervals(overlaps(intervals, ranges)),
        ),
      )
      const along = takeLinkedAlong(items)
      return {
        ok: true,
        affectedIds: [...new Set([...moved, ...rippled.affectedIds, ...along])],
        removedIds: [...idsOf(removed), ...rippled.removedIds],
      }
    },
    { ids },
  )
}

/** Clips behind the frame may not move away from linked ones on a locked track. */
function rippleRefusal(editedTrackIds: readonly string[], frame: number): Refusal | undefined {
  const moving = [...editedTrackIds, ...rippleTrackIds(editedTrackIds)].flatMap((trackId) =>
    idsOf(itemsOn(trackId).filter((item) => item.from >= frame)),
  )
  return trackLockRefusal(editedTrackIds) ?? lockRefusal(moving)
}

/**
 * The time that a ripple closes: all that was taken away, or what came free on all of its tracks alike where linked
 * clips behind it would fall out of step; nothing where those on a track that stands still cannot follow.
 */
function closableRanges(rangesOf: ReadonlyMap<string, readonly FrameRange[]>): FrameRange[] {
  const editedIds = [...rangesOf.keys()]
  const taken = mergeFrameIntervals([...rangesOf.values()].flat())
  const { isInStep, standing } = linkedClipsAfter(editedIds, taken)
  if (isInStep) return taken
  const inStep = new Set(rippleTrackIds([]))
  const free = taken.flatMap((range) => {
    const left = Array.from(rangesOf).flatMap(([trackId, ranges]) =>
      inStep.has(trackId) || overlaps([range], ranges).length > 0 ? itemsOn(trackId) : [],
    )
    const spans = [...left, ...standing].map((item) => ({ start: item.from, end: itemEnd(item) }))
    return freeRanges(range, mergeFrameIntervals(spans))
  })
  return linkedClipsAfter(editedIds, free).isHeldBack ? [] : free
}

interface LinkedClips {
  isInStep: boolean
  /** Some cannot follow those that they are linked with. */
  isHeldBack: boolean
  /** What lies on the tracks that hold them but stand still, and what is linked with it. */
  standing: TimelineItem[]
}

/** What becomes of linked clips when the ranges are taken out. */
function linkedClipsAfter(trackIds: readonly string[], ranges: readonly FrameRange[]): LinkedClips {
  const isCut = ({ item }: Shift) => ranges.some(({ start, end }) => item.from < end && itemEnd(item) > start)
  const rippled = rippleTrackIds(trackIds)
    .flatMap(itemsOn)
    .map((item) => ({ item, shift: framesRemovedBefore(ranges, item.from) }))
  const moving = [...fitRanges(trackIds, ranges), ...rippled.filter((entry) => !isCut(entry))]
  const along = shiftsAlong([...moving, ...rippled.filter(isCut)])
  const cutGroups = new Set(rippled.filter(isCut).map(({ item }) => item.linkedGroupId))
  const isHeldBack = along.some(({ item, isHeld }) => isHeld || cutGroups.has(item.linkedGroupId))
  const shiftOf = new Map<string, number>()
  const moveAlike = moving.every(({ item: { linkedGroupId }, shift }) => {
    if (!linkedGroupId) return true
    const shared = shiftOf.get(linkedGroupId) ?? shift
    shiftOf.set(linkedGroupId, shared)
    return shift === shared
  })
  const standingIds = new Set(along.map(({ item }) => item.trackId).filter((id) => !trackIds.includes(id)))
  const groups = new Set([...standingIds].flatMap(itemsOn).flatMap((item) => item.linkedGroupId ?? []))
  return {
    isInStep: moveAlike && !isHeldBack,
    isHeldBack,
    standing: [
      ...[...standingIds].flatMap(itemsOn),
      ...rippled.flatMap(({ item }) => (groups.has(item.linkedGroupId ?? '') ? item : [])),
    ],
  }
}

/** What these ranges, in order, leave of one. */
function freeRanges({ start, end }: FrameRange, taken: readonly FrameRange[]): FrameRange[] {
  const inside = taken.filter((range) => range.start < end && range.end > start)
  const starts = [start, ...inside.map((range) => range.end)]
  const ends = [...inside.map((range) => range.start), end]
  return starts.flatMap((from, at) => (from < ends[at]! ? [{ start: from, end: ends[at]! }] : []))
}

/** What the ranges have in common with the others. */
function overlaps(ranges: readonly FrameRange[], others: readonly FrameRange[]): FrameRange[] {
  return ranges.flatMap((range) =>
    others.flatMap((other) => {
      const start = Math.max(range.start, other.start)
      const end = Math.min(range.end, other.end)
      return start < end ? [{ start, end }] : []
    }),
  )
}

/** Closes the gap at the frame, on the tracks that move along too. */
export function closeGap(trackId: string, frame: number): Outcome {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const gap = findGap(itemsByTrackId.get(trackId) ?? [], Math.max(0, Math.round(frame)))
  if (!gap) return { ok: false, reason: 'no-gap' }
  const locked = rippleRefusal([trackId], gap.end)
  if (locked) return locked
  const intervals = closableRanges(new Map([[trackId, [gap]]]))
  if (intervals.length === 0) return { ok: false, reason: 'no-room' }
  runHistoryCommand(
    'CLOSE_GAP',
    () => {
      const { removedIds } = rippleDeleteRanges({ editedTrackIds: [trackId], intervals })
      TransitionsStore.getState()._removeTransitionsForItems(removedIds)
      closeRanges([trackId], intervals)
      takeLinkedAlong(items)
    },
    { trackId, frame },
  )
  return { ok: true }
}

/** Closes every gap of the track; linked clips go along. Captions of clips on other tracks keep their place. */
export function closeAllGaps(trackId: string): Outcome {
  const clips = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
  const locked = trackLockRefusal([trackId]) ?? lockRefusal(idsOf(clips))
  if (locked) return locked
  let end = 0
  const shiftById = new Map(
    clips.map((clip) => {
      const shift = followsItsClip(clip) ? 0 : Math.max(0, clip.from - end)
      end = itemEnd(clip) - shift
      return [clip.id, shift]
    }),
  )
  const moves = planShifts(shiftById)
  if (moves.length === 0) return { ok: false, reason: 'no-gap' }
  runHistoryCommand('CLOSE_ALL_GAPS', () => ItemsStore.getState()._moveItems(moves), { trackId })
  return { ok: true }
}

/** Shifts to the left, shorter where clips would land on others; linked clips stay in step. */
function planShifts(shiftById: ReadonlyMap<string, number>): ItemMove[] {
  const { items, itemById, itemsByTrackId } = ItemsStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const spread = (shifts: ReadonlyMap<string, number>) =>
    rippleShiftsForLinkedGroups(items, shifts, linkedSelectionEnabled).flatMap(({ id, from }) => {
      const item = lookUp(itemById, id)
      return isTrackLocked(item.trackId) ? [] : [{ item, shift: item.from - from }]
    })
  const moving = spread(shiftById)
  const trackIds = [...new Set(moving.map(({ item }) => item.trackId))]
  const shifts = new Map(moving.map(({ item, shift }) => [item.id, shift]))
  for (;;) {
    const fitting = trackIds.flatMap((trackId) =>
      fitShifts(itemsByTrackId.get(trackId) ?? [], ({ id }) => shifts.get(id) ?? 0),
    )
    const excess = new Map(
      fitting.flatMap(({ item: { id }, shift }) => {
        const frames = (shifts.get(id) ?? 0) - shift
        return frames > 0 ? [[id, frames]] : []
      }),
    )
    if (excess.size === 0) return movesOf(fitting)
    for (const { item, shift } of spread(excess)) {
      shifts.set(item.id, Math.max(0, (shifts.get(item.id) ?? 0) - shift))
    }
  }
}

function findGap(items: readonly TimelineItem[], frame: number): FrameRange | null {
  let end = 0
  for (const item of items) {
    if (item.from > frame) return frame >= end ? { start: end, end: item.from } : null
    end = itemEnd(item)
  }
  return null
}

function openTime(trackIds: readonly string[], atFrame: number, amount: number): RangeEdit {
  const frame = Math.max(0, Math.round(atFrame))
  const length = Math.max(0, Math.round(amount))
  if (length === 0) return { affectedIds: [], removedIds: [], splits: [] }
  const splits = cutTracksAtFrame(trackIds, frame)
  const moves = trackIds.flatMap((trackId) =>
    itemsOn(trackId)
      .filter((item) => item.from >= frame)
      .map((item): ItemMove => ({ id: item.id, from: item.from + length })),
  )
  ItemsStore.getState()._moveItems(moves)
  const affectedIds = [...new Set([...piecesOf(splits), ...idsOf(moves)])]
  return { affectedIds, removedIds: [], splits }
}

/** All tracks are cut together, so that what is linked stays linked. */
export function takeOutRanges(trackIds: readonly string[], ranges: readonly FrameRange[]): RangeEdit {
  return runAtOnce(takeOutRangesInSteps(trackIds, ranges))
}

export function* takeOutRangesInSteps(
  trackIds: readonly string[],
  ranges: readonly FrameRange[],
): Generator<void, RangeEdit> {
  const cleared = yield* clearRanges(trackIds, ranges)
  yield
  const moved = closeRanges(trackIds, ranges)
  return { ...cleared, affectedIds: [...new Set([...cleared.affectedIds, ...moved])] }
}

function* clearRanges(
  trackIds: readonly string[],
  ranges: readonly FrameRange[],
): Generator<void, RangeEdit> {
  const splits = yield* cutTracksInSteps(
    trackIds,
    ranges.flatMap(({ start, end }) => [start, end]),
  )
  yield
  const removedIds = trackIds.flatMap((trackId) =>
    itemsOn(trackId)
      .filter((item) => {
        const range = ranges[firstPlace(ranges.length, (at) => ranges[at]!.end > item.from)]
        return range && item.from >= range.start && itemEnd(item) <= range.end
      })
      .map((item) => item.id),
  )
  removeWithKeyframes(removedIds)
  const { itemById } = ItemsStore.getState()
  return { affectedIds: piecesOf(splits).filter((id) => itemById.has(id)), removedIds, splits }
}

/** Moves what lies behind the ranges up to it; clips that still stand in them stay whole and hold back the next. */
function closeRanges(trackIds: readonly string[], ranges: readonly FrameRange[]): string[] {
  const moves = movesOf(fitRanges(trackIds, ranges))
  ItemsStore.getState()._moveItems(moves)
  return idsOf(moves)
}

/** After a ripple, given how the clips lay before it. */
function takeLinkedAlong(before: readonly TimelineItem[]): string[] {
  const { itemById, _moveItems } = ItemsStore.getState()
  const shifts = before.flatMap((item): Shift[] => {
    const now = itemById.get(item.id)
    return now ? [{ item, shift: item.from - now.from }] : []
  })
  const moves = movesOf(shiftsAlong(shifts)).filter(({ id, from }) => itemById.get(id)?.from !== from)
  _moveItems(moves)
  return idsOf(moves)
}

/**
 * On tracks that do not move along, clips still go after those that they are linked with and lie beside, unless another
 * one is in their way.
 */
function shiftsAlong(shifts: readonly Shift[]): (Shift & { isHeld: boolean })[] {
  if (!useTimelineStore.getState().linkedSelectionEnabled) return []
  const shiftById = new Map(shifts.map((entry) => [entry.item.id, entry]))
  const shiftsByGroup = groupBy(shifts, ({ item }) => item.linkedGroupId)
  const inStep = new Set(rippleTrackIds([]))
  return Array.from(ItemsStore.getState().itemsByTrackId).flatMap(([trackId, clips]) => {
    if (inStep.has(trackId) || isTrackLocked(trackId)) return []
    let end = 0
    return clips.flatMap((clip) => {
      const { item, shift: own } = shiftById.get(clip.id) ?? { item: clip, shift: 0 }
      const beside = (item.linkedGroupId ? (shiftsByGroup.get(item.linkedGroupId) ?? []) : []).filter(
        (other) => other.item.from < itemEnd(item) && item.from < itemEnd(other.item),
      )
      const wanted = Math.max(own, ...beside.map(({ shift }) => shift))
      const shift = item.from - wanted >= end ? wanted : own
      end = itemEnd(item) - shift
      return beside.length > 0 ? [{ item, shift, isHeld: shift !== wanted }] : []
    })
  })
}

interface Shift {
  item: TimelineItem
  /** Frames to the left. */
  shift: number
}

/** The shifts that close the ranges. Captions go with their clips, or stand in the way where these stay. */
function fitRanges(trackIds: readonly string[], ranges: readonly FrameRange[]): Shift[] {
  const { itemById, itemsByTrackId } = ItemsStore.getState()
  const inStep = new Set([...trackIds, ...rippleTrackIds([])])
  const isStanding = (item: TimelineItem) => {
    const caption = item.type === 'graphic' ? itemById.get(item.captionLook?.captionId ?? '') : item
    const clip = itemById.get((caption && transcriptClipIdOf(caption)) ?? '')
    return clip !== undefined && !inStep.has(clip.trackId)
  }
  return trackIds.flatMap((trackId) =>
    fitShifts(
      (itemsByTrackId.get(trackId) ?? []).filter((item) => !followsItsClip(item) || isStanding(item)),
      (item) => (followsItsClip(item) ? 0 : framesRemovedBefore(ranges, item.from)),
    ),
  )
}

/** The part of the wanted shifts for which the clips of a track have room behind one another. */
function fitShifts(clips: readonly TimelineItem[], wantedShift: (item: TimelineItem) => number): Shift[] {
  let shift = 0
  let end = 0
  return clips.map((item) => {
    shift = Math.min(wantedShift(item), shift + Math.max(0, item.from - end))
    end = Math.max(end, itemEnd(item))
    return { item, shift }
  })
}

function movesOf(shifts: readonly Shift[]): ItemMove[] {
  return shifts.flatMap(({ item, shift }) => (shift > 0 ? [{ id: item.id, from: item.from - shift }] : []))
}

function removeWithKeyframes(itemIds: readonly string[]): void {
  if (itemIds.length === 0) return
  const { itemById } = ItemsStore.getState()
  // Pieces that the same edit has made are gone before its follow-ups could find them.
  handBondsToPiecesLeft(itemIds.flatMap((id) => itemById.get(id) ?? []))
  KeyframesStore.getState()._removeKeyframesForItems(itemIds)
  ItemsStore.getState()._removeItems(itemIds)
}

/** In order, without what follows its clip anyway. */
function itemsOn(trackId: string): TimelineItem[] {
  const items = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
  return items.filter((item) => !followsItsClip(item))
}

function piecesOf(splits: readonly SplitRecord[]): string[] {
  return [...new Set(splits.flatMap(({ originalId, result: { rightItem } }) => [originalId, rightItem.id]))]
}
