/*
 * Works out what an edit that takes time out of the timeline would touch, before it is made.
 * Speech cuts and gap closures differ in what they accept, but both end up as merged frame ranges.
 * One shared step spreads these over the tracks that move along, checks them and counts the clips
 * and transitions concerned. Unsuitable input is refused and never trimmed to fit. The timeline
 * itself is not changed here.
 */
import { lookUp } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip, runsAcross } from '@/editing/clips/cuts'
import { checkGapEmpty, isCutInTransition } from '@/editing/clips/edit-checks'
import { mergeFrameIntervals, rippledRanges, takeOutRefusal } from '@/editing/clips/ripple'
import type { FrameRange } from '@/editing/records'
import { refuseInvalid } from '../../core/errors'
import { refuseFor } from '../refusals'
import { LAST_FRAME, openMediaTracks } from './block-guards'

/** Frames of the timeline as tools name them, `toFrame` exclusive. */
export interface NamedRange {
  fromFrame: number
  toFrame: number
}

/** What taking time out of the timeline changes. */
export interface RippleImpact {
  ranges: readonly FrameRange[]
  /** What each track loses, merged and in order, by track id. */
  trackRanges: ReadonlyMap<string, readonly FrameRange[]>
  /**
   * Clips that start after the first removed frame.
   */
  movedCount: number
  cutCount: number
  transitionCount: number
  /**
   * Time that several targets lose together counts once.
   */
  removedTimelineFrames: number
}

interface SpeechCut {
  itemId: string
  ranges: readonly NamedRange[]
}

/**
 * The refusals below spell these limits out as text, so a changed number needs its message changed
 * too.
 */
const MAX_CUT_CLIPS = 20
const MAX_CUT_RANGES = 400
const MAX_GAPS = 20
const MAX_AFFECTED = 400

/** Clips lose ranges, and all that follows moves up. */
export function checkSpeechCutImpact(cuts: readonly SpeechCut[]): RippleImpact {
  // Ranges are counted as they were named, before any are merged.
  const rangeCount = cuts.reduce((sum, { ranges }) => sum + ranges.length, 0)
  if (cuts.length < 1 || cuts.length > MAX_CUT_CLIPS || rangeCount > MAX_CUT_RANGES) {
    refuseInvalid('Choose at most 20 clips and 400 speech ranges at a time.')
  }
  const { items, itemById } = ItemsStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const itemIds = cuts.map(({ itemId }) => itemId)
  if (new Set(itemIds).size < itemIds.length) refuseInvalid('Choose each speech target only once.')
  // An id without a clip goes on as undefined, and `speechRanges` refuses it.
  const ranges = cuts.flatMap((cut) => speechRanges(itemById.get(cut.itemId), cut.ranges))
  // Linked partners add their tracks to the edit, while the ranges come from the named clips
  // alone.
  const edited = linkedSelectionEnabled ? expandToLinkGroups(items, itemIds) : itemIds
  return rippleImpact(
    edited.map((id) => lookUp(itemById, id)).filter((clip) => !followsItsClip(clip)),
    ranges,
  )
}

/** Empty time goes from a track and from those that move along. */
export function checkGapClosureImpact(trackId: string, gaps: readonly NamedRange[]): RippleImpact {
  if (gaps.length < 1 || gaps.length > MAX_GAPS) {
    refuseInvalid('Choose between one and 20 explicit gaps from the current timeline.')
  }
  const gapRanges = normalizeFrameRanges(gaps)
  // Merging joins what overlaps or touches, so a shorter list gives such gaps away: 10–20 and
  // 20–30 become 10–30, one range against two.
  if (gapRanges.length < gaps.length) {
    refuseInvalid('Choose each gap once, with no overlapping or touching intervals.')
  }
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  if (!openMediaTracks(tracks).has(trackId)) {
    refuseInvalid('Choose an unlocked media track, not a group header.')
  }
  // Emptiness is asked of the named track only. Tracks that move along are judged later, in the
  // shared step.
  for (const gap of gapRanges) refuseFor(checkGapEmpty(itemsByTrackId.get(trackId) ?? [], gap))
  return rippleImpact([{ trackId }], gapRanges)
}

