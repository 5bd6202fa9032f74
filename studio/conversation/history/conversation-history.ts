/*
 * Appends a finished step to a project's conversation when no run of the agent is there to record
 * it. If the project's session is open and its executor not aborted, the entry goes into the live
 * store; otherwise the conversation used last is read from its file, extended and written back.
 */
import { newId } from '@/base/ids'
import { withWorkspaceLock } from '@/storage/workspace/workspace-files'
import type { KeptStep } from '../records'
import { AgentSessionStore } from '../session/agent-session-store'
import { UNTITLED_CONVERSATION } from '../session/conversation-store'
import { readConversations, writeConversation } from './conversation-files'
import { MAX_ENTRIES, type SavedConversation } from './saved-conversations'

/** Tells a project's conversation, open or not, of a result that landed by itself. */
export async function addConversationEntry(
  projectId: string,
  {
    text,
    tool,
    changedItemIds = [],
    assetIds,
  }: { text: string; tool?: string; changedItemIds?: string[]; assetIds?: string[] },
): Promise<void> {
  const entry: KeptStep = {
    id: newId(),
    kind: 'history',
    title: text,
    status: 'success',
    summary: text,
    changedItemIds,
    ...(tool && { tool }),
    ...(assetIds && { assetIds }),
    finishedAt: Date.now(),
  }
  // Read at the moment of the call, as the session may have changed since the work began.
  const { session } = AgentSessionStore.getState()
  if (session?.executor.scope.projectId === projectId && !session.executor.signal.aborted) {
    const { store } = session.conversation
    store.setState(({ entries }) => ({ entries: [...entries, entry].slice(-MAX_ENTRIES) }))
    return
  }
  // Reading and writing belong under one lock: two results that land together would otherwise both
  // extend the same old entries, and the later write would lose the other's.
  await withWorkspaceLock(`conversations:${projectId}`, async () => {
    // The list begins with the conversation used last; an empty list gives a new one.
    const [latest = emptyConversation(projectId)] = await readConversations(projectId)
    // With 240 entries there already, the oldest goes.
    const entries = [...latest.entries, entry].slice(-MAX_ENTRIES)
    await writeConversation({ ...latest, entries, updatedAt: Date.now() })
  })
}

function emptyConversation(projectId: string): SavedConversation {
  const now = Date.now()
  return {
    version: 1,
    id: newId(),
    projectId,
    title: UNTITLED_CONVERSATION,
    createdAt: now,
    updatedAt: now,
    interrupted: false,
    draft: '',
    providerId: null,
    modelId: null,
    effort: null,
    entries: [],
  }
}
