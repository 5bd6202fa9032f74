import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { firstPlace } from '@/base/binary-search'
import { groupBy } from '@/base/group-by'
import { firstOf, lastOf, lookUp } from '@/base/known-entries'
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
import { type CutOptions, cutTracksAtFrame, cutTracksInSteps, followsItsClip } from './cuts'
import { linkLeaders } from './in-step'
import { idsOf } from './item-ids'
import { handBondsToPiecesLeft } from './layer-bonds'
import { linkedBeside, otherTrackIds } from './linked-beside'
import { isSyncLocked } from './placement'
import { moveMarkersAlong } from './timeline-markers'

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

/** What each track loses when all that move along with the edited ones lose the same. */
export function rippledRanges(
  editedTrackIds: readonly string[],
  ranges: readonly FrameRange[],
): Map<string, readonly FrameRange[]> {
  const merged = mergeFrameIntervals(ranges)
  return new Map([...editedTrackIds, ...rippleTrackIds(editedTrackIds)].map((id) => [id, merged]))
}

/** Cuts and removes what lies in the range; nothing moves. Inside a command, as the next three. */
export function clearRangeOnTrack(trackId: string, range: FrameRange): RangeEdit {
  return runAtOnce(clearRanges([trackId], mergeFrameIntervals([range])))
}

/** Takes ranges out of the tracks that lose them, with markers and what is linked with their clips. */
export function* takeOutTimeInSteps(rangesOf: RangesByTrack): Generator<void, RangeEdit> {
  const { items } = ItemsStore.getState()
  const edit: RangeEdit = { affectedIds: [], removedIds: [], splits: [] }
  // Tracks that lose the same are cut together, which keeps the pieces of linked clips linked.
  for (const tracks of groupBy(rangesOf, ([, ranges]) => JSON.stringify(ranges)).values()) {
    const { affectedIds, removedIds, splits } = yield* clearRanges(
      tracks.map(([trackId]) => trackId),
      firstOf(tracks)[1],
      { alongOn: otherTrackIds([...rangesOf.keys()], { locked: false }) },
    )
    edit.affectedIds.push(...affectedIds)
    edit.removedIds.push(...removedIds)
    edit.splits.push(...splits)
    yield
  }
  return { ...edit, affectedIds: [...new Set([...edit.affectedIds, ...closeRanges(rangesOf, items)])] }
}

/**
 * Takes the ranges out of the tracks that move along with the edited ones. On these, where they became free, only what
 * lies behind them moves up.
 */
export function rippleDeleteRanges({
  editedTrackIds,
  intervals,
  freedOn = new Map(),
  before = ItemsStore.getState().items,
  withMarkers = false,
}: {
  editedTrackIds: readonly string[]
  intervals: readonly FrameRange[]
  freedOn?: RangesByTrack
  /** The clips as they lay before the edit. */
  before?: readonly TimelineItem[]
  /** Those in the ranges go too. */
  withMarkers?: boolean
}): RangeEdit {
  const merged = mergeFrameIntervals(intervals)
  const inStep = new Set(rippleTrackIds([]))
  const rippled = rippleTrackIds(editedTrackIds)
  const cleared = runAtOnce(
    clearRanges(rippled, merged, {
      alongOn: otherTrackIds([...rippled, ...editedTrackIds], { locked: false }),
    }),
  )
  const moved = closeRanges(
    new Map([
      ...rippled.map((id) => [id, merged] as const),
      ...Array.from(freedOn, ([id, ranges]) => {
        return [id, inStep.has(id) ? merged : mergeFrameIntervals(overlaps(merged, ranges))] as const
      }),
    ]),
    before,
    { withMarkers },
  )
  return { ...cleared, affectedIds: [...new Set([...cleared.affectedIds, ...moved])] }
}

/** Why time cannot be put between the clips of these tracks. */
export function insertRefusal(
  trackIds: readonly string[],
  frame: number,
  length: number,
): Refusal | undefined {
  return changeRefusal(trackIds, frame, (place) => (place >= frame ? place + length : place))
}

