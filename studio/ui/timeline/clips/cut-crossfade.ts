import { groupBy } from '@/base/group-by'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { isTransitionCapable } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { addTransition } from '@/editing/clips/transition-commands'
import {
  placeTransitions,
  planTransitionAtEdge,
  planTransitionsOnTrack,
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

/** Where clips have a transition or room for one: between them, or at the ends of a single clip. */
export function transitionCuts(itemIds: readonly string[]): TransitionPlacement[] {
  const between = cutsBetween(itemIds)
  if (between.length > 0) return between
  const scene = {
    items: ItemsStore.getState().items,
    transitions: TransitionsStore.getState().transitions,
    timelineFps: useTimelineStore.getState().fps,
  }
  const ends = itemIds.flatMap((itemId) =>
    (['left', 'right'] as const).map((edge) =>
      ALIGNMENTS.flatMap((alignment) => planTransitionAtEdge({ ...scene, itemId, edge, alignment }) ?? []),
    ),
  )
  return ends.flatMap((places) => longest(places) ?? []).filter(({ canApply }) => canApply)
}

/** Says why there is none where no cut has room. */
export function openTransitionDialog(itemIds: readonly string[]): void {
  if (transitionCuts(itemIds).length > 0) TransitionDialogStore.getState().open(itemIds)
  else tellRefusal({ ok: false, reason: 'no-footage' })
}

function cutsBetween(itemIds: readonly string[]): TransitionPlacement[] {
  const { itemById } = ItemsStore.getState()
  const items = itemIds.flatMap((id) => itemById.get(id) ?? [])
  const { transitions } = TransitionsStore.getState()
  const { fps: timelineFps } = useTimelineStore.getState()
  const trackIds = [...new Set(items.map((item) => item.trackId))]
  const places = trackIds.flatMap((trackId) =>
    ALIGNMENTS.flatMap((alignment) =>
      planTransitionsOnTrack({ trackId, items, transitions, alignment, timelineFps }),
    ),
  )
  const byCut = groupBy(places, ({ leftClipId }) => leftClipId)
  return [...byCut.values()].flatMap((ofCut) => longest(ofCut) ?? [])
}

/** The first of several that are as long. */
function longest(places: readonly TransitionPlacement[]): TransitionPlacement | undefined {
  return places.toSorted((a, b) => b.suggestedDurationInFrames - a.suggestedDurationInFrames)[0]
}

/** In one step. */
export function addCrossfades(placements: readonly TransitionPlacement[]): void {
  HistoryStore.getState().group({ type: 'ADD_TRANSITION', payload: { count: placements.length } }, () => {
    for (const { leftClipId, rightClipId, alignment, suggestedDurationInFrames } of placements) {
      addTransition({ leftClipId, rightClipId, alignment, durationInFrames: suggestedDurationInFrames })
    }
  })
}

/** For a single clip: at the given edge, else at its end where there is room, else at its start; as long as can be. */
export function findCrossfade(
  itemIds: readonly string[],
  edge?: 'left' | 'right',
): TransitionPlacement | undefined {
  const { items } = ItemsStore.getState()
  const picture = firstPicture(itemIds)
  const scene = {
    items,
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
  return longest(atEnd) ?? longest(placements)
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
