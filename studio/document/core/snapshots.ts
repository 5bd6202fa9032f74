/*
 * Gathers the state of the many document stores into one snapshot and writes such a snapshot back.
 * Snapshots hold the stores' own lists, so comparing two of them is mostly a matter of identity,
 * and keepEqualRecords restores that identity where an edit made equal copies. An edit can also
 * run in a timeline that is not open: that one is loaded into the stores, edited, written back,
 * and the former one is filled in again. Project metadata, asset organization and plan are put
 * back only while the snapshot's project is still the open one.
 */
import { isSameData } from '@quobrix/agent-core/plain-data'
import { createLogger } from '@/base/logger'
import { patchStoredProject } from '../load/known-records'
import { documentPorts } from '../load/ports'
import type { CompositionSnapshot, EditorSnapshot, ProjectMetadata } from '../records'
import { AssetOrganizationStore, EMPTY_ORGANIZATION } from './asset-organization-store'
import {
  captureCompositionSnapshot,
  fillOpenTimeline,
  isSameContent,
  writeBackComposition,
} from './composition-snapshots'
import { CompositionsStore } from './compositions-store'
import { runEditFollowUps } from './edit-follow-ups'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { MarkersStore } from './markers-store'
import {
  CompositionNavigationStore,
  currentTimeline,
  heldTimelines,
  type OpenTrail,
  TopLevelSequencesStore,
} from './navigation-store'
import { pointsInTimeline } from './open-timeline'
import { PlanStore } from './plan-store'
import { PlaybackStore } from './playback-store'
import { CurrentProjectStore } from './project-store'
import { differingRecords, replaceInList } from './record-index'
import { SelectionStore } from './selection-store'
import { ShadersStore } from './shaders-store'
import { useTimelineStore } from './timeline-store'
import { TransitionsStore } from './transitions-store'

const log = createLogger('EditorSnapshot')

/** The open document at this instant: the very lists of the stores, nothing copied. */
export function captureEditorSnapshot(): EditorSnapshot {
  const { items, tracks } = ItemsStore.getState()
  const { markers, inPoint, outPoint } = MarkersStore.getState()
  const { fps, scrollPosition, snapEnabled } = useTimelineStore.getState()
  const { currentFrame, busAudioEq, masterBusDb } = PlaybackStore.getState()
  const project = CurrentProjectStore.getState().currentProject
  const projectId = project?.id ?? null
  // The organization and plan stores may still hold the last project's data, hence the comparison
  // of ids below; without it one project's folders or plan would enter another's snapshot.
  const library = AssetOrganizationStore.getState()
  const planning = PlanStore.getState()
  const trail = CompositionNavigationStore.getState()
  return {
    items,
    tracks,
    transitions: TransitionsStore.getState().transitions,
    keyframes: KeyframesStore.getState().keyframes,
    markers,
    inPoint,
    outPoint,
    compositions: CompositionsStore.getState().compositions,
    heldTimelines: heldTimelines(trail),
    breadcrumbs: trail.breadcrumbs,
    shaders: ShadersStore.getState().shaders,
    topLevelSequenceIds: TopLevelSequencesStore.getState().topLevelSequenceIds,
    fps,
    scrollPosition,
    snapEnabled,
    currentFrame,
    busAudioEq,
    masterBusDb,
    projectId,
    projectMetadata: project?.metadata ?? null,
    assetOrganization: library.projectId === projectId ? library.organization : EMPTY_ORGANIZATION,
    plan: planning.projectId === projectId ? planning.plan : null,
    mediaAlphaInterpretations: documentPorts.mediaAlphaSettings.read(),
  }
}

/**
 * Writes the snapshot back store by store, synchronously. Selection and play state are no part of
 * it, but the selection's own listeners drop or replace ids as the lists change.
 */
