/*
 * Holds which agent, model and effort the home screen will use, and the providers to choose from.
 * It starts with the choice stored on the device and an empty provider list, which a refresh fills
 * through the desktop bridge client. A refresh may move the selection to another provider, and a
 * setup ends with a refresh of its own. Without a client, setup and refresh do nothing and the
 * model list is empty.
 */
import type { ModelInfo, ProviderId, ProviderInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { createStore } from '@/base/store'
import { newReason, reasonOf } from '@/base/text-error'
import { readAgentChoice, rememberAgentChoice } from '../session/agent-choice'
import { createAgentBridgeClient } from '../session/bridge-client'
import { awaitInstallation, pickProvider } from '../session/providers'

interface CreationAgentsState {
  providers: ProviderInfo[]
  /** Null leaves model and effort to the agent. */
  selection: { providerId: ProviderId | null; modelId: string | null; effort: string | null }
  /** The provider of the selection. */
  selected: ProviderInfo | null
  /** Agents run in the desktop app only. */
  available: boolean
  loading: boolean
  /**
   * Set while a sign-in or help request runs; until it is null again, another setup returns at
   * once.
   */
  setupProviderId: ProviderId | null
  error: Reason | null
  setup(providerId: ProviderId): Promise<void>
  refresh(force?: boolean): Promise<void>
  loadModels(providerId: ProviderId): Promise<ModelInfo[]>
  chooseModel(modelId: string | null, effort: string | null): void
  chooseProvider(providerId: ProviderId): void
}

/** The agent choice of the home screen. */
export const CreationAgents = createStore<CreationAgentsState>((set, get) => {
  const client = createAgentBridgeClient()
  // Selection and list change together here, so that `selected` is looked up anew each time; it is
  // null when the list lacks the provider.
  const select = (selection: CreationAgentsState['selection'], providers = get().providers) =>
    set({ providers, selection, selected: providers.find(({ id }) => id === selection.providerId) ?? null })

  return {
    providers: [],
    selection: selectionOf(readAgentChoice()),
    selected: null,
    available: client !== null,
    loading: false,
    setupProviderId: null,
    error: null,
    async setup(providerId) {
      if (!client || get().setupProviderId) return
      set({ setupProviderId: providerId, error: null })
      try {
        const provider = get().providers.find(({ id }) => id === providerId)
        // Only a provider that waits for sign-in is signed in; any other status, or a provider not
        // in the list, leads to help.
        if (provider?.status === 'sign-in') await client.signIn(providerId)
        else await client.help(providerId)
        // A failed discovery is caught inside refresh, so the catch below hears of a failed
        // sign-in or help request.
        await get().refresh(true)
      } catch (error) {
        set({ error: reasonOf(error) })
      } finally {
        set({ setupProviderId: null })
      }
    },
    async refresh(force = false) {
      if (!client || get().loading) return
      set({ loading: true, error: null })
      try {
        const providers = await client.discover(force)
        // Read after the wait, so a choice made during the discovery is the one that counts.
        const { selection } = get()
        const providerId = pickProvider(providers, selection.providerId)
        const isSame = providerId === selection.providerId
        // Model and effort belong to a provider. If the pick moves from one provider to another,
        // both go back to null; if it stays, they are kept.
        select(isSame ? selection : { providerId, modelId: null, effort: null }, providers)
        awaitInstallation(providers, () => void get().refresh())
      } catch {
        set({ error: newReason('errors.agentDiscovery') })
      } finally {
        set({ loading: false })
      }
    },
    loadModels: async (providerId) =>
      client ? client.models(providerId, get().selection.modelId ?? undefined) : [],
    chooseModel(modelId, effort) {
      select({ ...get().selection, modelId, effort })
      rememberAgentChoice({ modelId, effort })
    },
    chooseProvider(providerId) {
      // Choosing the same provider again must not wipe its model and effort.
      if (get().selection.providerId === providerId) return
      select({ providerId, modelId: null, effort: null })
      rememberAgentChoice({ providerId, modelId: null, effort: null })
    },
  }
})

/**
 * Leaves out the run mode, which the stored choice has too but the selection does not.
 */
function selectionOf({ providerId, modelId, effort }: CreationAgentsState['selection']) {
  return { providerId, modelId, effort }
}
