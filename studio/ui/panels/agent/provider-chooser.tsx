/*
 * Lets the person choose the agent, its model and its reasoning effort from one popover, and shows
 * the choice on the button that opens it. The choice itself belongs to the parent: each click goes
 * out through a callback and comes back as props. A provider that is not ready shows its setup in
 * place of the models. `useModels` reads the models of a ready provider when the popover is open,
 * and keeps those of one provider at a time.
 */
import type { ModelInfo, ProviderId, ProviderInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { LoaderCircle, RefreshCw } from 'lucide'
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { errorText, toldText } from '@/base/text-error'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { ModelList } from './model-list'
import { ReasoningSection } from './reasoning-section'
import './provider-chooser.css'

const RefreshIcon = createIcon(RefreshCw, 'RefreshIcon')
const WaitingIcon = createIcon(LoaderCircle, 'WaitingIcon')

interface ProviderModelChooserProps {
  providers: readonly ProviderInfo[]
  providerId: ProviderId | null
  /** Null leaves it to the agent, as the effort does. */
  modelId: string | null
  effort: string | null
  loadModels(providerId: ProviderId): Promise<ModelInfo[]>
  /**
   * Both values go out together. Choosing a model sends a null effort, so an effort picked for the
   * earlier model is not carried over; choosing an effort sends the id of the current model with
   * it.
   */
  onModelChange(modelId: string | null, effort: string | null): void
  onProviderChange(providerId: ProviderId): void
  onRefresh(): void
  onSetup(providerId: ProviderId): Promise<void>
  /**
   * The provider whose setup is under way, which need not be the one that is chosen.
   */
  setupProviderId: ProviderId | null
  setupError: Reason | null
  /**
   * Tells that the providers are being checked, and blocks the refresh button meanwhile. The
   * loading of models is tracked apart, in `useModels`.
   */
  loading: boolean
  disabled: boolean
  side: 'top' | 'bottom'
  ariaLabel: string
}

const log = createLogger('AgentModels')

/** Which of the installed agents works, with which model and how much thought. */
export function ProviderModelChooser(props: ProviderModelChooserProps) {
  const { providers, providerId, modelId, effort, loading, disabled, side, ariaLabel } = props
  const translate = useTranslate()
  const [isOpen, setIsOpen] = useState(false)
  const provider = providers.find(({ id }) => id === providerId)
  // The hook must run on every render, so the condition is passed in and not put around the call.
  // A closed popover or a provider that is not ready starts no reading.
  const catalogue = useModels(props, isOpen && provider?.status === 'ready')
  const model = catalogue.models.find(({ id }) => id === modelId)
  const name = provider?.label ?? translate('agentChooser.choose')
  // Before the models are read, the raw id stands in for the label. Parts that are null drop out:
  // 'Agent', 'm-1' and no effort give "Agent m-1" on the button and "Agent, m-1" in its spoken
  // label.
  const shown = [name, model?.label ?? modelId, effort].filter((text) => text !== null)

  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <Button
          className="quobrix-provider-button"
          variant="ghost"
          size="sm"
          disabled={disabled}
          aria-label={`${ariaLabel}: ${shown.join(', ')}`}
          data-tooltip={shown.join(' · ')}
        >
          <i data-ready={provider?.status === 'ready' || undefined} />
          <span>{shown.join(' ')}</span>
        </Button>
      </PopoverTrigger>
      <PopoverContent className="quobrix-provider-chooser" side={side} align="end" aria-label={ariaLabel}>
        <ProviderTabs {...props} />
        {provider && provider.status !== 'ready' && <ProviderSetup {...props} provider={provider} />}
        {provider?.status === 'ready' && (
          <>
            <ModelList
              {...catalogue}
              providerId={provider.id}
              modelId={modelId}
              onChoose={(next) => props.onModelChange(next, null)}
            />
            {model && (
              <ReasoningSection
                model={model}
                effort={effort}
                isLoading={catalogue.isLoading}
                onLoad={catalogue.load}
                onChange={(next) => props.onModelChange(model.id, next)}
              />
            )}
          </>
        )}
        {loading && (
          <p className="quobrix-provider-note" role="status">
            <WaitingIcon size={14} className="quobrix-spinning" />
            {translate('composer.noAgent.checking')}
          </p>
        )}
      </PopoverContent>
    </Popover>
  )
}

