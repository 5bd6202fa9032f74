/*
 * Turns the state of one agent provider into the next step for the person. The provider is the
 * selected one or else the first in the store's list, and its state decides between an installing
 * message, a sign-in offer and the desktop hint. The buttons call setup and refresh on the
 * CreationAgents store, and the store's new state then redraws the notice.
 */
import { errorText, toldText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { CreationAgents } from '@/conversation/requests/creation-agents'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'

/** What to do while no agent is ready. */
export function NoAgentNotice({ onUseQuickTools }: { onUseQuickTools(): void }) {
  const translate = useTranslate()
  const agents = useStore(CreationAgents, (state) => state)
  // With no providers at all this is undefined, so the desktop hint shows without a setup button.
  const provider = agents.selected ?? agents.providers[0]
  const needsSignIn = provider?.status === 'sign-in'
  // Tested before needsSignIn below, so a running installation wins: its detail text replaces the
  // hint, and both setup and refresh go away.
  const isInstalling = provider?.installing
  return (
    <section className="quobrix-no-agent" data-testid="no-agent">
      <p role={isInstalling ? 'status' : undefined}>
        {isInstalling
          ? errorText(provider.detail)
          : needsSignIn
            ? translate('composer.noAgent.signIn', { agent: provider.label })
            : translate('composer.noAgent.desktop')}
      </p>
      {provider && !isInstalling && (
        <Button
          size="sm"
          disabled={agents.setupProviderId !== null}
          onClick={() => void agents.setup(provider.id)}
        >
          {translate(needsSignIn ? 'agentChooser.signIn' : 'composer.noAgent.guide')}
        </Button>
      )}
      {!isInstalling && (
        <Button
          variant="secondary"
          size="sm"
          disabled={agents.loading}
          onClick={() => void agents.refresh(true)}
        >
          {translate(agents.loading ? 'composer.noAgent.checking' : 'composer.noAgent.check')}
        </Button>
      )}
      {agents.error && <p role="alert">{toldText(agents.error)}</p>}
      <footer>
        <p>{translate('composer.noAgent.quickHint')}</p>
        <Button variant="link" size="sm" onClick={onUseQuickTools}>
          {translate('composer.noAgent.useQuick')}
        </Button>
      </footer>
    </section>
  )
}
