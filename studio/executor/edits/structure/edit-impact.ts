import { lookUp } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip, runsAcross } from '@/editing/clips/cuts'
import {
  checkGapEmpty,
  checkGroupRipple,
  checkRangeCut,
  checkTrackRipple,
  isAnimatedOrEffected,
} from '@/editing/clips/edit-checks'
import { mergeFrameIntervals, rippleTrackIds } from '@/editing/clips/ripple'
import { splitRefusal } from '@/editing/clips/split'
import type { FrameRange } from '@/editing/records'
import { refuseInvalid } from '../../core/errors'
import { refuseFor } from '../refusals'
import { LAST_FRAME, openMediaTracks } from './block-guards'

/** Frames of the timeline as tools name them, `toFrame` exclusive. */
export interface NamedRange {
  fromFrame: number
  toFrame: number
}

/** What taking time out of the timeline changes beside the clips that it names. */
export interface RippleImpact {
  /** What each track loses, merged and in order, by track id. */
  trackRanges: ReadonlyMap<string, FrameRange[]>
  affected: TimelineItem[]
  /** Clips that are cut only because their track moves along. */
  syncCutIds: string[]
  transitionCount: number
  removedTimelineFrames: number
}

interface SpeechCut {
  itemId: string
  ranges: readonly NamedRange[]
}

const MAX_CUT_CLIPS = 20
const MAX_CUT_RANGES = 400
const MAX_GAPS = 20
const MAX_AFFECTED = 400

/** In order; ranges that touch are one. */
function normalizeFrameRanges(ranges: readonly NamedRange[]): FrameRange[] {
  const isValid = ({ fromFrame, toFrame }: NamedRange) =>
    Number.isInteger(fromFrame) &&
    Number.isInteger(toFrame) &&
    fromFrame >= 0 &&
    toFrame > fromFrame &&
    toFrame <= LAST_FRAME
  if (!ranges.every(isValid)) {
    refuseInvalid('Speech ranges must be non-empty, bounded integer frame intervals.')
  }
  return mergeFrameIntervals(ranges.map(({ fromFrame, toFrame }) => ({ start: fromFrame, end: toFrame })))
}

/** Clips lose ranges, and all that follows moves up. */
export function checkSpeechCutImpact(cuts: readonly SpeechCut[]): RippleImpact {
  const rangeCount = cuts.reduce((sum, { ranges }) => sum + ranges.length, 0)
  if (cuts.length < 1 || cuts.length > MAX_CUT_CLIPS || rangeCount > MAX_CUT_RANGES) {
    refuseInvalid('Choose at most 20 clips and 400 speech ranges at a time.')
  }
  const rangesById = cutRangesOfClips(cuts)
  const { itemById } = ItemsStore.getState()
  const union = mergeFrameIntervals([...rangesById.values()].flat())
  const trackRanges = new Map<string, FrameRange[]>()
  for (const [id, ranges] of rangesById) {
    const { trackId } = lookUp(itemById, id)
    trackRanges.set(trackId, mergeFrameIntervals([...(trackRanges.get(trackId) ?? []), ...ranges]))
  }
  for (const trackId of rippleTrackIds([...trackRanges.keys()])) trackRanges.set(trackId, union)
  return rippleImpact(
    trackRanges,
    rangesById,
    new Set([...rangesById.keys()].map((id) => lookUp(itemById, id).trackId)),
  )
}

/** Empty time goes from a track and from those that move along. */
export function checkGapClosureImpact(
  trackId: string,
  gaps: readonly NamedRange[],
): RippleImpact & { gapRanges: FrameRange[] } {
  if (gaps.length < 1 || gaps.length > MAX_GAPS) {
    refuseInvalid('Choose between one and 20 explicit gaps from the current timeline.')
  }
  const gapRanges = normalizeFrameRanges(gaps)
  if (gapRanges.length < gaps.length) {
    refuseInvalid('Choose each gap once, with no overlapping or touching intervals.')
  }
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  if (!openMediaTracks(tracks).has(trackId)) {
    refuseInvalid('Choose an unlocked media track, not a group header.')
  }
  for (const gap of gapRanges) refuseFor(checkGapEmpty(itemsByTrackId.get(trackId) ?? [], gap))
  const trackRanges = new Map([trackId, ...rippleTrackIds([trackId])].map((id) => [id, gapRanges]))
  return { ...rippleImpact(trackRanges, new Map(), new Set([trackId])), gapRanges }
}

/** Refuses edits that would tear apart what hangs together. */
export function checkEditDependencies(
  items: readonly TimelineItem[],
  affected: readonly TimelineItem[],
): void {
  const ids = new Set(affected.map(({ id }) => id))
  const readsAffected = KeyframesStore.getState().keyframes.some(({ propertyLinks }) =>
    propertyLinks?.some(({ enabled, sourceItemId }) => enabled && ids.has(sourceItemId)),
  )
  if (readsAffected) {
    refuseInvalid(
      'This edit affects a linked animation property. Use the manual editor to preserve those dependencies.',
    )
  }
  if (items.some(({ transformParent }) => transformParent && ids.has(transformParent.parentItemId))) {
    refuseInvalid(
      'This source edit would affect a transform-parent dependency. Use the manual editor for that edit.',
    )
  }
  if (affected.some(({ type, transformParent }) => type === 'composition' || transformParent)) {
    refuseInvalid(
      'This placement would change a composition or parented layer. Use the manual editor for that edit.',
    )
  }
  if (!useTimelineStore.getState().linkedSelectionEnabled) return
  const isComplete = ({ id }: TimelineItem) =>
    linkedGroupMembers(items, id).every((member) => ids.has(member.id) || followsItsClip(member))
  if (affected.every(isComplete)) return
  refuseInvalid(
    'An affected linked clip is outside the editable target tracks. Include its track, enable its sync lock for insertion, or unlink it explicitly.',
  )
}

