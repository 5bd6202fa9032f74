import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { isTransitionCapable } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { addTransition, setTransitions } from '@/editing/clips/transition-commands'
import {
  longestPlacement,
  placeTransitions,
  planTransitionAtEdge,
  planTransitionsBetween,
} from '@/editing/clips/transition-placement'
import type { TransitionPlacement } from '@/editing/records'
import { tellRefusal } from '@/editing/refusals'
import { TransitionDialogStore } from '@/ui/panels/transition/transition-dialog-store'

/** Across the cut; else wholly behind it, for a clip that begins at its first picture; else wholly before it. */
const ALIGNMENTS = [0.5, 0, 1]

/** At every cut between these clips that has room and no transition yet. */
export function crossfadesBetween(itemIds: readonly string[]): TransitionPlacement[] {
  return cutsBetween(itemIds).filter(({ hasExisting }) => !hasExisting)
}

/** Where clips have a transition or room for one: between them, else at their ends. */
export function transitionCuts(itemIds: readonly string[]): TransitionPlacement[] {
  const between = cutsBetween(itemIds)
  if (between.length > 0) return between
  const { itemById, itemsByTrackId } = ItemsStore.getState()
  const chosen = new Set(itemIds)
  const trackIds = new Set(itemIds.map((id) => itemById.get(id)?.trackId))
  return cutsAmong([...trackIds].flatMap((id) => itemsByTrackId.get(id ?? '') ?? [])).filter(
    ({ leftClipId, rightClipId }) => chosen.has(leftClipId) || chosen.has(rightClipId),
  )
}

/** Says why there is none where no cut has room. */
export function openTransitionDialog(itemIds: readonly string[]): void {
  if (transitionCuts(itemIds).length > 0) TransitionDialogStore.getState().open(itemIds)
  else tellRefusal({ ok: false, reason: 'no-footage' })
}

function cutsBetween(itemIds: readonly string[]): TransitionPlacement[] {
  const { itemById } = ItemsStore.getState()
  return cutsAmong(itemIds.flatMap((id) => itemById.get(id) ?? []))
}

function cutsAmong(items: readonly TimelineItem[]): TransitionPlacement[] {
  const { transitions } = TransitionsStore.getState()
  return planTransitionsBetween(items, transitions, ALIGNMENTS, useTimelineStore.getState().fps)
}

/** In one step. */
export function addCrossfades(placements: readonly TransitionPlacement[]): void {
  setTransitions(placements, {})
}

/** For a single clip: at the given edge, else at its end where there is room, else at its start; as long as can be. */
export function findCrossfade(
  itemIds: readonly string[],
  edge?: 'left' | 'right',
): TransitionPlacement | undefined {
  const picture = firstPicture(itemIds)
  const scene = {
    items: ItemsStore.getState().items,
    transitions: TransitionsStore.getState().transitions,
    timelineFps: useTimelineStore.getState().fps,
  }
  const placements = ALIGNMENTS.flatMap((alignment): TransitionPlacement[] => {
    const placement = edge
      ? planTransitionAtEdge({ ...scene, alignment, itemId: picture?.id ?? '', edge })
      : placeTransitions({ ...scene, alignment, selectedItemIds: itemIds })
    return placement ? [placement] : []
  })
  const atEnd = placements.filter(({ leftClipId, canApply }) => canApply && leftClipId === picture?.id)
  return longestPlacement(atEnd) ?? longestPlacement(placements)
}

/** Between several clips at all their cuts; else where `findCrossfade` tells. */
export function addCrossfade(itemIds: readonly string[], edge?: 'left' | 'right'): void {
  const between = edge ? [] : crossfadesBetween(itemIds)
  if (between.length > 0) {
    addCrossfades(between)
    return
  }
  const best = findCrossfade(itemIds, edge)
  if (!best) {
    tellRefusal({
      ok: false,
      reason: firstPicture(itemIds) || itemIds.length === 0 ? 'no-cut' : 'no-picture',
    })
    return
  }
  if (best.existingTransitionId) {
    SelectionStore.getState().selectTransition(best.existingTransitionId)
    return
  }
  const { leftClipId, rightClipId, alignment, suggestedDurationInFrames: durationInFrames } = best
  const added = addTransition({ leftClipId, rightClipId, alignment, durationInFrames })
  if (added.ok) SelectionStore.getState().selectTransition(added.id)
  else tellRefusal(added)
}

function firstPicture(itemIds: readonly string[]): TimelineItem | undefined {
  const { itemById } = ItemsStore.getState()
  return itemIds.flatMap((id) => itemById.get(id) ?? []).find(isTransitionCapable)
}
