/*
 * Picks the one closing event for a run that was cut short or threw, and fills in its status and
 * reason. The causes are tried in a fixed order and the first match wins, so a run with both
 * timedOut and stopReason set ends as failed, not cancelled. The thrown error is read only when no
 * flag or signal explains the end.
 */
import { getCapabilityInfo } from '@quobrix/agent-core/tools/catalogue'
import type { AgentHostEvent } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { runText, toolNameKey } from '@/base/run-texts'
import { newReason, reasonOf } from '@/base/text-error'
import type { HostRun } from './host-run'

export type RunEnd = Extract<AgentHostEvent, { type: 'complete' }>

/** The last event of a run that did not finish normally. */
export function terminalFor(
  run: Pick<HostRun, 'request' | 'signal' | 'scope' | 'stopReason' | 'timedOut' | 'abandonedTool'>,
  label: string,
  error: unknown,
): RunEnd {
  const end = (status: 'cancelled' | 'failed', reason: Reason) =>
    ({ type: 'complete', runId: run.request.runId, status, ...reason }) as const
  if (run.timedOut) {
    return end('failed', newReason('errors.agentSilent', { agent: label }))
  }
  if (run.abandonedTool) {
    const tool = {
      message: getCapabilityInfo(run.abandonedTool).title,
      key: toolNameKey(run.abandonedTool),
    }
    return end('failed', newReason('errors.agentImpatient', { agent: label, tool }))
  }
  if (run.stopReason) return end('cancelled', runText('stopped'))
  // Tested before the run's own signal: if both are aborted, the reason given is
  // errors.agentContext.
  if (run.scope.signal.aborted) {
    return end('cancelled', newReason('errors.agentContext'))
  }
  if (run.signal.aborted) return end('cancelled', runText('stopped'))
  const reason = reasonOf(error)
  // False for a thrown non-Error and empty for an Error without text; both lead to
  // errors.agentFailed.
  const message = error instanceof Error && reason.message.slice(0, 500)
  return end('failed', message ? { ...reason, message } : newReason('errors.agentFailed'))
}
