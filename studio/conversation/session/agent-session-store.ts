import type { AgentScope } from '@quobrix/agent-core/records'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { createStore } from '@/base/store'
import type { AgentSessionController } from './agent-session-controller'
import type { AgentConversationStore } from './conversation-store'

export interface EditorAgentSession {
  executor: {
    /** Aborts when the editor leaves the project, account or workspace. */
    signal: AbortSignal
    scope: AgentScope
    /** Of the document; none once the session has ended. */
    revision(): number | undefined
    subscribeRevision(listener: (revision: number) => void): () => void
  }
  conversation: {
    store: AgentConversationStore
    controller: AgentSessionController
  }
}

interface AgentSessionState {
  /** Of the open project. */
  session: EditorAgentSession | null
  error: Reason | null
  /** Grows when the person asks to open the assistant once more. */
  revision: number
  setSession(session: EditorAgentSession | null): void
  retry(): void
}

export const AgentSessionStore = createStore<AgentSessionState>((set) => ({
  session: null,
  error: null,
  revision: 0,
  setSession: (session) => set({ session, error: null }),
  retry: () => set(({ revision }) => ({ error: null, revision: revision + 1 })),
}))
