import { runAtOnce, runInSlices } from '@quobrix/agent-core/event-loop'
import { HiddenChanges } from '@/base/hidden-changes'
import { newId } from '@/base/ids'
import { drawLater } from '@/base/late-views'
import { createStore } from '@/base/store'
import type { AssetOrganization, EditorSnapshot, HistoryEntry, ItemKeyframes } from '../records'
import { AssetOrganizationStore } from './asset-organization-store'
import {
  type EditFollowUp,
  editFollowUps,
  editFollowUpsInSteps,
  type FollowUpOrder,
  runUndoFollowUps,
  setEditOrigin,
} from './edit-follow-ups'
import { historyLabel, type StepName } from './history-labels'
import { releaseLiveEdits } from './live-edits'
import { CompositionNavigationStore } from './navigation-store'
import { PlanStore } from './plan-store'
import { PlaybackStore } from './playback-store'
import { CurrentProjectStore } from './project-store'
import { differingRecords } from './record-index'
import { captureEditorSnapshot, isSameDocument, keepEqualRecords, restoreEditorSnapshot } from './snapshots'
import { useTimelineStore } from './timeline-store'

export type { FollowUpOrder }

interface HistoryState {
  /** Newest last, as the redo stack. */
  undoStack: HistoryEntry[]
  redoStack: HistoryEntry[]
  /** The open project and its open timeline. */
  activeContextKey: string
  /** One step for all commands that run inside. */
  group<T>(step: { type: StepName; payload?: Record<string, unknown> }, run: () => T): T
  clearHistory(): void
}

const MAX_STEPS = 200

export const HistoryStore = createStore<HistoryState>((set) => ({
  undoStack: [],
  redoStack: [],
  activeContextKey: contextKey(),
  group: ({ type, payload = {} }, run) => runStep(type, payload, run),
  clearHistory: () => set({ undoStack: [], redoStack: [] }),
}))

function followContext(): void {
  HistoryStore.setState({ activeContextKey: contextKey() })
}
CompositionNavigationStore.subscribe(followContext)
CurrentProjectStore.subscribe(followContext)

/**
 * Runs a change as one undo step. Commands inside join the outermost one, which runs the follow-ups, marks the
 * project dirty and records the step, unless nothing changed. A throw puts everything back and goes on.
 */
export function runHistoryCommand<T>(
  name: StepName,
  mutate: () => T,
  details: Record<string, unknown> = {},
): T {
  return runStep(name, details, mutate)
}

/**
 * The same for an edit that would hold the page: it pauses now and then, and is seen once it is whole. Null when
 * somebody else changed the project meanwhile; nothing is done then.
 */
export async function runLongCommand<T>(
  name: StepName,
  work: () => Generator<void, T>,
  details: Record<string, unknown> = {},
): Promise<T | null> {
  const before = captureEditorSnapshot()
  const finish = startStep(name, details, before)
  const hidden = new HiddenChanges()
  const edit = (function* () {
    const result = yield* work()
    yield* finish()
    return result
  })()
  const unseen = function* () {
    while (!isRunning && isSameDocument(before, captureEditorSnapshot())) {
      const step = hidden.within(() => asStep(name, () => edit.next()))
      if (step.done) {
        drawLater(() => hidden.show())
        return step.value
      }
      yield
    }
    return null
  }
  return runInSlices(unseen())
}

/** The same for an edit that must come about: in one go, when somebody else changed the project meanwhile. */
export async function runInTurn<T>(
  name: StepName,
  work: () => Generator<void, T>,
  details: Record<string, unknown> = {},
): Promise<T> {
  const whole = function* () {
    return { result: yield* work() }
  }
  const done =
    (await runLongCommand(name, whole, details)) ?? runHistoryCommand(name, () => runAtOnce(whole()), details)
  return done.result
}

/** Work that follows from every edit, so that no command has to think of it; it may write on locked tracks. */
export function registerEditFollowUp(order: FollowUpOrder, run: EditFollowUp): void {
  editFollowUps.set(order, run)
}

/** Ends drags and sliders that still show their values in previews alone, so that a snapshot is whole. */
export function prepareHistory(): void {
  releaseLiveEdits()
}

/**
 * Opens the timeline of the step first, so that the person sees what changes. False when there is no step or it
 * belongs to another project.
 */
export function stepEditorHistory(direction: 'undo' | 'redo'): boolean {
  return drawLater(() => takeStep(direction))
}

