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

/** Puts a piece of text below the draft; false while another request runs or starts, and when it gets too long. */
export function addToDraft(store: AgentConversationStore, text: string): boolean {
  const { phase, historyBusy, pendingStart, draft: before } = store.getState()
  if (phase !== 'idle' || historyBusy || pendingStart || !text.trim()) return false
  const { written, chipLines } = splitDraft(before)
  const draft = joinDraft(joinTexts([written.trimEnd(), text.trim()]), chipLines)
  if (draft.length > MAX_PROMPT) {
    store.setState({ error: newReason('errors.contextTooLong') })
    return false
  }
  store.setState({ draft, consent: null, error: null })
  return true
}
