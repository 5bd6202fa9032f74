/*
 * Trims, rolls, slips, slides and ripples clips on the timeline. Each kind of edit has two halves:
 * a clamp function reads the stores, picks the clips that take part and answers a plan whose clamp
 * narrows a wanted amount, and a command rounds the amount, puts it through that clamp and writes
 * the result inside one runHistoryCommand. Amounts are signed frames, and one that shrinks to zero
 * ends the command before anything is written. A plan holds the items as they were when it was
 * made, so it has to be made anew after an edit.
 */
import { firstOf } from '@/base/known-entries'
import { runHistoryCommand } from '@/document/core/history'
import { buildNeighbourIndex, fitOwnedTextToClips, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { findRollCounterparts } from '@/document/core/linked-clips'
import { refusesEdit } from '@/document/core/open-timeline'
import { clampTrimToNeighbours, clampTrimToSource, isLimitedBySource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import type { Edge, Outcome } from '../records'
import { lockRefusal } from '../refusals'
import { followsItsClip } from './cuts'
import {
  clampRollForTransitions,
  clampSlipDelta,
  clampSlipForTransitions,
  collectLinkedTargets,
  collectTargetsBeside,
  largestPassing,
  rippleTrimLimit,
  type SlideContext,
  type SlideEdit,
  slideKeepsTransitions,
  slideKeyframeLimit,
  slideMoveLimit,
  trimmedTogether,
  updateTouchingNeighbours,
  withRoomBefore,
} from './edit-limits'
import { type Followers, followersOf, type Gain, isCarried, moveFollowers, stretchOf } from './in-step'
import { idsOf } from './item-ids'
import { dropOutdatedReverseCopy } from './reverse-copies'
import { playedSource, shiftRemapValues, speedTravelOf, trimEdge } from './time-lanes'

/** The part of the wanted frames that an edit may take. A drag shows with it what the command will do on release. */
export type EditClamp = (frames: number) => number

/**
 * Null where the clip is gone, has the time of another one or lies on a locked track, as with the clamps of the
 * other edits.
 */
export function trimClamp(
  itemId: string,
  edge: Edge,
  options: { forceLinked?: boolean; itemIds?: string[] } = {},
): { targets: TimelineItem[]; clamp: EditClamp } | null {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const targets = trimmedTogether(collectLinkedTargets(items, itemId, options))
  // An empty list also passes this test, so a plan that comes back has at least one target.
  if (targets.every(followsItsClip) || refusesEdit(idsOf(targets))) return null
  // Each target narrows what the one before it left, so all of them end up with one common amount.
  // Wanted 20, a first clip that allows 12 and a second that allows 8 give 8 for both, and linked
  // edges stay level.
  const clamp: EditClamp = (frames) =>
    targets.reduce((amount, target) => {
      const inSource = clampToSource(target, edge, amount)
      return clampTrimToNeighbours(target, edge, inSource, itemsByTrackId.get(target.trackId) ?? [])
    }, frames)
  return { targets, clamp }
}

/**
 * Moves one edge, with the linked companions, as far as source and neighbours allow, or not at all where the amount
 * must be exact. A positive amount shortens at the start and lengthens at the end.
 */
export function trimItem(
  itemId: string,
  edge: Edge,
  frames: number,
  { isExact = false, ...options }: { forceLinked?: boolean; itemIds?: string[]; isExact?: boolean } = {},
): Outcome {
  const plan = trimClamp(itemId, edge, options)
  const allowed = plan?.clamp(Math.round(frames))
  // A lock is named first where there is one; whatever else left the plan empty is answered as
  // captions.
  if (!plan) return lockRefusal([itemId]) ?? { ok: false, reason: 'captions' }
  // Exactness is measured against the amount as it was passed in, before rounding: a wanted 10.4
  // reaches the clamp as 10 and is refused where that comes back as 10.
  if (!allowed || (isExact && allowed !== frames)) return { ok: false, reason: 'no-room' }
  runHistoryCommand(
    'TRIM_ITEM',
    () => {
      // The order matters: the text is cut to what the store holds for the clips, and the sound
      // looks at which clips touch, so both need the edges already moved.
      for (const target of plan.targets) trimEdge(target.id, edge, allowed)
      fitAttachedText(idsOf(plan.targets))
      rejoinSound(idsOf(plan.targets))
    },
    { id: itemId, edge, frames: allowed },
  )
  return { ok: true }
}

/** The cut itself comes first, then that of the linked companions. */
export function rollClamp(
  leftId: string,
  rightId: string,
): { cuts: (readonly [TimelineItem, TimelineItem])[]; clamp: EditClamp } | null {
  const { items, itemById, itemsByTrackId } = ItemsStore.getState()
  const { fps, linkedSelectionEnabled } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const left = itemById.get(leftId)
  const right = itemById.get(rightId)
  // Both sides have to be editable, since a roll writes to both clips.
  if (!left || !right || refusesEdit([leftId, rightId])) return null
  // With linked selection off the companions stay as they are, and their cut then no longer lines
  // up with this one.
  const counterparts = linkedSelectionEnabled ? findRollCounterparts(items, left, right) : null
  const cuts: (readonly [TimelineItem, TimelineItem])[] = [[left, right]]
  if (counterparts) cuts.push([counterparts.leftCounterpart, counterparts.rightCounterpart])
  const clamp: EditClamp = (frames) =>
    cuts.reduce((amount, [before, after]) => {
      // The amount has to suit the source of both clips: first the end of the left one, then the
      // start of the right one with what remains.
      const inSource = clampToSource(after, 'start', clampToSource(before, 'end', amount))
      // Only the clip that grows can run into something: the left one when the cut goes later, the
      // right one when it goes earlier. Both ids of the pair are passed along, because the room it
      // grows into is what its partner gives up.
      const [growing, edge] = inSource > 0 ? ([before, 'end'] as const) : ([after, 'start'] as const)
      const beside = itemsByTrackId.get(growing.trackId) ?? []
      const free = clampTrimToNeighbours(growing, edge, inSource, beside, idsOf([before, after]))
      return clampRollForTransitions(before, after, free, items, transitions, fps)
    }, frames)
  return { cuts, clamp }
}

/** Moves the cut between two clips, and that of their linked companions; positive is later. */
export function rollingEdit(leftId: string, rightId: string, frames: number): void {
  const plan = rollClamp(leftId, rightId)
  const allowed = plan?.clamp(Math.round(frames))
  if (!plan || !allowed) return
  runHistoryCommand(
    'ROLLING_EDIT',
    () => {
      // Both edges take the same amount, so the pair keeps its outer ends. With a cut at frame 60
      // and 5 allowed, the left clip ends at 65 and the right one starts there.
      for (const [before, after] of plan.cuts) {
        trimEdge(before.id, 'end', allowed)
        trimEdge(after.id, 'start', allowed)
      }
    },
    { leftId, rightId, editPointDelta: allowed },
  )
}

/** Frames of the source. */
export function slipClamp(itemId: string): { targets: SlippingClip[]; clamp: EditClamp } | null {
  const { items, itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const item = itemById.get(itemId)
  if (!item || !canSlip(item) || refusesEdit([itemId])) return null
  // Companions that cannot slip are left out rather than blocking the edit.
  const targets = collectLinkedTargets(items, itemId).filter(canSlip)
  const clamp: EditClamp = (frames) =>
    targets.reduce((amount, target) => {
      const { start, end } = playedSource(target, fps)
      // Where the length of the source is unknown it counts as endless, so only the start of the
      // source limits the slip.
      const inSource = clampSlipDelta(start, end, target.sourceDuration ?? Number.POSITIVE_INFINITY, amount)
      return clampSlipForTransitions(target, inSource, items, transitions, fps)
    }, frames)
  return { targets, clamp }
}

/** Shows other source under a clip that stays, and under its linked companions; positive is later. */
export function slipEdit(itemId: string, sourceFrames: number): void {
  const { _updateItem } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const plan = slipClamp(itemId)
  const allowed = plan?.clamp(Math.round(sourceFrames))
  if (!plan || !allowed) return
  runHistoryCommand(
    'SLIP_EDIT',
    () => {
      for (const target of plan.targets) {
        // Position and length on the timeline are not part of the patch; start and end in the
        // source shift by the same amount, so the window keeps its size. A missing start counts as
        // 0.
        _updateItem(target.id, {
          sourceStart: (target.sourceStart ?? 0) + allowed,
          sourceEnd: target.sourceEnd + allowed,
          ...dropOutdatedReverseCopy(target),
        })
        // The remap values move in seconds, not frames: 12 frames of a source at 24 fps are 0.5.
        // The rate of the timeline stands in where the clip has none of its own.
        shiftRemapValues(target.id, allowed / (target.sourceFps ?? fps))
      }
    },
    { id: itemId, slipDelta: allowed },
  )
}

/** The clip itself comes first, then its linked companions. */
export function slideClamp(itemId: string): { slides: Required<SlideEdit>[]; clamp: EditClamp } | null {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  const slides = collectTargetsBeside(items, itemId).map(slideOf)
  if (slides.every(({ item }) => followsItsClip(item)) || refusesEdit([itemId])) return null
  // Built once per plan and not in the clamp, which a drag may call for every move.
  const keepsTransitions = slideKeepsTransitions(slideContextOf(slides), fps)
  // The limits run from neighbours and source over keyframes to transitions. The transition test
  // can only say yes or no to an amount, so it comes last, through largestPassing.
  const clamp: EditClamp = (frames) => {
    const free = slides.reduce((amount, { item, leftNeighbor, rightNeighbor }) => {
      const beside = itemsByTrackId.get(item.trackId) ?? []
      return slideMoveLimit(amount, item, leftNeighbor, rightNeighbor, beside, fps)
    }, frames)
    return largestPassing(slideKeyframeLimit(free, slides, transitions, keyframesByItemId), keepsTransitions)
  }
  return { slides, clamp }
}

/** Moves a clip, with its linked companions, between its neighbours, which take up the difference. */
export function slideItem(itemId: string, frames: number): void {
  const plan = slideClamp(itemId)
  const allowed = plan?.clamp(Math.round(frames))
  if (!plan || !allowed) return
  runHistoryCommand(
    'SLIDE_ITEM',
    () => {
      // The left neighbour gains at its end what the right one loses at its start, and the clip
      // between keeps its length. With 10 allowed, a clip at 100 goes to 110. Its position comes
      // from the plan, so it is the one from before the edit. The neighbours overlap it or leave a
      // gap until it has moved too, which is why the three writes belong in one command.
      for (const { item, leftNeighbor, rightNeighbor } of plan.slides) {
        if (leftNeighbor) trimEdge(leftNeighbor.id, 'end', allowed)
        if (rightNeighbor) trimEdge(rightNeighbor.id, 'start', allowed)
        ItemsStore.getState()._moveItems([{ id: item.id, from: item.from + allowed }])
      }
    },
    { id: itemId, frames: allowed },
  )
}

/** A clip with the linked companions that lie beside it. At its start other content moves up: sound always goes along. */
export function rippleTargets(itemId: string, edge: Edge = 'end'): TimelineItem[] {
  return collectTargetsBeside(ItemsStore.getState().items, itemId, { forceLinked: edge === 'start' })
}

/**
 * What a ripple trim needs to know before it writes. The clamp and gainAt both take an amount in
 * the sense of the held edge; the frames inside the gain are the change in length, positive for
 * longer.
 */
export interface RipplePlan {
  targets: TimelineItem[]
  followers: Followers
  clamp: EditClamp
  gainAt(frames: number): Gain
}

/** Whichever edge is held, the start of the clip stays and what lies behind it follows its end. */
export function rippleClamp(itemId: string, edge: Edge): Outcome<RipplePlan> {
  const { items } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  const targets = rippleTargets(itemId, edge)
  if (targets.every(followsItsClip)) return { ok: false, reason: 'captions' }
  // Either a refusal or the followers: both carry ok, so one test covers a locked target as well
  // as followers that cannot be worked out.
  const followers = lockRefusal(idsOf(targets)) ?? followersOf(stretchOf(targets))
  if (!followers.ok) return followers
  // At the start a positive amount shortens the clip, so the sign has to turn to give the change
  // in length.
  const direction = edge === 'end' ? 1 : -1
  // For a clip from 100 to 160 whose start is trimmed by 10, frames is -10 and its own span
  // becomes 100 to 150. As the start stays put, the picture inside moves up: momentAt takes what
  // stood at 130 to 120. A trim at the end moves nothing inside the clip, so it has no momentAt.
  const gainAt = (amount: number): Gain => {
    const frames = direction * amount
    return {
      frames,
      own: new Map(targets.map((clip) => [clip.id, { from: clip.from, end: itemEnd(clip) + frames }])),
      ...(edge === 'start' && { momentAt: (frame) => frame + frames }),
    }
  }
  const clamp: EditClamp = (frames) => {
    const allowed = targets.reduce((amount, target) => {
      // The clip goes in by way of withRoomBefore, since a start that is drawn out here needs no
      // free frames ahead of the clip: it is put back where it was.
      const inSource = clampToSource(withRoomBefore(target, amount), edge, amount)
      return rippleTrimLimit(target, edge, inSource, items, transitions, keyframesByItemId, fps)
    }, frames)
    // othersAt answers null for a gain that the followers cannot take, so the amount shrinks until
    // they can.
    return largestPassing(allowed, (amount) => followers.othersAt(gainAt(amount)) !== null)
  }
  return { ok: true, targets, followers, clamp, gainAt }
}

/** Trims a clip and its linked companions, and keeps the film in step. Over a longer shot it trims the clip alone. */
export function rippleTrimItem(itemId: string, edge: Edge, frames: number): Outcome {
  const targets = rippleTargets(itemId, edge)
  // The same targets are handed on, so the plain trim works with the companions that were chosen
  // here.
  if (isCarried(targets, edge)) return trimItem(itemId, edge, frames, { itemIds: idsOf(targets) })
  const plan = rippleClamp(itemId, edge)
  if (!plan.ok) return plan
  const { followers, clamp, gainAt } = plan
  const allowed = clamp(Math.round(frames))
  const gain = gainAt(allowed)
  // Worked out before the command starts, so an edit that the followers cannot join is refused
  // with nothing written.
  const others = followers.othersAt(gain)
  if (allowed === 0 || !others) return { ok: false, reason: 'no-room' }
  runHistoryCommand(
    'RIPPLE_TRIM_ITEM',
    () => {
      // Read before the first trim, as moveFollowers is to get the clips as they stood before the
      // edit; after the loop the list would hold the trimmed ones.
      const { items } = ItemsStore.getState()
      for (const target of targets) {
        if (edge === 'start') trimStartInPlace(target, allowed)
        else trimEdge(target.id, 'end', allowed)
      }
      moveFollowers(followers, others, gain, items)
      fitAttachedText(idsOf(targets))
      rejoinSound(idsOf(targets))
    },
    { id: itemId, edge, frames: allowed },
  )
  return { ok: true }
}

/**
 * A side with nothing beside the clip becomes null, and the slide then has no edge to trim there.
 */
function slideOf(item: TimelineItem): Required<SlideEdit> {
  const beside = buildNeighbourIndex(ItemsStore.getState().itemsByTrackId.get(item.trackId) ?? []).get(
    item.id,
  )
  return {
    item,
    leftNeighbor: beside?.leftNeighbor ?? null,
    rightNeighbor: beside?.rightNeighbor ?? null,
  }
}

/**
 * The first edit is the clip itself and the rest are its companions. The list must not be empty;
 * slideClamp has already returned in that case.
 */
function slideContextOf(edits: readonly Required<SlideEdit>[]): SlideContext {
  const { item, leftNeighbor, rightNeighbor } = firstOf(edits)
  // Neighbours count as sliding too, because their edges move. One end in this set is enough for a
  // transition to be tested.
  const sliding = new Set(idsOf(edits.flatMap((edit) => [edit.item, edit.leftNeighbor, edit.rightNeighbor])))
  return {
    currentItem: item,
    leftNeighbor,
    rightNeighbor,
    participantContexts: edits.slice(1).map((edit) => ({
      participant: edit.item,
      leftAdjacent: edit.leftNeighbor,
      rightAdjacent: edit.rightNeighbor,
    })),
    relatedTransitions: TransitionsStore.getState().transitions.filter(
      ({ leftClipId, rightClipId }) => sliding.has(leftClipId) || sliding.has(rightClipId),
    ),
    itemsById: ItemsStore.getState().itemById,
  }
}

function clampToSource(item: TimelineItem, edge: Edge, frames: number): number {
  return clampTrimToSource(item, edge, frames, useTimelineStore.getState().fps, speedTravelOf(item))
    .clampedAmount
}

type SlippingClip = TimelineItem & { sourceEnd: number }

/**
 * As a type guard it also promises sourceEnd, which slipEdit adds to without a fallback.
 */
function canSlip(item: TimelineItem): item is SlippingClip {
  return isLimitedBySource(item) && item.sourceEnd !== undefined
}

/**
 * Trims the start and puts the clip back at its old position, taken from the record passed in.
 * Shortening a clip at 100 by 10 brings its start to 110, then back to 100. Lengthening one at 0
 * by 20 first moves it to 20, so that the edge goes back to 0 and not to a frame before the
 * timeline.
 */
function trimStartInPlace(item: TimelineItem, frames: number): void {
  const { _moveItem } = ItemsStore.getState()
  if (frames < 0) _moveItem(item.id, item.from - frames)
  trimEdge(item.id, 'start', frames)
  _moveItem(item.id, item.from)
}

/** A trim that brings back what a cut had left out also takes the ramps of that cut away, on both of its sides. */
function rejoinSound(trimmedIds: readonly string[]): void {
  // Read after the trims, so that touching is judged by the new edges; both passes use this one
  // list.
  const { items } = ItemsStore.getState()
  const trimmed = new Set(trimmedIds)
  updateTouchingNeighbours(items, trimmedIds)
  updateTouchingNeighbours(items, idsOf(items.filter((item) => !trimmed.has(item.id))))
}

/** Cuts captions and transcript texts to what is left of their clips; those left outside go. */
function fitAttachedText(clipIds: readonly string[]): void {
  const { items, itemById, _updateItems, _removeItems } = ItemsStore.getState()
  // Ids that are no longer there are skipped, and a text among the trimmed clips is not taken as a
  // clip that owns text.
  const clips = clipIds.flatMap((id) => itemById.get(id) ?? []).filter((item) => item.type !== 'text')
  const patches = fitOwnedTextToClips(items, clips)
  // A patch with hidden marks a text that has no part of its clip left; the others carry a new
  // start and length.
  const lost = patches.filter((patch) => 'hidden' in patch).map((patch) => patch.id)
  _updateItems(
    patches.flatMap((patch) =>
      'hidden' in patch
        ? []
        : [[patch.id, { from: patch.from, durationInFrames: patch.durationInFrames }] as const],
    ),
  )
  if (lost.length === 0) return
  // The keyframes go along with their items, so none stay behind for ids that no longer exist.
  KeyframesStore.getState()._removeKeyframesForItems(lost)
  _removeItems(lost)
}
