import { createStore } from '@/base/store'
import type { ProjectSummary } from '@/storage/records'
import type { FramePreset } from './frames'

type ProjectDialog =
  | { kind: 'new'; frame?: FramePreset }
  | { kind: 'details'; project: ProjectSummary }
  | { kind: 'workspaces' }
  | { kind: 'trash' }

/** The dialog over home; its parts load with the first one. */
export const ProjectDialogStore = createStore<{ dialog: ProjectDialog | null }>(() => ({ dialog: null }))

export function openNewProject(frame?: FramePreset): void {
  ProjectDialogStore.setState({ dialog: { kind: 'new', frame } })
}

export function openProjectDetails(project: ProjectSummary): void {
  ProjectDialogStore.setState({ dialog: { kind: 'details', project } })
}

export function openWorkspaces(): void {
  ProjectDialogStore.setState({ dialog: { kind: 'workspaces' } })
}

export function openTrash(): void {
  ProjectDialogStore.setState({ dialog: { kind: 'trash' } })
}

export function closeProjectDialog(): void {
  ProjectDialogStore.setState({ dialog: null })
}
