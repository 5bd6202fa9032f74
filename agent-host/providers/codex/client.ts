import { setTimeout as wait } from 'node:timers/promises'
import { rejection } from '../../shared-query'
import { type CommandLineAttachment, type ProviderRuntime, type RunContext, sessionKey } from '../contract'
import { INSTRUCTIONS, promptFor } from '../editor-context'
import { providerEnvironment } from '../environment'
import { flattenProviderError } from '../provider-errors'
import { ProviderTurn, type TurnMessage } from '../turn'
import { CodexConnection, type RequestId } from './connection'
import { greetCodex } from './discovery'
import { describeCodexItem } from './items'
import { answerCodexRequest } from './requests'
import { codexArguments } from './settings'
import { madeId, readTurnNotice, TURN_REQUESTS, type TurnNotice } from './turn-messages'

const INTERRUPT_MS = 5000

/** One app-server with one thread, which serves the runs of a conversation. */
export class CodexAppServerClient implements ProviderRuntime {
  readonly #key: string
  readonly #connection: CodexConnection
  #thread: Promise<string> | undefined
  #turn: ProviderTurn | undefined
  #turnId: string | undefined
  #endedTurnId: string | undefined
  #isClosed = false

  constructor(run: RunContext, attachment?: CommandLineAttachment) {
    const { executable, cwd, request } = run
    this.#key = sessionKey(run)
    this.#connection = new CodexConnection(
      {
        ...{ executable, cwd, args: codexArguments(request.approvalMode) },
        env: providerEnvironment(executable, attachment),
      },
      {
        onRequest: (id, method, params) => void this.#answer(id, method, params),
        onNotice: (method, params) => {
          if (!this.#isLate(params)) this.#hear(method, params)
        },
        onProblem: ({ kind, length }) => {
          this.#turn?.run.log.record('provider.protocol', { method: 'line', error: `${kind}: ${length}` })
        },
        onClose: (error) => {
          this.#isClosed = true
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
      run.emit({ type: 'status', status: 'starting', message: 'Connecting to Codex' })
      const isNewSession = !this.#thread
      this.#thread ??= this.#startThread(run)
      await Promise.race([
        this.#take(turn, await this.#thread, isNewSession),
        turn.ended,
        rejection(run.signal),
      ])
      await Promise.race([turn.ended, rejection(run.signal)])
    } catch (error) {
      if (error instanceof Error) throw error
      throw new Error(flattenProviderError(error).trim() || 'Codex could not complete this request.')
    } finally {
      this.#turn = undefined
      this.#endedTurnId = this.#turnId
    }
  }

  async steer(text: string): Promise<boolean> {
    if (!this.#turn || !this.#thread) return false
    const params = { threadId: await this.#thread, prompt: text }
    return this.#connection.request(TURN_REQUESTS.steer, params).then(
      () => true,
      () => false,
    )
  }

  async interrupt(): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#thread) return false
    await this.#connection.request(TURN_REQUESTS.interrupt, { threadId: await this.#thread })
    const hasEnded = turn.ended.then(
      () => true,
      () => !this.#isClosed,
    )
    return Promise.race([hasEnded, wait(INTERRUPT_MS, false, { ref: false })])
  }

  close(): Promise<void> {
    return this.#connection.close()
  }

  async #startThread({ cwd }: RunContext): Promise<string> {
    await greetCodex(this.#connection)
    return madeId(
      await this.#connection.request(TURN_REQUESTS.startThread, { cwd, instructions: INSTRUCTIONS }),
    )
  }

  async #take(turn: ProviderTurn, threadId: string, isNewSession: boolean): Promise<void> {
    const { run } = turn
    const { modelId, reasoningEffort } = run.request
    turn.begin('Codex')
    const started = await this.#connection.request(TURN_REQUESTS.startTurn, {
      threadId,
      prompt: promptFor(run, isNewSession),
      ...(modelId && { model: modelId }),
      ...(reasoningEffort && { reasoningEffort }),
    })
    this.#turnId = madeId(started)
    turn.noteTime('submitted')
  }

  async #answer(id: RequestId, method: string, params: unknown): Promise<void> {
    const turn = this.#turn
    if (!turn || this.#isLate(params)) return this.#connection.reject(id)
    try {
      const answer = await answerCodexRequest(turn.run, id, method, params)
      if (!answer) throw new Error('Unknown request')
      this.#connection.reply(id, answer)
    } catch (error) {
      this.#connection.reject(id)
      this.#failProtocol(turn, method, error)
    }
  }

  /** A turn that was interrupted may still be heard of in the next one. */
  #isLate(params: unknown): boolean {
    const { turnId } = (params ?? {}) as { turnId?: unknown }
    return turnId !== undefined && turnId === this.#endedTurnId
  }

  #hear(method: string, params: unknown): void {
    const turn = this.#turn
    if (!turn) return
    try {
      const notice = readTurnNotice(method, params)
      const message = notice && turnMessage(notice, turn.run.cwd)
      if (message) turn.show(message)
    } catch (error) {
      turn.run.log.record('provider.protocol', { method, error: String(error) })
    }
  }

  #failProtocol(turn: ProviderTurn, method: string, error: unknown): void {
    if (turn.run.signal.aborted || this.#turn !== turn) return
    turn.run.log.record('provider.protocol', { method, error: String(error) })
    turn.run.emit({
      ...{ type: 'runtime', activityId: 'connection', stage: 'connection', status: 'failed' },
      message:
        'The agent returned an unsupported tool message. Restart Quobrix and check the compatible runtime.',
    })
    turn.fail(new Error('Codex returned an unsupported tool or protocol message.'))
    void this.close()
  }
}

function turnMessage({ method, params }: TurnNotice, cwd: string): TurnMessage | undefined {
  switch (method) {
    case 'item/text':
      return { type: 'text', itemId: params.itemId, text: params.text, mode: 'append' }
    case 'item/started':
      return describeCodexItem(params.item, true, cwd)
    case 'item/completed': {
      const { id, text } = params.item
      const activity = describeCodexItem(params.item, false, cwd)
      return activity ?? (text ? { type: 'text', itemId: id, text, mode: 'replace', final: true } : undefined)
    }
    case 'turn/plan':
      return { type: 'plan', steps: params.steps }
    case 'turn/usage':
      return { type: 'usage', usage: params.usage }
    case 'turn/completed':
      return { type: 'end', error: params.error }
  }
}
