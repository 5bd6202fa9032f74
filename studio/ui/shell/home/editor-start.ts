import { CurrentProjectStore } from '@/document/core/project-store'
import { readMediaAhead } from '@/storage/workspace/media-records'
import { type EditorProject, loadEditingCore, loadEditorProject } from './project-launch'

/** Before it is drawn, which asks again for what could not be fetched. All at once would hold the page. */
export function warmUpEditor(): void {
  loadEditingCore()
    .then(() => import('../editor/editor-page'))
    .catch(() => {})
}

/** Reads the media while the editor's code comes in, unless the project is open already. */
export async function loadStoredProject(projectId: string): Promise<EditorProject> {
  warmUpEditor()
  const isOpen = CurrentProjectStore.getState().currentProject?.id === projectId
  const media = isOpen ? undefined : readMediaAhead(projectId)
  return { ...(await loadEditorProject(projectId)), media }
}