/** Why the tracks cannot lose their ranges. */
export function takeOutRefusal(rangesOf: RangesByTrack): Refusal | undefined {
  const ranges = mergeFrameIntervals([...rangesOf.values()].flat())
  const start = ranges[0]?.start ?? 0
  return changeRefusal([...rangesOf.keys()], start, (frame) => frame - framesRemovedBefore(ranges, frame))
}

function changeRefusal(
  trackIds: readonly string[],
  start: number,
  placeOf: (frame: number) => number,
): Refusal | undefined {
  const changing = trackIds.flatMap(itemsOn).filter((item) => itemEnd(item) > start)
  const locked = trackLockRefusal(trackIds) ?? leftBehindRefusal(changing, start)
  if (locked) return locked
  return hasRoomAlong(trackIds, placeOf) ? undefined : { ok: false, reason: 'no-room' }
}

/** Cuts these tracks at the frame and moves the rest to the right, with markers and what is linked with it. */
export function rippleInsert({
  trackIds,
  atFrame,
  durationInFrames,
}: {
  trackIds: readonly string[]
  atFrame: number
  durationInFrames: number
}): { splitIds: string[]; movedIds: string[]; removedIds: string[] } {
  const { items } = ItemsStore.getState()
  const frame = Math.max(0, Math.round(atFrame))
  const length = Math.max(0, Math.round(durationInFrames))
  if (length === 0) return { splitIds: [], movedIds: [], removedIds: [] }
  const alongOn = otherTrackIds(trackIds, { locked: false })
  const splits = cutTracksAtFrame(trackIds, frame, { alongOn })
  const behind = trackIds.flatMap(itemsOn).filter((item) => item.from >= frame)
  const moving = [...behind, ...linkedBeside(behind, alongOn)]
  ItemsStore.getState()._moveItems(moving.map(({ id, from }) => ({ id, from: from + length })))
  moveMarkersAlong(items, (place) => (place >= frame ? place + length : place))
  return {
    splitIds: splits.map(({ result }) => result.rightItem.id),
    movedIds: idsOf(moving),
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
export function rippleDeleteItems(
  itemIds: readonly string[],
): Outcome<EditResult & { removedFrames: number }> {
  const { items, itemById } = ItemsStore.getState()
  const ids = useTimelineStore.getState().linkedSelectionEnabled
    ? expandToLinkGroups(items, itemIds)
    : [...new Set(itemIds)]
  const removed = ids.flatMap((id) => itemById.get(id) ?? [])
  const rangesOf = new Map(
    Array.from(
      groupBy(
        removed.filter((item) => !followsItsClip(item)),
        ({ trackId }) => trackId,
      ),
      ([trackId, clips]) => [trackId, clips.map((item) => ({ start: item.from, end: itemEnd(item) }))],
    ),
  )
  const locked = lockRefusal(ids) ?? rippleRefusal(rangesOf, ids)
  if (locked) return locked
  return runHistoryCommand(
    'RIPPLE_DELETE_ITEMS',
    () => {
      removeWithKeyframes(idsOf(removed))
      const intervals = closableRanges(rangesOf)
      const { affectedIds, removedIds } = rippleDeleteRanges({
        editedTrackIds: [...rangesOf.keys()],
        intervals,
        freedOn: rangesOf,
        before: items,
        withMarkers: true,
      })
      return {
        ok: true,
        affectedIds,
        removedIds: [...idsOf(removed), ...removedIds],
        removedFrames: lastOf(lengthsBefore(intervals)),
      }
    },
    { ids },
  )
}

/** Linked clips on a locked track may not be left behind by what moves, or keep what the others lose. */
function rippleRefusal(
  editedRanges: ReadonlyMap<string, readonly FrameRange[]>,
  removedIds: readonly string[] = [],
): Refusal | undefined {
  const editedIds = [...editedRanges.keys()]
  const gone = new Set(removedIds)
  const start = Math.min(...[...editedRanges.values()].flat().map((range) => range.start))
  const changing = [
    ...editedIds.flatMap(itemsOn).filter((item) => item.from >= start),
    ...rippleTrackIds(editedIds)
      .flatMap(itemsOn)
      .filter((item) => itemEnd(item) > start),
  ]
  return (
    trackLockRefusal(editedIds) ??
    leftBehindRefusal(
      changing.filter(({ id }) => !gone.has(id)),
      start,
    )
  )
}

/** `start` is where the edit begins to tell. */
function leftBehindRefusal(changing: readonly TimelineItem[], start: number): Refusal | undefined {
  const left = linkedBeside(changing, otherTrackIds([], { locked: true })).filter(
    (item) => itemEnd(item) > start && !followsItsClip(item),
  )
  return trackLockRefusal(left.map(({ trackId }) => trackId))
}

/**
 * The time that a ripple closes: that of the removed pictures, with the gaps between them under a removed sound, else
 * all that was taken away, or, where clips behind it would not all move alike, what came free on all of its tracks;
 * nothing where linked ones on a track that stands still cannot follow.
 */
function closableRanges(rangesOf: ReadonlyMap<string, readonly FrameRange[]>): FrameRange[] {
  const { tracks } = ItemsStore.getState()
  const editedIds = [...rangesOf.keys()]
  const inStep = new Set(rippleTrackIds([]))
  const wantedShift = shiftsInStep()
  const taken = mergeFrameIntervals([...rangesOf.values()].flat())
  const pictures = mergeFrameIntervals(
    tracks.flatMap(({ id, kind }) => (kind === 'video' ? (rangesOf.get(id) ?? []) : [])),
  )
  const gapsUnderSound = pictures
    .slice(1)
    .map((next, at) => ({ start: pictures[at]!.end, end: next.start }))
    .filter(
      ({ start, end }) => framesRemovedBefore(taken, end) - framesRemovedBefore(taken, start) === end - start,
    )
  const scene = mergeFrameIntervals([...pictures, ...gapsUnderSound])
  const wasCarried = (item: TimelineItem) =>
    Array.from(rangesOf).some(
      ([trackId, ranges]) =>
        trackId !== item.trackId &&
        ranges.some(({ start, end }) => start <= item.from && itemEnd(item) <= end),
    )
  const shown = editedIds
    .filter((id) => inStep.has(id))
    .flatMap(itemsOn)
    .filter((item) => item.type !== 'audio' && !wasCarried(item))
  const whole = [scene, pictures, taken].find(
    (ranges) =>
      ranges.length > 0 &&
      !shown.some((item) => overlapsItem(ranges, item)) &&
      movesAlike(editedIds, ranges, wantedShift),
  )
  if (whole) return whole
  const moving = [...inStep, ...editedIds]
  const along = linkedBeside(moving.flatMap(itemsOn), otherTrackIds(moving, { locked: false }))
  const besideAlong = new Set(along.map(({ trackId }) => trackId))
  const linkedWithAlong = new Set(along.map(({ linkedGroupId }) => linkedGroupId))
  const free = taken.flatMap((range) => {
    const left = Array.from(rangesOf).flatMap(([trackId, ranges]) =>
      inStep.has(trackId) || overlaps([range], ranges).length > 0 ? itemsOn(trackId) : [],
    )
    const standing = [
      ...[...besideAlong].flatMap(itemsOn),
      ...[...inStep].flatMap(itemsOn).filter(({ linkedGroupId }) => linkedWithAlong.has(linkedGroupId)),
    ]
    const spans = [...left, ...standing].map((item) => ({ start: item.from, end: itemEnd(item) }))
    return freeRanges(range, mergeFrameIntervals(spans))
  })
  return movesAlike(editedIds, free, wantedShift) ? free : []
}

/** Whether all clips behind the ranges can move up by what they take away, and linked ones by the same. */
function movesAlike(
  editedTrackIds: readonly string[],
  ranges: readonly FrameRange[],
  wantedShift: WantedShift,
): boolean {
  const inStep = new Set(rippleTrackIds([]))
  const edited = fitRanges(editedTrackIds, ranges, wantedShift)
  const isWhole = ({ item, shift }: Shift) => !inStep.has(item.trackId) || shift === wantedShift(ranges, item)
  const rippled = rippleTrackIds(editedTrackIds)
    .flatMap(itemsOn)
    .filter((item) => !overlapsItem(ranges, item))
    .map((item) => ({ item, shift: framesRemovedBefore(ranges, item.from) }))
  const shiftOf = new Map<string, number>()
  const isInStep = ({ item: { linkedGroupId }, shift }: Shift) => {
    if (!linkedGroupId) return true
    const shared = shiftOf.get(linkedGroupId) ?? shift
    shiftOf.set(linkedGroupId, shared)
    return shift === shared
  }
  return (
    edited.every(isWhole) &&
    [...edited, ...rippled].every(isInStep) &&
    hasRoomAlong([...inStep, ...editedTrackIds], (frame, item) => {
      return frame - Math.max(framesRemovedBefore(ranges, frame), wantedShift(ranges, item))
    })
  )
}

/** Whether nothing on other tracks is in the way of what goes along with the clips of these, linked with them. */
function hasRoomAlong(
  trackIds: readonly string[],
  placeOf: (frame: number, item: TimelineItem) => number,
): boolean {
  const { itemsByTrackId } = ItemsStore.getState()
  const along = linkedBeside(trackIds.flatMap(itemsOn), otherTrackIds(trackIds, { locked: false }))
  const alongIds = new Set(idsOf(along))
  return [...new Set(along.map(({ trackId }) => trackId))].every((trackId) => {
    let end = 0
    return (itemsByTrackId.get(trackId) ?? []).every((item) => {
      const isAlong = alongIds.has(item.id)
      const from = isAlong ? placeOf(item.from, item) : item.from
      const isFree = from >= end
      end = isAlong ? placeOf(itemEnd(item), item) : itemEnd(item)
      return isFree
    })
  })
}

/** What these ranges, in order, leave of one. */
function freeRanges({ start, end }: FrameRange, taken: readonly FrameRange[]): FrameRange[] {
  const inside = taken.filter((range) => range.start < end && range.end > start)
  const starts = [start, ...inside.map((range) => range.end)]
  const ends = [...inside.map((range) => range.start), end]
  return starts.flatMap((from, at) => (from < ends[at]! ? [{ start: from, end: ends[at]! }] : []))
}

function overlapsItem(ranges: readonly FrameRange[], item: TimelineItem): boolean {
  return ranges.some(({ start, end }) => item.from < end && itemEnd(item) > start)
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
  const gap = findGap(ItemsStore.getState().itemsByTrackId.get(trackId) ?? [], Math.max(0, Math.round(frame)))
  return gap ? closeGapRanges(trackId, [gap]) : { ok: false, reason: 'no-gap' }
}

/** Closes several gaps of a track, or parts of them. */
export function closeGapRanges(
  trackId: string,
  ranges: readonly FrameRange[],
): Outcome<EditResult & { removedFrames: number }> {
  const gaps = new Map([[trackId, ranges]])
  const locked = rippleRefusal(gaps)
  if (locked) return locked
  const intervals = closableRanges(gaps)
  if (intervals.length === 0) return { ok: false, reason: 'no-room' }
  return runHistoryCommand(
    'CLOSE_GAP',
    () => {
      const edit = rippleDeleteRanges({ editedTrackIds: [trackId], intervals, freedOn: gaps })
      TransitionsStore.getState()._removeTransitionsForItems(edit.removedIds)
      return { ok: true, ...edit, removedFrames: lastOf(lengthsBefore(intervals)) }
    },
    { trackId, ranges },
  )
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

function* clearRanges(
  trackIds: readonly string[],
  ranges: readonly FrameRange[],
  { alongOn = [] }: CutOptions = {},
): Generator<void, RangeEdit> {
  const frames = ranges.flatMap(({ start, end }) => [start, end])
  const splits = yield* cutTracksInSteps(trackIds, frames, { alongOn })
  yield
  const own = trackIds.flatMap(itemsOn)
  const { itemById } = ItemsStore.getState()
  const pieces = piecesOf(splits).flatMap((id) => itemById.get(id) ?? [])
  const inRanges = [...own, ...linkedBeside(own, alongOn), ...pieces].filter((item) => {
    const range = ranges[firstPlace(ranges.length, (at) => ranges[at]!.end > item.from)]
    return range && item.from >= range.start && itemEnd(item) <= range.end
  })
  const removedIds = [...new Set(idsOf(inRanges))]
  removeWithKeyframes(removedIds)
  const left = ItemsStore.getState().itemById
  return { affectedIds: piecesOf(splits).filter((id) => left.has(id)), removedIds, splits }
}

/**
 * Moves what lies behind the ranges up to it, with markers and what is linked with it. Clips that still stand in them
 * stay whole and hold back the next.
 */
function closeRanges(
  rangesOf: RangesByTrack,
  before: readonly TimelineItem[],
  { withMarkers = false } = {},
): string[] {
  const wantedShift = shiftsInStep()
  const shifts = Array.from(rangesOf).flatMap(([trackId, ranges]) =>
    fitRanges([trackId], ranges, wantedShift),
  )
  const shiftById = new Map([...shifts, ...shiftsAlong(shifts)].map((shift) => [shift.item.id, shift]))
  const moves = movesOf([...shiftById.values()])
  ItemsStore.getState()._moveItems(moves)
  const all = mergeFrameIntervals([...rangesOf.values()].flat())
  moveMarkersAlong(
    before,
    (frame) => frame - framesRemovedBefore(all, frame),
    (frame) => withMarkers && all.some(({ start, end }) => start <= frame && frame < end),
  )
  return idsOf(moves)
}

/**
 * On tracks that do not move along, clips still go after those that they are linked with and lie beside, unless another
 * one is in their way.
 */
function shiftsAlong(shifts: readonly Shift[]): Shift[] {
  const { itemsByTrackId } = ItemsStore.getState()
  const standing = otherTrackIds(rippleTrackIds([]), { locked: false }).flatMap((id) => {
    const clips = itemsByTrackId.get(id)
    return clips ? [clips] : []
  })
  if (standing.length === 0) return []
  const shiftById = new Map(shifts.map((entry) => [entry.item.id, entry]))
  const shiftsByGroup = groupBy(shifts, ({ item }) => item.linkedGroupId)
  return standing.flatMap((clips) => {
    let end = 0
    return clips.flatMap((clip) => {
      const { item, shift: own } = shiftById.get(clip.id) ?? { item: clip, shift: 0 }
      const beside = (item.linkedGroupId ? (shiftsByGroup.get(item.linkedGroupId) ?? []) : []).filter(
        (other) => other.item.from < itemEnd(item) && item.from < itemEnd(other.item),
      )
      const wanted = Math.max(own, ...beside.map(({ shift }) => shift))
      const shift = item.from - wanted >= end ? wanted : own
      end = itemEnd(item) - shift
      return beside.length > 0 ? [{ item, shift }] : []
    })
  })
}

type RangesByTrack = ReadonlyMap<string, readonly FrameRange[]>

interface Shift {
  item: TimelineItem
  /** Frames to the left. */
  shift: number
}

type WantedShift = (ranges: readonly FrameRange[], item: TimelineItem) => number

/** What ranges take away before a clip; linked sound moves with its picture, also where it begins before that. */
function shiftsInStep(): WantedShift {
  const leaders = linkLeaders(new Set(rippleTrackIds([])))
  return (ranges, item) => framesRemovedBefore(ranges, (leaders.get(item.id) ?? item).from)
}

/** The shifts that close the ranges. Captions go with their clips, or stand in the way where these stay. */
function fitRanges(
  trackIds: readonly string[],
  ranges: readonly FrameRange[],
  wantedShift: WantedShift,
): Shift[] {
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
      (item) => (followsItsClip(item) ? 0 : wantedShift(ranges, item)),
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
function itemsOn(trackId: string): readonly TimelineItem[] {
  const items = ItemsStore.getState().itemsByTrackId.get(trackId)
  if (!items) return []
  const known = freeItemsOf.get(items)
  if (known) return known
  const free = items.some(followsItsClip) ? items.filter((item) => !followsItsClip(item)) : items
  freeItemsOf.set(items, free)
  return free
}

/** An edit asks for them several times; the lists are replaced when they change. */
const freeItemsOf = new WeakMap<readonly TimelineItem[], readonly TimelineItem[]>()

function piecesOf(splits: readonly SplitRecord[]): string[] {
  return [...new Set(splits.flatMap(({ originalId, result: { rightItem } }) => [originalId, rightItem.id]))]
}
