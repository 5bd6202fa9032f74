/*
 * Passes the panel's conversation down through React context, and useConversationState subscribes
 * a component to one selected value of its store.
 */
import { createContext, useContext } from 'react'
import { useStore } from '@/base/use-store'
import type { EditorAgentSession } from '@/conversation/session/agent-session-store'
import type { ConversationState } from '@/conversation/session/conversation-store'

export type Conversation = EditorAgentSession['conversation']

interface PanelConversation extends Conversation {
  projectId: string
  /** Puts the text cursor into the next message. */
  focusRequest(): void
}

export const ConversationContext = createContext<PanelConversation | null>(null)

/** The conversation that the panel shows. */
export function useConversation(): PanelConversation {
  // Has to be called below a provider: the context defaults to null, and the exclamation mark only
  // quiets the type checker.
  return useContext(ConversationContext)!
}

export function useConversationState<Value>(select: (state: ConversationState) => Value): Value {
  return useStore(useConversation().store, select)
}
