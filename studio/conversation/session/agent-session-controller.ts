/*
 * Turns what the person writes into runs of an agent, at most one at a time, and carries out the
 * tool calls that come back. A prompt passes through `submit` and `begin` to the bridge client;
 * the host's events return through `receive`, and a run ends in `finish`, which may start the next
 * one from queued messages. The current run sits in `run`, and its asynchronous steps look at it
 * again after waiting, because it may have been stopped or replaced meanwhile. What the person
 * sees lives in the conversation store. Commands from a terminal take their own path and need no
 * run.
 */
import type { AgentAnswers } from '@quobrix/agent-core/operations/questions'
import {
  type AgentScope,
  type CapabilityCall,
  sameEditorScope,
  type ToolReceipt,
} from '@quobrix/agent-core/records'
import { effectOf } from '@quobrix/agent-core/tools/names'
import type { AgentHostEvent, ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { runText } from '@/base/run-texts'
import { recordOnboardingMilestone } from '@/base/telemetry'
import { newReason, reasonOf } from '@/base/text-error'
import { translate } from '@/base/translate'
import { HistoryStore } from '@/document/core/history'
import { PlanStore } from '@/document/core/plan-store'
import type { EditorExecutor } from '@/executor/core/editor-executor'
import { ALL_PERMISSIONS } from '@/executor/core/hand-commands'
import { AgentRunExecutor } from '@/executor/core/run-executor'
import { homeTimeline } from '@/executor/core/timelines'
import type { ApprovalRequest } from '@/executor/records'
import type { SavedConversation } from '../history/saved-conversations'
import type { ApprovalMode, MessageEntry, RunMode } from '../records'
import { storeScriptDrafts } from '../script-drafts'
import { takePointedTargets } from '../targets/message-targets'
import { followAttention } from './agent-attention'
import { rememberAgentChoice } from './agent-choice'
import { type AgentRun, logRun, modeNotice, type RunEndStatus } from './agent-run'
import { approvalModeOf, autoApprovalMode } from './approval-rules'
import type { AgentBridgeClient } from './bridge-client'
import {
  type AgentConversationStore,
  freshConversation,
  IDLE_RUN,
  UNTITLED_CONVERSATION,
  writtenText,
} from './conversation-store'
import { clipsUnderEdit } from './edited-clips'
import { setAgentEditing } from './editing-lock'
import { addEntries, closeEntries, hasActed } from './entries'
import { DELIVERED, joinMessages, MessageQueue } from './message-queue'
import { CONTINUE_REQUEST, joinTexts, MAX_PROMPT } from './prompt'
import { ProviderChoice } from './providers'
import { RunProgress } from './run-progress'
import { runRequest } from './run-request'
import { ToolSteps } from './tool-steps'
import { type ApproveOptions, WaitingCards } from './waiting-cards'

/**
 * The three hooks may be absent: then edits are reported without a save, and a run starts or uses
 * its tools without that wait.
 */
export interface SessionControllerOptions {
  store: AgentConversationStore
  connection: AgentBridgeClient
  executor: EditorExecutor
  /** Saves the project. */
  checkpoint?(): Promise<void>
  /** Settles once the project exists on disk. */
  onDisk?(): Promise<void>
  /** Settles once the editor can take the run's tools. */
  ready?(): Promise<void>
}

/**
 * Characters of the first message that become the title of an untitled conversation.
 */
const MAX_TITLE = 120
/**
 * Characters of a receipt's summary that stay when the sentence about a failed save is put behind
 * it.
 */
const MAX_SAVED_SUMMARY = 1750
/** A command is sent again when another edit came first. */
const MAX_TRIES = 5
/** The run id of commands that a terminal sends. */
const ATTACHED_RUN = 'attached'

/**
 * Used for the store's error and for the receipt's summary, so the person and the agent get the
 * same sentence.
 */
const SAVE_FAILED = newReason('errors.editNotSaved')
const log = createLogger('AgentSession')

/** The studio's side of one window's conversation with the agent. */
export class AgentSessionController {
  /**
   * Set when a run fails and cleared when the next one is created, so it never names a run older
   * than the latest.
   */
  failedRunId: string | null = null

  /**
   * Set from `createRun` until `finish`. Waiting steps compare this very object with the one they
   * began with.
   */
  private run: AgentRun | null = null
  private isDisposed = false
  /**
   * Consent to send the request context lasts for the conversation; `clear` and `restore` take it
   * back.
   */
  private hasConsented = false
  private readonly store: AgentConversationStore
  private readonly connection: AgentBridgeClient
  private readonly executor: EditorExecutor
  private readonly steps: ToolSteps
  private readonly cards: WaitingCards
  private readonly queue: MessageQueue
  private readonly providers: ProviderChoice
  private readonly removals: (() => void)[]

  constructor(private readonly options: SessionControllerOptions) {
    const { store, connection, executor } = options
    this.store = store
    this.connection = connection
    this.executor = executor
    this.steps = new ToolSteps(store, executor)
    this.queue = new MessageQueue(store, connection)
    // Passed as a function because `isDisposed` changes after this line has run.
    this.providers = new ProviderChoice(store, connection, () => this.isDisposed)
    this.cards = new WaitingCards(store, {
      // The current run answers with its own mode. Cards with another run id, such as those of
      // terminal commands, follow the mode in the store.
      modeOf: (runId) => (this.run?.id === runId ? this.run.approvalMode : store.getState().approvalMode),
      // With full access the agent host lets all pass by itself but what is for the person alone.
      mustAsk: ({ kind, call }) => kind === 'agent' && this.run?.id === call.runId && this.run.hadFullAccess,
      statsOf: (runId) => (this.run?.id === runId ? this.run.stats : undefined),
      note: ({ runId, callId }, text) => this.sendNote(runId, callId, text),
      isInScope: (call) => this.isInScope(call),
      isRunning: () => this.run !== null,
    })
    this.removals = [
      connection.subscribe((event) => this.receive(event)),
      followAttention(store),
      HistoryStore.subscribe(({ undoStack }, previous) => {
        // Compared by reference, so history changes that leave the undo stack alone cost nothing.
        if (undoStack !== previous.undoStack) this.steps.followHistory()
      }),
      store.subscribe((state, previous) => {
        if (state.phase !== previous.phase) this.followEditing()
        // Tried at each change of the store while the flag is set, so whichever condition is met
        // last sets off the start.
        if (state.pendingStart) this.startPending()
      }),
      PlanStore.subscribe(() => this.followPlan()),
    ]
    executor.signal.addEventListener('abort', () => this.dispose())
  }

  /**
   * The flag must be set before `finish`, which would otherwise send queued messages as a new run;
   * with it, `startableProvider` refuses them. A second call does nothing.
   */
  dispose(): void {
    if (this.isDisposed) return
    this.isDisposed = true
    const { run } = this
    if (run) {
      this.connection.cancel(run.id).catch((error) => log.warn('A run could not be stopped', error))
      this.finish('cancelled', runText('closed'))
    }
    for (const remove of this.removals) remove()
    setAgentEditing(null)
  }

  refresh(force?: boolean): Promise<void> {
    return this.providers.refresh(force)
  }

  /**
   * Ignored during a run, as is `choose`: the provider stays the one that the run was started
   * with.
   */
  async setup(providerId: ProviderId, signIn: boolean): Promise<void> {
    if (!this.isDisposed && !this.run) await this.providers.setup(providerId, signIn)
  }

  choose(providerId: ProviderId): void {
    if (!this.run) this.providers.choose(providerId)
  }

  selectModel(modelId: string | null, effort: string | null): void {
    this.providers.selectModel(modelId, effort)
  }

  /**
   * A mode switched from an approval card goes straight to `applyMode` and so is not remembered
   * here.
   */
  setRunMode(runMode: RunMode): void {
    this.applyMode(runMode, approvalModeOf(runMode))
    rememberAgentChoice({ runMode })
  }

  /**
   * Changes the mode at rest or in the middle of a run. Nothing happens while a provider is being
   * set up, and choosing the same pair again only marks it as chosen, without a notice.
   */
  applyMode(runMode: RunMode, approvalMode: ApprovalMode): void {
    const state = this.store.getState()
    if (this.isDisposed || state.setupProviderId) return
    if (state.runMode === runMode && state.approvalMode === approvalMode) {
      this.store.setState({ modeChosen: true })
      return
    }
    const { run } = this
    // Only crossing the border of full access counts: a switch from 'auto-edit' to 'full-access'
    // at rest releases the old session, one between two lesser modes keeps it. During a run it
    // must not be released, because `lastRequestId` is then the run itself and would be cancelled.
    const wasFull = state.approvalMode === 'full-access'
    // The agent's session was made with other rights.
    if (!run && wasFull !== (approvalMode === 'full-access')) this.releaseRuntime()
    this.store.setState({ runMode, approvalMode, modeChosen: true })
    if (!run) return
    run.approvalMode = approvalMode
    run.stats.modeSwitches++
    const { message: text, ...translated } = modeNotice(runMode, run)
    this.store.setState(({ entries }) => ({
      entries: addEntries(entries, { id: newId(), kind: 'notice', text, ...translated }),
    }))
    // Comes after the run has its new mode, since the cards read it through `modeOf`.
    this.cards.reconsider()
  }

  /**
   * Sends what the person wrote; while the agent works it goes into the running request. False when it was not taken:
   * neither sent nor kept as the draft.
   */
  submit(prompt: string, { consent = false }: { consent?: boolean } = {}): boolean {
    const projectId = this.executor.current?.scope.projectId
    if (projectId) storeScriptDrafts(projectId)
    if (this.run) return this.sendWhileRunning(prompt)
    // Once given, consent stays, so a later prompt with a context does not ask again.
    this.hasConsented ||= consent
    const { requestContext, discovery, historyBusy } = this.store.getState()
    // Nothing is sent yet: the prompt goes back into the draft beside the question, which counts
    // as taken, hence the true at the end.
    if (requestContext !== null && !this.hasConsented) {
      this.store.setState({ consent: runText('consent'), draft: prompt, pendingStart: false })
    } else if ((discovery !== 'ready' || historyBusy) && prompt.trim()) {
      // The prompt waits in the draft, where `startPending` picks it up. A blank one falls through
      // to `begin`, which refuses it, so blank text never waits.
      this.store.setState({ draft: prompt, pendingStart: true, consent: null })
    } else {
      return this.begin(prompt)
    }
    return true
  }

  /**
   * Starts a run; false when none can start now, and the store's error tells why. `queued` are messages of the
   * conversation that make up the prompt, `shown` stands there in its place.
   */
  begin(
    prompt: string,
    { queued = [], shown }: { queued?: readonly MessageEntry[]; shown?: string } = {},
  ): boolean {
    this.steps.followHistory()
    const providerId = this.startableProvider(prompt)
    const scope = providerId && this.executor.current?.scope
    if (!providerId || !scope) return false
    const { entries, conversationTitle, laterDraft, selectedModelId } = this.store.getState()
    // Only a plain prompt came out of the draft. Queued messages and the continue button leave
    // what the person is typing untouched.
    const isDraftSent = queued.length === 0 && shown === undefined
    // Must come before the store is changed below: it copies `requestContext` into the run's
    // handoff, and the change sets it to null.
    const run = this.createRun(prompt, scope)
    run.event.merge({
      providerId,
      modelId: selectedModelId,
      approvalMode: run.approvalMode,
      carriedMessages: queued.length,
      continued: prompt === CONTINUE_REQUEST,
    })
    const text = shown ?? prompt.trim()
    const message: MessageEntry = { id: newId(), kind: 'message', role: 'user', text }
    const promptIds = new Set([message, ...queued].map(({ id }) => id))
    // Queued messages bring the targets they were written with; only a new message takes what is
    // pointed at now.
    const targets = queued.length > 0 ? queued.flatMap((entry) => entry.targets ?? []) : takePointedTargets()
    const now = Date.now()
    // `IDLE_RUN` is spread first so that the fields after it win. Queued messages are already
    // among the entries and are only marked as delivered; a new prompt is added as an entry.
    this.store.setState({
      ...IDLE_RUN,
      phase: 'starting',
      status: runText('starting'),
      runId: run.id,
      lastRequestId: run.id,
      runStartedAt: now,
      lastActivityAt: now,
      pendingStart: false,
      consent: null,
      requestContext: null,
      ...(conversationTitle === UNTITLED_CONVERSATION && { conversationTitle: text.slice(0, MAX_TITLE) }),
      ...(isDraftSent && { draft: laterDraft, laterDraft: '' }),
      entries:
        queued.length > 0
          ? entries.map((entry) => (promptIds.has(entry.id) ? { ...entry, ...DELIVERED } : entry))
          : addEntries(entries, message),
    })
    // Not awaited: true means that the run exists, not that the agent has it. A failed start
    // arrives later through `finish`.
    void this.startProvider(run, { providerId, scope, prompt: prompt.trim(), promptIds, targets })
    return true
  }

  /** Sends a request that a button made: what the person is writing stays in its place. */
  submitBesideDraft(prompt: string): void {
    // With the draft "Cut it" and a button's request, `laterDraft` becomes "Cut it" and the draft
    // is emptied; when the run starts, `begin` moves "Cut it" back into the draft. If the request
    // is refused, `takeDraftBack` restores it at once.
    this.store.setState(({ draft, laterDraft }) => ({
      draft: '',
      laterDraft: joinTexts([laterDraft, draft]),
    }))
    if (!this.submit(prompt)) this.takeDraftBack()
  }

  /**
   * Makes the run current straight away, before anything is sent, so that no second one can start
   * while the first waits for the project or the host.
   */
  createRun(prompt: string, scope: AgentScope): AgentRun {
    const { approvalMode, requestContext } = this.store.getState()
    const id = newId()
    const controller = new AbortController()
    // `hadFullAccess` keeps the rights that the run began with, while `approvalMode` follows later
    // switches. A run begun with full access and then turned down to 'auto-edit' still has
    // `mustAsk` true for the agent's own requests. The handoff keeps prompt and context so that
    // `finish` can give them back.
    const run: AgentRun = {
      id,
      controller,
      approvalMode,
      hadFullAccess: approvalMode === 'full-access',
      progress: new RunProgress(this.store, id),
      dispatcher: this.createDispatcher(id, scope, controller.signal),
      handoff: requestContext === null ? null : { prompt, context: requestContext },
      stats: { asked: 0, automatic: {}, waitedMs: 0, modeSwitches: 0 },
      event: log.startEvent('agent.request', id),
    }
    this.failedRunId = null
    this.run = run
    this.queue.startRun()
    recordOnboardingMilestone('first_agent_request')
    return run
  }

  sendWhileRunning(written: string): boolean {
    const text = written.trim()
    const { run } = this
    if (!run || !text) return false
    // Measured after trimming; a text of exactly `MAX_PROMPT` characters still passes.
    if (text.length > MAX_PROMPT) {
      this.store.setState({ error: newReason('errors.longRequest') })
      return false
    }
    this.queue.add(text)
    // While the run is still starting, this returns without sending; the message stays queued
    // until a 'status' event tries again.
    void this.deliverQueued(run)
    return true
  }

  /** Takes back a message that the agent does not have yet. */
  withdrawQueued(entryId: string, options: { edit: boolean }): void {
    this.queue.withdraw(entryId, options)
  }

  continueAfterFailure(): void {
    // Set after a failed run whose request was not handed back, and for a restored conversation
    // that was interrupted.
    if (!this.store.getState().canContinue) return
    // The agent gets the fixed request, while the conversation shows the translated word in its
    // place.
    this.begin(CONTINUE_REQUEST, { shown: translate('agentPanel.continue') })
  }

  approve(callId: string, isApproved: boolean, options: ApproveOptions = {}): void {
    const isAnswered = this.cards.approve(callId, isApproved, options)
    const { switchTo } = options
    // The mode changes only once the card has really taken a yes; a card that was already closed
    // must not widen the rights.
    if (!isAnswered || !isApproved || !switchTo) return
    this.applyMode('auto', switchTo === 'auto-edit' ? autoApprovalMode() : switchTo)
  }

  /** False for a card that is no longer open; throws the sentence for answers that do not fit it. */
  answer(key: string, values: AgentAnswers | null): boolean {
    return this.cards.answer(key, values)
  }

  /** Carries out a call of the running request and hands its receipt to the agent. */
  async tool(call: CapabilityCall, title?: string): Promise<void> {
    const { run } = this
    // A late call of an older or stopped run is dropped without a receipt.
    if (!run || call.runId !== run.id || run.controller.signal.aborted) return
    let hasReplied = false
    try {
      await Promise.all([this.options.ready?.(), this.executor.opened])
      if (!this.isCurrent(run)) return
      // The person may have moved to another project or timeline during the wait. The whole run is
      // stopped, so that the call does not edit the wrong one.
      if (!this.isInScope(call)) {
        await this.cancel()
        return
      }
      run.progress.startTool(call.callId, this.steps.show(call, title))
      this.followEditing()
      const receipt = await run.dispatcher.dispatch(call)
      if (!this.isCurrent(run)) return
      this.steps.showReceipt(call, receipt)
      const saved = await this.checkpointEdit(receipt)
      if (!this.isCurrent(run)) return
      // `checkpointEdit` hands back the same object unless the save failed, so a different one
      // means that the shown step needs the longer summary.
      if (saved !== receipt) this.steps.patch(call, { receipt: saved, summary: saved.summary })
      // Set before the reply is awaited: if the reply itself fails, the step was done and must not
      // be marked as an error, only the connection.
      hasReplied = true
      await this.connection.reply(saved)
    } catch (error) {
      log.warn('A tool call could not be answered', error)
      await this.noteToolFailure(run, call, hasReplied)
    } finally {
      // Uses the captured run, so the call is removed even if that run has ended; otherwise its
      // clips would stay locked for as long as it is current.
      run.progress.pendingTools.delete(call.callId)
      this.followEditing()
    }
    if (this.isCurrent(run)) run.progress.waitForAgent()
  }

  /** Stops the agent; without one at work it lets go of what waits. */
  async cancel(): Promise<void> {
    const { run } = this
    if (!run) {
      this.releaseRuntime()
      this.store.setState({ pendingStart: false, status: runText('paused') })
      this.takeDraftBack()
      return
    }
    // A second stop, while the first still waits for the host, does nothing.
    if (run.controller.signal.aborted) return
    run.event.set('stopped', true)
    // Aborted before the host is asked, so `isCurrent` turns false at once and tool steps that are
    // waiting go no further.
    run.controller.abort()
    this.store.setState({ phase: 'stopping', status: runText('stopping'), activity: null })
    let reason = runText('stopped')
    try {
      await this.connection.cancel(run.id)
    } catch {
      reason = runText('unreachable')
    }
    // A 'complete' event may have ended this run during the wait, and `finish` may already have
    // begun another, which must not be cancelled here.
    if (this.run === run) this.finish('cancelled', reason)
  }

  /** Starts a new conversation. */
  clear(): void {
    if (this.run) return
    // Comes before the state is replaced, since it finds the last run through the store.
    this.releaseRuntime()
    this.hasConsented = false
    this.store.setState(freshConversation())
  }

  /** Goes on with a kept conversation of the open project. */
  restore(saved: SavedConversation): void {
    const projectId = this.executor.current?.scope.projectId
    if (this.run || !projectId) return
    // Entries and targets belong to one project, so a conversation of another is an error, whereas
    // a running agent or no open project makes this call do nothing.
    if (saved.projectId !== projectId) throw new Error('Conversation belongs to another editing context.')
    this.releaseRuntime()
    this.hasConsented = false
    // The fresh state comes first and clears what the saved conversation does not hold. An
    // interrupted one opens with an error and `canContinue`, which enables `continueAfterFailure`.
    this.store.setState({
      ...freshConversation(),
      conversationId: saved.id,
      conversationTitle: saved.title,
      conversationCreatedAt: saved.createdAt,
      entries: saved.entries,
      draft: saved.draft,
      selectedModelId: saved.modelId,
      selectedReasoningEffort: saved.effort,
      ...(saved.providerId && { providerId: saved.providerId }),
      status: saved.interrupted ? null : runText('restored'),
      ...(saved.interrupted && { error: newReason('errors.requestInterrupted'), canContinue: true }),
    })
  }

  private receive(event: AgentHostEvent): void {
    // Handled before the check of the run, because a terminal's call belongs to none and must work
    // while no agent runs.
    if (event.type === 'attach-call') {
      void this.answerCommandLine(event.call)
      return
    }
    const { run } = this
    if (!run || event.runId !== run.id) return
    run.progress.receive(event)
    switch (event.type) {
      case 'status':
        void this.deliverQueued(run)
        break
      case 'tool':
        void this.tool(event.call, event.purpose)
        break
      case 'runtime':
        // A failure at the 'tool' stage does not end the run; one at another stage is shown and
        // stops it.
        if (event.status !== 'failed' || event.stage === 'tool') break
        this.store.setState({ error: reasonOf(event) })
        void this.cancel()
        break
      case 'revoked':
        // Leaves `run` in place, so a later 'complete' event still passes the check above and
        // reaches `finish`.
        run.controller.abort()
        break
      case 'complete':
        this.finish(event.status, event.message === undefined ? undefined : reasonOf(event))
        break
    }
  }

  /** In Plan mode the person's approval of the plan lets its edits through. */
  private followPlan(): void {
    const { runMode, approvalMode: before } = this.store.getState()
    const approvalMode = approvalModeOf(runMode)
    // Acts only when the approval mode that follows from the plan differs from the stored one, so
    // other changes to the plan cause no work.
    if (runMode !== 'plan' || approvalMode === before) return
    this.store.setState({ approvalMode })
    if (this.run) this.run.approvalMode = approvalMode
    this.cards.reconsider()
  }

  /**
   * Refuses without a word when disposed, already running, setting up, loading history or given a
   * blank prompt; only a prompt that is too long or a missing agent writes an error.
   */
  private startableProvider(prompt: string): ProviderId | null {
    const { setupProviderId, historyBusy, providerId } = this.store.getState()
    if (this.isDisposed || this.run || setupProviderId || historyBusy || !prompt.trim()) return null
    if (prompt.trim().length > MAX_PROMPT) {
      this.store.setState({ error: newReason('errors.longRequest') })
      return null
    }
    if (this.providers.isReady()) return providerId
    this.store.setState({ error: newReason('errors.noAgent') })
    return null
  }

  /** A request that came too early starts once its agent is ready. */
  private startPending(): void {
    const { discovery, historyBusy, setupProviderId, draft } = this.store.getState()
    const isWaiting = discovery !== 'ready' || historyBusy || setupProviderId || !this.providers.isReady()
    if (isWaiting || this.run) return
    // Cleared before `begin`, whose changes to the store call this method again through the
    // subscription.
    this.store.setState({ pendingStart: false })
    if (!this.begin(draft)) this.takeDraftBack()
  }

  private takeDraftBack(): void {
    this.store.setState((state) => ({ draft: writtenText(state), laterDraft: '' }))
  }

  private async startProvider(
    run: AgentRun,
    request: Pick<
      Parameters<typeof runRequest>[1],
      'providerId' | 'scope' | 'prompt' | 'promptIds' | 'targets'
    >,
  ): Promise<void> {
    try {
      await this.options.onDisk?.()
      // The person may have stopped the run while the project was being written; then the host
      // never hears of it.
      if (!this.isCurrent(run)) return
      // Read after the wait, so a mode switched meanwhile counts. The context comes from the
      // handoff because `begin` has already emptied it in the store.
      const { id: runId, approvalMode, handoff } = run
      const context = handoff?.context ?? null
      await this.connection.start(
        runRequest(this.store.getState(), { ...request, runId, approvalMode, context }),
      )
    } catch (error) {
      if (this.isCurrent(run)) this.finish('failed', reasonOf(error))
    }
  }

  private async deliverQueued(run: AgentRun): Promise<void> {
    if (this.store.getState().phase === 'starting') return
    await this.queue.deliver(run.id, () => this.isCurrent(run))
    // If the run ended during the delivery, `finish` saw a busy queue and left the rest alone, so
    // what remains is sent from here.
    if (!this.run) this.sendQueued()
  }

  /** What the last agent did not take makes up the next request. */
  private sendQueued(): void {
    const queued = this.queue.nextRequest()
    if (queued.length > 0) this.begin(joinMessages(queued), { queued })
  }

  /**
   * Builds the executor for both kinds of caller. An agent's calls stop with the run's signal, a
   * terminal's with the editor's; `approve` can be replaced so that `runCommand` can remember
   * earlier answers.
   */
  private createDispatcher(
    runId: string,
    scope: AgentScope,
    signal: AbortSignal,
    approve = this.cards.requestApproval.bind(this.cards),
  ): AgentRunExecutor {
    return new AgentRunExecutor({
      executor: this.executor,
      authority: { runId, scope, permissions: ALL_PERMISSIONS, signal },
      approve,
      askUser: (call, card, stop) => this.cards.requestQuestion(call, card, stop),
      onProgress: (callId, text) => {
        this.steps.patch({ runId, callId }, { summary: text })
        this.sendNote(runId, callId, text)
      },
      onFailure: (error, call) => {
        const { key, values } = reasonOf(error)
        this.steps.patch(call, { key, values })
      },
    })
  }

  /** A command that a terminal sends to the open project, beside any run. */
  private async answerCommandLine(call: CapabilityCall): Promise<void> {
    try {
      await this.executor.opened
      const scope = this.executor.current?.scope
      if (!scope) return // the host has told the terminal that the project closed
      this.steps.show(call)
      // Keeps the project's scope but aims at the home timeline, whichever one is open in the
      // editor.
      const receipt = await this.runCommand(call, { ...scope, compositionId: homeTimeline() })
      const saved = await this.checkpointEdit(receipt)
      this.steps.showReceipt(call, saved)
      await this.connection.reply(saved)
    } catch (error) {
      log.warn('A command could not be answered', error)
    }
  }

  /** Commands run side by side: one that another edit has overtaken begins anew, with the yes that it had. */
  private async runCommand(call: CapabilityCall, scope: AgentScope): Promise<ToolReceipt> {
    const approved = new Set<string>()
    const approve = async (request: ApprovalRequest, stop: AbortSignal) => {
      const { kind, summary, details } = request
      // The key is the question as the person read it. If the second try asks the same, the
      // earlier yes counts; if its summary or details have changed, a new card appears. A no is
      // not remembered.
      const asked = JSON.stringify([kind, summary, details])
      if (!approved.has(asked) && !(await this.cards.requestApproval(request, stop))) return false
      approved.add(asked)
      return true
    }
    // A caller that names the revision it expects must hear that it is stale; repeating would edit
    // a state it did not mean.
    const mayRepeat =
      ['edit', 'visual'].includes(effectOf(call.tool)) && call.args.expectedRevision === undefined
    for (let tries = 1; ; tries++) {
      const receipt = await this.createDispatcher(
        ATTACHED_RUN,
        scope,
        this.executor.signal,
        approve,
      ).dispatch(call)
      // With `MAX_TRIES` at 5, a command that is overtaken each time runs five times, and the
      // fifth stale receipt goes back to the terminal.
      if (receipt.status !== 'stale' || !mayRepeat || tries === MAX_TRIES) return receipt
    }
  }

  /**
   * An edit is on disk before anybody hears that it is done. A failed save is told to the person and the agent; the
   * edit stands.
   */
  private async checkpointEdit(receipt: ToolReceipt): Promise<ToolReceipt> {
    const { checkpoint } = this.options
    // An undo token also marks tools that are not classed as edits but have changed the document.
    const hasEdited = effectOf(receipt.tool) === 'edit' || receipt.undoToken !== undefined
    if (!checkpoint || receipt.status !== 'success' || !hasEdited) return receipt
    // In other phases, such as 'stopping' or a terminal's command at rest, the status shown must
    // not be overwritten.
    if (this.store.getState().phase === 'working') {
      this.store.setState({ status: runText('saving'), activity: 'saving' })
    }
    try {
      await checkpoint()
      return receipt
    } catch {
      if (!this.isDisposed) this.store.setState({ error: SAVE_FAILED })
      // The status stays 'success' because the edit stands. A summary of 2000 characters keeps its
      // first 1750, then a space and the sentence about the save.
      return { ...receipt, summary: `${receipt.summary.slice(0, MAX_SAVED_SUMMARY)} ${SAVE_FAILED.message}` }
    }
  }

  private async noteToolFailure(run: AgentRun, call: CapabilityCall, hasReplied: boolean): Promise<void> {
    if (!this.isCurrent(run)) return
    // After a reply was tried the step already shows its result, so the fault is the connection's;
    // before that, the step itself is marked. Either way the run is stopped, as the agent has no
    // receipt to go on with.
    if (hasReplied) {
      this.store.setState({ error: newReason('errors.agentDisconnected') })
    } else {
      const { message: summary, key } = runText('stepFailed')
      this.steps.patch(call, { status: 'error', summary, key, finishedAt: Date.now() })
    }
    await this.cancel()
  }

  private finish(status: RunEndStatus, reason?: Reason): void {
    const { run } = this
    if (!run) return
    // Must precede reading the entries: text written afterwards would be lost when the older list
    // is stored below.
    run.progress.flushText()
    const hasFailed = status === 'failed'
    const { entries, error, draft, runStartedAt } = this.store.getState()
    // True when a run failed, or was cancelled with an error showing, before the agent did
    // anything. A plain stop by the person has no error, so its prompt and context are not handed
    // back.
    const isUnused = status !== 'completed' && (hasFailed || error !== null) && !hasActed(entries, run.id)
    const handedBack = isUnused ? run.handoff : null
    run.controller.abort()
    // Cleared before the store changes, because the store's subscribers look at `run` to decide
    // about locks and waiting starts.
    this.run = null
    if (hasFailed) this.failedRunId = run.id
    logRun(run, { status, message: reason?.message, runStartedAt, steeredMessages: this.queue.delivered })
    // A draft typed during the run wins over the prompt handed back. A request handed back is sent
    // again from the draft, so `canContinue` stays false for it.
    this.store.setState({
      phase: 'idle',
      runId: null,
      activity: null,
      intent: null,
      thought: null,
      status: reason ?? null,
      ...(hasFailed && { error: reason?.message ? reason : newReason('errors.agentFailed') }),
      canContinue: hasFailed && !handedBack,
      entries: closeEntries(entries, run.id, hasFailed, Date.now()),
      ...(handedBack && {
        requestContext: handedBack.context,
        draft: draft || handedBack.prompt,
        pendingStart: false,
      }),
    })
    this.followEditing()
    // After a failure queued messages are withdrawn instead of starting another run. Otherwise
    // they make up the next request, unless a delivery is still going on; `deliverQueued` then
    // sends them when it ends.
    if (hasFailed) {
      this.queue.withdrawAll()
      // The agent may be gone, or want a new sign-in.
      void this.refresh()
    } else if (!this.queue.isBusy) this.sendQueued()
  }

  private followEditing(): void {
    // Without a run this is undefined, and null lifts the lock from the clips.
    const pending = this.run?.progress.pendingTools
    setAgentEditing(pending ? clipsUnderEdit(this.store.getState(), pending) : null)
  }

  private isCurrent(run: AgentRun): boolean {
    // False as soon as a stop begins, though `run` is only cleared in `finish`.
    return this.run === run && !run.controller.signal.aborted
  }

  private isInScope(call: CapabilityCall): boolean {
    const scope = this.executor.current?.scope
    return scope !== undefined && sameEditorScope(scope, call.scope)
  }

  private sendNote(runId: string, callId: string, text: string): void {
    // Notes are not awaited: a lost one is logged and the tool call goes on.
    this.connection.progress(runId, callId, text).catch((error) => log.warn('A note got lost', error))
  }

  /** Ends the program that the agent host keeps for the last run; the conversation's own session can be resumed. */
  private releaseRuntime(): void {
    // `finish` leaves this id in the store, so the last run can still be released when none is
    // current.
    const { lastRequestId } = this.store.getState()
    if (lastRequestId === null) return
    this.connection.cancel(lastRequestId).catch((error) => log.warn('The agent could not be released', error))
  }
}
