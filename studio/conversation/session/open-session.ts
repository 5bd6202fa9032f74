/*
 * Opens the conversation of one project and ties its pieces together: a store for the state, a
 * controller that acts on it, and the executor, whose scope says which project it is. Both ways to
 * open, for a project that is open and for one still being prepared, end in openSession. The last
 * conversation comes back in the background while the session can already be used, so the restore
 * has to respect what the person typed meanwhile. The session lasts until the executor's signal
 * aborts, which takes down its subscriptions and detaches the command line.
 */
import type { AgentScope } from '@quobrix/agent-core/records'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { catchUpCover, saveTimeline } from '@/document/load/save-timeline'
import { EditorExecutor } from '@/executor/core/editor-executor'
import { draftsOf } from '../drafts'
import { readConversations } from '../history/conversation-files'
import { keepConversation } from '../history/conversation-keeper'
import type { SavedAgentRequest } from '../records'
import { readAgentChoice } from './agent-choice'
import { AgentSessionController, type SessionControllerOptions } from './agent-session-controller'
import { AgentSessionStore, type EditorAgentSession } from './agent-session-store'
import { approvalModeOf } from './approval-rules'
import { type AgentBridgeClient, createAgentBridgeClient } from './bridge-client'
import { createConversationStore } from './conversation-store'
import { publishPlannerPort } from './planner-session'
import { takeBackAnswers } from './typed-answers'

interface OpenedSession {
  session: EditorAgentSession
  /** Settles when the project's last conversation is back. */
  restored: Promise<void>
}

/** Of the project that the command line reaches. */
let attachedEpoch: string | undefined

const log = createLogger('AgentSession')

/** The session of the open project. */
export function createEditorAgentSession(
  client: AgentBridgeClient,
  options: Pick<SessionControllerOptions, 'checkpoint' | 'onDisk'> = {},
): EditorAgentSession {
  // The restore goes on by itself; the caller gets the session without a way to wait for it.
  return openSession(client, new EditorExecutor(), options).session
}

/** A session while the project is still being opened behind home; it takes its place in the store at once. */
export function openLaunchAgentSession({
  projectId,
  prepared,
  onDisk,
  fresh,
}: {
  projectId: string
  prepared: Promise<void>
  /**
   * Reaches both the controller and the keeper of the conversation through the options of
   * openSession.
   */
  onDisk: Promise<void>
  /** The project was just made: it has no conversation. */
  fresh: boolean
}): { restored: Promise<void>; conversation: EditorAgentSession['conversation'] } {
  const client = createAgentBridgeClient()
  // Thrown before an executor is made, so there is nothing to dispose of.
  if (!client) throw new TextError(newReason('errors.desktopAgents'))
  const { session, restored } = openSession(
    client,
    new EditorExecutor(projectId),
    { ready: () => prepared, onDisk: () => onDisk },
    fresh,
  )
  AgentSessionStore.getState().setSession(session)
  return { restored, conversation: session.conversation }
}

/** Puts a request of home into a conversation and sends it. */
export function restoreAgentRequest(
  { store, controller }: EditorAgentSession['conversation'],
  { prompt, providers, providerId, modelId, effort, runMode, context, consent = false }: SavedAgentRequest,
): void {
  // Providers that were already discovered here win over those saved with the request. The clone
  // keeps the store from sharing objects with the request.
  if (store.getState().discovery !== 'ready' && providers) {
    store.setState({ providers: structuredClone(providers), discovery: 'ready' })
  }
  // ProviderChoice.choose clears the model and the effort when the agent changes, so the model has
  // to come second.
  if (providerId) {
    controller.choose(providerId)
    controller.selectModel(modelId ?? null, effort ?? null)
  }
  // For this request alone: the person chose it on the home screen.
  if (runMode) store.setState({ runMode, approvalMode: approvalModeOf(runMode) })
  // Without consent the prompt also stands in the draft; with it, the draft is left alone.
  store.setState({ requestContext: context ?? null, ...(!consent && { draft: prompt }) })
  controller.submit(prompt, { consent })
}

