/*
 * Loads a project's saved conversations into the given store and records a failed read there
 * instead of throwing it.
 */
import { createLogger } from '@/base/logger'
import { newReason } from '@/base/text-error'
import { readConversations } from '@/conversation/history/conversation-files'
import type { AgentConversationStore } from '@/conversation/session/conversation-store'

const log = createLogger('Conversations')

/** Reads the project's conversations again. */
export async function refreshSavedConversations(
  store: AgentConversationStore,
  projectId: string,
): Promise<void> {
  try {
    const savedConversations = await readConversations(projectId)
    store.setState({ savedConversations, historyError: null })
  } catch (error) {
    log.warn('The list of conversations could not be read', error)
    // The list from the last good read stays in the store beside the error, and the next good read
    // clears the error.
    store.setState({ historyError: newReason('errors.agentHistory') })
  }
}