export function restoreEditorSnapshot(snapshot: EditorSnapshot): void {
  ItemsStore.getState().setItems(snapshot.items)
  ItemsStore.getState().setTracks(snapshot.tracks)
  TransitionsStore.getState().setTransitions(snapshot.transitions)
  KeyframesStore.getState().setKeyframes(snapshot.keyframes)
  CompositionsStore.getState().setCompositions(snapshot.compositions)
  restoreTrail(snapshot)
  ShadersStore.getState().setShaders(snapshot.shaders)
  TopLevelSequencesStore.getState().setTopLevelSequenceIds(snapshot.topLevelSequenceIds)
  restoreMarkers(snapshot)
  const { fps, scrollPosition, snapEnabled, currentFrame, busAudioEq, masterBusDb } = snapshot
  useTimelineStore.setState({ fps, scrollPosition, snapEnabled })
  PlaybackStore.setState({ currentFrame, busAudioEq, masterBusDb })
  restoreProjectMetadata(snapshot)
  const { mediaAlphaSettings } = documentPorts
  // Compared by content, so that restore() runs only when an interpretation or a matte colour
  // differs.
  if (!isSameAlpha(snapshot.mediaAlphaInterpretations, mediaAlphaSettings.read())) {
    mediaAlphaSettings.restore(snapshot.mediaAlphaInterpretations)
  }
  restoreProjectDocuments(snapshot)
}

/**
 * Runs an edit with another timeline in the stores, its follow-ups included, then puts back the one that was
 * open. Call it inside a command, whose step it belongs to.
 */
export function withComposition<T>(compositionId: string | null, run: () => T): T {
  const trail = CompositionNavigationStore.getState()
  // With the timeline already open there is nothing to swap, and no follow-ups are run here
  // either.
  if (trail.activeCompositionId === compositionId) return run()
  const target = currentTimeline(compositionId)
  if (!target) throw new Error(`There is no timeline ${compositionId ?? 'main'}.`)
  // Kept because the selection's listeners drop ids they no longer find once the other timeline
  // fills the stores.
  const selection = SelectionStore.getState()
  const close = () => {
    closeTimeline(trail, target)
    const { selectedItemIds, selectedItemIdSet, selectedTransitionIds, selectedMarkerId } = selection
    SelectionStore.setState({ selectedItemIds, selectedItemIdSet, selectedTransitionIds, selectedMarkerId })
  }

  openBeside(trail, target)
  // Taken after the other timeline was opened. A failed edit thus restores that timeline with its
  // trail, which is the state closeTimeline expects: it captures whatever the stores hold as the
  // target's content.
  const before = captureEditorSnapshot()
  try {
    const result = run()
    // Has to run before the timeline is closed, while the stores still hold the edited one that
    // belongs to the earlier snapshot.
    runEditFollowUps(before)
    return result
  } catch (error) {
    restoreEditorSnapshot(before)
    throw error
  } finally {
    // Runs after success and failure alike, so the former timeline and its selection come back
    // before the caller gets the result or the error.
    close()
  }
}

/** Whether the two hold the same project, whatever of it is shown. */
export function isSameDocument(a: EditorSnapshot, b: EditorSnapshot): boolean {
  // The listed fields are compared by identity. Held timelines are compared by content, because
  // restoreTrail copies them to give them another view position, which would make an identity
  // check fail.
  return (
    DOCUMENT_FIELDS.every((field) => a[field] === b[field]) &&
    a.heldTimelines.length === b.heldTimelines.length &&
    a.heldTimelines.every((timeline, at) => isSameContent(timeline, b.heldTimelines[at] ?? timeline)) &&
    isSameAlpha(a.mediaAlphaInterpretations, b.mediaAlphaInterpretations)
  )
}

/**
 * Puts the earlier records back where an edit of the open timeline replaced them by equal ones: what has not changed
 * keeps its identity, by which everybody else tells.
 */