/** Whether a clip that runs across the frame can be cut there. */
export function checkSourceBoundary(clip: TimelineItem, frame: number): void {
  if (!runsAcross(clip, frame)) return
  refuseFor(splitRefusal(clip.id, frame), {
    'in-transition': 'A source edit boundary crosses a transition. Choose a different frame.',
    outside: 'A linked clip cannot be cut at that frame. Choose another frame or unlink the clips.',
  })
  if (isAnimatedOrEffected(clip)) {
    refuseInvalid(
      'Cutting animated or effected clips is not supported by this insertion tool yet. Choose a clip boundary or use the manual editor.',
    )
  }
  if (clip.type === 'composition' || clip.type === 'lottie' || clip.transformParent) {
    refuseInvalid('This source cut needs manual composition or animation editing.')
  }
}

export function countTouchedTransitions(affectedIds: ReadonlySet<string>): number {
  return TransitionsStore.getState().transitions.filter(
    ({ leftClipId, rightClipId }) => affectedIds.has(leftClipId) || affectedIds.has(rightClipId),
  ).length
}

/** The ranges of the named clips and of those linked with them. */
function cutRangesOfClips(cuts: readonly SpeechCut[]): Map<string, FrameRange[]> {
  const { items, itemById } = ItemsStore.getState()
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const requested = new Map<string, FrameRange[]>()
  for (const { itemId, ranges } of cuts) {
    const clip = itemById.get(itemId)
    if (!clip || !isSound(clip) || !clip.mediaId) {
      return refuseInvalid('A speech target is not an active audio/video clip.')
    }
    if (requested.has(itemId)) refuseInvalid('Choose each speech target only once.')
    const merged = normalizeFrameRanges(ranges)
    const isInside = merged.every(({ start, end }) => start >= clip.from && end <= itemEnd(clip))
    if (merged.length === 0 || !isInside) refuseInvalid('Speech cuts must stay inside the explicit clip.')
    requested.set(itemId, merged)
  }
  if (!linkedSelectionEnabled) return requested
  const all = new Map(requested)
  for (const [itemId, ranges] of requested) {
    const clip = lookUp(itemById, itemId)
    for (const companion of linkedGroupMembers(items, itemId)) {
      if (companion.id === itemId || followsItsClip(companion)) continue
      const { from, durationInFrames } = companion
      if (from !== clip.from || durationInFrames !== clip.durationInFrames || !isSound(companion)) {
        refuseInvalid(
          'Linked speech clips have incompatible edit points. Use the manual editor or unlink explicitly.',
        )
      }
      const own = all.get(companion.id)
      if (own && JSON.stringify(own) !== JSON.stringify(ranges)) {
        refuseInvalid('Linked clips cannot have different speech cuts in the same request.')
      }
      all.set(companion.id, ranges)
    }
  }
  return all
}

/** `primary` has the ranges of the clips that the edit is about, `primaryTrackIds` the tracks that hold them. */
function rippleImpact(
  trackRanges: ReadonlyMap<string, FrameRange[]>,
  primary: ReadonlyMap<string, FrameRange[]>,
  primaryTrackIds: ReadonlySet<string>,
): RippleImpact {
  const { items, tracks } = ItemsStore.getState()
  const { linkedSelectionEnabled, fps } = useTimelineStore.getState()
  const affected = items.filter((item) => {
    const first = trackRanges.get(item.trackId)?.[0]
    return first !== undefined && itemEnd(item) > first.start && !followsItsClip(item)
  })
  if (affected.length > MAX_AFFECTED) {
    refuseInvalid(
      primary.size > 0
        ? 'This ripple affects too many clips. Choose a smaller edit.'
        : 'This gap closure affects too many clips. Choose a smaller edit.',
    )
  }
  checkEditDependencies(items, affected)
  refuseFor(checkTrackRipple(items, trackRanges))
  refuseFor(checkGroupRipple(items, affected, trackRanges, linkedSelectionEnabled))

  const open = openMediaTracks(tracks)
  const syncCutIds = affected.flatMap((clip) => {
    if (!open.has(clip.trackId)) {
      refuseInvalid('A speech target or ripple dependency is on a missing, locked or group track.')
    }
    const ranges = primary.get(clip.id) ?? lookUp(trackRanges, clip.trackId)
    const cutting = ranges.filter(({ start, end }) => start < itemEnd(clip) && end > clip.from)
    if (cutting.length === 0) return []
    const isPrimary = primary.has(clip.id)
    if (!isPrimary && primaryTrackIds.has(clip.trackId)) {
      refuseInvalid('An unselected clip overlaps a speech cut on the same track.')
    }
    for (const range of cutting) refuseFor(checkRangeCut(clip, range, fps))
    if (isPrimary) return []
    if (linkedSelectionEnabled && linkedGroupMembers(items, clip.id).length > 1) {
      refuseInvalid(
        'A sync-track cut would split a separate linked group. Include those clips explicitly or use the manual editor.',
      )
    }
    return [clip.id]
  })
  const removed = mergeFrameIntervals([...trackRanges.values()].flat())
  return {
    trackRanges,
    affected,
    syncCutIds,
    transitionCount: countTouchedTransitions(new Set(affected.map(({ id }) => id))),
    removedTimelineFrames: removed.reduce((sum, { start, end }) => sum + end - start, 0),
  }
}

function isSound({ type }: TimelineItem): boolean {
  return type === 'video' || type === 'audio'
}
