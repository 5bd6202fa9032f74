import { runHistoryCommand } from '@/document/core/history'
import { buildNeighbourIndex, fitOwnedTextToClips } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { findRollCounterparts } from '@/document/core/linked-clips'
import { refusesEdit } from '@/document/core/open-timeline'
import { clampTrimToNeighbours, clampTrimToSource, isLimitedBySource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import type { Edge } from '../records'
import {
  clampRollForTransitions,
  clampSlipDelta,
  clampSlipForTransitions,
  collectLinkedTargets,
  largestPassing,
  rippleTrimLimit,
  type SlideContext,
  type SlideEdit,
  slideKeepsTransitions,
  slideKeyframeLimit,
  slideMoveLimit,
  withRoomBefore,
} from './edit-limits'
import { clipsBehind, freeShift } from './free-space'
import { idsOf } from './item-ids'
import { dropOutdatedReverseCopy } from './reverse-copies'
import { playedSource, shiftRemapValues, speedKeysOf, trimEdge } from './time-lanes'

/**
 * Moves one edge, with the linked companions, as far as source and neighbours allow. A positive amount shortens at
 * the start and lengthens at the end.
 */
export function trimItem(
  itemId: string,
  edge: Edge,
  frames: number,
  options: { forceLinked?: boolean; itemIds?: string[] } = {},
): void {
  const { items, itemsByTrackId } = ItemsStore.getState()
  const targets = collectLinkedTargets(items, itemId, options)
  if (targets.length === 0 || refusesEdit(idsOf(targets))) return
  const allowed = targets.reduce((amount, target) => {
    const inSource = clampToSource(target, edge, amount)
    return clampTrimToNeighbours(target, edge, inSource, itemsByTrackId.get(target.trackId) ?? [])
  }, Math.round(frames))
  if (allowed === 0) return
  runHistoryCommand(
    'TRIM_ITEM',
    () => {
      for (const target of targets) trimEdge(target.id, edge, allowed)
      fitAttachedText(idsOf(targets))
    },
    { id: itemId, edge, frames: allowed },
  )
}

/** Moves the cut between two clips, and that of their linked companions; positive is later. */
export function rollingEdit(leftId: string, rightId: string, frames: number): void {
  const { items, itemById, itemsByTrackId } = ItemsStore.getState()
  const { fps, linkedSelectionEnabled } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const left = itemById.get(leftId)
  const right = itemById.get(rightId)
  if (!left || !right || refusesEdit([leftId, rightId])) return
  const counterparts = linkedSelectionEnabled ? findRollCounterparts(items, left, right) : null
  const cuts: (readonly [TimelineItem, TimelineItem])[] = [[left, right]]
  if (counterparts) cuts.push([counterparts.leftCounterpart, counterparts.rightCounterpart])

  const allowed = cuts.reduce((amount, [before, after]) => {
    const inSource = clampToSource(after, 'start', clampToSource(before, 'end', amount))
    const [growing, edge] = inSource > 0 ? ([before, 'end'] as const) : ([after, 'start'] as const)
    const beside = itemsByTrackId.get(growing.trackId) ?? []
    const free = clampTrimToNeighbours(growing, edge, inSource, beside, idsOf([before, after]))
    return clampRollForTransitions(before, after, free, items, transitions, fps)
  }, Math.round(frames))
  if (allowed === 0) return
  runHistoryCommand(
    'ROLLING_EDIT',
    () => {
      for (const [before, after] of cuts) {
        trimEdge(before.id, 'end', allowed)
        trimEdge(after.id, 'start', allowed)
      }
    },
    { leftId, rightId, editPointDelta: allowed },
  )
}

/** Shows other source under a clip that stays, and under its linked companions; positive is later. */
export function slipEdit(itemId: string, sourceFrames: number): void {
  const { items, itemById, _updateItem } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const item = itemById.get(itemId)
  if (!item || !canSlip(item) || refusesEdit([itemId])) return
  const targets = collectLinkedTargets(items, itemId).filter(canSlip)
  const allowed = targets.reduce((amount, target) => {
    const { start, end } = playedSource(target, fps)
    const inSource = clampSlipDelta(start, end, target.sourceDuration ?? Number.POSITIVE_INFINITY, amount)
    return clampSlipForTransitions(target, inSource, items, transitions, fps)
  }, Math.round(sourceFrames))
  if (allowed === 0) return
  runHistoryCommand(
    'SLIP_EDIT',
    () => {
      for (const target of targets) {
        _updateItem(target.id, {
          sourceStart: (target.sourceStart ?? 0) + allowed,
          sourceEnd: target.sourceEnd! + allowed,
          ...dropOutdatedReverseCopy(target),
        })
        shiftRemapValues(target.id, allowed / (target.sourceFps ?? fps))
      }
    },
    { id: itemId, slipDelta: allowed },
  )
}

/** Moves a clip, with its linked companions, between its neighbours, which take up the difference. */
export function slideItem(itemId: string, frames: number): void {
  const { items, itemsByTrackId, _moveItems } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const edits = collectLinkedTargets(items, itemId).map(slideOf)
  if (edits.length === 0 || refusesEdit([itemId])) return
  const free = edits.reduce((amount, { item, leftNeighbor, rightNeighbor }) => {
    const inSource = rightNeighbor ? clampToSource(rightNeighbor, 'start', amount) : amount
    const beside = itemsByTrackId.get(item.trackId) ?? []
    return slideMoveLimit(inSource, item, leftNeighbor, rightNeighbor, beside, fps)
  }, Math.round(frames))
  const { keyframesByItemId } = KeyframesStore.getState()
  const allowed = largestPassing(
    slideKeyframeLimit(free, edits, transitions, keyframesByItemId),
    slideKeepsTransitions(slideContextOf(edits), fps),
  )
  if (allowed === 0) return
  runHistoryCommand(
    'SLIDE_ITEM',
    () => {
      for (const { item, leftNeighbor, rightNeighbor } of edits) {
        if (leftNeighbor) trimEdge(leftNeighbor.id, 'end', allowed)
        if (rightNeighbor) trimEdge(rightNeighbor.id, 'start', allowed)
        _moveItems([{ id: item.id, from: item.from + allowed }])
      }
    },
    { id: itemId, frames: allowed },
  )
}

/** Trims a clip and its linked companions, and moves the later clips of their tracks along. */
export function rippleTrimItem(itemId: string, edge: Edge, frames: number): void {
  const { items } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  const targets = collectLinkedTargets(items, itemId)
  const later = clipsBehind(targets)
  if (targets.length === 0 || refusesEdit(idsOf([...targets, ...later]))) return
  let allowed = targets.reduce((amount, target) => {
    const inSource = clampToSource(withRoomBefore(target, amount), edge, amount)
    return rippleTrimLimit(target, edge, inSource, items, transitions, keyframesByItemId, fps)
  }, Math.round(frames))
  const direction = edge === 'end' ? 1 : -1
  if (later.length > 0) {
    allowed = direction * (freeShift(later, direction * allowed, { yielding: targets }) ?? 0) || 0
  }
  if (allowed === 0) return
  runHistoryCommand(
    'RIPPLE_TRIM_ITEM',
    () => {
      for (const target of targets) {
        if (edge === 'start') trimStartInPlace(target, allowed)
        else trimEdge(target.id, 'end', allowed)
      }
      ItemsStore.getState()._moveItems(
        later.map((item) => ({ id: item.id, from: item.from + direction * allowed })),
      )
      fitAttachedText(idsOf(targets))
    },
    { id: itemId, edge, frames: allowed },
  )
}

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

function slideContextOf(edits: readonly Required<SlideEdit>[]): SlideContext {
  const { item, leftNeighbor, rightNeighbor } = edits[0]!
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
  return clampTrimToSource(item, edge, frames, useTimelineStore.getState().fps, speedKeysOf(item))
    .clampedAmount
}

function canSlip(item: TimelineItem): boolean {
  return isLimitedBySource(item) && item.sourceEnd !== undefined
}

function trimStartInPlace(item: TimelineItem, frames: number): void {
  const { _moveItem } = ItemsStore.getState()
  if (frames < 0) _moveItem(item.id, item.from - frames)
  trimEdge(item.id, 'start', frames)
  _moveItem(item.id, item.from)
}

/** Cuts captions and transcript texts to what is left of their clips; those left outside go. */
function fitAttachedText(clipIds: readonly string[]): void {
  const { items, itemById, _updateItems, _removeItems } = ItemsStore.getState()
  const clips = clipIds.flatMap((id) => itemById.get(id) ?? []).filter((item) => item.type !== 'text')
  const patches = fitOwnedTextToClips(items, clips)
  const lost = patches.filter((patch) => 'hidden' in patch).map((patch) => patch.id)
  _updateItems(
    patches.flatMap((patch) =>
      'hidden' in patch
        ? []
        : [[patch.id, { from: patch.from, durationInFrames: patch.durationInFrames }] as const],
    ),
  )
  if (lost.length === 0) return
  KeyframesStore.getState()._removeKeyframesForItems(lost)
  _removeItems(lost)
}
