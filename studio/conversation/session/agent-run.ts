/*
 * Describes what a session holds of a run while it works, chooses the notice for a change of mode,
 * and logs the run's outcome. The notice depends on the rights that the run has now and on those
 * it started with. The log joins the run's own counters with facts that the caller hands over at
 * the end.
 */
import type { AgentHostEvent } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { TimedEvent } from '@/base/logger'
import { runText } from '@/base/run-texts'
import { recordOnboardingMilestone } from '@/base/telemetry'
import type { AgentRunExecutor } from '@/executor/core/run-executor'
import type { ApprovalMode, RunMode } from '../records'
import type { RunProgress } from './run-progress'
import type { CardStats } from './waiting-cards'

export type RunEndStatus = Extract<AgentHostEvent, { type: 'complete' }>['status']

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

const MODE_NOTICES: Record<RunMode, Reason> = {
  ask: runText('toAsk'),
  plan: runText('toPlan'),
  auto: runText('toAuto'),
}

/** What the person is told who changes the mode while the agent works. */
export function modeNotice(runMode: RunMode, { approvalMode, hadFullAccess }: AgentRun): Reason {
  // Full access outranks the run mode, so the notice names it whichever mode was chosen.
  if (approvalMode === 'full-access') return runText('toFullAccess')
  // A run that began with full access gets this notice wrapped in another, which says that it
  // keeps that access; a run that did not gets the mode's notice alone.
  const mode = MODE_NOTICES[runMode]
  // The rights of its process were fixed when it started.
  return hadFullAccess ? runText('keepsFullAccess', { mode }) : mode
}

/**
 * A null `runStartedAt` is logged as a null duration, not as the time since 1970.
 */
interface RunOutcome {
  status: RunEndStatus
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
  // The fixed sentence also replaces an empty message. Every status other than `failed` is logged
  // as a success, with the status itself among the facts.
  if (status === 'failed') event.failure(new Error(message || 'The agent could not finish.'), facts)
  else event.success(facts)
  // Stricter than the branch above: the milestone needs a run that was completed.
  if (status === 'completed') recordOnboardingMilestone('first_agent_success')
}
