import { commandCall, findCommand } from '@quobrix/agent-core/commands/catalogue'
import type { CapabilityCall, ToolEffect, ToolReceipt } from '@quobrix/agent-core/records'
import { newId } from '@/base/ids'
import { reasonOf, TextError } from '@/base/text-error'
import { EditorExecutor } from './editor-executor'
import { AgentRunExecutor } from './run-executor'

/** What a run that the person starts may use. */
export const ALL_PERMISSIONS: ToolEffect[] = [
  'read',
  'navigate',
  'edit',
  'service',
  'visual',
  'delivery',
  'asset',
]

/** A tool refused what the person asked for by hand; the message is the receipt's summary. */
export class HandCommandRefusal extends TextError {
  override name = 'HandCommandRefusal'

  constructor(
    readonly receipt: ToolReceipt,
    cause: unknown,
  ) {
    super({ ...reasonOf(cause), message: receipt.summary }, { cause })
  }

  /** What keeps the tool from going further; undefined for most refusals. */
  get blocked(): unknown {
    return (this.receipt.data as { blocked?: unknown } | undefined)?.blocked
  }
}

/** Runs a `quobrix` command for a panel. Pressing its button was the approval, of paid services too. */
export async function runHandCommand(
  commandLine: string,
  args: Record<string, unknown> = {},
): Promise<ToolReceipt> {
  const found = findCommand(commandLine.split(' '))
  if (!found || found.rest.length > 0) throw new Error(`No quobrix command ${commandLine}`)
  const executor = new EditorExecutor()
  try {
    const { current, signal } = executor
    if (!current) throw new Error('No project is open.')
    const { scope } = current
    const runId = newId()
    let failure: unknown
    const run = new AgentRunExecutor({
      executor,
      authority: { runId, scope, permissions: ALL_PERMISSIONS, signal },
      approve: async () => true,
      onFailure(error) {
        failure = error
      },
    })
    const call = { version: 1, runId, callId: newId(), scope, ...commandCall(found.command, args) }
    const receipt = await run.dispatch(call as CapabilityCall)
    if (receipt.status !== 'success' && receipt.status !== 'no-op')
      throw new HandCommandRefusal(receipt, failure)
    return receipt
  } finally {
    executor.dispose()
  }
}

const MAX_KEPT_RECEIPTS = 12
const handReceipts = new Map<string, ToolReceipt[]>()

/** Keeps what the person ran by hand for the agent's next request. */
export function recordHandReceipt(projectId: string, receipt: ToolReceipt): void {
  const kept = handReceipts.get(projectId) ?? []
  handReceipts.set(projectId, [...kept, receipt].slice(-MAX_KEPT_RECEIPTS))
}

export function takeHandReceipts(projectId: string): ToolReceipt[] {
  const receipts = handReceipts.get(projectId) ?? []
  handReceipts.delete(projectId)
  return receipts
}
