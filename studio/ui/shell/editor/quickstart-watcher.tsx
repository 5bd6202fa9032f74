import { useEffect } from 'react'
import { useStore } from '@/base/use-store'
import { clearPendingRequest, PendingRequestStore } from '@/conversation/requests/pending-request'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ProcessingStatusIndicator } from '@/ui/panels/tasks/processing-status'
import { EditorLayoutStore } from './layout-store'
import { findPanelTab } from './panel-tabs'
import { continueFromHome, runQuickstartSetup } from './quickstart-setup'
import './quickstart-watcher.css'

/** Goes on with what home began, as soon as the project is open, and tells how it goes. */
export default function QuickstartSetupWatcher({ projectId }: { projectId: string }) {
  const translate = useTranslate()
  const { pending, phase, progress, error } = useStore(PendingRequestStore, (state) => state)
  useEffect(() => {
    const request = PendingRequestStore.getState().pending
    if (request?.projectId === projectId) arrangeEditor(request.request !== null, request.panel)
    void continueFromHome(projectId)
  }, [projectId])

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
          <p>{error}</p>
          <Button variant="ghost" size="sm" onClick={clearPendingRequest}>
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

function arrangeEditor(hasRequest: boolean, panel: string | undefined): void {
  const { setWorkspace, setAssistantSidebarOpen, showPanelTab } = EditorLayoutStore.getState()
  setWorkspace('edit')
  if (hasRequest) setAssistantSidebarOpen(true)
  else showPanelTab(findPanelTab(panel)?.id ?? 'media')
}
