/*
 * Carries out changes to stored projects and turns their failures into notices, so that menus and
 * forms can call these functions without handling errors. Moving to the trash builds on a variant
 * that returns its failure as a result, and its notice offers the way back.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { notices } from '@/base/notices'
import { errorText, reasonOf } from '@/base/text-error'
import { translate } from '@/base/translate'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { Project } from '@/document/records'
import { deleteProject } from '@/storage/workspace/project-list'
import { restoreProject } from '@/storage/workspace/project-trash'
import { copyProject, updateProject } from '@/storage/workspace/projects'
import { storageFailureText } from '../start/storage-failure'
import { forgetProjectTab } from './project-tabs'

/**
 * Callers check success first: after a failure the error holds the reason and the remaining fields
 * hold neutral values that say nothing about the project.
 */
interface DeleteResult {
  success: boolean
  error: Reason | null
  localFilesDeleted: boolean
  trashed: boolean
  deletedAt: number
  originalName: string
}

/** A refusal is an answer, not a throw. */
export async function tryDeleteProject(
  projectId: string,
  options?: Parameters<typeof deleteProject>[1],
): Promise<DeleteResult> {
  try {
    // The answer of deleteProject supplies the fields beyond success and error.
    return { success: true, error: null, ...(await deleteProject(projectId, options)) }
  } catch (error) {
    const nothing = { localFilesDeleted: false, trashed: false, deletedAt: 0, originalName: '' }
    return { success: false, error: reasonOf(error), ...nothing }
  }
}

/** Asks nothing first: the notice brings the project back. */
export async function moveProjectToTrash(projectId: string): Promise<void> {
  // The tab goes before the wait for storage, not after it.
  forgetProjectTab(projectId)
  const { success, error, originalName } = await tryDeleteProject(projectId)
  if (!success) {
    notices.error(translate('projects.toasts.deleteFailed'), {
      description: error ? errorText(error) : undefined,
    })
    return
  }
  // Undo works with the same id. Its promise can be left alone because bringBack catches a failed
  // restore and shows a notice itself.
  notices.success(translate('projects.toasts.deleted', { name: originalName }), {
    action: { label: translate('projects.undo'), onClick: () => void bringBack(projectId) },
  })
}

/** The editor shows the new name, too, where the project is open. */
export async function changeProjectDetails(
  projectId: string,
  details: Pick<Project, 'name'> & Partial<Pick<Project, 'description'>>,
): Promise<void> {
  try {
    // Storage comes first, so the open editor doesn't show a name that could not be saved.
    await updateProject(projectId, details)
    // Read after the wait, because another project may have been opened in the meantime. The
    // details are shown only if the ids still match.
    const { currentProject, updateProject: showDetails } = CurrentProjectStore.getState()
    if (currentProject?.id === projectId) showDetails(details)
  } catch (error) {
    notices.error(translate('projects.toasts.updateFailed'), { description: errorText(error as Error) })
  }
}

/** Of a project that is being edited the copy holds what was saved last. */
export async function duplicateProject(projectId: string): Promise<void> {
  try {
    // The callback builds the name of the copy from the name it is given, which leaves the wording
    // to the translations.
    await copyProject(projectId, (name) => translate('projects.copyName', { name }))
  } catch (error) {
    notices.error(translate('projects.toasts.duplicateFailed'), { description: storageFailureText(error) })
  }
}

export async function bringBack(projectId: string): Promise<void> {
  try {
    await restoreProject(projectId)
  } catch (error) {
    notices.error(translate('projects.toasts.restoreFailed'), { description: errorText(error as Error) })
  }
}
