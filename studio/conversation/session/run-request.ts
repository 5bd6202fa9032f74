import type { AgentScope } from '@quobrix/agent-core/records'
import type { AgentRunRequest, ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import { takeHandReceipts } from '@/executor/core/hand-commands'
import { sendPointedTargets } from '../targets/message-targets'
import type { PointedTargetInput } from '../targets/pointed-targets'
import type { ConversationState } from './conversation-store'
import { earlierTurns, runOutcomes } from './entries'
import { composePrompt } from './prompt'

/** What the agent host is given of a run, with all that the studio knows and the person did not write. */
export function runRequest(
  state: ConversationState,
  run: Pick<AgentRunRequest, 'runId' | 'approvalMode'> & {
    providerId: ProviderId
    scope: AgentScope
    prompt: string
    /** Messages of the conversation that say the same as the prompt. */
    promptIds: ReadonlySet<string>
    targets: readonly PointedTargetInput[]
    /** Handed over from home. */
    context: string | null
  },
): AgentRunRequest {
  const { entries, conversationId, selectedModelId, selectedReasoningEffort, runMode } = state
  const { runId, approvalMode, providerId, scope, prompt, promptIds, targets, context } = run
  return {
    runId,
    conversationId,
    providerId,
    approvalMode,
    scope,
    entrySurface: context === null ? 'editor' : 'home',
    ...(selectedModelId && { modelId: selectedModelId }),
    ...(selectedReasoningEffort && { reasoningEffort: selectedReasoningEffort }),
    prompt: composePrompt(prompt, {
      runMode,
      requestContext: context,
      pointedLines: sendPointedTargets(targets).map(({ line }) => line),
      handReceipts: takeHandReceipts(scope.projectId),
    }),
    history: earlierTurns(entries, promptIds),
    outcomes: runOutcomes(entries),
  }
}
