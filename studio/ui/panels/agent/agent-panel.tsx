/*
 * Shows the conversation with the agent for the editor, the planner and the home screen. Until a
 * session exists the panel reports that it is opening, or an error with a way to retry; after that
 * the session's conversation is handed down through a context that the thread, the status lines
 * and the request box share. The thread adds to the messages a request still on its way, the ways
 * to begin, the plan and the cards that wait for an answer. Suggested or reused words go into the
 * draft and are not sent from here.
 */
import { errorText } from '@/base/text-error'
import './agent-panel.css'
import './notices.css'
import './cards.css'
import { LoaderCircle } from 'lucide'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { lastOf } from '@/base/known-entries'
import { recordPanelMark } from '@/base/telemetry'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import type { ConversationEntry, ToolEntry } from '@/conversation/records'
import { PendingRequestStore } from '@/conversation/requests/pending-request'
import type { EditorAgentSession } from '@/conversation/session/agent-session-store'
import type { Blueprint } from '@/creation/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { WorkflowShelves } from '@/ui/panels/workflows/workflow-shelves'
import { useEditorAgentSession } from '@/ui/shell/editor/agent-session-provider'
import { ApprovalCard } from './approval-card'
import { ConversationContext, useConversation, useConversationState } from './conversation-context'
import { ConversationMenu, PanelHeader } from './conversation-header'
import { addToDraft, editorRequestField } from './draft'
import { ErrorBars } from './error-bars'
import { MessageList } from './message-list'
import { RequestBubble } from './message-view'
import { PlanCard } from './plan-card'
import { QuestionCard } from './question-card'
import { RequestBox } from './request-box'
import { RunStatus } from './run-status'
import { followSelectedPart } from './selected-part'
import { StartStatus } from './start-status'
import { waitsForPerson } from './turns'

/**
 * Imported dynamically, since the dialog is rendered only after the person asks to browse.
 */
const BlueprintsDialog = lazyPart(
  async () => (await import('@/ui/panels/workflows/blueprints-dialog')).default,
)

const ComingIcon = createIcon(LoaderCircle, 'ComingIcon')

const PlanInPanel = lazyPart(async () => (await import('./plan-in-panel')).default)

const OpeningIcon = createIcon(LoaderCircle, 'OpeningIcon')

interface AgentPanelProps {
  /** Only the editor has a column to fold and a film to point at; the planner shows the plan itself. */
  surface: 'editor' | 'planner' | 'home'
}

/** The conversation with the agent about the open project. */
export function AgentPanel({ surface }: AgentPanelProps) {
  const translate = useTranslate()
  // A session takes precedence: the error and its retry button show only while there is none.
  const { session, error, retry } = useEditorAgentSession()
  return (
    <section
      className="quobrix-agent-panel"
      data-surface={surface}
      aria-label={translate('agentPanel.title')}
    >
      {session ? (
        <OpenConversation key={session.executor.scope.epoch} session={session} surface={surface} />
      ) : (
        <>
          <PanelHeader surface={surface} />
          {error ? (
            <div className="quobrix-agent-error" role="alert">
              <p>{errorText(error)}</p>
              <Button size="xs" variant="secondary" onClick={retry}>
                {translate('common.retry')}
              </Button>
            </div>
          ) : (
            <p className="quobrix-agent-opening" role="status">
              <OpeningIcon size={14} className="quobrix-spinning" />
              {translate('agentPanel.opening')}
            </p>
          )}
        </>
      )}
    </section>
  )
}

/**
 * Keyed by the epoch of the session's scope, so a new epoch mounts it afresh and local state, such
 * as an open plan, starts over.
 */
function OpenConversation({ session, surface }: AgentPanelProps & { session: EditorAgentSession }) {
  const { conversation, executor } = session
  const ownField = useRef<HTMLTextAreaElement>(null)
  // The editor uses a ref shared through the draft module, so code outside this component can
  // reach the field; the other surfaces use their own. The own ref is created in either case
  // because hooks cannot be conditional.
  const textarea = surface === 'editor' ? editorRequestField : ownField
  // Memoized because a new object on each render would make every reader of the context render
  // again.
  const context = useMemo(
    () => ({
      ...conversation,
      projectId: executor.scope.projectId,
      // Reads the ref when called, so it finds the field that is mounted then and does nothing if
      // there is none.
      focusRequest: () => textarea.current?.focus(),
    }),
    [conversation, executor, textarea],
  )
  // Passed as the effect itself: it runs once after mounting, and what it returns is used as the
  // cleanup.
  useEffect(followSelectedPart, [])
  const reuse = useCallback(
    (text: string) => {
      // The focus moves only if the draft took the text; otherwise it stays where the person has
      // it.
      if (addToDraft(conversation.store, text)) textarea.current?.focus()
    },
    [conversation, textarea],
  )
  return (
    <ConversationContext value={context}>
      <PanelHeader surface={surface}>
        <ConversationMenu surface={surface} />
      </PanelHeader>
      <Thread surface={surface} onReuse={reuse} />
      <RunStatus />
      <StartStatus />
      <ErrorBars />
      <RequestBox textareaRef={textarea} pointsAtFilm={surface === 'editor'} />
    </ConversationContext>
  )
}

