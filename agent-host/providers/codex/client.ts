/*
 * Drives one Codex app-server process for the runs of a conversation, one run at a time. A run
 * opens the thread if need be, starts a turn and waits for the end, while notices and requests of
 * Codex come in through the connection's callbacks and are turned into events, answers or an end.
 * A run can span several turns: steered words that were missed and answers to questions begin
 * another one. Code that has waited compares the current turn with the one it began with, since
 * the run may be over by then.
 */
import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import type { AgentFileChange } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { runText } from '@/base/run-texts'
import { newReason, TextError } from '@/base/text-error'
import { rejection } from '../../shared-query'
import {
  type CommandLineAttachment,
  type ProviderRuntime,
  type RunContext,
  sessionKey,
  workingStatus,
} from '../contract'
import { promptFor } from '../editor-context'
import { providerEnvironment } from '../environment'
import { flattenProviderError, RefusedAccountError } from '../provider-errors'
import { makeTemporaryFolder } from '../sandbox'
import { ProviderTurn, type TurnMessage } from '../turn'
import { CodexConnection, type RequestId } from './connection'
import { callEditorTool } from './editor-tool'
import { askInMessage, type MessageWithQuestions, readQuestions } from './questions'
import { answerCodexRequest } from './requests'
import { codexArguments } from './settings'
import { type CodexThread, type CodexThreads, modelOfTurn, openCodexThread } from './thread'
import { readTurnMessage } from './turn-messages'

/**
 * How long an interrupt waits for the turn to end before it counts as failed.
 */
const INTERRUPT_MS = 5000
/** Between signs of life while a command or a thought goes on. */
const LIFE_MS = 60_000

/** What a notice is about. */
const addressSchema = z.object({
  threadId: z.string().nullish(),
  turn: z.object({ id: z.string() }).nullish(),
  item: z.object({ clientId: z.string().nullish() }).nullish(),
})

/**
 * The answer to turn/start. Without an id in it the parse throws, and the run fails.
 */
const turnSchema = z.object({ turn: z.object({ id: z.string() }) })

/** One app-server with one thread, which serves the runs of a conversation. */
export class CodexAppServerClient implements ProviderRuntime {
  readonly #key: string
  readonly #temporaryFolder = makeTemporaryFolder()
  readonly #connection: CodexConnection
  /**
   * Set by the first run and kept, so that later runs go on in the same thread.
   */
  #opening: Promise<CodexThread> | undefined
  /**
   * Known once the thread is open; until then nothing can be steered or interrupted.
   */
  #threadId: string | undefined
  /**
   * The run under way, or undefined between runs, when notices are dropped and requests rejected.
   */
  #turn: ProviderTurn | undefined
  /** Settles with the id of the running turn. */
  #turnId: Promise<string> | undefined
  /**
   * The last turn that ended or was left behind. What still comes from it is ignored.
   */
  #endedTurnId: string | undefined
  /** Questions in messages. The run goes on with their answers. */
  #openQuestions = 0
  /** What the turn took of the person, until the model gets it. */
  readonly #steered = new Map<string, Promise<string | undefined>>()
  /** Of the running turn's file changes, by item: Codex doesn't repeat them when it asks for approval. */
  readonly #changedFiles = new Map<string, readonly AgentFileChange[]>()
  /**
   * When the run last showed something, in milliseconds of performance.now().
   */
  #toldAt = 0
  #isClosed = false

