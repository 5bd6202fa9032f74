import { createStore } from '@/base/store'
import { newReason, TextError } from '@/base/text-error'
import type { Project } from '../records'
import { patchRecord } from './patch-record'

interface CurrentProjectState {
  currentProject: Project | null
  projects: Project[]
  /** Replaces fields of the open record and of its entry in the list. */
  updateProject(patch: Partial<Project>): void
}

/** The open project, for what runs only while there is one. */
export function requireProject(): Project {
  const { currentProject } = CurrentProjectStore.getState()
  if (!currentProject) throw new TextError(newReason('errors.projectNotOpen'))
  return currentProject
}

export const CurrentProjectStore = createStore<CurrentProjectState>((set, get) => ({
  currentProject: null,
  projects: [],
  updateProject(patch) {
    const { currentProject, projects } = get()
    if (!currentProject) return
    const next = patchRecord(currentProject, patch)
    if (next === currentProject) return
    set({
      currentProject: next,
      projects: projects.map((entry) => (entry.id === next.id ? patchRecord(entry, patch) : entry)),
    })
  },
}))
