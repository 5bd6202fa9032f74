import { notices } from '@/base/notices'
import type { MediaGenerationRequest } from '@/creation/records'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'

/** Shows the generate panel, prepared for a task. */
export async function openGeneratePanel(request: MediaGenerationRequest): Promise<void> {
  EditorLayoutStore.getState().setActiveTab('create')
  const { openGenerationRequest } = await import('@/creation/generation/generation-controller')
  const issues = await openGenerationRequest(request)
  if (issues.length > 0) notices.warning(issues.join(' '))
}
