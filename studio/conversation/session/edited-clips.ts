import type { CapabilityCall } from '@quobrix/agent-core/records'
import { effectOf } from '@quobrix/agent-core/tools/names'
import { ItemsStore } from '@/document/core/items-store'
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
  return edits.length > 0 && phase !== 'approval' && phase !== 'stopping' ? namedClips(edits) : null
}

/** Ids of the open timeline that stand anywhere in the arguments. */
function namedClips(calls: readonly CapabilityCall[]): string[] {
  const { itemById } = ItemsStore.getState()
  const found = new Set<string>()
  JSON.stringify(
    calls.map(({ args }) => args),
    (_, value: unknown) => {
      if (typeof value === 'string' && itemById.get(value)) found.add(value)
      return value
    },
  )
  return [...found]
}
