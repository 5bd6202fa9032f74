import { newId } from '@/base/ids'
import { createStore } from '@/base/store'
import type { EditorSnapshot, HistoryEntry } from '../records'
import { AssetOrganizationStore } from './asset-organization-store'
import {
  type EditFollowUp,
  editFollowUps,
  type FollowUpOrder,
  runEditFollowUps,
  runUndoFollowUps,
  setEditOrigin,
} from './edit-follow-ups'
import { historyLabel } from './history-labels'
import { releaseLiveEdits } from './live-edits'
import { CompositionNavigationStore } from './navigation-store'
import { PlanStore } from './plan-store'
import { CurrentProjectStore } from './project-store'
import { captureEditorSnapshot, isSameDocument, restoreEditorSnapshot } from './snapshots'
import { useTimelineStore } from './timeline-store'

export type { FollowUpOrder }

interface HistoryState {
  /** Newest last, as the redo stack. */
  undoStack: HistoryEntry[]
  redoStack: HistoryEntry[]
  /** The open project and the trail to its open timeline. */
  activeContextKey: string
  /** One step for all commands that run inside. */
  group<T>(step: { type: string; payload?: Record<string, unknown> }, run: () => T): T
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
  name: string,
  mutate: () => T,
  details: Record<string, unknown> = {},
): T {
  return runStep(name, details, mutate)
}

/** Work that follows from every edit, so that no command has to think of it; it may write on locked tracks. */
export function registerEditFollowUp(order: FollowUpOrder, run: EditFollowUp): void {
  editFollowUps.set(order, run)
}

/** Ends drags and sliders that still show their values in previews alone, so that a snapshot is whole. */
export function prepareHistory(): void {
  releaseLiveEdits()
}

/** False when there is no such step or it belongs to another project or timeline. */
export function stepEditorHistory(direction: 'undo' | 'redo'): boolean {
  prepareHistory()
  const entry = nextHistoryEntry(direction)
  if (!entry || isRunning || entry.contextKey !== contextKey() || !historyGuardAllows(entry)) return false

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

function runStep<T>(type: string, payload: Record<string, unknown>, run: () => T): T {
  const before = captureEditorSnapshot()
  if (isRunning) return runOrPutBack(before, run)

  const key = contextKey()
  const origin = type === 'AGENT_EDIT' ? 'agent' : 'editor'
  isRunning = true
  setEditOrigin(origin)
  try {
    return runOrPutBack(before, () => {
      const result = run()
      if (!isSameDocument(before, captureEditorSnapshot())) runEditFollowUps(before)
      const after = captureEditorSnapshot()
      if (!isSameDocument(before, after)) {
        record({
          id: newId(),
          type,
          payload,
          label: historyLabel(type, payload),
          origin,
          at: Date.now(),
          contextKey: key,
          beforeSnapshot: before,
          ...(isSameDocument({ ...before, ...documentsOf(after) }, after) && { documentsOnly: true }),
          documentsAfter: changedDocuments(before, after),
        })
      }
      return result
    })
  } finally {
    isRunning = false
    setEditOrigin('editor')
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

/** Library folders and plan go back only with the steps that changed them. */
function restoredState(entry: HistoryEntry, current: EditorSnapshot): EditorSnapshot {
  const { beforeSnapshot, documentsAfter, documentsOnly } = entry
  const documents = {
    ...documentsOf(current),
    ...('assetOrganization' in documentsAfter && { assetOrganization: beforeSnapshot.assetOrganization }),
    ...('plan' in documentsAfter && { plan: beforeSnapshot.plan }),
  }
  return { ...(documentsOnly ? current : beforeSnapshot), ...documents }
}

function contextKey(): string {
  const { breadcrumbs } = CompositionNavigationStore.getState()
  const trail = breadcrumbs.map((crumb) => crumb.compositionId ?? 'main').join('/')
  return `${CurrentProjectStore.getState().currentProject?.id ?? ''}/${trail}`
}
