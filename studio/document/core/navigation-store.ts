import { createStore } from '@/base/store'
import type { Breadcrumb, CompositionSnapshot } from '../records'
import { withCompositionLengths } from './composition-lengths'
import {
  captureCompositionSnapshot,
  restoreCompositionSnapshot,
  snapshotOfComposition,
  writeBackComposition,
} from './composition-snapshots'
import { CompositionsStore } from './compositions-store'
import { releaseLiveEdits } from './live-edits'
import { PlaybackStore } from './playback-store'
import { SelectionStore } from './selection-store'
import { useTimelineStore } from './timeline-store'
import { TimelineZoomStore } from './zoom-store'

export interface OpenTrail {
  /** Null is the main timeline. */
  activeCompositionId: string | null
  /** From the main timeline or a sequence with a tab to the open timeline. */
  breadcrumbs: Breadcrumb[]
  /** The timelines of the trail before the open one. */
  stashStack: CompositionSnapshot[]
  /** The main timeline while the trail begins at a sequence. */
  mainHolder: CompositionSnapshot | null
}

interface NavigationState extends OpenTrail {
  /** Compound clips of the open timeline that no longer end with their compositions, as they did when it was left. */
  outdatedClipIds: readonly string[]
  /** Opens a sequence's tab; null is that of the main timeline. */
  switchToSequence(id: string | null): void
  /** Opens a composition inside the open timeline. */
  enterComposition(id: string): void
  /** Back to an earlier timeline of the trail, 0 its first. */
  leaveTo(depth: number): void
}

export const MAIN_TIMELINE_NAME = 'Main timeline'

export const AT_MAIN_TIMELINE: OpenTrail = {
  activeCompositionId: null,
  breadcrumbs: [{ compositionId: null, label: MAIN_TIMELINE_NAME }],
  stashStack: [],
  mainHolder: null,
}

type TimelineView = Pick<CompositionSnapshot, 'currentFrame' | 'zoomLevel' | 'scrollPosition'>

/** Where a person left the sequences that have no snapshot while they are closed. */
const viewOfSequence = new Map<string, TimelineView>()

export const CompositionNavigationStore = createStore<NavigationState>((set, get) => ({
  ...AT_MAIN_TIMELINE,
  outdatedClipIds: [],
  switchToSequence(id) {
    if (get().breadcrumbs[0]?.compositionId === id) {
      get().leaveTo(0)
      return
    }
    releaseLiveEdits()
    const next = currentTimeline(id)
    if (!next) return
    const main = currentTimeline(null)
    const { stashStack, activeCompositionId } = get()
    for (const timeline of [...stashStack, captureCompositionSnapshot(activeCompositionId)]) {
      closeTimeline(timeline)
    }
    if (id === null) {
      set(AT_MAIN_TIMELINE)
      openTimeline(next)
      return
    }
    set({
      activeCompositionId: id,
      breadcrumbs: [crumbOf(id)],
      stashStack: [],
      mainHolder: main ?? null,
    })
    openTimeline({ ...next, ...viewOfSequence.get(id) })
  },
  enterComposition(id) {
    const openAt = get().breadcrumbs.findIndex((crumb) => crumb.compositionId === id)
    if (openAt >= 0) {
      get().leaveTo(openAt)
      return
    }
    releaseLiveEdits()
    const next = currentTimeline(id)
    if (!next) return
    const { activeCompositionId, breadcrumbs, stashStack } = get()
    set({
      activeCompositionId: id,
      breadcrumbs: [...breadcrumbs, crumbOf(id)],
      stashStack: [...stashStack, captureCompositionSnapshot(activeCompositionId)],
    })
    openTimeline(next)
  },
  leaveTo(depth) {
    if (depth >= get().stashStack.length) return
    releaseLiveEdits()
    const { activeCompositionId, breadcrumbs, stashStack } = get()
    const target = stashStack[depth]
    if (!target) return
    for (const timeline of [
      ...stashStack.slice(depth + 1),
      captureCompositionSnapshot(activeCompositionId),
    ]) {
      closeTimeline(timeline)
    }
    set({
      activeCompositionId: target.compositionId,
      breadcrumbs: breadcrumbs.slice(0, depth + 1),
      stashStack: stashStack.slice(0, depth),
    })
    openTimeline(target)
  },
}))

/** Those of the trail, then the main timeline where it is held apart. */
export function heldTimelines({ stashStack, mainHolder }: OpenTrail): CompositionSnapshot[] {
  return mainHolder ? [...stashStack, mainHolder] : stashStack
}

/** A timeline as it stands now, whether it is open, held or stored. */
export function currentTimeline(compositionId: string | null): CompositionSnapshot | undefined {
  const trail = CompositionNavigationStore.getState()
  if (trail.activeCompositionId === compositionId) return captureCompositionSnapshot(compositionId)
  const held = heldTimelines(trail).find((timeline) => timeline.compositionId === compositionId)
  const stored = compositionId && CompositionsStore.getState().getComposition(compositionId)
  return held ?? (stored ? snapshotOfComposition(stored) : undefined)
}

interface TopLevelSequencesState {
  /** Sequences with a tab beside the main timeline, in the order of their tabs. */
  topLevelSequenceIds: string[]
  /** Beside the tab of `afterId`, else last. */
  addTopLevelSequence(id: string, afterId?: string): void
  setTopLevelSequenceIds(ids: string[]): void
}

export const TopLevelSequencesStore = createStore<TopLevelSequencesState>((set, get) => ({
  topLevelSequenceIds: [],
  addTopLevelSequence(id, afterId) {
    const ids = get().topLevelSequenceIds
    if (ids.includes(id)) return
    const at = afterId === undefined ? -1 : ids.indexOf(afterId)
    set({ topLevelSequenceIds: at < 0 ? [...ids, id] : ids.toSpliced(at + 1, 0, id) })
  },
  setTopLevelSequenceIds: (topLevelSequenceIds) => set({ topLevelSequenceIds }),
}))

function crumbOf(compositionId: string): Breadcrumb {
  return { compositionId, label: CompositionsStore.getState().getComposition(compositionId)?.name ?? '' }
}

/** A composition's record takes up what was edited. */
function closeTimeline(snapshot: CompositionSnapshot): void {
  writeBackComposition(snapshot)
  const { compositionId, currentFrame, zoomLevel, scrollPosition } = snapshot
  if (compositionId) viewOfSequence.set(compositionId, { currentFrame, zoomLevel, scrollPosition })
}

function openTimeline(snapshot: CompositionSnapshot): void {
  PlaybackStore.getState().pause()
  PlaybackStore.getState().setPreviewFrame(null)
  SelectionStore.getState().clearSelection()
  const { items, outdatedIds } = withCompositionLengths(snapshot.items)
  restoreCompositionSnapshot({ ...snapshot, items })
  TimelineZoomStore.getState().setLevel(snapshot.zoomLevel)
  useTimelineStore.getState().setScrollPosition(snapshot.scrollPosition)
  const { outdatedClipIds: told } = CompositionNavigationStore.getState()
  if (outdatedIds.length + told.length > 0)
    CompositionNavigationStore.setState({ outdatedClipIds: outdatedIds })
}
