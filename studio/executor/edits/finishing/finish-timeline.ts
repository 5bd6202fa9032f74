/*
 * Turns a finishing call into a plan by handing its operations to the shared batch planner, and
 * adds only the wording: notices, summary and closing text.
 */
import type { FinishingBatch } from '@quobrix/agent-core/operations/finishing'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { HandlerContext, ToolPlan } from '../../records'
import { otherClipsWithCue } from '../caption-operations'
import { planOperationBatch } from '../operation-batch'

export async function finishTimeline(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { summary, operations } = call.args as FinishingBatch
  return planOperationBatch(call, context, {
    summary,
    operations,
    // Cues can be shared, so a caption edit may change clips that the call never names; these are
    // listed for the user. Other operations give no notice.
    notices: () =>
      operations.flatMap((operation) => {
        if (operation.type !== 'caption_edit') return []
        const others = otherClipsWithCue(operation.itemId, operation.cueId)
        if (others.length === 0) return []
        return `Shared caption correction also affects clips: ${others.join(', ')}. Footage is not cut or retimed.`
      }),
    // The summary's own full stop is dropped before joining, so "Finish." with one note does not
    // end up with two.
    summarize: ({ notes }) =>
      notes.length > 0 ? `${[summary.replace(/\.$/, ''), ...notes].join('. ')}.` : summary,
    closing:
      'Changes native layer properties only. Existing animation is retained and may override static values. Audio processing follows existing linked/embedded routing; ducking changes the mix on the named target tracks. No source files, uploads, paid work, save or motion-graphic authoring. One undo step.',
  })
}