/** Whether a clip that runs across the frame can be cut there. */
export function checkSourceBoundary(clip: TimelineItem, frame: number): void {
  if (!isCutInTransition(clip, frame)) return
  refuseInvalid(`Frame ${frame} lies in a transition. Choose another frame, or remove the transition first.`)
}

/**
 * A transition counts once, whether one or both of its clips are in the set.
 */
export function countTouchedTransitions(affectedIds: ReadonlySet<string>): number {
  return TransitionsStore.getState().transitions.filter(
    ({ leftClipId, rightClipId }) => affectedIds.has(leftClipId) || affectedIds.has(rightClipId),
  ).length
}

/** In order; ranges that touch are one. */
function normalizeFrameRanges(ranges: readonly NamedRange[]): FrameRange[] {
  // `toFrame` is exclusive, so it may equal the last frame, and a range of no length is refused.
  const isValid = ({ fromFrame, toFrame }: NamedRange) =>
    Number.isInteger(fromFrame) &&
    Number.isInteger(toFrame) &&
    fromFrame >= 0 &&
    toFrame > fromFrame &&
    toFrame <= LAST_FRAME
  if (!ranges.every(isValid)) {
    refuseInvalid('A range takes whole frames, with its toFrame after its fromFrame.')
  }
  return mergeFrameIntervals(ranges.map(({ fromFrame, toFrame }) => ({ start: fromFrame, end: toFrame })))
}

function speechRanges(clip: TimelineItem | undefined, ranges: readonly NamedRange[]): FrameRange[] {
  // The optional chain lets one test refuse both a missing clip and one without media.
  if (!clip?.mediaId || (clip.type !== 'video' && clip.type !== 'audio')) {
    return refuseInvalid('A speech target is not an active audio/video clip.')
  }
  const merged = normalizeFrameRanges(ranges)
  const isInside = merged.every(({ start, end }) => start >= clip.from && end <= itemEnd(clip))
  // An empty list passes the validity test, since `every` holds for no elements, so it has to be
  // caught here.
  if (merged.length === 0 || !isInside) refuseInvalid('Speech cuts must stay inside the explicit clip.')
  return merged
}

/** The tracks of these lose the ranges, with all that move along. */
function rippleImpact(
  edited: readonly Pick<TimelineItem, 'trackId'>[],
  ranges: readonly FrameRange[],
): RippleImpact {
  const { itemsByTrackId } = ItemsStore.getState()
  // Each clip's ranges are merged already, but those of different clips can still overlap. 10–20
  // and 15–30 become 10–30, which is 20 frames and not 25.
  const merged = mergeFrameIntervals(ranges)
  const trackRanges = rippledRanges([...new Set(edited.map(({ trackId }) => trackId))], merged)
  const start = merged[0]?.start ?? 0
  // Clips that end at or before the first range keep their place, so they are neither checked nor
  // counted.
  const affected = [...trackRanges.keys()]
    .flatMap((id) => itemsByTrackId.get(id) ?? [])
    .filter((clip) => itemEnd(clip) > start && !followsItsClip(clip))
  if (affected.length > MAX_AFFECTED) {
    refuseInvalid('This edit moves more than 400 clips. Choose a smaller edit.')
  }
  refuseFor(takeOutRefusal(trackRanges))
  const edges = merged.flatMap((range) => [range.start, range.end])
  // Both ends of a range are cuts, so a transition at either of them refuses the whole edit.
  for (const clip of affected) for (const frame of edges) checkSourceBoundary(clip, frame)
  const cut = affected.filter((clip) => edges.some((frame) => runsAcross(clip, frame)))
  // A clip can count as both moved and cut. With ranges 10–20 and 50–60, a clip from 30 to 70
  // starts after 10 and is also cut at 50 and 60.
  return {
    ranges: merged,
    trackRanges,
    movedCount: affected.filter((clip) => clip.from > start).length,
    cutCount: cut.length,
    transitionCount: countTouchedTransitions(new Set(affected.map(({ id }) => id))),
    removedTimelineFrames: merged.reduce((sum, range) => sum + range.end - range.start, 0),
  }
}
