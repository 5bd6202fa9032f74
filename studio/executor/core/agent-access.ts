import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { RequestAgentAccessArgs } from '@quobrix/agent-core/tools/conversation'
import type { ToolPlan } from '../records'

/** Shows the person an operation of the agent's own runtime; the plan changes nothing. */
export async function reviewAgentAccess({ args }: CapabilityCall): Promise<ToolPlan> {
  const { summary, details, required } = args as RequestAgentAccessArgs
  return {
    summary,
    details,
    approvalKind: 'agent',
    ...(required && { requiresExplicitApproval: true }),
    commit: () => ({ summary: 'The person approved this operation.' }),
  }
}
