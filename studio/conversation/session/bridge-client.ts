/*
 * Turns the desktop bridge into typed calls for the studio. Each request goes through one function
 * that throws when the host answers with a failure, and events come back through a subscription
 * that drops what does not fit the schema. Receipts and progress notes are shortened on the way
 * out to stay within their limits.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { AgentScope, ToolReceipt } from '@quobrix/agent-core/records'
import {
  type AgentHostEvent,
  type AgentHostRequest,
  type AgentHostResult,
  type AgentRunRequest,
  agentHostEventSchema,
  MAX_MODELS,
  MAX_RECEIPT,
  type ModelInfo,
  modelInfoSchema,
  type ProviderInfo,
  providerIdSchema,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { recordOnboardingMilestone } from '@/base/telemetry'
import { TextError } from '@/base/text-error'

/** The studio's way to the agent host. Each call rejects with the host's message. */
export interface AgentBridgeClient {
  discover(refresh?: boolean): Promise<ProviderInfo[]>
  /**
   * Rejects before anything is sent if the provider id is not a known one.
   */
  models(providerId: string, modelId?: string): Promise<ModelInfo[]>
  start(request: AgentRunRequest): Promise<void>
  /** False when the agent cannot take the text now. */
  steer(runId: string, text: string): Promise<boolean>
  cancel(runId: string): Promise<void>
  forget(conversationId: string, scope: AgentScope): Promise<void>
  /** Names the project that the command line reaches. */
  attach(scope: AgentScope | null): Promise<void>
  reply(receipt: ToolReceipt): Promise<void>
  /** For the agent, while a call is in work; an empty text ends the note. */
  progress(runId: string, callId: string, text: string): Promise<void>
  help(providerId: string): Promise<void>
  signIn(providerId: string): Promise<void>
  /**
   * Returns the function that ends the subscription.
   */
  subscribe(listener: (event: AgentHostEvent) => void): () => void
}

const modelListSchema = z.array(modelInfoSchema).max(MAX_MODELS)
const MAX_PROGRESS = 300
const MAX_SUMMARY = 2000
/**
 * Begins with a space because it is joined directly to the summary.
 */
const CUT_OFF = ' The result was too large to be sent. Ask for less of it.'

/** Null where the desktop host offers no agents, as in a browser: then there is no assistant. */
export function createAgentBridgeClient(): AgentBridgeClient | null {
  const bridge = getDesktopBridge()
  if (!bridge?.agents || !bridge.onAgentEvent) return null
  const { agents, onAgentEvent } = bridge

  const ask = async (request: AgentHostRequest): Promise<AgentHostResult & { ok: true }> => {
    const result = await agents(request)
    // From here on callers can rely on a successful result and need no check of ok.
    if (!result.ok) throw new TextError(result)
    return result
  }
  const tell = async (request: AgentHostRequest) => void (await ask(request))

  return {
    async discover(refresh) {
      const { providers = [] } = await ask({ op: 'discover', ...(refresh !== undefined && { refresh }) })
      // Counts as connected only when a provider is ready, not when one is merely found.
      if (providers.some(({ status }) => status === 'ready')) recordOnboardingMilestone('agent_connected')
      return providers
    },
    async models(id, modelId) {
      const providerId = providerIdSchema.parse(id)
      const { models } = await ask({ op: 'models', providerId, ...(modelId && { modelId }) })
      return modelListSchema.parse(models)
    },
    start: (request) => tell({ op: 'start', request }),
    // An answer without accepted counts as a no, so the text is kept for later and not taken as
    // delivered.
    steer: async (runId, text) => (await ask({ op: 'steer', runId, text })).accepted === true,
    cancel: (runId) => tell({ op: 'cancel', runId }),
    forget: (conversationId, scope) => tell({ op: 'forget', conversationId, scope }),
    attach: (scope) => tell({ op: 'attach', scope }),
    reply: (receipt) => tell({ op: 'reply', receipt: fittingReceipt(receipt) }),
    progress: (runId, callId, text) =>
      tell({ op: 'progress', runId, callId, text: text.slice(0, MAX_PROGRESS) }),
    help: async (providerId) => tell({ op: 'help', providerId: providerIdSchema.parse(providerId) }),
    signIn: async (providerId) => tell({ op: 'sign-in', providerId: providerIdSchema.parse(providerId) }),
    subscribe: (listener) =>
      onAgentEvent((event) => {
        // An event of an unknown shape is passed over without an error, so it cannot break the
        // listener.
        const { data } = agentHostEventSchema.safeParse(event)
        if (data) listener(data)
      }),
  }
}

/** What was done stands, however much there is to tell of it. */
function fittingReceipt(receipt: ToolReceipt): ToolReceipt {
  // Measures the receipt as JSON text, in characters and not in bytes.
  if (JSON.stringify(receipt).length <= MAX_RECEIPT) return receipt
  // Data and images go, while the status and the changed items stay, so the agent still learns
  // that its call took effect.
  const { data: _, images: __, ...told } = receipt
  // The note has 57 characters, which leaves 1,943 of the 2,000 for the summary. Cutting after
  // joining them could lose the note.
  return { ...told, summary: cutText(receipt.summary, MAX_SUMMARY - CUT_OFF.length) + CUT_OFF } as ToolReceipt
}
