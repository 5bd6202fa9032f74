import { getCapabilityInfo } from '@quobrix/agent-core/tools/catalogue'
import type { AgentHostEvent } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { HostRun } from './host-run'

export type RunEnd = Extract<AgentHostEvent, { type: 'complete' }>

const STOPPED = 'Stopped. Completed edits are kept and can be undone.'

/** The last event of a run that did not finish normally. */
export function terminalFor(
  run: Pick<HostRun, 'request' | 'signal' | 'scope' | 'stopReason' | 'timedOut' | 'abandonedTool'>,
  label: string,
  error: unknown,
): RunEnd {
  const end = (status: 'cancelled' | 'failed', message: string) =>
    ({ type: 'complete', runId: run.request.runId, status, message }) as const
  if (run.timedOut) {
    return end(
      'failed',
      `${label} stopped responding for 10 minutes, so this request was paused. Completed edits are kept. Review the timeline before continuing.`,
    )
  }
  if (run.stopReason === 'provider-tool') {
    const title = run.abandonedTool && getCapabilityInfo(run.abandonedTool)?.title
    return end(
      'failed',
      `${label} stopped waiting for ${title ? `"${title}"` : 'an editor tool'}, so the request ended. Completed edits are kept; check that step, then send a follow-up to continue.`,
    )
  }
  if (run.stopReason) return end('cancelled', STOPPED)
  if (run.scope.signal.aborted) {
    return end(
      'cancelled',
      'The project closed or its editing context changed, so the agent stopped. Completed edits are kept.',
    )
  }
  if (run.signal.aborted) return end('cancelled', STOPPED)
  const message = error instanceof Error ? error.message.slice(0, 500) : ''
  return end('failed', message || 'The agent could not complete this request.')
}
