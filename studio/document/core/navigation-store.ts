import { createStore } from '@/base/store'
import type { Breadcrumb, CompositionSnapshot } from '../records'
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
  /** Opens a sequence's tab; null is that of the main timeline. */
  switchToSequence(id: string | null): void
  /** Opens a composition inside the open timeline. */
  enterComposition(id: string): void
  /** Back to an earlier timeline of the trail, 0 its first. */
  leaveTo(depth: number): void
}

const MAIN_TIMELINE_NAME = 'Main timeline'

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
  switchToSequence(id) {
    const { breadcrumbs } = get()
    if (breadcrumbs[0]?.compositionId === id) {
      get().leaveTo(0)
      return
    }
    const sequence = id === null ? undefined : CompositionsStore.getState().getComposition(id)
    if (id !== null && !sequence) return
    releaseLiveEdits()
    const closing = [...get().stashStack, captureCompositionSnapshot(get().activeCompositionId)]
    const main = get().mainHolder ?? closing.find((snapshot) => snapshot.compositionId === null)
    closing.forEach(closeTimeline)
    if (!sequence) {
      set(AT_MAIN_TIMELINE)
      if (main) openTimeline(main)
      return
    }
    set({
      activeCompositionId: sequence.id,
      breadcrumbs: [{ compositionId: sequence.id, label: sequence.name }],
      stashStack: [],
      mainHolder: main ?? null,
    })
    // Read again: closing may have brought the record up to date.
    openTimeline({ ...storedSnapshot(sequence.id), ...viewOfSequence.get(sequence.id) })
  },
  enterComposition(id) {
    const openAt = get().breadcrumbs.findIndex((crumb) => crumb.compositionId === id)
    if (openAt >= 0) {
      get().leaveTo(openAt)
      return
    }
    const composition = CompositionsStore.getState().getComposition(id)
    if (!composition) return
    releaseLiveEdits()
    const { activeCompositionId, breadcrumbs, stashStack } = get()
    set({
      activeCompositionId: id,
      breadcrumbs: [...breadcrumbs, { compositionId: id, label: composition.name }],
      stashStack: [...stashStack, captureCompositionSnapshot(activeCompositionId)],
    })
    openTimeline(storedSnapshot(id))
  },
  leaveTo(depth) {
    if (depth >= get().stashStack.length) return
    releaseLiveEdits()
    const { activeCompositionId, breadcrumbs, stashStack } = get()
    const target = stashStack[depth]
    if (!target) return
    const closing = [...stashStack.slice(depth + 1), captureCompositionSnapshot(activeCompositionId)]
    closing.forEach(closeTimeline)
    set({
      activeCompositionId: target.compositionId,
      breadcrumbs: breadcrumbs.slice(0, depth + 1),
      stashStack: stashStack.slice(0, depth),
    })
    openTimeline(target)
  },
}))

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

function storedSnapshot(compositionId: string): CompositionSnapshot {
  const composition = CompositionsStore.getState().getComposition(compositionId)
  if (!composition) throw new Error(`There is no composition ${compositionId}.`)
  return snapshotOfComposition(composition)
}

function closeTimeline(snapshot: CompositionSnapshot): void {
  writeBackComposition(snapshot)
  const { compositionId, currentFrame, zoomLevel, scrollPosition } = snapshot
  if (compositionId) viewOfSequence.set(compositionId, { currentFrame, zoomLevel, scrollPosition })
}

function openTimeline(snapshot: CompositionSnapshot): void {
  PlaybackStore.getState().pause()
  PlaybackStore.getState().setPreviewFrame(null)
  SelectionStore.getState().clearSelection()
  restoreCompositionSnapshot(snapshot)
  TimelineZoomStore.getState().setLevel(snapshot.zoomLevel)
  useTimelineStore.getState().setScrollPosition(snapshot.scrollPosition)
}
