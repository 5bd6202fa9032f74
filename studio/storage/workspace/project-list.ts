import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { Project, ProjectMetadata } from '@/document/records'
import type { ProjectSummary } from '../records'
import { currentWorkspaceRoot, isScopeError } from '../session'
import { removeOrphanedCaches } from './clean-up'
import { listProjectSummaries, onProjectIndexChange } from './project-index'
import { softDeleteProject } from './project-trash'
import { createProjectRecord, getProject, removeProject } from './projects'
import { currentWorkspaceScope } from './storage-scope'

interface ProjectListState {
  projects: readonly ProjectSummary[]
  isLoading: boolean
  loadProjects(): Promise<void>
  permanentlyDeleteProject(projectId: string): Promise<void>
}

type NewProjectSettings = Pick<Project, 'name' | 'description'> &
  Pick<ProjectMetadata, 'width' | 'height' | 'fps'> &
  Partial<ProjectMetadata>

const log = createLogger('ProjectList')

/** The workspace's projects as a store for views; once loaded, it follows every change. */
export const useProjectList = createStore<ProjectListState>((set) => ({
  projects: [],
  isLoading: false,
  async loadProjects() {
    set({ isLoading: true })
    const show = (projects: readonly ProjectSummary[]) =>
      set({ projects: keepUnchanged(projects), isLoading: false })
    try {
      show(await listProjectSummaries(currentWorkspaceRoot(), show))
    } catch (error) {
      if (isScopeError(error)) throw error
      throw new TextError(newReason('errors.projectList'), { cause: error })
    } finally {
      set({ isLoading: false })
    }
  },
  permanentlyDeleteProject: (projectId) => removeProject(projectId, { withMedia: true }),
}))

onProjectIndexChange((projects) => useProjectList.setState({ projects: keepUnchanged(projects) }))

/** The projects of a workspace show in all its tabs, whichever changes them. Answers the end of it. */
export function followListInOtherTabs(): () => void {
  const otherTabs = new BroadcastChannel('quobrix-studio-projects')
  const stopTelling = onProjectIndexChange(() => otherTabs.postMessage(null))
  // What can't be read now comes with the next change.
  otherTabs.onmessage = () =>
    useProjectList
      .getState()
      .loadProjects()
      .catch(() => {})
  return () => {
    stopTelling()
    otherTabs.close()
  }
}

/** They come anew from disk; a view draws those again that are other records. */
function keepUnchanged(projects: readonly ProjectSummary[]): ProjectSummary[] {
  const knownById = new Map(useProjectList.getState().projects.map((project) => [project.id, project]))
  return projects.map((project) => {
    const known = knownById.get(project.id)
    return known && JSON.stringify(known) === JSON.stringify(project) ? known : project
  })
}

/** An ordinary refusal is an answer, not a throw. */
export async function createProject(
  settings: NewProjectSettings,
  id: string = newId(),
): Promise<{ success: boolean; project?: Project; error?: Reason }> {
  const { name, description, ...canvas } = settings
  const { CURRENT_SCHEMA_VERSION } = await import('@/document/load/migrations')
  const now = Date.now()
  try {
    const project = await createProjectRecord({
      id,
      name,
      description: description ?? '',
      createdAt: now,
      updatedAt: now,
      duration: 0,
      schemaVersion: CURRENT_SCHEMA_VERSION,
      metadata: { colorBlending: 'linear', textParentScale: 'scale', ...canvas },
    })
    return { success: true, project }
  } catch (error) {
    if (isScopeError(error)) throw error
    return { success: false, error: reasonOf(error, 'errors.projectNotMade') }
  }
}

/**
 * To the trash unless `permanent`. `deleteLocalFiles` also removes the media that no other project uses; it
 * counts only for a permanent delete. `unpacked` is a folder whose files go as well.
 */
export async function deleteProject(
  projectId: string,
  options: { permanent?: boolean; deleteLocalFiles?: boolean; unpacked?: FileSystemDirectoryHandle } = {},
): Promise<{ localFilesDeleted: boolean; trashed: boolean; deletedAt: number; originalName: string }> {
  if (!options.permanent) {
    return { localFilesDeleted: false, trashed: true, ...(await softDeleteProject(projectId)) }
  }
  const withMedia = options.deleteLocalFiles === true
  const originalName = (await getProject(projectId).catch(() => null))?.name ?? projectId
  await removeProject(projectId, { withMedia, unpacked: options.unpacked })
  if (withMedia) await freeCaches()
  return { localFilesDeleted: withMedia, trashed: false, deletedAt: Date.now(), originalName }
}

/** What was made of the media that have gone. A later start removes what stays. */
async function freeCaches(): Promise<void> {
  try {
    await removeOrphanedCaches(currentWorkspaceRoot(), await currentWorkspaceScope().getRoot())
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn('Could not remove the caches of deleted media', error)
  }
}
