/*
 * Starts the waiting work when the editor shows a project, and draws its state from
 * PendingRequestStore: progress while it is prepared, or the error with two ways on. Retrying runs
 * the setup again with the same pending object, so finished steps are skipped. Continuing by hand
 * drops the request and the quick tool, both in memory and in the project's record.
 */
import { useEffect } from 'react'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import {
  clearPendingRequest,
  PendingRequestStore,
  pendingCreationRequest,
} from '@/conversation/requests/pending-request'
import { AgentSessionStore } from '@/conversation/session/agent-session-store'
import { keepToolAlone } from '@/creation/home/kept-setup'
import { takePendingQuickTool } from '@/creation/home/quick-tools'
import { openWorkspaceScope } from '@/storage/session'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { beginDraft } from '@/ui/panels/agent/draft'
import { ProcessingStatusIndicator } from '@/ui/panels/tasks/processing-status'
import { EditorLayoutStore } from './layout-store'
import { arrangeForRequest } from './panel-layout'
import { findPanelTab } from './panel-tabs'
import { continueFromHome, runQuickstartSetup } from './quickstart-setup'
import './quickstart-watcher.css'

/** Goes on with what home began, as soon as the project is open, and tells how it goes. */
export default function QuickstartSetupWatcher({ projectId }: { projectId: string }) {
  const translate = useTranslate()
  const { pending, phase, progress, error } = useStore(PendingRequestStore, (state) => state)
  useEffect(() => {
    // Read from the store directly, not from the hook's value, so that the effect depends on the
    // project alone and a change of phase does not arrange the panels again.
    const request = PendingRequestStore.getState().pending
    if (request?.projectId === projectId) arrangeEditor(request.request !== null, request.panel)
    void continueFromHome(projectId)
  }, [projectId])

  // A request for another project is not shown here, and idle means not begun or already handed
  // over.
  if (pending?.projectId !== projectId || phase === 'idle') return null
  return (
    <div className="quobrix-quickstart" role={error ? 'alert' : 'status'}>
      {!error && (
        <ProcessingStatusIndicator
          title={progress}
          headingLevel={2}
          titleClassName="quobrix-quickstart-title"
        />
      )}
      {error && (
        <>
          <p>{errorText(error)}</p>
          <Button variant="ghost" size="sm" onClick={() => continueManually(projectId)}>
            {translate('quickTools.continueManually')}
          </Button>
          <Button size="sm" onClick={() => void runQuickstartSetup(pending)}>
            {translate('quickTools.retrySetup')}
          </Button>
        </>
      )}
    </div>
  )
}

/** What the person wrote stays in the assistant’s field. */
function continueManually(projectId: string): void {
  // Read before the request is cleared below, which would leave no prompt to take.
  const prompt = pendingCreationRequest()?.request.prompt
  const store = AgentSessionStore.getState().session?.conversation.store
  if (prompt && store) beginDraft(store, prompt, '\n\n')
  clearPendingRequest()
  // The tool is dropped here and its note in the record below; with either one left, a later visit
  // could still run it.
  takePendingQuickTool(projectId)
  void keepToolAlone(projectId, null, openWorkspaceScope())
}

function arrangeEditor(hasRequest: boolean, panel: string | undefined): void {
  if (hasRequest) {
    arrangeForRequest()
    return
  }
  const { setWorkspace, showPanelTab } = EditorLayoutStore.getState()
  setWorkspace('edit')
  // A missing or unknown panel name falls back to the media tab.
  showPanelTab(findPanelTab(panel)?.id ?? 'media')
}
