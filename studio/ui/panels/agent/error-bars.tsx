import { useState } from 'react'
import { errorText, toldText } from '@/base/text-error'
import { Button, IconButton } from '@/ui/kit/button'
import { Dialog } from '@/ui/kit/dialog'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { ProblemReportDialog, problemReportsAllowed } from '@/ui/shell/start/problem-report-dialog'
import { useConversation, useConversationState } from './conversation-context'
import { refreshSavedConversations } from './saved-list'

/** What went wrong, each with what the person can do about it. */
export function ErrorBars() {
  return (
    <>
      <HistoryErrorBar />
      <RunErrorBar />
    </>
  )
}

function HistoryErrorBar() {
  const translate = useTranslate()
  const { store, projectId } = useConversation()
  const error = useConversationState(({ historyError }) => historyError)
  const isBusy = useConversationState(({ historyBusy }) => historyBusy)
  if (!error) return null
  return (
    <div className="quobrix-agent-error" role="alert">
      <p>{errorText(error)}</p>
      <Button
        size="xs"
        variant="secondary"
        disabled={isBusy}
        onClick={() => void refreshSavedConversations(store, projectId)}
      >
        {translate('common.retry')}
      </Button>
    </div>
  )
}

function RunErrorBar() {
  const translate = useTranslate()
  const { store, controller } = useConversation()
  const error = useConversationState((state) => state.error)
  const canContinue = useConversationState((state) => state.canContinue && state.phase === 'idle')
  const [reportedRun, setReportedRun] = useState<string | null>(null)
  const { failedRunId } = controller
  const continueRun = () => {
    store.setState({ error: null })
    controller.continueAfterFailure()
  }
  return (
    <>
      {error && (
        <div className="quobrix-agent-error" role="alert">
          <p>{toldText(error)}</p>
          <IconButton
            icon={CloseIcon}
            label={translate('agentPanel.dismissError')}
            onClick={() => store.setState({ error: null })}
          />
          {canContinue && (
            <Button size="xs" variant="secondary" onClick={continueRun}>
              {translate('agentPanel.continue')}
            </Button>
          )}
          {failedRunId && problemReportsAllowed() && (
            <Button size="xs" variant="ghost" onClick={() => setReportedRun(failedRunId)}>
              {translate('privacy.report.send')}
            </Button>
          )}
        </div>
      )}
      {reportedRun && (
        <Dialog open onOpenChange={(isOpen) => !isOpen && setReportedRun(null)}>
          <ProblemReportDialog
            runId={reportedRun}
            providerId={store.getState().providerId ?? ''}
            readEntries={() => store.getState().entries}
            onClose={() => setReportedRun(null)}
          />
        </Dialog>
      )}
    </>
  )
}
