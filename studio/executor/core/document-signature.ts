/*
 * Reduces the editor's stores to one flat list of values that can be compared entry by entry, and
 * tells subscribers when those values may have changed. A subscriber is attached to the stores and
 * also kept in a shared set, because word reaches it in two ways: straight from a store while no
 * edit is open, or once from `asOneChange` when the outermost edit ends. The counter `openEdits`
 * decides between the two. Being told means only that something may differ, so a subscriber that
 * must know compares a new signature with its last.
 */
import { drawLater } from '@/base/late-views'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { TopLevelSequencesStore } from '@/document/core/navigation-store'
import { PlanStore } from '@/document/core/plan-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'

/** All that an agent's edit may rest on. Stores replace what changes, so two of them are compared by identity. */
export function documentSignature(): readonly unknown[] {
  const { items, tracks } = ItemsStore.getState()
  const { markers, inPoint, outPoint } = MarkersStore.getState()
  const { fps, linkedSelectionEnabled } = useTimelineStore.getState()
  const { busAudioEq, masterBusDb } = PlaybackStore.getState()
  const { id, metadata } = CurrentProjectStore.getState().currentProject ?? {}
  // Entries keep their places: without a project those of the metadata are undefined, so two
  // signatures can be compared by index. Motion blur is turned into text, so that an equal object
  // made anew does not count as a change.
  return [
    items,
    tracks,
    TransitionsStore.getState().transitions,
    KeyframesStore.getState().keyframes,
    markers,
    CompositionsStore.getState().compositions,
    TopLevelSequencesStore.getState().topLevelSequenceIds,
    ...[inPoint, outPoint, fps, busAudioEq, masterBusDb, id],
    ...[metadata?.width, metadata?.height, metadata?.fps, metadata?.backgroundColor, metadata?.colorBlending],
    JSON.stringify(metadata?.motionBlur ?? null),
    metadata?.colorSpace,
    AssetOrganizationStore.getState().organization,
    PlanStore.getState().plan,
    linkedSelectionEnabled,
    ...[metadata?.textParentScale, metadata?.scene3d, metadata?.loudness],
    ShadersStore.getState().shaders,
  ]
}

const listeners = new Set<() => void>()
/**
 * Counts how deep edits are nested. When an inner one ends, it goes from 2 to 1 and nobody is told
 * yet.
 */
let openEdits = 0

/** Its listeners hear of an edit once, when it has ended, and views after them. */
export function asOneChange<Result>(edit: () => Result): Result {
  return drawLater(() => {
    openEdits++
    try {
      return edit()
    } finally {
      openEdits--
      // Runs after an edit that threw as well, and whether or not anything changed.
      if (openEdits === 0) for (const listener of listeners) listener()
    }
  })
}

/** Calls back after each change that the signature may show, and when another timeline or project opens. */
export function subscribeDocument(listener: () => void): () => void {
  const tell = () => {
    // What stores report during an edit is dropped here, as `asOneChange` calls the same listener
    // at its end.
    if (openEdits === 0) listener()
  }
  listeners.add(listener)
  const removals = [
    ...[
      ItemsStore,
      TransitionsStore,
      KeyframesStore,
      MarkersStore,
      CompositionsStore,
      TopLevelSequencesStore,
      useTimelineStore,
      CurrentProjectStore,
      AssetOrganizationStore,
      PlanStore,
      ShadersStore,
    ].map((store) => store.subscribe(tell)),
    HistoryStore.subscribe(({ activeContextKey }, previous) => {
      if (activeContextKey !== previous.activeContextKey) tell()
    }),
    // The playhead moves with every frame.
    PlaybackStore.subscribe(({ busAudioEq, masterBusDb }, previous) => {
      if (busAudioEq !== previous.busAudioEq || masterBusDb !== previous.masterBusDb) tell()
    }),
  ]
  return () => {
    listeners.delete(listener)
    for (const remove of removals) remove()
  }
}
