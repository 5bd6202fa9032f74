/*
 * Shows a request that is still on its way as a message of the user. useComingRequest picks the
 * prompt out of PendingRequestStore for one project, and ComingRequest draws it, with the progress
 * text below while there is one.
 */
import { LoaderCircle } from 'lucide'
import { useStore } from '@/base/use-store'
import { PendingRequestStore } from '@/conversation/requests/pending-request'
import { createIcon } from '@/ui/kit/icon'
import { RequestBubble } from './message-view'

const ComingIcon = createIcon(LoaderCircle, 'ComingIcon')

/** The words that home sends to this project’s agent once their footage is there; undefined without any. */
export function useComingRequest(projectId: string): string | undefined {
  return useStore(PendingRequestStore, ({ pending, phase, autoSend }) => {
    // An idle phase still counts while autoSend is set. A request pending for another project
    // gives undefined.
    const isComing = pending?.projectId === projectId && (phase !== 'idle' || autoSend)
    return isComing ? pending.request?.prompt : undefined
  })
}

export function ComingRequest({ prompt }: { prompt: string }) {
  const progress = useStore(PendingRequestStore, (state) => state.progress)
  return (
    <div className="quobrix-agent-message" data-role="user">
      <RequestBubble message={prompt} />
      {progress && (
        <p className="quobrix-agent-pending" role="status">
          <ComingIcon size={12} className="quobrix-spinning" />
          {progress}
        </p>
      )}
    </div>
  )
}