export function keepEqualRecords(before: EditorSnapshot): void {
  const after = captureEditorSnapshot()
  // Other breadcrumbs mean that another timeline may be open, whose lists have nothing to do with
  // the earlier ones.
  if (before.breadcrumbs !== after.breadcrumbs) return
  const { setItems, setTracks } = ItemsStore.getState()
  keepEqual(before.items, after.items, setItems)
  keepEqual(before.tracks, after.tracks, setTracks)
  keepEqual(before.transitions, after.transitions, TransitionsStore.getState().setTransitions)
  keepEqual(before.keyframes, after.keyframes, KeyframesStore.getState().setKeyframes)
  keepEqual(before.markers, after.markers, MarkersStore.getState().setMarkers)
  keepEqual(before.compositions, after.compositions, CompositionsStore.getState().setCompositions)
  keepEqual(before.shaders, after.shaders, ShadersStore.getState().setShaders)
}

function keepEqual<Entry>(before: Entry[], after: readonly Entry[], write: (list: Entry[]) => void): void {
  // After records were added or removed on balance, the lists stay as the edit left them.
  if (before === after || before.length !== after.length) return
  // Lists of one length answer in pairs.
  const { gone, arrived } = differingRecords(before, after)
  // Maps each new record to the equal one that stood in its place.
  const kept = new Map(
    arrived.flatMap((entry, at) => {
      const former = gone[at]
      return former && isSameData(entry, former) ? [[entry, former] as const] : []
    }),
  )
  // If all that arrived equals what went, the earlier list itself returns and regains its identity
  // too. That includes a mere copy of the list, where both counts are 0. If two records were
  // replaced and one is equal, a new list gets just that one back.
  if (kept.size === arrived.length) write(before)
  else if (kept.size > 0) write(replaceInList(after, kept))
}

/**
 * Scroll position, snapping and current frame are in a snapshot but not here: they only concern
 * how the project is shown. A new document field has to be added, or a change to it alone counts
 * as none.
 */
const DOCUMENT_FIELDS = [
  'items',
  'tracks',
  'transitions',
  'keyframes',
  'markers',
  'inPoint',
  'outPoint',
  'compositions',
  'shaders',
  'topLevelSequenceIds',
  'fps',
  'busAudioEq',
  'masterBusDb',
  'projectMetadata',
  'assetOrganization',
  'plan',
] as const

function isSameAlpha(
  a: EditorSnapshot['mediaAlphaInterpretations'],
  b: EditorSnapshot['mediaAlphaInterpretations'],
): boolean {
  if (a === b) return true
  const ids = Object.keys(a)
  return (
    ids.length === Object.keys(b).length &&
    ids.every(
      (id) => a[id]?.interpretation === b[id]?.interpretation && a[id]?.matteColor === b[id]?.matteColor,
    )
  )
}

/** The open timeline is held meanwhile, so that whoever asks finds each timeline exactly once. */
function openBeside(trail: OpenTrail, target: CompositionSnapshot): void {
  // The target is about to be open, so it leaves the held timelines, be it in the stash or as main
  // holder; otherwise it would be found twice.
  const isOther = (timeline: CompositionSnapshot) => timeline.compositionId !== target.compositionId
  CompositionNavigationStore.setState({
    activeCompositionId: target.compositionId,
    breadcrumbs: [...trail.breadcrumbs, { compositionId: target.compositionId, label: '' }],
    stashStack: [...trail.stashStack.filter(isOther), captureCompositionSnapshot(trail.activeCompositionId)],
    mainHolder: trail.mainHolder && isOther(trail.mainHolder) ? trail.mainHolder : null,
  })
  // Comes last, since it overwrites the stores from which the open timeline was captured just
  // above.
  fillOpenTimeline(target)
}

