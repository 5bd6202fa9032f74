/*
 * Keeps track of which dialog is open over home. All of them share one field, so opening one
 * replaces another and two can't be open together; the form for new projects switches to the
 * import this way.
 */
import { createStore } from '@/base/store'
import type { ProjectSummary } from '@/storage/records'

/**
 * The kind tells the dialogs apart, and only 'details' carries data with it.
 */
type ProjectDialog =
  | { kind: 'new' }
  | { kind: 'import' }
  | { kind: 'details'; project: ProjectSummary }
  | { kind: 'workspaces' }
  | { kind: 'trash' }
  | { kind: 'storage' }

/** The dialog over home; its parts load with the first one. */
export const ProjectDialogStore = createStore<{ dialog: ProjectDialog | null }>(() => ({ dialog: null }))

export function openNewProject(): void {
  ProjectDialogStore.setState({ dialog: { kind: 'new' } })
}

export function openProjectImport(): void {
  ProjectDialogStore.setState({ dialog: { kind: 'import' } })
}

/**
 * Stores the summary as it is at this moment; the dialog works from that object.
 */
export function openProjectDetails(project: ProjectSummary): void {
  ProjectDialogStore.setState({ dialog: { kind: 'details', project } })
}

export function openWorkspaces(): void {
  ProjectDialogStore.setState({ dialog: { kind: 'workspaces' } })
}

export function openTrash(): void {
  ProjectDialogStore.setState({ dialog: { kind: 'trash' } })
}

export function openStorageUse(): void {
  ProjectDialogStore.setState({ dialog: { kind: 'storage' } })
}

/**
 * Closes whichever dialog is open, and does no harm when there is none.
 */
export function closeProjectDialog(): void {
  ProjectDialogStore.setState({ dialog: null })
}
