/*
 * Works out how far a trim, roll, ripple, slide or slip may go while it is being dragged. Each
 * builder reads the stores once, gives null if the edit is refused, and otherwise returns the
 * clips involved with a clamp from wanted to allowed frames. A clamp passes the amount from clip
 * to clip, so linked clips end up with one amount that has been through the limits of each. Since
 * a clamp keeps the clips it was built with, build a new one once the document has changed.
 */
import { buildNeighbourIndex } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { findRollCounterparts } from '@/document/core/linked-clips'
import { refusesEdit } from '@/document/core/open-timeline'
import { clampTrimToNeighbours, clampTrimToSource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import {
  clampRollForTransitions,
  clampSlipDelta,
  clampSlipForTransitions,
  collectLinkedTargets,
  largestPassing,
  rippleTrimLimit,
  slideKeepsTransitions,
  slideKeyframeLimit,
  slideMoveLimit,
  withRoomBefore,
} from '@/editing/clips/edit-limits'
import { clipsBehind, freeShift } from '@/editing/clips/free-space'
import { playedSource, speedKeysOf } from '@/editing/clips/time-lanes'
import type { Edge } from '@/editing/records'

/** The part of the wanted frames that an edit may take, as its command will allow it on release. */
export type EditClamp = (frames: number) => number

/** Longer than any timeline: with it a clamp tells how far an edit can go. */
const PROBE_FRAMES = 1_000_000_000

export interface EditLimits {
  min: number
  max: number
}

/**
 * Relies on a clamp cutting an oversized amount down to its limit: one that allows 12 frames back
 * and 30 forward gives min -12 and max 30.
 */
export function editLimits(clamp: EditClamp): EditLimits {
  return { min: clamp(-PROBE_FRAMES), max: clamp(PROBE_FRAMES) }
}

/** Null where a locked track refuses the edit, as with the next ones. */
export function trimClamp(
  item: TimelineItem,
  edge: Edge,
): { targets: TimelineItem[]; clamp: EditClamp } | null {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const targets = collectLinkedTargets(items, item.id)
  // Tests the linked clips as well, so one of them can refuse the trim for all.
  if (refusesEdit(idsOf(targets))) return null
  const clamp: EditClamp = (frames) =>
    targets.reduce((amount, target) => {
      // Starts from what the clips before it left over: of 40 wanted frames, a first clip with
      // room for 25 hands 25 on, and a second with room for 30 leaves it at 25.
      const beside = itemsByTrackId.get(target.trackId) ?? []
      return clampTrimToNeighbours(target, edge, clampToSource(target, edge, amount), beside)
    }, frames)
  return { targets, clamp }
}

/** The cut itself comes first, then that of the linked companions. */
export function rollClamp(
  left: TimelineItem,
  right: TimelineItem,
): { cuts: (readonly [TimelineItem, TimelineItem])[]; clamp: EditClamp } | null {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const { fps, linkedSelectionEnabled } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  if (refusesEdit([left.id, right.id])) return null
  // Companions are looked for only while linked selection is on; without a matching pair the roll
  // moves just the cut itself.
  const counterparts = linkedSelectionEnabled ? findRollCounterparts(items, left, right) : null
  const cuts: (readonly [TimelineItem, TimelineItem])[] = [[left, right]]
  if (counterparts) cuts.push([counterparts.leftCounterpart, counterparts.rightCounterpart])
  const clamp: EditClamp = (frames) =>
    cuts.reduce((amount, [before, after]) => {
      // Both sides of the cut move by the same amount, so the end of the left clip and the start
      // of the right one must each have the source for it.
      const inSource = clampToSource(after, 'start', clampToSource(before, 'end', amount))
      // A positive amount lengthens the left clip at its end, any other the right clip at its
      // start. Only the growing clip can run into something, so only that one is held against its
      // track.
      const [growing, edge] = inSource > 0 ? ([before, 'end'] as const) : ([after, 'start'] as const)
      const beside = itemsByTrackId.get(growing.trackId) ?? []
      const free = clampTrimToNeighbours(growing, edge, inSource, beside, idsOf([before, after]))
      return clampRollForTransitions(before, after, free, items, transitions, fps)
    }, frames)
  return { cuts, clamp }
}

export function rippleClamp(
  item: TimelineItem,
  edge: Edge,
): { targets: TimelineItem[]; later: TimelineItem[]; clamp: EditClamp } | null {
  const { items } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  const targets = collectLinkedTargets(items, item.id)
  const later = clipsBehind(targets)
  // The clips behind move along with a ripple, so they have to be editable too.
  if (refusesEdit(idsOf([...targets, ...later]))) return null
  // Turns a trim into the shift of the clips behind: 10 frames more at the end push them by 10,
  // while 10 frames cut from the start pull them by -10.
  const direction = edge === 'end' ? 1 : -1
  const clamp: EditClamp = (frames) => {
    const allowed = targets.reduce((amount, target) => {
      const inSource = clampToSource(withRoomBefore(target, amount), edge, amount)
      return rippleTrimLimit(target, edge, inSource, items, transitions, keyframesByItemId, fps)
    }, frames)
    if (later.length === 0) return allowed
    // Multiplying by the direction again turns the shift back into a trim: at the start edge, 10
    // allowed frames ask for -10, and if only -6 is free the trim is 6. No shift at all counts as
    // 0, and the last fallback turns the -0 that this can give into 0.
    return direction * (freeShift(later, direction * allowed, { yielding: targets }) ?? 0) || 0
  }
  return { targets, later, clamp }
}

/** A clip between the neighbours that take up what it moves. */
export interface Slide {
  item: TimelineItem
  leftNeighbor: TimelineItem | null
  rightNeighbor: TimelineItem | null
}

export function slideClamp(item: TimelineItem): { slides: Slide[]; clamp: EditClamp } | null {
  const { items, itemById, itemsByTrackId } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  if (refusesEdit([item.id])) return null
  const slides = collectLinkedTargets(items, item.id).map((target): Slide => {
    const beside = buildNeighbourIndex(itemsByTrackId.get(target.trackId) ?? []).get(target.id)
    return {
      item: target,
      leftNeighbor: beside?.leftNeighbor ?? null,
      rightNeighbor: beside?.rightNeighbor ?? null,
    }
  })
  // Holds the neighbours as well as the sliding clips, because their edges move too and
  // transitions on them can be affected.
  const sliding = new Set(
    idsOf(slides.flatMap((slide) => [slide.item, slide.leftNeighbor, slide.rightNeighbor])),
  )
  // The first slide is taken as the main one and the others as its companions, so the order of the
  // linked targets matters. The cast promises at least one; an empty list would throw below.
  const [own, ...companions] = slides as [Slide, ...Slide[]]
  const keepsTransitions = slideKeepsTransitions(
    {
      currentItem: own.item,
      leftNeighbor: own.leftNeighbor,
      rightNeighbor: own.rightNeighbor,
      participantContexts: companions.map((slide) => ({
        participant: slide.item,
        leftAdjacent: slide.leftNeighbor,
        rightAdjacent: slide.rightNeighbor,
      })),
      relatedTransitions: transitions.filter(
        ({ leftClipId, rightClipId }) => sliding.has(leftClipId) || sliding.has(rightClipId),
      ),
      itemsById: itemById,
    },
    fps,
  )
  const clamp: EditClamp = (frames) => {
    const free = slides.reduce((amount, { item: clip, leftNeighbor, rightNeighbor }) => {
      // The start of the right neighbour follows the sliding clip, so moving left needs earlier
      // source there. Without such a neighbour the amount goes on unchanged.
      const inSource = rightNeighbor ? clampToSource(rightNeighbor, 'start', amount) : amount
      const beside = itemsByTrackId.get(clip.trackId) ?? []
      return slideMoveLimit(inSource, clip, leftNeighbor, rightNeighbor, beside, fps)
    }, frames)
    // The transition test only says yes or no to an amount, so it comes last and is searched
    // within what all the other limits left.
    return largestPassing(slideKeyframeLimit(free, slides, transitions, keyframesByItemId), keepsTransitions)
  }
  return { slides, clamp }
}

/** Frames of the source. */
export function slipClamp(item: TimelineItem): { targets: TimelineItem[]; clamp: EditClamp } | null {
  const { items } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  // Null also for a clip without a source end, which has no window to slip.
  if (item.sourceEnd === undefined || refusesEdit([item.id])) return null
  // Linked clips without a source end are left out rather than blocking the slip.
  const targets = collectLinkedTargets(items, item.id).filter((target) => target.sourceEnd !== undefined)
  const clamp: EditClamp = (frames) =>
    targets.reduce((amount, target) => {
      const { start, end } = playedSource(target, fps)
      // An unknown source length sets no upper bound.
      const inSource = clampSlipDelta(start, end, target.sourceDuration ?? Number.POSITIVE_INFINITY, amount)
      return clampSlipForTransitions(target, inSource, items, transitions, fps)
    }, frames)
  return { targets, clamp }
}

/**
 * Reads the frame rate at each call, unlike the clamps, which keep the one they were built with.
 */
function clampToSource(item: TimelineItem, edge: Edge, frames: number): number {
  return clampTrimToSource(item, edge, frames, useTimelineStore.getState().fps, speedKeysOf(item))
    .clampedAmount
}

/**
 * Drops the nulls, so missing neighbours can be passed in as they are.
 */
function idsOf(items: readonly (TimelineItem | null)[]): string[] {
  return items.flatMap((item) => item?.id ?? [])
}