function Thread({ surface, onReuse }: AgentPanelProps & { onReuse(text: string): void }) {
  const entries = useConversationState((state) => state.entries)
  const waiting = entries.filter(waitsForPerson)
  const coming = useComingRequest(useConversation().projectId)
  const [showsPlan, setShowsPlan] = useState(false)
  // Stands before the early return, because hooks must run in the same order on each render; the
  // marks are thus also taken while the plan is open.
  usePanelMarks()
  // The plan takes the place of the message list only. Run status, errors and the request box are
  // siblings of the thread and stay usable.
  if (showsPlan) {
    return <PlanInPanel onClose={() => setShowsPlan(false)} />
  }
  // The ways to begin appear only when there are neither entries nor a request on its way, so they
  // do not flash up beside words that are about to be sent.
  return (
    <MessageList onReuse={onReuse}>
      {coming !== undefined && <ComingRequest prompt={coming} />}
      {entries.length === 0 && coming === undefined && <EmptyState onChoose={onReuse} />}
      {surface === 'editor' && <PlanCard onOpen={() => setShowsPlan(true)} />}
      {waiting.length > 0 && <WaitingGroup entries={waiting} />}
    </MessageList>
  )
}

/** How soon the panel shows what was asked, and that something happens. */
function usePanelMarks(): void {
  const hasMessage = useConversationState(({ entries }) => entries.some(isRequest))
  // The phase counts as well as the entries, so the mark is set as soon as work begins, before the
  // first answer has arrived.
  const hasStatus = useConversationState(
    ({ entries, phase }) => phase === 'working' || phase === 'approval' || entries.some(isAnswer),
  )
  // Depends on the boolean and not on the entries: the mark is recorded when the first request
  // appears, not again for the second. A panel that mounts with a request already there records it
  // at once.
  useEffect(() => {
    if (hasMessage) recordPanelMark('message')
  }, [hasMessage])
  useEffect(() => {
    if (hasStatus) recordPanelMark('first-status')
  }, [hasStatus])
}

function isRequest(entry: ConversationEntry): boolean {
  return entry.kind === 'message' && entry.role === 'user'
}

function isAnswer(entry: ConversationEntry): boolean {
  return (
    entry.kind === 'runtime' ||
    entry.kind === 'tool' ||
    (entry.kind === 'message' && entry.role === 'assistant')
  )
}

/** The words that home sends to this project’s agent once their footage is there; undefined without any. */
function useComingRequest(projectId: string): string | undefined {
  return useStore(PendingRequestStore, ({ pending, phase, autoSend }) => {
    // A request for another project is ignored. For this one, an idle phase counts only if it will
    // be sent by itself: idle without autoSend gives undefined, idle with autoSend gives the
    // prompt.
    const isComing = pending?.projectId === projectId && (phase !== 'idle' || autoSend)
    return isComing ? pending.request?.prompt : undefined
  })
}

/**
 * Uses the look of a sent message, although the conversation has no entry for it yet; the progress
 * line is left out while there is no progress to tell.
 */
function ComingRequest({ prompt }: { prompt: string }) {
  const progress = useStore(PendingRequestStore, (state) => state.progress)
  return (
    <div className="quobrix-agent-message" data-role="user">
      <RequestBubble message={prompt} />
      {progress && (
        <p className="quobrix-agent-pending" role="status">
          <ComingIcon size={12} className="quobrix-spinning" />
          {progress}
        </p>
      )}
    </div>
  )
}

/** Everything that does not go on without the person. */
function WaitingGroup({ entries }: { entries: readonly ToolEntry[] }) {
  const translate = useTranslate()
  const group = useElement<HTMLElement>()
  // Needs at least one entry, which the thread ensures by rendering the group only when something
  // waits. Answering an older card leaves this id as it is, so the view does not jump.
  const newest = lastOf(entries).id
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new card comes into view, a long one with its beginning.
  useEffect(() => {
    // The group has to be rendered inside an element of this class, otherwise there is nothing to
    // scroll.
    const thread = group.current.closest('.quobrix-agent-thread')!
    // Moves by the distance between the two upper edges: with the group at 500 and the thread at
    // 100, it scrolls 400 further and the edges meet, as far as the content allows.
    thread.scrollTop += group.current.getBoundingClientRect().top - thread.getBoundingClientRect().top
  }, [newest])
  return (
    <section ref={group} className="quobrix-agent-waiting" aria-label={translate('agentPanel.waitingForYou')}>
      <h2>{translate('agentPanel.waitingForYou')}</h2>
      {entries.map((entry) =>
        entry.question ? (
          <QuestionCard key={entry.id} entry={entry} question={entry.question} />
        ) : (
          <ApprovalCard key={entry.id} entry={entry} />
        ),
      )}
    </section>
  )
}

/** Before the first message: ways to begin, each a request that the person can still change. */
function EmptyState({ onChoose }: { onChoose(prompt: string): void }) {
  const translate = useTranslate()
  const [isBrowsing, setIsBrowsing] = useState(false)
  // Used by both the shelves and the dialog. A blueprint without a prompt of its own puts its name
  // into the draft instead.
  const choose = ({ name, request }: Blueprint) => onChoose(request?.prompt ?? name)
  return (
    <div className="quobrix-agent-empty">
      <h3>{translate('agentPanel.firstRunTitle')}</h3>
      <WorkflowShelves compact onChoose={choose} onBrowse={() => setIsBrowsing(true)} />
      {isBrowsing && <BlueprintsDialog onChoose={choose} onClose={() => setIsBrowsing(false)} />}
    </div>
  )
}
