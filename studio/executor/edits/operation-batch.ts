import type { CapabilityCall } from '@quobrix/agent-core/records'
import { runAgentEdit } from '../core/edit-transaction'
import type { HandlerContext, ToolPlan, ToolResult } from '../records'
import { operationFamily, workingCanvas } from './families'
import type { BatchOperation, BatchOutcome } from './operation-family'
import { atOperation } from './refusals'

interface OperationBatch {
  summary: string
  operations: readonly BatchOperation[]
  /** The detail lines that come after those of the operations; asked for once these are checked. */
  closingLines(): readonly string[]
  /** Last touches on the receipt, once the edit stands. */
  finish?(result: ToolResult, outcome: BatchOutcome): ToolResult
}

/** All operations or none, in order, as one undo step. */
export async function planOperationBatch(
  { callId, scope }: CapabilityCall,
  context: HandlerContext,
  { summary, operations, closingLines, finish }: OperationBatch,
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
  context.assertCurrent()
  if (steps.some(({ family }) => family.prepare)) checkAll()
  return {
    summary,
    details: [...steps.map(({ operation, family }) => family.describe(operation)), ...closingLines()],
    commit() {
      context.assertCurrent()
      const outcome: BatchOutcome = { notes: [], data: {} }
      const result = runAgentEdit(callId, summary, () => {
        for (const [index, { operation, family }] of steps.entries()) {
          atOperation(index, () => {
            family.check(operation, index, canvas)
            family.apply(operation, canvas, outcome)
          })
        }
        return { operations: steps.length, ...outcome.data }
      })
      return finish ? finish(result, outcome) : result
    },
  }
}