function takeStep(direction: 'undo' | 'redo'): boolean {
  prepareHistory()
  const entry = nextHistoryEntry(direction)
  const projectId = CurrentProjectStore.getState().currentProject?.id ?? null
  if (!entry || isRunning || entry.beforeSnapshot.projectId !== projectId) return false
  if (!historyGuardAllows(entry)) return false
  if (entry.contextKey !== contextKey()) openTrail(entry.beforeSnapshot)

  const current = captureEditorSnapshot()
  const target = restoredState(entry, current)
  restoreEditorSnapshot(target)
  if (!entry.documentsOnly) runUndoFollowUps(current)
  useTimelineStore.getState().markDirty()

  const reverse = { ...entry, beforeSnapshot: current, documentsAfter: changedDocuments(current, target) }
  const { undoStack, redoStack } = HistoryStore.getState()
  HistoryStore.setState(
    direction === 'undo'
      ? { undoStack: undoStack.slice(0, -1), redoStack: [...redoStack, reverse] }
      : { undoStack: [...undoStack, reverse], redoStack: redoStack.slice(0, -1) },
  )
  return true
}

/** Runs a change that cannot be undone. `revise` takes out of the steps what must not come back with them. */
export function runLastingChange(
  name: StepName,
  mutate: () => void,
  revise: (snapshot: EditorSnapshot) => EditorSnapshot,
): void {
  const { undoStack, redoStack } = HistoryStore.getState()
  runStep(name, {}, mutate)
  const reviseEntry = (entry: HistoryEntry): HistoryEntry => {
    const beforeSnapshot = revise(entry.beforeSnapshot)
    return beforeSnapshot === entry.beforeSnapshot ? entry : { ...entry, beforeSnapshot }
  }
  HistoryStore.setState({ undoStack: undoStack.map(reviseEntry), redoStack: redoStack.map(reviseEntry) })
}

/** Changes the library folders for good, in the project and in all steps. */
export function reviseAssetOrganization(
  revise: (organization: AssetOrganization) => AssetOrganization,
): void {
  const revised = new Map<AssetOrganization, AssetOrganization>()
  // The same folders stay the same, or steps would take them for a newer change.
  const reviseOnce = (organization: AssetOrganization) => {
    const next = revised.get(organization) ?? revise(organization)
    revised.set(organization, next)
    return next
  }
  const reviseEntry = (entry: HistoryEntry): HistoryEntry => {
    const { beforeSnapshot, documentsAfter } = entry
    const { assetOrganization: after } = documentsAfter
    return {
      ...entry,
      beforeSnapshot: {
        ...beforeSnapshot,
        assetOrganization: reviseOnce(beforeSnapshot.assetOrganization),
      },
      documentsAfter: after ? { ...documentsAfter, assetOrganization: reviseOnce(after) } : documentsAfter,
    }
  }
  AssetOrganizationStore.setState(({ organization }) => ({ organization: reviseOnce(organization) }))
  HistoryStore.setState(({ undoStack, redoStack }) => ({
    undoStack: undoStack.map(reviseEntry),
    redoStack: redoStack.map(reviseEntry),
  }))
}

export function nextHistoryEntry(direction: 'undo' | 'redo'): HistoryEntry | undefined {
  const { undoStack, redoStack } = HistoryStore.getState()
  return (direction === 'undo' ? undoStack : redoStack).at(-1)
}

export function describeHistoryEntry({
  label,
  origin,
}: HistoryEntry): Pick<HistoryEntry, 'label' | 'origin'> {
  return { label, origin }
}

/** False while a newer change of the library folders or the plan would be lost with the step. */
export function historyGuardAllows({ documentsAfter }: HistoryEntry): boolean {
  const { organization } = AssetOrganizationStore.getState()
  const { plan } = PlanStore.getState()
  return (
    (!('assetOrganization' in documentsAfter) || documentsAfter.assetOrganization === organization) &&
    (!('plan' in documentsAfter) || documentsAfter.plan === plan)
  )
}

let isRunning = false

/** Others hear of the step once it is whole: it may change thousands of clips one by one. */
function runStep<T>(type: StepName, payload: Record<string, unknown>, run: () => T): T {
  const before = captureEditorSnapshot()
  if (isRunning) return runOrPutBack(before, run)
  const finish = startStep(type, payload, before)
  const hidden = new HiddenChanges()
  const { result, isLarge } = hidden.within(() =>
    asStep(type, () => {
      const result = run()
      runAtOnce(finish())
      return { result, isLarge: changesMany(before) }
    }),
  )
  if (isLarge) drawLater(() => hidden.show())
  else hidden.show()
  return result
}

/** As many clips or keys as nobody changes one by one. */
const MANY_RECORDS = 500

