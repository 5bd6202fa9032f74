/*
 * Keeps one agent session in step with the project being worked on. The opener puts a session into
 * AgentSessionStore once the project is ready; the provider passes it on through context only
 * while it is live, and drops it when the project changes or its executor is aborted. The opener
 * acts only when the context has no session, so it belongs inside the provider. While the
 * conversation is busy, a leave blocker is held.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { createContext, type ReactNode, useContext, useEffect, useSyncExternalStore } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { createLogger } from '@/base/logger'
import { newReason } from '@/base/text-error'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { AgentSessionStore, type EditorAgentSession } from '@/conversation/session/agent-session-store'
import type { ConversationState } from '@/conversation/session/conversation-store'
import { withEditorTexts } from '@/locales/runtime'
import { registerLeaveBlocker } from '../home/leave-blockers'
import { EditorStage } from '../home/project-launch'
import { EditorReadiness } from './readiness'

interface AgentSessionAccess {
  session: EditorAgentSession | null
  error: Reason | null
  retry(): void
}

const log = createLogger('AgentSession')

/**
 * What readers get outside a provider: no session, and a retry that does nothing.
 */
const AgentSessionContext = createContext<AgentSessionAccess>({ session: null, error: null, retry: () => {} })

/** The agent's session of the open project, or of the one that is made ready behind home. */
export function useEditorAgentSession(): AgentSessionAccess {
  return useContext(AgentSessionContext)
}

/** `idle` also without a session. */
export function useAgentPhase(): ConversationState['phase'] {
  const store = useEditorAgentSession().session?.conversation.store
  return useSyncExternalStore(
    (listener) => store?.subscribe(listener) ?? (() => {}),
    () => store?.getState().phase ?? 'idle',
  )
}

export function EditorAgentSessionProvider({ children }: { children: ReactNode }) {
  const stagedId = useStore(EditorStage, (state) => state.projectId)
  const openId = useStore(EditorReadiness, (state) => state.projectId)
  const { session, error, retry, setSession } = useStore(AgentSessionStore, (state) => state)
  // A staged project goes before the open one.
  const projectId = stagedId ?? openId
  // Judged during the render as well, because the effect below runs only afterwards and the
  // children would see the former project's session until then.
  const live = session && isLive(session, projectId) ? session : null

  useEffect(() => {
    if (!session) return
    const drop = () => {
      // A newer session may have taken its place by now and must stay.
      if (AgentSessionStore.getState().session === session) setSession(null)
    }
    // Also catches a signal that is already aborted, for which no abort event would come any more.
    if (!isLive(session, projectId)) return drop()
    session.executor.signal.addEventListener('abort', drop)
    return () => session.executor.signal.removeEventListener('abort', drop)
  }, [session, projectId, setSession])

  // The cleanup lifts the blocker as soon as the session is no longer live.
  useEffect(() => (live ? blockLeavingWhileBusy(live) : undefined), [live])

  return <AgentSessionContext value={{ session: live, error, retry }}>{children}</AgentSessionContext>
}

/** Opens the session once the project can be worked on; a retry tries again. Draws nothing. */
export function AssistantSessionOpener({ projectId }: { projectId: string }) {
  const { session } = useEditorAgentSession()
  const revision = useStore(AgentSessionStore, (state) => state.revision)
  const isReady = useStore(EditorReadiness, (state) => state.ready && state.projectId === projectId)
  // Without a desktop bridge that has agents, no session is ever due.
  const isDue = isReady && session === null && getDesktopBridge()?.agents !== undefined

  // biome-ignore lint/correctness/useExhaustiveDependencies: each revision is a new try.
  useEffect(() => {
    if (!isDue) return
    let isLeft = false
    // Passed as a function, so that it is asked after the modules have loaded and not before.
    openSession(() => isLeft || hasLiveSession(projectId)).catch((error: unknown) => {
      log.error('The assistant could not open', error)
      // Once the project is left the failure is only logged, or it would show up as the error of
      // the next one.
      if (!isLeft) AgentSessionStore.setState({ session: null, error: newReason('errors.assistantClosed') })
    })
    return () => {
      // The imports cannot be called off, so the flag keeps their result from being used.
      isLeft = true
    }
  }, [isDue, projectId, revision])
  return null
}

async function openSession(isSuperseded: () => boolean): Promise<void> {
  const [{ createEditorAgentSession }, { createAgentBridgeClient }] = await Promise.all([
    withEditorTexts(import('@/conversation/session/open-session')),
    import('@/conversation/session/bridge-client'),
  ])
  const client = createAgentBridgeClient()
  // Much can change during the wait above: the project may be left, or another try may have set a
  // live session.
  if (client && !isSuperseded()) AgentSessionStore.getState().setSession(createEditorAgentSession(client))
}

function hasLiveSession(projectId: string): boolean {
  // Asks the store itself, since the value from the last render may be old by then.
  const { session } = AgentSessionStore.getState()
  return session !== null && isLive(session, projectId)
}

function isLive({ executor }: EditorAgentSession, projectId: string | null): boolean {
  return !executor.signal.aborted && executor.scope.projectId === projectId
}

function blockLeavingWhileBusy({ conversation: { store } }: EditorAgentSession): () => void {
  let unblock: (() => void) | null = null
  const follow = () => {
    const isBusy = store.getState().phase !== 'idle'
    if (isBusy) {
      // `??=` registers only when nothing is held, so going from one busy phase to another keeps a
      // single blocker.
      unblock ??= registerLeaveBlocker({
        id: 'assistant',
        title: translate('projectTabs.leave.assistant.title'),
        description: translate('projectTabs.leave.assistant.description'),
      })
    } else {
      unblock?.()
      unblock = null
    }
  }
  // A subscription tells only of later changes; a session that is busy already needs this first
  // look.
  follow()
  const unsubscribe = store.subscribe(follow)
  return () => {
    // Unsubscribes first, so that no late change can register a new blocker.
    unsubscribe()
    unblock?.()
  }
}