  constructor(
    run: RunContext,
    private readonly threads: CodexThreads,
    private readonly attachment?: CommandLineAttachment,
  ) {
    const { executable, cwd } = run
    this.#key = sessionKey(run)
    this.#connection = new CodexConnection(
      {
        executable,
        cwd,
        args: codexArguments({ run, attachment, temporaryFolder: this.#temporaryFolder }),
        env: { ...providerEnvironment(executable, attachment), TMPDIR: this.#temporaryFolder },
      },
      {
        onRequest: (id, method, params) => void this.#answer(id, method, params),
        onNotice: (method, params) => this.#hear(method, params),
        onProblem: ({ kind, length }) => {
          this.#turn?.run.log.record('provider.protocol', { method: 'line', error: `${kind}: ${length}` })
        },
        // A closed process can't be used again: from here on matches() is false, and a run that is
        // under way fails.
        onClose: (error) => {
          this.#isClosed = true
          this.#turn?.run.log.record('provider.closed', { said: error.said })
          this.#turn?.fail(error)
        },
      },
    )
  }

  matches(run: RunContext): boolean {
    return run.request.providerId === 'codex' && !this.#isClosed && this.#key === sessionKey(run)
  }

  async run(run: RunContext): Promise<void> {
    const turn = new ProviderTurn(run)
    this.#turn = turn
    try {
      run.emit({ type: 'status', status: 'starting', ...runText('connecting', { agent: 'Codex' }) })
      // The first race lasts until turn/start is answered, the second until the run is over. The
      // turn's end is in both, so a process that closes during the start is noticed too.
      await Promise.race([this.#take(turn), turn.ended, rejection(run.signal)])
      await Promise.race([turn.ended, rejection(run.signal)])
    } catch (error) {
      // Only without an account of its own is the refusal told as one of the person's key. If the
      // opening was what failed, this await throws its error again.
      if (error instanceof RefusedAccountError && !(await this.#opening)?.defaults.hasAccount) {
        throw new TextError(newReason('errors.agentOwnKeyRefused', { agent: 'Codex' }))
      }
      if (error instanceof Error) throw error
      // What was thrown without being an Error is flattened to text, and a blank text gives way to
      // a general message.
      const message = flattenProviderError(error).trim()
      throw new TextError(message ? { message } : newReason('errors.agentUnfinished', { agent: 'Codex' }))
    } finally {
      // Cleared first, since callbacks that still wait recognize by it that their run is over.
      this.#turn = undefined
      // Still set only if the run was left before its turn ended. The id may come later, and is
      // then noted so that the next run ignores that turn. The empty handler keeps a failed start
      // from becoming an unhandled rejection.
      this.#turnId?.then(
        (id) => {
          this.#endedTurnId = id
        },
        () => {},
      )
      this.#turnId = undefined
      this.#changedFiles.clear()
      this.#openQuestions = 0
      this.#steered.clear()
    }
  }

  async steer(text: string): Promise<boolean> {
    const id = randomUUID()
    const isTaken = this.#sendWords(id, text)
    // The entry stays until Codex names this id in an item, which shows that the words arrived.
    // Refused words resolve to undefined: #end waits for them but doesn't send them again, as the
    // caller has already been told false.
    this.#steered.set(
      id,
      isTaken.then((isTaken) => (isTaken ? text : undefined)),
    )
    return isTaken
  }

  async interrupt(): Promise<boolean> {
    const turn = this.#turn
    if (!turn) return false
    // A turn that ends by failing counts as stopped too, unless it failed because the process
    // closed.
    const hasEnded = turn.ended.then(
      () => true,
      () => !this.#isClosed,
    )
    const isStopped = this.#stopTurn().then((isAsked) => isAsked && hasEnded)
    // True only if Codex took the request and the turn ended in time. The timer doesn't keep the
    // host's process alive.
    return Promise.race([isStopped, wait(INTERRUPT_MS, false, { ref: false })])
  }

  async close(): Promise<void> {
    await this.#connection.close()
    // The folder is the TMPDIR of the process, so it goes after the process has closed.
    rmSync(this.#temporaryFolder, { recursive: true, force: true })
  }

  async #stopTurn(): Promise<boolean> {
    // A turn that is just starting is waited for, and interrupted as soon as its id is known.
    const [threadId, turnId] = [this.#threadId, await this.#turnId]
    if (!threadId || !turnId) return false
    await this.#connection.request('turn/interrupt', { threadId, turnId })
    await this.#endCommands()
    return true
  }

  /** They would outlive their turn, and nobody would see what they do. */
  async #endCommands(): Promise<void> {
    await this.#connection.request('thread/backgroundTerminals/clean', { threadId: this.#threadId })
  }

  async #take(turn: ProviderTurn): Promise<void> {
    const { run } = turn
    // Has to be read before the next line sets #opening. On a resumed thread even the first run
    // doesn't count as the first.
    const isFirstRun = !this.#opening
    this.#opening ??= openCodexThread(this.#connection, run, this.threads)
    const thread = await this.#opening
    // The run may have been aborted while the thread was opening. Without this a turn would start
    // that nobody waits for.
    run.signal.throwIfAborted()
    this.#threadId = thread.id
    turn.begin('Codex')
    this.#toldAt = performance.now()
    await this.#startTurn(thread, run, promptFor(run, isFirstRun && !thread.isResumed))
    turn.noteTime('submitted')
  }

  async #startTurn(thread: CodexThread, run: RunContext, text: string): Promise<void> {
    const choice = modelOfTurn(run.request, thread)
    run.emit({ type: 'model', model: choice.model ?? null, effort: choice.effort ?? null })
    const started = this.#connection.request('turn/start', {
      threadId: thread.id,
      input: inputOf(text),
      ...choice,
    })
    // Stored as a promise before the answer is there, so that steering, interrupting and #end can
    // wait for the id.
    this.#turnId = started.then((result) => turnSchema.parse(result).turn.id)
    await this.#turnId
  }

  /** Whether the running turn takes them. */
  async #sendWords(clientUserMessageId: string, text: string): Promise<boolean> {
    // A start that failed reads as "no turn" here. Codex gets the expected id along, and a refusal
    // becomes false instead of an error.
    const expectedTurnId = await this.#turnId?.catch(() => undefined)
    if (!this.#threadId || !expectedTurnId) return false
    const ids = { threadId: this.#threadId, expectedTurnId, clientUserMessageId }
    return this.#connection.request('turn/steer', { ...ids, input: inputOf(text) }).then(
      () => true,
      () => false,
    )
  }

  /** The person's answers are a message in the turn, or begin another one if it has ended meanwhile. */
  async #ask(turn: ProviderTurn, message: MessageWithQuestions): Promise<void> {
    this.#openQuestions++
    const answers = await askInMessage(turn.run, message)
    // The end of the run has already set the count to 0; counting down now would make it negative.
    if (this.#turn !== turn) return
    this.#openQuestions--
    // No turn id means that the turn ended while the person was answering, so the answers begin
    // the next one.
    if (!this.#turnId) return this.#goOn(turn, answers)
    const id = randomUUID()
    // Unlike steered words, answers are kept even if the turn refuses them, and #end then sends
    // them in a new turn.
    this.#steered.set(
      id,
      this.#sendWords(id, answers).then(() => answers),
    )
  }

  /** The run goes on while answers are awaited, and for words that came too late for the turn. */
  async #end(turn: ProviderTurn, end: TurnMessage, turnId: string): Promise<void> {
    // Set before the first wait, so that whatever follows of this turn is already late.
    this.#endedTurnId = turnId
    // The end can be heard before turn/start is answered, hence the wait. An end of another turn
    // is none of ours.
    if ((await this.#turnId) !== turnId) return
    // From here on steer() gives false, and answers to questions begin a turn themselves.
    this.#turnId = undefined
    // Requests to steer may still be on their way, and only their results tell which words were
    // missed.
    const texts = await Promise.all(this.#steered.values())
    // While this waited, the run may have ended or #ask may have begun a turn. The end of that
    // turn then deals with what is left in #steered.
    if (this.#turn !== turn || this.#turnId) return
    this.#steered.clear()
    const missed = texts.filter((text) => text !== undefined)
    if (missed.length > 0) return this.#goOn(turn, missed.join('\n\n'))
    // The run stays open without a turn; #ask goes on with it once the answers are there.
    if (this.#openQuestions > 0) return
    // A failed cleanup must not keep the run from ending.
    await this.#endCommands().catch(() => {})
    turn.show(end)
  }

  async #goOn(turn: ProviderTurn, text: string): Promise<void> {
    const thread = await this.#opening
    if (thread) await this.#startTurn(thread, turn.run, text)
  }

  async #answer(id: RequestId, method: string, params: unknown): Promise<void> {
    const turn = this.#turn
    // Codex waits for an answer to each request, so a late one is rejected rather than dropped.
    if (!turn || this.#isLate(params)) return this.#connection.reject(id)
    try {
      const answer =
        method === 'item/tool/call'
          ? await callEditorTool(turn.run, this.attachment, params)
          : await answerCodexRequest(
              turn.run,
              id,
              method,
              params,
              this.#changedFiles,
              (await this.#opening)?.asksAlways,
            )
      // No answer means that the method is unknown. That is recorded and rejected, but the run
      // goes on.
      if (answer) return this.#connection.reply(id, answer)
      turn.run.log.record('provider.protocol', { method, error: 'Unknown request' })
      this.#connection.reject(id)
    } catch (error) {
      // Rejected before the run is failed, because failing it also closes the connection.
      this.#connection.reject(id)
      this.#failProtocol(turn, method, error)
    }
  }

  #hear(method: string, params: unknown): void {
    const turn = this.#turn
    if (!turn || this.#isLate(params)) return
    try {
      const { item, threadId, turn: told } = addressSchema.parse(params)
      // Codex repeats the id that the words were sent with: they have arrived and need no second
      // turn.
      if (item?.clientId) this.#steered.delete(item.clientId)
      const questions = readQuestions(method, params)
      if (questions) {
        this.#ask(turn, questions).catch((error) => turn.fail(error))
        return
      }
      const message = readTurnMessage(method, params, turn.run.cwd)
      // Notices that show nothing, and mere usage, don't reset the clock but may give a sign of
      // life.
      if (!message || message.type === 'usage') this.#noteLife(turn.run)
      else this.#toldAt = performance.now()
      if (!message) return
      const isActivity = message.type === 'runtime'
      // Comes before the check of the thread, so the files of a helping agent are known as well
      // when it asks for approval.
      if (isActivity && message.files) this.#changedFiles.set(message.activityId, message.files)
      // Of an agent that helps this one, only the steps count.
      if (!isActivity && message.type !== 'usage' && threadId !== this.#threadId) return
      // Only an end without an error may lead to another turn. One with an error ends the run at
      // once, whatever words or questions are open.
      if (message.type === 'end' && !message.error && told) {
        this.#end(turn, message, told.id).catch((error) => turn.fail(error))
      } else turn.show(message)
    } catch (error) {
      // A notice that can't be read is only recorded, whereas a request that fails ends the run.
      turn.run.log.record('provider.protocol', { method, error: String(error) })
    }
  }

  /** A run that says nothing for long is taken for dead, and much of what Codex tells shows nothing. */
  #noteLife(run: RunContext): void {
    // With something shown at 10 s, a silent notice at 30 s does nothing and one at 70 s tells
    // that Codex is working. It takes a notice to get here; no timer runs.
    if (performance.now() - this.#toldAt < LIFE_MS) return
    this.#toldAt = performance.now()
    run.emit(workingStatus('Codex', 'waiting'))
  }

  /** A turn that was interrupted may still be heard of in the next one. */
  #isLate(params: unknown): boolean {
    const { turnId, turn } = (params ?? {}) as { turnId?: unknown; turn?: { id?: unknown } }
    // Some messages carry turnId, others a turn with its id. Before any turn has ended, the first
    // check matters: a message with neither would otherwise equal undefined and be dropped.
    return this.#endedTurnId !== undefined && (turnId ?? turn?.id) === this.#endedTurnId
  }

  #failProtocol(turn: ProviderTurn, method: string, error: unknown): void {
    // An aborted or finished run has nothing left to fail.
    if (turn.run.signal.aborted || this.#turn !== turn) return
    turn.run.log.record('provider.protocol', { method, error: String(error) })
    turn.run.emit({
      type: 'runtime',
      activityId: 'connection',
      stage: 'connection',
      status: 'failed',
      ...runText('protocol'),
    })
    // Failed before the connection closes, since onClose fails the turn as well, with a less
    // telling error.
    turn.fail(new Error('Codex returned an unsupported tool or protocol message.'))
    void this.close()
  }
}

function inputOf(text: string): object[] {
  return [{ type: 'text', text }]
}