function changesMany({ items, keyframes }: EditorSnapshot): boolean {
  const now = captureEditorSnapshot()
  const clips = differingRecords(items, now.items)
  const animations = differingRecords<ItemKeyframes>(keyframes, now.keyframes)
  const counts = [clips.gone.length, clips.arrived.length, ...Object.values(animations).map(sizeOf)]
  return Math.max(...counts) >= MANY_RECORDS
}

function sizeOf(animations: readonly ItemKeyframes[]): number {
  const lanes = animations.flatMap(({ properties, vectorProperties = [], discreteProperties = [] }) => [
    ...properties,
    ...vectorProperties,
    ...discreteProperties,
  ])
  return lanes.reduce((count, { keyframes }) => count + keyframes.length, animations.length)
}

function asStep<T>(type: StepName, run: () => T): T {
  isRunning = true
  setEditOrigin(originOf(type))
  try {
    return run()
  } finally {
    isRunning = false
    setEditOrigin('editor')
  }
}

function originOf(type: StepName): HistoryEntry['origin'] {
  return type === 'AGENT_EDIT' ? 'agent' : 'editor'
}

/** The answer does what comes after the edit itself: what follows from it, and its entry. */
function startStep(type: StepName, payload: Record<string, unknown>, before: EditorSnapshot) {
  const key = contextKey()
  return function* finish(): Generator<void, void> {
    keepEqualRecords(before)
    const edited = captureEditorSnapshot()
    // The program that made an edit outside has done what follows from it.
    if (type !== 'OUTSIDE_EDIT' && !isSameDocument(before, edited)) {
      yield* editFollowUpsInSteps(before)
      // They may take back all that the edit did.
      if (!isSameDocument(edited, captureEditorSnapshot())) keepEqualRecords(before)
    }
    const after = captureEditorSnapshot()
    if (isSameDocument(before, after)) return
    record({
      id: newId(),
      type,
      payload,
      label: historyLabel(type, payload),
      origin: originOf(type),
      at: Date.now(),
      contextKey: key,
      beforeSnapshot: before,
      ...(isSameDocument({ ...before, ...documentsOf(after) }, after) && { documentsOnly: true }),
      documentsAfter: changedDocuments(before, after),
    })
  }
}

function runOrPutBack<T>(before: EditorSnapshot, run: () => T): T {
  try {
    return run()
  } catch (error) {
    restoreEditorSnapshot(before)
    throw error
  }
}

function record(entry: HistoryEntry): void {
  HistoryStore.setState(({ undoStack }) => ({
    undoStack: [...undoStack, entry].slice(-MAX_STEPS),
    redoStack: [],
  }))
  useTimelineStore.getState().markDirty()
}

type ProjectDocuments = Pick<EditorSnapshot, 'assetOrganization' | 'plan'>

function documentsOf({ assetOrganization, plan }: EditorSnapshot): ProjectDocuments {
  return { assetOrganization, plan }
}

function changedDocuments(before: EditorSnapshot, after: EditorSnapshot): Partial<ProjectDocuments> {
  return {
    ...(before.assetOrganization !== after.assetOrganization && {
      assetOrganization: after.assetOrganization,
    }),
    ...(before.plan !== after.plan && { plan: after.plan }),
  }
}

/** Library folders and plan go back only with the steps that changed them, and a film that plays runs on. */
function restoredState(entry: HistoryEntry, current: EditorSnapshot): EditorSnapshot {
  const { beforeSnapshot, documentsAfter, documentsOnly } = entry
  const documents = {
    ...documentsOf(current),
    ...('assetOrganization' in documentsAfter && { assetOrganization: beforeSnapshot.assetOrganization }),
    ...('plan' in documentsAfter && { plan: beforeSnapshot.plan }),
  }
  const { isPlaying } = PlaybackStore.getState()
  return {
    ...(documentsOnly ? current : beforeSnapshot),
    ...documents,
    ...(isPlaying && { currentFrame: current.currentFrame }),
  }
}

/** A timeline that is gone by now comes back with the snapshot. */
function openTrail({ breadcrumbs }: EditorSnapshot): void {
  const { switchToSequence, enterComposition } = CompositionNavigationStore.getState()
  breadcrumbs.forEach(({ compositionId }, depth) => {
    if (depth === 0) switchToSequence(compositionId)
    else if (compositionId) enterComposition(compositionId)
  })
}

function contextKey(): string {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  return `${CurrentProjectStore.getState().currentProject?.id ?? ''}/${activeCompositionId ?? 'main'}`
}
