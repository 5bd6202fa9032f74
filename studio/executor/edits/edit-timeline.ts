import type { EditBatch } from '@quobrix/agent-core/operations/timeline'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { TopLevelSequencesStore } from '@/document/core/navigation-store'
import type { HandlerContext, ToolPlan } from '../records'
import { planOperationBatch } from './operation-batch'
import { sequenceOutcome } from './sequence-operations'

export async function editTimeline(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { summary, operations } = call.args as EditBatch
  const { topLevelSequenceIds } = TopLevelSequencesStore.getState()
  return planOperationBatch(call, context, {
    summary,
    operations,
    closing:
      'Only this project’s timelines change, as one Undo step. No media file, upload or paid work is involved.',
    finish: (result, { notes }) => sequenceOutcome(result, topLevelSequenceIds, notes),
  })
}