function openSession(
  connection: AgentBridgeClient,
  executor: EditorExecutor,
  options: Partial<SessionControllerOptions>,
  fresh = false,
): OpenedSession {
  // The callers create the executor inline and keep no reference to it, so it has to be disposed
  // of here when there is no project.
  const scope = executor.current?.scope
  if (!scope) {
    executor.dispose()
    throw new TextError(newReason('errors.projectNotOpen'))
  }
  const { projectId } = scope
  const { runMode } = readAgentChoice()
  const store = createConversationStore()
  // The approval mode is derived from the run mode, so the two are set together.
  store.setState({ runMode, approvalMode: approvalModeOf(runMode) })
  const controller = new AgentSessionController({
    store,
    connection,
    executor,
    // Only a default: the options are spread after it, and a checkpoint of the caller replaces it.
    checkpoint: () => saveTimeline(projectId, { skipThumbnail: true }),
    ...options,
  })
  const onDisk = options.onDisk ?? (() => Promise.resolve())
  const removals = [
    publishPlannerPort(projectId, store, controller),
    keepConversation(projectId, store, onDisk),
    store.subscribe(({ phase }, previous) => {
      // The store reports many kinds of change; this lets through only the step from a busy phase
      // to idle, when a run has ended.
      if (phase !== 'idle' || previous.phase === 'idle') return
      takeBackAnswers(projectId, store)
      void catchUpCover(projectId)
    }),
  ]
  attach(connection, scope)
  executor.signal.addEventListener('abort', () => {
    for (const remove of removals) remove()
    // The next project may be attached by now.
    if (attachedEpoch === scope.epoch) attach(connection, null)
  })
  void controller.refresh()
  const restored = fresh ? Promise.resolve() : restoreLastConversation(projectId, controller, store)
  return {
    session: {
      executor: {
        signal: executor.signal,
        scope,
        // A function, so that each call reads the revision of that moment; undefined when the
        // executor has no current project.
        revision: () => executor.current?.revision,
        subscribeRevision: (listener) => executor.subscribeRevision(listener),
      },
      conversation: { store, controller },
    },
    restored,
  }
}

async function restoreLastConversation(
  projectId: string,
  controller: AgentSessionController,
  store: EditorAgentSession['conversation']['store'],
): Promise<void> {
  // What is typed from now on takes its place.
  const { message } = draftsOf(projectId).getState()
  // While historyBusy is set, the planner's port reports the agent as not ready.
  store.setState({ historyStatus: 'loading', historyBusy: true })
  try {
    const savedConversations = await readConversations(projectId)
    store.setState({ savedConversations })
    const [latest] = savedConversations
    // Read after the wait, not before it, to see what was typed or sent while the files were
    // loading.
    const { entries, draft, laterDraft, pendingStart } = store.getState()
    // The kept draft belongs to a conversation that is not among the saved ones, so no saved
    // conversation could bring it back.
    const isFirstMessage = message && !savedConversations.some(({ id }) => id === message.conversationId)
    // The person may have begun to write, or even sent it.
    if (entries.length === 0 && isFirstMessage) store.setState({ draft: draft || message.text })
    else if (entries.length === 0 && latest) {
      // The later text wins. With a conversation saved at 100, a draft typed at 120 replaces the
      // saved one, and a draft from 90 does not. Text typed since the opening goes before both.
      const isNewer = message?.conversationId === latest.id && message.at > latest.updatedAt
      controller.restore({ ...latest, draft: draft || (isNewer ? message.text : latest.draft) })
      // Both were read before the restore and are set again after it, so they keep their values
      // whatever the restore does to them.
      store.setState({ laterDraft, pendingStart })
    }
  } catch (error) {
    log.warn('Earlier conversations could not be read', error)
    store.setState({ historyError: newReason('errors.agentHistory') })
  }
  takeBackAnswers(projectId, store)
  // Reached after a failed read as well: the person can go on, and historyError tells what
  // happened.
  store.setState({ historyStatus: 'ready', historyBusy: false, historyChecked: true })
}

function attach(connection: AgentBridgeClient, scope: AgentScope | null): void {
  // Set before the connection answers, so that an older session ending in the meantime already
  // sees that another project took over. A failed attach is logged and the session goes on without
  // the command line.
  attachedEpoch = scope?.epoch
  connection.attach(scope).catch((error) => log.warn('The command line cannot reach this project', error))
}
