/*
 * Tells why the chosen agent cannot take up work yet and offers the way on: signing in, checking
 * again or cancelling a pending start. It is all derived from the conversation's state, where one
 * function decides whether anything is shown and another picks the single sentence. While
 * something is in progress the sentence is a status with a spinner; otherwise it is an alert with
 * buttons.
 */
import { LoaderCircle } from 'lucide'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import type { ConversationState } from '@/conversation/session/conversation-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { useConversation, useConversationState } from './conversation-context'

const WaitingIcon = createIcon(LoaderCircle, 'WaitingIcon')

/** What still lies between the person and an agent that works. */
export function StartStatus() {
  const translate = useTranslate()
  const { controller } = useConversation()
  const state = useConversationState((conversation) => conversation)
  if (!needsStart(state)) return null
  const provider = chosenProvider(state)
  const isChecking = state.discovery === 'loading' || provider?.installing
  // Anything in progress hides the buttons for signing in and checking, so that neither is started
  // again meanwhile. Cancelling a pending start stays possible.
  const isWaiting = state.historyBusy || state.setupProviderId !== null || isChecking
  const needsSignIn = provider?.status === 'sign-in'
  return (
    <div className="quobrix-agent-status">
      <p role={isWaiting ? 'status' : 'alert'}>
        {isWaiting && <WaitingIcon size={14} className="quobrix-spinning" />}
        {startStatusText(state, translate)}
      </p>
      {!isWaiting && provider && needsSignIn && (
        <Button size="xs" onClick={() => void controller.setup(provider.id, true)}>
          {translate('agentChooser.signIn')}
        </Button>
      )}
      {!isWaiting && (
        <Button size="xs" variant="secondary" onClick={() => void controller.refresh(true)}>
          {translate('agentChooser.check')}
        </Button>
      )}
      {state.pendingStart && (
        <Button size="xs" variant="ghost" onClick={() => void controller.cancel()}>
          {translate('agentPanel.start.cancel')}
        </Button>
      )}
    </div>
  )
}

function needsStart(state: ConversationState): boolean {
  // Outside the idle phase nothing is shown, whatever the other fields say.
  if (state.phase !== 'idle') return false
  // With no provider chosen this compares undefined, which counts as not ready.
  const isReady = chosenProvider(state)?.status === 'ready'
  return state.historyBusy || state.setupProviderId !== null || state.pendingStart || !isReady
}

function chosenProvider({ providers, providerId }: ConversationState) {
  return providers.find(({ id }) => id === providerId)
}

function startStatusText(state: ConversationState, translate: ReturnType<typeof useTranslate>): string {
  const provider = chosenProvider(state)
  const text = (key: TextIn<'agentPanel.start'>, agent?: string) =>
    translate(`agentPanel.start.${key}`, { agent })
  // The order matters when several conditions hold, as the first match wins. A provider with the
  // status 'sign-in' that is just being set up is told as signing in, not as needing it.
  if (state.historyBusy) return text('history')
  if (state.setupProviderId) return translate('agentPanel.said.signingIn')
  if (state.discovery === 'loading') return text('checking', provider?.label ?? text('yourAgent'))
  if (provider?.status === 'sign-in') return translate('composer.noAgent.signIn', { agent: provider.label })
  return provider ? errorText(provider.detail) : text('choose')
}
