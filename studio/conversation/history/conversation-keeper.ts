/*
 * Follows a conversation store and writes it to its file, while unsent text goes to the project's
 * drafts at once. Most changes wait for a shared timer; the start or end of a request saves
 * immediately. Writes are chained on one promise, so an older state never lands after a newer one,
 * and a flush brings a waiting save forward.
 */
import { createLogger } from '@/base/logger'
import { registerSessionSaver } from '@/storage/session-switch'
import { draftsOf } from '../drafts'
import {
  type AgentConversationStore,
  type ConversationState,
  writtenText,
} from '../session/conversation-store'
import { writeConversation } from './conversation-files'
import { keepEntry, type SavedConversation } from './saved-conversations'

/**
 * Later changes do not restart the timer, so a long stream of them is still saved about once a
 * second.
 */
const SAVE_DELAY_MS = 1000

/**
 * Compared by identity: a change that leaves all of these as they were starts no save.
 */
const KEPT_FIELDS = [
  'conversationId',
  'conversationTitle',
  'entries',
  'draft',
  'laterDraft',
  'phase',
  'providerId',
  'selectedModelId',
  'selectedReasoningEffort',
] as const satisfies readonly (keyof ConversationState)[]

const log = createLogger('Conversations')

/** Writes the conversation to the project a little after each change, until the answer is called. */
export function keepConversation(
  projectId: string,
  store: AgentConversationStore,
  onDisk: () => Promise<void>,
): () => void {
  // Undefined means that no save is waiting; `flush` goes by this.
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastWrite: Promise<void> = Promise.resolve()

  const save = (state = store.getState()) => {
    clearTimeout(timer)
    timer = undefined
    // What only a terminal did is no conversation.
    if (!state.entries.some(({ kind }) => kind === 'message')) return lastWrite
    // The state is copied before earlier writes are awaited, so this write holds what was true
    // when it was asked for.
    const saved = savedForm(projectId, state)
    // The catch ends each link resolved, so one failed write does not keep the next ones from
    // running.
    lastWrite = lastWrite
      .then(onDisk)
      .then(() => writeConversation(saved))
      .catch((error) => log.warn('A conversation could not be saved', error))
    return lastWrite
  }
  // With no timer waiting, the caller still gets the write under way to wait for.
  const flush = () => (timer === undefined ? lastWrite : save())

  const unregister = registerSessionSaver({ flush })
  const unsubscribe = store.subscribe((state, previous) => {
    const { conversationId } = state
    const text = writtenText(state)
    if (text !== writtenText(previous) || conversationId !== previous.conversationId) {
      draftsOf(projectId).setState({ message: text ? { conversationId, text, at: Date.now() } : null })
    }
    if (KEPT_FIELDS.every((field) => state[field] === previous[field])) return
    // The timer would read the store when it fires and find the new conversation there, so the
    // last changes of the former one are written now.
    if (timer !== undefined && state.conversationId !== previous.conversationId) void save(previous)
    // After a crash the next start tells that a request was cut off.
    if ((state.phase === 'idle') !== (previous.phase === 'idle')) void save()
    else timer ??= setTimeout(save, SAVE_DELAY_MS)
  })
  // Unsubscribing comes first, so no change can start another timer after the last flush.
  return () => {
    unsubscribe()
    unregister()
    void flush()
  }
}

function savedForm(projectId: string, state: ConversationState): SavedConversation {
  return {
    version: 1,
    id: state.conversationId,
    projectId,
    title: state.conversationTitle,
    createdAt: state.conversationCreatedAt,
    updatedAt: Date.now(),
    interrupted: state.phase !== 'idle',
    draft: writtenText(state),
    providerId: state.providerId,
    modelId: state.selectedModelId,
    effort: state.selectedReasoningEffort,
    entries: state.entries.map(keepEntry),
  }
}
