import { type ComponentType, lazy, Suspense } from 'react'
import { useStore } from '@/base/use-store'
import { CreationAgents } from '@/conversation/requests/creation-agents'
import { useTranslate } from '@/ui/kit/use-translate'

interface ChooserProps extends Pick<AgentsState, 'providers' | 'loading' | 'setupProviderId' | 'loadModels'> {
  providerId: AgentsState['selection']['providerId']
  modelId: string | null
  effort: string | null
  setupError: string | null
  disabled: boolean
  side: 'top'
  ariaLabel: string
  onSetup: AgentsState['setup']
  onRefresh(): void
  onModelChange: AgentsState['chooseModel']
  onProviderChange: AgentsState['chooseProvider']
}

type AgentsState = ReturnType<typeof CreationAgents.getState>

const [loadChooser] = Object.values(
  import.meta.glob<{ ProviderModelChooser: ComponentType<ChooserProps> }>(
    '@/ui/panels/agent/provider-chooser.tsx',
  ),
)

/** Null in a studio that was built without it: the first agent that is ready then takes the request. */
const ProviderModelChooser = loadChooser
  ? lazy(async () => ({ default: (await loadChooser()).ProviderModelChooser }))
  : null

/** Which agent and model take the request. A sign-in under way can still be followed. */
export function CreationAgentChooser({ disabled }: { disabled: boolean }) {
  const translate = useTranslate()
  const agents = useStore(CreationAgents, (state) => state)
  if (!ProviderModelChooser) return null
  return (
    <Suspense>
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
    </Suspense>
  )
}
