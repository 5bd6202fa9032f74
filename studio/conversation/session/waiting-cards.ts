/*
 * Holds a tool call back until the person, the mode or an abort settles it. Requests queue on one
 * promise chain; when its turn comes, a request patches its tool entry into a card, sets the
 * store's phase and waits in waitFor. The methods approve, answer and reconsider find the open
 * card in a field, close it in the store and resolve its promise, which lets the next request take
 * its turn. The host supplies the mode, the run's statistics and the notes to the agent.
 */
import type { AgentAnswers, AgentQuestion } from '@quobrix/agent-core/operations/questions'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { runText } from '@/base/run-texts'
import { checkQuestionAnswers } from '@/executor/core/questions'
import type { ApprovalRequest } from '@/executor/records'
import { setCardDraft } from '../drafts'
import type { ApprovalDetails, ApprovalMode, ToolEntry } from '../records'
import { APPROVAL_STATUS, approvalDetails, approvesItself } from './approval-rules'
import type { AgentConversationStore } from './conversation-store'
import { addEntries, CARD_CLOSED, patchToolEntry, toolEntryId } from './entries'
import { adviseSandbox } from './sandbox-advice'
import { tellAnswers } from './typed-answers'

/** What a run keeps of its cards. */
export interface CardStats {
  /** Approval cards shown. */
  asked: number
  /** Approved without a card, by kind of request. */
  automatic: Record<string, number>
  /** Milliseconds spent on waiting for the person. */
  waitedMs: number
}

export interface ApproveOptions {
  /** Credits that may be spent in this chat from now on without asking. */
  allowance?: number
  switchTo?: ApprovalMode
  /** These may run in this chat from now on without asking. */
  programs?: string[]
}

interface CardHost {
  /** Of the run that a call belongs to, else of the conversation. */
  modeOf(runId: string): ApprovalMode
  /** Nobody but the person can answer the request, whatever the mode. */
  mustAsk(request: ApprovalRequest): boolean
  statsOf(runId: string): CardStats | undefined
  /** A sentence for the agent while the person is awaited; an empty one ends it. */
  note(call: CapabilityCall, text: string): void
  /** The editor still shows what the call was made for. */
  isInScope(call: CapabilityCall): boolean
  isRunning(): boolean
}

/**
 * The link between a waiting promise and the later click: calling resolve lets the suspended
 * request go on.
 */
interface OpenCard<Answer> {
  call: CapabilityCall
  resolve(answer: Answer): void
}

const CARDS_BEFORE_NUDGE = 3
const MAX_NOTE = 200

const log = createLogger('AgentApprovals')