function ProviderTabs(props: ProviderModelChooserProps) {
  const { providers, providerId, onProviderChange, onRefresh, loading } = props
  const translate = useTranslate()
  return (
    <div className="quobrix-provider-tabs">
      {providers.map(({ id, label, status }) => (
        <Button
          key={id}
          variant="ghost"
          size="xs"
          aria-pressed={id === providerId}
          data-status={status}
          onClick={() => onProviderChange(id)}
        >
          {label}
        </Button>
      ))}
      <IconButton
        icon={RefreshIcon}
        disabled={loading}
        label={translate('agentChooser.check')}
        onClick={onRefresh}
      />
    </div>
  )
}

function ProviderSetup(props: ProviderModelChooserProps & { provider: ProviderInfo }) {
  const { provider, setupProviderId, setupError, disabled, onSetup } = props
  const translate = useTranslate()
  // Decides between two ways of setup: signing in, or opening a guide for every other status that
  // is not ready.
  const needsSignIn = provider.status === 'sign-in'
  // The waiting note shows only for this provider, but the button below is disabled while any
  // provider is being set up. During an installation there is no button at all.
  const isSettingUp = setupProviderId === provider.id
  return (
    <div className="quobrix-provider-setup">
      <p className={provider.installing && 'quobrix-provider-note'}>
        {provider.installing && <WaitingIcon size={14} className="quobrix-spinning" />}
        {errorText(provider.detail)}
      </p>
      {isSettingUp && (
        <p className="quobrix-provider-note" role="status">
          <WaitingIcon size={14} className="quobrix-spinning" />
          {translate(needsSignIn ? 'agentChooser.waitingForSignIn' : 'agentChooser.openingGuide')}
        </p>
      )}
      {setupError && <p role="alert">{toldText(setupError)}</p>}
      {!provider.installing && (
        <Button
          size="xs"
          disabled={disabled || setupProviderId !== null}
          onClick={() => void onSetup(provider.id)}
        >
          {translate(needsSignIn ? 'agentChooser.signIn' : 'agentChooser.openGuide')}
        </Button>
      )}
    </div>
  )
}

/** The models of the chosen provider, read when they are first wanted. */
function useModels({ providerId, loadModels }: ProviderModelChooserProps, areWanted: boolean) {
  const [catalogue, setCatalogue] = useState<{ of: ProviderId; models: ModelInfo[] } | null>(null)
  const [loadingId, setLoadingId] = useState<ProviderId | null>(null)
  // The list carries the provider it was read for. After a switch from one provider to another it
  // no longer counts as known, so the old models are not offered under the new name. Switching
  // back reads them again, as only one list is kept.
  const isKnown = catalogue !== null && catalogue.of === providerId

  const load = async () => {
    if (!providerId) return
    setLoadingId(providerId)
    try {
      setCatalogue({ of: providerId, models: await loadModels(providerId) })
    } catch (error) {
      log.warn('The models of an agent could not be read', error)
      // An empty list still counts as known for this provider. Were nothing set here, the
      // catalogue would stay unknown although the attempt is over.
      setCatalogue({ of: providerId, models: [] })
    }
    // Reached after success and failure alike, since the catch above does not throw on.
    setLoadingId(null)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list is read once a provider.
  useEffect(() => {
    // Opening the popover again does not read a known list a second time. `load` itself has no
    // such check, so the reasoning section, which receives it, can ask for a fresh list.
    if (areWanted && !isKnown) void load()
  }, [areWanted, isKnown])
  return { models: isKnown ? catalogue.models : [], isLoading: loadingId !== null, load }
}
