import { effectOf } from '@quobrix/agent-core/tools/names'
import { layersNamedIn } from '@/executor/core/call-ids'
import type { ConversationState } from './conversation-store'

/** The clips that the edits in execution name; null while none runs or a card waits for the person. */
export function clipsUnderEdit(
  { entries, phase }: Pick<ConversationState, 'entries' | 'phase'>,
  pendingCalls: ReadonlySet<string>,
): string[] | null {
  const edits = entries.flatMap((entry) =>
    entry.kind === 'tool' && pendingCalls.has(entry.call.callId) && effectOf(entry.call.tool) === 'edit'
      ? entry.call
      : [],
  )
  return edits.length > 0 && phase !== 'approval' && phase !== 'stopping'
    ? layersNamedIn(edits.map(({ args }) => args)).map(({ id }) => id)
    : null
}
