import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import type { ToolPlan } from '../records'

/** Shows the person an operation of the agent's own runtime; the plan changes nothing. */
export async function reviewAgentAccess({ args }: ToolCall<'request_agent_access'>): Promise<ToolPlan> {
  const { summary, details, required } = args
  return {
    summary,
    details,
    approvalKind: 'agent',
    ...(required && { requiresExplicitApproval: true }),
    commit: () => ({ summary: 'The person approved this operation.' }),
  }
}
