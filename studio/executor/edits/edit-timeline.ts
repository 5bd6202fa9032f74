/*
 * Plans a batch of timeline operations and adds to its result what became of the transitions. The
 * transition ids are read while the plan is made, and finish compares them with the stores as they
 * stand when it runs. New transitions go into the result's data, lost ones into the notes for
 * sequenceOutcome.
 */
import type { EditBatch } from '@quobrix/agent-core/operations/timeline'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { counted } from '@quobrix/agent-core/wording/counted'
import { allCompositions } from '@/document/compositions/compositions'
import { TopLevelSequencesStore } from '@/document/core/navigation-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { HandlerContext, ToolPlan, ToolResult } from '../records'
import { planOperationBatch } from './operation-batch'
import { sequenceOutcome } from './sequence-operations'

export async function editTimeline(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { summary, operations } = call.args as EditBatch
  const { topLevelSequenceIds } = TopLevelSequencesStore.getState()
  // Must be read before the batch is planned: read inside finish, the list would match the store
  // and no transition would count as new or lost.
  const before = TransitionsStore.getState().transitions.map(({ id }) => id)
  return planOperationBatch(call, context, {
    summary,
    operations,
    closing:
      'Only this project’s timelines change, as one Undo step. No media file, upload or paid work is involved.',
    finish: (result, { notes }) =>
      sequenceOutcome(withNewTransitions(result, before), topLevelSequenceIds, [
        ...notes,
        ...tellLostTransitions(before),
      ]),
  })
}

/** Names the transitions that came along, so that later calls can change them. */
function withNewTransitions(result: ToolResult, idsBefore: readonly string[]): ToolResult {
  const transitions = TransitionsStore.getState()
    .transitions.filter(({ id }) => !idsBefore.includes(id))
    .map(({ id, leftClipId, rightClipId }) => ({
      transitionId: id,
      leftItemId: leftClipId,
      rightItemId: rightClipId,
    }))
  // With nothing new the same result object goes on; otherwise the existing data fields are kept
  // and transitions is laid over them.
  return transitions.length > 0 ? { ...result, data: { ...(result.data as object), transitions } } : result
}

function tellLostTransitions(idsBefore: readonly string[]): string[] {
  const { transitions } = TransitionsStore.getState()
  // Compositions are searched too, so a transition that moved into one is not reported as removed.
  // With t1, t2 and t3 before, t1 still in the store and t2 in a composition, one is lost.
  const present = [transitions, ...allCompositions().map((composition) => composition.transitions ?? [])]
  const left = new Set(present.flat().map(({ id }) => id))
  const lost = idsBefore.filter((id) => !left.has(id)).length
  return lost === 0 ? [] : [`This removed ${counted(lost, 'transition')} whose clips no longer meet`]
}
