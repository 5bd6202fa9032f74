import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { rejection } from '../../shared-query'
import { type CommandLineAttachment, type ProviderRuntime, type RunContext, sessionKey } from '../contract'
import { INSTRUCTIONS, promptFor } from '../editor-context'
import { permitOperation } from '../permit-operation'
import { ProviderTurn } from '../turn'
import { stopCopilotClient, withCopilotTimeout } from './calls'
import {
  type CopilotClient,
  type CopilotRuntimeChoice,
  type CopilotSession,
  createCopilotClient,
} from './library'
import { prepareCopilotProfile } from './profile'

const INTERRUPT_MS = 5000

/** One session of Copilot in the editor's own profile, which serves the runs of a conversation. */
export class CopilotProvider implements ProviderRuntime {
  readonly #key: string
  readonly #sessionId = randomUUID()
  #client: CopilotClient | undefined
  #session: CopilotSession | undefined
  /** The model and effort last given to the session. */
  #selection = JSON.stringify([null, null])
  #turn: ProviderTurn | undefined

  constructor(
    run: RunContext,
    private readonly profile: string,
    private readonly runtime: CopilotRuntimeChoice | undefined,
    private readonly attachment?: CommandLineAttachment,
  ) {
    this.#key = sessionKey(run)
  }

  matches(run: RunContext): boolean {
    return this.#session !== undefined && this.#key === sessionKey(run)
  }

  async run(run: RunContext): Promise<void> {
    const turn = new ProviderTurn(run)
    this.#turn = turn
    try {
      run.emit({ type: 'status', status: 'starting', message: 'Connecting to Copilot' })
      const isNewSession = !this.#session
      this.#session ??= await this.#open(run)
      await this.#configureSelection(this.#session, run)
      turn.begin('Copilot')
      await withCopilotTimeout(this.#session.send(promptFor(run, isNewSession)), run.signal)
      turn.noteTime('submitted')
      await Promise.race([turn.ended, rejection(run.signal)])
    } finally {
      if (this.#turn === turn) this.#turn = undefined
    }
  }

  async steer(text: string): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#session) return false
    return withCopilotTimeout(this.#session.send(text), turn.run.signal).then(
      () => true,
      () => false,
    )
  }

  async interrupt(): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#session) return false
    await withCopilotTimeout(this.#session.interrupt(), turn.run.signal, INTERRUPT_MS)
    return Promise.race([turn.ended.then(() => true), wait(INTERRUPT_MS, false, { ref: false })])
  }

  async close(): Promise<void> {
    const client = this.#client
    const session = this.#session
    this.#client = undefined
    this.#session = undefined
    if (client) await stopCopilotClient(client, session, this.profile, this.#sessionId)
  }

  async #open({ executable, cwd, signal }: RunContext): Promise<CopilotSession> {
    const workingFolder = join(this.profile, 'work')
    mkdirSync(workingFolder, { recursive: true, mode: 0o700 })
    const environment = prepareCopilotProfile(executable, workingFolder, this.profile, this.attachment)
    const client = await createCopilotClient(this.runtime, cwd, this.profile, environment)
    this.#client = client
    await withCopilotTimeout(client.start(), signal)
    const session = client.openSession({
      id: this.#sessionId,
      instructions: INSTRUCTIONS,
      hear: (message) => this.#turn?.show(message),
      permit: async (operation, callId) => {
        const asking = this.#turn?.run
        return asking ? permitOperation(asking, operation, `copilot:${callId}`) : false
      },
    })
    return withCopilotTimeout(session, signal)
  }

  async #configureSelection(session: CopilotSession, { request, signal }: RunContext): Promise<void> {
    const { modelId, reasoningEffort } = request
    const selection = JSON.stringify([modelId ?? null, reasoningEffort ?? null])
    if (selection === this.#selection) return
    if (!modelId) throw new Error('Choose a Copilot model before changing its settings.')
    await withCopilotTimeout(session.setModel(modelId, reasoningEffort), signal)
    this.#selection = selection
  }
}
