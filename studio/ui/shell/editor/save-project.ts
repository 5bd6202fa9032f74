import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { translate } from '@/base/translate'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { saveTimeline } from '@/document/load/save-timeline'
import { isFileLost, storageFailureText } from '../start/storage-failure'

/** The last save of the open project failed; the next success ends it. */
export const ProjectSaveStore = createStore<{ hasFailed: boolean }>(() => ({ hasFailed: false }))

export async function saveOpenProject(options?: {
  skipThumbnail?: boolean
  restoreLost?: boolean
}): Promise<void> {
  const projectId = CurrentProjectStore.getState().currentProject?.id
  if (!projectId) return
  try {
    await saveTimeline(projectId, options)
    ProjectSaveStore.setState({ hasFailed: false })
  } catch (error) {
    ProjectSaveStore.setState({ hasFailed: true })
    throw error
  }
}

/** For whoever leaves the editor for a while or for good. */
export async function saveChanges(): Promise<void> {
  if (useTimelineStore.getState().isDirty) await saveOpenProject({ skipThumbnail: true })
}

/** As the person asks for it, who then hears of a failure. */
export async function saveOnCommand(): Promise<void> {
  try {
    await saveOpenProject().catch((error) => {
      if (!isFileLost(error)) throw error
      return saveOpenProject({ restoreLost: true })
    })
  } catch (error) {
    notices.error(translate('app.projectSaveFailed'), { description: storageFailureText(error) })
  }
}
