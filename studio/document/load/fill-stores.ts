/*
 * Moves a stored timeline into the stores that the editor works from. Both entry points fill the
 * project-wide stores and then put one composition into the open timeline. `openStoredTimeline`
 * starts at the main timeline with the stored view, while `replaceOpenContent` keeps the person's
 * place in nested compositions and falls back to the former when that place no longer exists.
 */
import { AssetOrganizationStore } from '../core/asset-organization-store'
import {
  fillOpenTimeline,
  restoreCompositionSnapshot,
  snapshotOfComposition,
} from '../core/composition-snapshots'
import { CompositionsStore } from '../core/compositions-store'
import {
  AT_MAIN_TIMELINE,
  CompositionNavigationStore,
  TopLevelSequencesStore,
} from '../core/navigation-store'
import { PlanStore } from '../core/plan-store'
import { PlaybackStore } from '../core/playback-store'
import { ShadersStore } from '../core/shaders-store'
import { useTimelineStore } from '../core/timeline-store'
import { TimelineZoomStore } from '../core/zoom-store'
import type { CompositionSnapshot, StoredTimeline } from '../records'

/** Shows the project as it was left, at its main timeline. */
export function openStoredTimeline(timeline: StoredTimeline, fps: number): void {
  fillProjectStores(timeline)
  CompositionNavigationStore.setState(AT_MAIN_TIMELINE)
  const main = mainTimeline(timeline, fps)
  restoreCompositionSnapshot(main)
  // `setLevel` clamps to the zoom limits, so a stored level of 5 opens at 2.
  TimelineZoomStore.getState().setLevel(main.zoomLevel)
  useTimelineStore.getState().setScrollPosition(main.scrollPosition)
}

/** Puts other content under what the person looks at. */
export function replaceOpenContent(timeline: StoredTimeline, fps: number): void {
  // Read before the stores are refilled, as this is the place to be kept.
  const { breadcrumbs, stashStack, mainHolder, activeCompositionId } = CompositionNavigationStore.getState()
  // The main timeline has the key null, the same value as its `compositionId`.
  const contents = new Map<string | null, CompositionSnapshot>([
    [null, mainTimeline(timeline, fps)],
    ...(timeline.compositions ?? []).map((entry) => [entry.id, snapshotOfComposition(entry)] as const),
  ])
  const open = contents.get(activeCompositionId)
  // One missing composition on the path is enough to give up the place, since there would be
  // nothing to go back to.
  if (!open || !breadcrumbs.every(({ compositionId }) => contents.has(compositionId))) {
    openStoredTimeline(timeline, fps)
    return
  }
  // New content under the old view: a timeline held at frame 120 stays there even if the new data
  // says 0. A held composition that the new data lacks keeps its old content.
  const renewed = (held: CompositionSnapshot): CompositionSnapshot => {
    const { currentFrame, zoomLevel, scrollPosition } = held
    return { ...(contents.get(held.compositionId) ?? held), currentFrame, zoomLevel, scrollPosition }
  }
  fillProjectStores(timeline)
  CompositionNavigationStore.setState({
    stashStack: stashStack.map(renewed),
    mainHolder: mainHolder && renewed(mainHolder),
  })
  fillOpenTimeline(open)
}

function fillProjectStores(timeline: StoredTimeline): void {
  // Absent parts are written as empty values, not skipped, so that nothing of the previously open
  // project stays behind.
  CompositionsStore.getState().setCompositions(timeline.compositions ?? [])
  TopLevelSequencesStore.getState().setTopLevelSequenceIds(timeline.topLevelSequenceIds ?? [])
  ShadersStore.getState().setShaders(timeline.shaders ?? [])
  PlaybackStore.getState().setMasterBusDb(timeline.masterBusDb ?? 0)
  AssetOrganizationStore.getState().hydrate(timeline.assetOrganization ?? null)
  PlanStore.getState().hydrate(timeline.plan ?? null)
}

function mainTimeline(timeline: StoredTimeline, fps: number): CompositionSnapshot {
  // `fps` comes from the caller, as the project's rate and not a field of the timeline. Older or
  // sparse data gets a view at frame 0, zoom 1 and no in or out point.
  const { items, tracks, transitions = [], keyframes = [], markers = [], busAudioEq } = timeline
  const { inPoint = null, outPoint = null, currentFrame = 0, zoomLevel = 1, scrollPosition = 0 } = timeline
  return {
    compositionId: null,
    items,
    tracks,
    transitions,
    keyframes,
    fps,
    currentFrame,
    zoomLevel,
    scrollPosition,
    ...(busAudioEq && { busAudioEq }),
    markers,
    inPoint,
    outPoint,
  }
}
