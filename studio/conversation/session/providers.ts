import type { ProviderId, ProviderInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import { runText } from '@/base/run-texts'
import { newReason, reasonOf } from '@/base/text-error'
import { readAgentChoice, rememberAgentChoice } from './agent-choice'
import type { AgentBridgeClient } from './bridge-client'
import type { AgentConversationStore } from './conversation-store'

const INSTALLATION_POLL_MS = 2000

/** The one in use, else the last chosen, else the first that could work. */
export function pickProvider(
  providers: readonly ProviderInfo[],
  current: ProviderId | null,
): ProviderId | null {
  const { providerId: chosen } = readAgentChoice()
  const isInstalled = (id: ProviderId | null) =>
    providers.some(
      ({ id: known, status, installing }) => known === id && (status !== 'unavailable' || installing),
    )
  if (isInstalled(current)) return current
  if (isInstalled(chosen)) return chosen
  const likely =
    providers.find(({ status }) => status === 'ready') ??
    providers.find(({ status }) => status === 'sign-in') ??
    providers.find(({ installing }) => installing)
  return likely?.id ?? current
}

/** Looks again soon while something that an agent needs is on its way. */
export function awaitInstallation(
  providers: readonly ProviderInfo[],
  look: () => void,
): ReturnType<typeof setTimeout> | undefined {
  return providers.some(({ installing }) => installing) ? setTimeout(look, INSTALLATION_POLL_MS) : undefined
}

/** The coding agents of this computer, as the conversation offers them. */
export class ProviderChoice {
  private refreshId = 0
  private poll: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly store: AgentConversationStore,
    private readonly connection: AgentBridgeClient,
    private readonly isDisposed: () => boolean,
  ) {}

  /** The chosen agent can take a request. */
  isReady(): boolean {
    const { providers, providerId } = this.store.getState()
    return providers.some(({ id, status }) => id === providerId && status === 'ready')
  }

  /** Without `force`, recent results may do, and known agents stay in place while they are checked. */
  async refresh(force = false): Promise<void> {
    const id = ++this.refreshId
    const isQuiet = !force && this.store.getState().providers.length > 0
    if (!isQuiet) this.store.setState({ discovery: 'loading', error: null })
    const isCurrent = () => id === this.refreshId && !this.isDisposed()
    try {
      const providers = await this.connection.discover(force)
      if (isCurrent()) this.adopt(providers)
    } catch {
      if (isCurrent() && !isQuiet)
        this.store.setState({ discovery: 'ready', error: newReason('errors.agentDiscovery') })
    }
  }

  adopt(providers: ProviderInfo[]): void {
    const { providerId: current } = this.store.getState()
    const providerId = pickProvider(providers, current)
    this.store.setState({ providers, discovery: 'ready' })
    if (providerId !== current) this.select(providerId)
    clearTimeout(this.poll)
    this.poll = awaitInstallation(providers, () => void (this.isDisposed() || this.refresh()))
  }

  /** Signs in, or opens the guide of an agent that is not installed. */
  async setup(providerId: ProviderId, signIn: boolean): Promise<void> {
    if (this.store.getState().setupProviderId) return
    const status = signIn ? runText('signingIn') : null
    this.store.setState({ setupProviderId: providerId, error: null, status })
    try {
      if (signIn) {
        await this.connection.signIn(providerId)
        await this.refresh(true)
      } else {
        await this.connection.help(providerId)
      }
    } catch (error) {
      if (signIn) await this.refresh(true)
      const provider = this.store.getState().providers.find(({ id }) => id === providerId)
      // The sign-in may have worked although its answer got lost.
      if (!signIn || provider?.status !== 'ready') this.store.setState({ error: reasonOf(error) })
    } finally {
      this.store.setState({ setupProviderId: null, status: null })
    }
  }

  choose(providerId: ProviderId): void {
    if (this.store.getState().providerId === providerId) return
    this.store.setState({ providerId, selectedModelId: null, selectedReasoningEffort: null, error: null })
    rememberAgentChoice({ providerId, modelId: null, effort: null })
  }

  selectModel(selectedModelId: string | null, selectedReasoningEffort: string | null): void {
    this.store.setState({ selectedModelId, selectedReasoningEffort })
    rememberAgentChoice({ modelId: selectedModelId, effort: selectedReasoningEffort })
  }

  /** With the model that the person last chose of it. */
  private select(providerId: ProviderId | null): void {
    const choice = readAgentChoice()
    const isChosen = choice.providerId === providerId
    this.store.setState({
      providerId,
      selectedModelId: isChosen ? choice.modelId : null,
      selectedReasoningEffort: isChosen ? choice.effort : null,
    })
  }
}
