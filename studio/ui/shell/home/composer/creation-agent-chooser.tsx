/*
 * Binds the lazily loaded provider and model chooser to the CreationAgents store: the store's
 * state goes in as props, and its own methods handle loading, setup, refresh and choice.
 */
import { useStore } from '@/base/use-store'
import { CreationAgents } from '@/conversation/requests/creation-agents'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'

const ProviderModelChooser = lazyPart(
  async () => (await import('@/ui/panels/agent/provider-chooser')).ProviderModelChooser,
)

/** Which agent and model take the request. A sign-in under way can still be followed. */
export function CreationAgentChooser({ disabled }: { disabled: boolean }) {
  const translate = useTranslate()
  // Takes the whole state, as nearly all of it is passed on. When no agents are available the
  // chooser is disabled, even during a sign-in.
  const agents = useStore(CreationAgents, (state) => state)
  return (
    <ProviderModelChooser
      {...agents.selection}
      providers={agents.providers}
      loading={agents.loading}
      setupProviderId={agents.setupProviderId}
      setupError={agents.error}
      disabled={!agents.available || (disabled && agents.setupProviderId === null)}
      side="top"
      ariaLabel={translate('composer.chooseAgent')}
      loadModels={agents.loadModels}
      onSetup={agents.setup}
      onRefresh={() => agents.refresh(true)}
      onModelChange={agents.chooseModel}
      onProviderChange={agents.chooseProvider}
    />
  )
}
