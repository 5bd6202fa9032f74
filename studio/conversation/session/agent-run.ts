import type { AgentHostEvent } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { TimedEvent } from '@/base/logger'
import { recordOnboardingMilestone } from '@/base/telemetry'
import type { AgentRunExecutor } from '@/executor/core/run-executor'
import type { ApprovalMode, RunMode } from '../records'
import type { RunProgress } from './run-progress'
import type { CardStats } from './waiting-cards'

export type RunEnd = Extract<AgentHostEvent, { type: 'complete' }>['status']

export interface AgentRun {
  id: string
  controller: AbortController
  dispatcher: AgentRunExecutor
  progress: RunProgress
  approvalMode: ApprovalMode
  /** From its start, so its agent asks for little. */
  hadFullAccess: boolean
  /** Set when the request brought a context from home along. */
  handoff: { prompt: string; context: string } | null
  stats: CardStats & { modeSwitches: number }
  event: TimedEvent
}

const MODE_NOTICES: Record<RunMode, string> = {
  ask: 'Switched to Ask. Each edit waits for you.',
  plan: 'Switched to Plan. The agent plans before it builds.',
  auto: 'Switched to Auto. Edits run without asking.',
}
/** The rights of its process were fixed when it started. */
const KEEPS_FULL_ACCESS = 'The agent’s own commands keep full access until this request ends.'

/** What the person is told who changes the mode while the agent works. */
export function modeNotice(runMode: RunMode, { approvalMode, hadFullAccess }: AgentRun): string {
  if (approvalMode === 'full-access') return 'Switched to Auto with Full access.'
  return hadFullAccess ? `${MODE_NOTICES[runMode]} ${KEEPS_FULL_ACCESS}` : MODE_NOTICES[runMode]
}

interface RunOutcome {
  status: RunEnd
  message?: string
  steeredMessages: number
  runStartedAt: number | null
}

export function logRun({ event, stats, approvalMode }: AgentRun, outcome: RunOutcome): void {
  const { status, message, steeredMessages, runStartedAt } = outcome
  const facts = {
    status,
    finalApprovalMode: approvalMode,
    durationMs: runStartedAt === null ? null : Date.now() - runStartedAt,
    cardsShown: stats.asked,
    approvedAutomatically: stats.automatic,
    waitedMs: stats.waitedMs,
    steeredMessages,
    modeSwitches: stats.modeSwitches,
  }
  if (status === 'failed') event.failure(new Error(message || 'The agent could not finish.'), facts)
  else event.success(facts)
  if (status === 'completed') recordOnboardingMilestone('first_agent_success')
}