function closeTimeline(trail: OpenTrail, target: CompositionSnapshot): void {
  // The view stays as it was before the edit, so that a change made from elsewhere does not move
  // it.
  const { currentFrame, zoomLevel, scrollPosition } = target
  const edited = {
    ...captureCompositionSnapshot(target.compositionId),
    currentFrame,
    zoomLevel,
    scrollPosition,
  }
  writeBackComposition(edited)
  const now = CompositionNavigationStore.getState()
  // For a repeated id the later entry wins, so the edited version replaces any held one. The
  // others are taken from the present state, as the edit may have changed them as well.
  const timelines = new Map(
    [...heldTimelines(now), edited].map((timeline) => [timeline.compositionId, timeline]),
  )
  // Gives the former trail its old shape but with the present contents.
  const current = (timeline: CompositionSnapshot) => timelines.get(timeline.compositionId) ?? timeline
  CompositionNavigationStore.setState({
    activeCompositionId: trail.activeCompositionId,
    breadcrumbs: now.breadcrumbs.slice(0, trail.breadcrumbs.length),
    stashStack: trail.stashStack.map(current),
    mainHolder: trail.mainHolder && current(trail.mainHolder),
  })
  // Filled from the present version rather than from the old trail, or changes the edit made to
  // this timeline while it was held would be lost.
  const open = timelines.get(trail.activeCompositionId)
  if (open) fillOpenTimeline(open)
}

/** Held timelines keep where they were looked at last. */
function restoreTrail({ breadcrumbs, heldTimelines: held }: EditorSnapshot): void {
  const trail = CompositionNavigationStore.getState()
  const current = heldTimelines(trail)
  const isSame = held.length === current.length && held.every((timeline, at) => timeline === current[at])
  if (isSame && breadcrumbs === trail.breadcrumbs) return
  const present = new Map(current.map((timeline) => [timeline.compositionId, timeline]))
  const restored = held.map((timeline) => {
    // A timeline not held at present takes its view from the snapshot.
    const { currentFrame, zoomLevel, scrollPosition } = present.get(timeline.compositionId) ?? timeline
    return { ...timeline, currentFrame, zoomLevel, scrollPosition }
  })
  // With three breadcrumbs depth is 2: the first two held timelines form the stash, the third is
  // the main holder, and the last breadcrumb names the open timeline.
  const depth = breadcrumbs.length - 1
  CompositionNavigationStore.setState({
    activeCompositionId: breadcrumbs[depth]?.compositionId ?? null,
    breadcrumbs,
    stashStack: restored.slice(0, depth),
    mainHolder: restored[depth] ?? null,
  })
}

function restoreMarkers({ markers, inPoint, outPoint }: EditorSnapshot): void {
  const store = MarkersStore.getState()
  store.setMarkers(markers)
  // The store state was read before the markers were set; points equal to those in it are not
  // written again.
  if (inPoint === store.inPoint && outPoint === store.outPoint) return
  const points = pointsInTimeline(inPoint, outPoint)
  store.setInOutPoints(points.inPoint, points.outPoint)
}

function restoreProjectMetadata({ projectId, projectMetadata }: EditorSnapshot): void {
  const { currentProject, updateProject } = CurrentProjectStore.getState()
  if (!projectMetadata || !projectId || currentProject?.id !== projectId) return
  if (currentProject.metadata === projectMetadata) return
  // The time of change is now, not the one at the snapshot, because restoring is itself a change
  // of the project.
  updateProject({ metadata: projectMetadata, updatedAt: Date.now() })
  // Not awaited, so that restoring stays synchronous; the store already has the metadata when
  // saving begins.
  void persistMetadata(projectId, projectMetadata)
}

async function persistMetadata(projectId: string, metadata: ProjectMetadata): Promise<void> {
  try {
    await patchStoredProject(projectId, { metadata })
  } catch (error) {
    // Nobody awaits this promise, so an error that got through would be an unhandled rejection.
    // The store keeps the restored metadata even if saving fails.
    log.error(`Failed to persist restored project metadata for ${projectId}:`, error)
  }
}

function restoreProjectDocuments({ projectId, assetOrganization, plan }: EditorSnapshot): void {
  // Without an open project both ids are null and match.
  if ((CurrentProjectStore.getState().currentProject?.id ?? null) !== projectId) return
  // Passed over while the store still belongs to another project, as is the plan below.
  if (AssetOrganizationStore.getState().projectId === projectId) {
    AssetOrganizationStore.setState({ organization: assetOrganization })
  }
  if (PlanStore.getState().projectId === projectId) PlanStore.setState({ plan })
}
