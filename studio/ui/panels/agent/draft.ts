import { createRef } from 'react'
import { newReason } from '@/base/text-error'
import type { AgentConversationStore } from '@/conversation/session/conversation-store'
import { joinTexts, MAX_PROMPT } from '@/conversation/session/prompt'
import { joinDraft, splitDraft } from '@/creation/home/prompt-chips'

/** Where the editor's next message is written, while its assistant is shown. */
export const editorRequestField = createRef<HTMLTextAreaElement>()

/** Begins the next message with these words; what is already written follows them. */
export function beginDraft(store: AgentConversationStore, words: string, gap = ''): void {
  store.setState(({ draft }) => ({
    draft: draft.startsWith(words) ? draft : [words, draft].filter(Boolean).join(gap),
  }))
}

/** False while another request runs or starts, and when the draft gets too long. */
export function addToDraft(store: AgentConversationStore, text: string): boolean {
  const { phase, historyBusy, pendingStart } = store.getState()
  return phase === 'idle' && !historyBusy && !pendingStart && appendToDraft(store, text)
}

/** Puts a piece of text below what is written, above the chips; false when the draft gets too long. */
export function appendToDraft(store: AgentConversationStore, text: string): boolean {
  if (!text.trim()) return false
  const { written, chipLines } = splitDraft(store.getState().draft)
  const draft = joinDraft(joinTexts([written.trimEnd(), text.trim()]), chipLines)
  if (draft.length > MAX_PROMPT) {
    store.setState({ error: newReason('errors.contextTooLong') })
    return false
  }
  store.setState({ draft, consent: null, error: null })
  return true
}
