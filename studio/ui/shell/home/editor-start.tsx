import { CurrentProjectStore } from '@/document/core/project-store'
import { withEditorTexts } from '@/locales/runtime'
import { readMediaAhead } from '@/storage/workspace/media-records'
import { lazyPart } from '@/ui/kit/lazy-part'
import { type EditorProject, loadEditingCore, loadEditorProject } from './project-launch'

export const EditorPage = lazyPart(async () => {
  // All at once would hold the page.
  await loadEditingCore()
  const editor = await withEditorTexts(import('../editor/editor-page'))
  await editor.loadFirstParts()
  return editor.default
}, BlankCanvas)

/** Stands where the picture will be. */
function BlankCanvas({ project }: EditorProject) {
  const { width, height, backgroundColor } = project.metadata
  return (
    <div className="quobrix-canvas-placeholder">
      <div style={{ aspectRatio: width / height, background: backgroundColor ?? '#000' }} />
    </div>
  )
}

/** Before it is drawn, which asks again for what could not be fetched. */
export function warmUpEditor(): void {
  EditorPage.load().catch(() => {})
}

/** Reads the media while the editor's code comes in, unless the project is open already. */
export async function loadProjectToEdit(projectId: string): Promise<EditorProject> {
  warmUpEditor()
  const isOpen = CurrentProjectStore.getState().currentProject?.id === projectId
  const media = isOpen ? undefined : readMediaAhead(projectId)
  return { ...(await loadEditorProject(projectId)), media }
}
