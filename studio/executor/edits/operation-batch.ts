import type { CapabilityCall } from '@quobrix/agent-core/records'
import { runAgentEdit } from '../core/edit-transaction'
import { fact } from '../core/facts'
import type { HandlerContext, ToolPlan, ToolResult } from '../records'
import { operationFamily, workingCanvas } from './families'
import { type BatchOperation, type BatchOutcome, emptyOutcome } from './operation-family'
import { atOperation } from './refusals'

interface OperationBatch {
  summary: string
  operations: readonly BatchOperation[]
  /** Also changes what the person changed by hand. */
  override?: boolean
  /** What has to be waited for, once all operations were checked. */
  prepare?(): Promise<void>
  /** Further detail lines for whoever approves the batch; asked for once all is prepared. */
  notices?(): readonly string[]
  /** The last detail line: what the batch leaves alone. */
  closing: string
  /** What the receipt tells of all operations together. */
  tell?(outcome: BatchOutcome): object
  /** The receipt's sentence, where the summary alone says too little. */
  summarize?(outcome: BatchOutcome): string
  /** Last touches on the receipt, once the edit stands. */
  finish?(result: ToolResult, outcome: BatchOutcome): ToolResult
}

/** All operations or none, in order, as one undo step. */
export async function planOperationBatch(
  { callId, scope }: CapabilityCall,
  context: HandlerContext,
  { summary, operations, override = false, closing, ...batch }: OperationBatch,
): Promise<ToolPlan> {
  const steps = operations.map((operation) => ({ operation, family: operationFamily(operation.type) }))
  const canvas = workingCanvas(scope.compositionId)
  const checkAll = () => {
    for (const [index, { operation, family }] of steps.entries()) {
      atOperation(index, () => family.check(operation, index, canvas))
    }
  }
  checkAll()
  for (const { operation, family } of steps) await family.prepare?.(operation, context)
  await batch.prepare?.()
  context.assertCurrent()
  if (steps.some(({ family }) => family.prepare)) checkAll()
  return {
    summary,
    details: [
      ...steps.map(({ operation, family }) => family.describe(operation)),
      ...(batch.notices?.() ?? []),
      ...(override ? [fact('override', 'Overrides changes you made to these layers in the editor.')] : []),
      closing,
    ],
    commit() {
      const outcome = emptyOutcome()
      const write = () => {
        for (const [index, { operation, family }] of steps.entries()) {
          atOperation(index, () => {
            family.check(operation, index, canvas)
            family.apply(operation, canvas, outcome)
          })
        }
        return batch.tell?.(outcome) ?? { operations: steps.length }
      }
      const summarize = () => batch.summarize?.(outcome)
      const result = runAgentEdit(callId, summary, write, summarize, { allowOverride: override })
      return batch.finish?.(result, outcome) ?? result
    },
  }
}