/** Approvals and questions that wait for the person, one card at a time. */
export class WaitingCards {
  private approval: (OpenCard<boolean> & { request: ApprovalRequest }) | null = null
  private question: (OpenCard<AgentAnswers | null> & { card: AgentQuestion }) | null = null
  /**
   * Tail of the queue. It settles when the last card asked for is done, whatever its result.
   */
  private lastCard: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly store: AgentConversationStore,
    private readonly host: CardHost,
  ) {}

  /**
   * Resolves to true or false. A request that needs no card is approved at once, without queueing
   * behind an open one.
   */
  requestApproval(request: ApprovalRequest, signal: AbortSignal): Promise<boolean> {
    // A true result also books the request, so the second check below runs only for one that is
    // not booked yet.
    if (this.approveUnasked(request)) return Promise.resolve(true)
    return this.inTurn(async () => {
      // The run may have been stopped while this request was in the queue; no card is shown then.
      if (signal.aborted) return false
      // The mode may have changed while other cards were open.
      if (this.approveUnasked(request)) return true
      this.showApproval(request)
      const answer = new Promise<boolean>((resolve) => {
        this.approval = { call: request.call, request, resolve }
      })
      return this.waitFor(request.call, answer, false, signal, () => {
        this.approval = null
      })
    })
  }

  /**
   * Resolves to null when the question is dismissed, the run is stopped or its scope has been
   * left. Unlike approvals, questions have no automatic path.
   */
  requestQuestion(
    call: CapabilityCall,
    card: AgentQuestion,
    signal: AbortSignal,
  ): Promise<AgentAnswers | null> {
    return this.inTurn(async () => {
      if (signal.aborted) return null
      const { title, description = '' } = card
      this.patch(call, { status: 'approval', title, summary: description, question: card })
      this.store.setState({ phase: 'approval', status: runText('choices') })
      this.host.note(call, `Waiting for the person to answer "${title}"`)
      const answer = new Promise<AgentAnswers | null>((resolve) => {
        this.question = { call, card, resolve }
      })
      return this.waitFor(call, answer, null, signal, () => {
        this.question = null
      })
    })
  }

  /** Answers the open approval card; another call's answer comes too late. */
  approve(callId: string, isApproved: boolean, { allowance, programs }: ApproveOptions = {}): boolean {
    const open = this.approval
    // With no card open the left side is undefined, which differs from every call id, so this also
    // covers a late click.
    if (open?.call.callId !== callId) return false
    log.event('agent.approval', { kind: open.request.kind, approved: isApproved })
    // Stored before the promise resolves, so the next request in the queue is already judged by
    // the new allowance and programs.
    if (isApproved) this.keepStandingAnswers(allowance, programs)
    this.close(open.call, runText(isApproved ? 'continuingAction' : 'declined'))
    open.resolve(isApproved)
    return true
  }

  /** Null dismisses the question. Throws when the answers do not fit its card. */
  answer(key: string, values: AgentAnswers | null): boolean {
    const open = this.question
    if (!open || toolEntryId(open.call) !== key) return false
    // Runs before anything changes: if the check throws, the card stays open with its draft and
    // can be answered again.
    const checked = values && checkQuestionAnswers(open.card, values)
    // Answers given after the editor has moved on count as a dismissal: the agent gets null and no
    // message is added.
    const answers = this.host.isInScope(open.call) ? checked : null
    // Must go even on dismissal, or takeBackAnswers would put these words into the next message.
    setCardDraft(open.call.scope.projectId, key)
    this.close(open.call, runText('continuing'))
    if (answers) {
      const text = tellAnswers(open.card, answers)
      this.store.setState(({ entries }) => ({
        entries: addEntries(entries, { id: newId(), kind: 'message', role: 'user', text }),
      }))
    }
    open.resolve(answers)
    return true
  }

  /** Lets the open card go when the new mode would not have shown it. */
  reconsider(): void {
    const open = this.approval
    // A true result here has already booked the request, so the card has to be let go right after
    // it.
    if (!open || !this.approveUnasked(open.request)) return
    this.close(open.call, runText('continuingAction'))
    open.resolve(true)
  }

  /**
   * Not a mere test: when it answers true it has also taken the credits from the allowance and
   * counted the request. Call it only where true leads to approval.
   */
  private approveUnasked(request: ApprovalRequest): boolean {
    const { runId } = request.call
    const state = this.store.getState()
    if (this.host.mustAsk(request) || !approvesItself(request, this.host.modeOf(runId), state)) return false
    // An allowance of 100 and a request of 30 credits leave 70; null means there is no allowance
    // to draw on.
    if (request.credits && state.allowance !== null) {
      this.store.setState({ allowance: state.allowance - request.credits })
    }
    const stats = this.host.statsOf(runId)
    if (stats) stats.automatic[request.kind] = (stats.automatic[request.kind] ?? 0) + 1
    return true
  }

  private showApproval(request: ApprovalRequest): void {
    const { call, kind, summary, details } = request
    const { nudged, modeChosen } = this.store.getState()
    const isReview = this.host.modeOf(call.runId) === 'review'
    const stats = this.host.statsOf(call.runId)
    // Counted before the nudge is decided, so the present card is included.
    if (stats) stats.asked++
    // In review mode the third card of a run has asked at 3 and carries the nudge. The nudged flag
    // set below keeps later cards from repeating it, and a person who has chosen a mode does not
    // get it.
    const isNudge = isReview && (stats?.asked ?? 0) >= CARDS_BEFORE_NUDGE && !nudged && !modeChosen
    const approval: ApprovalDetails = {
      ...approvalDetails(request),
      ...(isNudge && { nudge: true }),
      ...(isReview && approvesItself(request, 'auto-edit', this.store.getState()) && { autoCovers: true }),
    }
    if (approval.command !== undefined) adviseSandbox(this.store.getState())
    this.patch(call, { status: 'approval', summary, details, approvalKind: kind, approval })
    this.store.setState({
      phase: 'approval',
      status: APPROVAL_STATUS[kind],
      ...(isNudge && { nudged: true }),
    })
    // Cut first, then freed of a final period, so the note ends cleanly whether or not the summary
    // was shortened.
    const asked = summary.slice(0, MAX_NOTE).replace(/\.$/, '')
    this.host.note(call, `Waiting for the person to approve: ${asked}`)
  }

  /**
   * Races the person's answer against the abort signal and yields the stopped value if the signal
   * wins.
   */
  private async waitFor<Answer>(
    call: CapabilityCall,
    answer: Promise<Answer>,
    stopped: Answer,
    signal: AbortSignal,
    forget: () => void,
  ): Promise<Answer> {
    const startedAt = Date.now()
    let stop = () => {}
    const whenStopped = new Promise<Answer>((resolve) => {
      stop = () => resolve(stopped)
    })
    // There is no await between the check of signal.aborted in the callers and this line, so an
    // abort cannot fall between the two.
    signal.addEventListener('abort', stop)
    try {
      return await Promise.race([answer, whenStopped])
    } finally {
      signal.removeEventListener('abort', stop)
      // Runs before the returned promise settles. The next card in the queue therefore finds the
      // field already cleared and cannot have its own entry wiped.
      forget()
      this.host.note(call, '')
      const stats = this.host.statsOf(call.runId)
      // Measures from the showing of the card; time spent in the queue is not included.
      if (stats) stats.waitedMs += Date.now() - startedAt
    }
  }

  private close(call: CapabilityCall, status: Reason): void {
    // The status after the spread wins: the step counts as running again even when declined, since
    // the call itself still has to finish.
    this.patch(call, { ...CARD_CLOSED, status: 'running', review: 'asked' })
    this.store.setState({ phase: this.host.isRunning() ? 'working' : 'idle', status })
  }

  private keepStandingAnswers(allowance: number | undefined, programs: readonly string[] = []): void {
    const { allowedPrograms } = this.store.getState()
    // An allowance of 0 is kept, as only undefined means no change. Programs are added to the
    // known ones without duplicates: a, b and then b, c give a, b, c.
    this.store.setState({
      ...(allowance !== undefined && { allowance }),
      ...(programs.length > 0 && { allowedPrograms: [...new Set([...allowedPrograms, ...programs])] }),
    })
  }

  private patch(call: CapabilityCall, patch: Partial<ToolEntry>): void {
    this.store.setState(({ entries }) => ({ entries: patchToolEntry(entries, toolEntryId(call), patch) }))
  }

  /**
   * Starts show only after the previous card has settled, which is why one field per kind of card
   * is enough.
   */
  private inTurn<Answer>(show: () => Promise<Answer>): Promise<Answer> {
    const card = this.lastCard.then(show)
    // The caller still gets a rejection through card; the tail swallows it, or one failed card
    // would block all later ones.
    this.lastCard = card.catch(() => {})
    return card
  }
}
