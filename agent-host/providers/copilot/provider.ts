import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import { rejection } from '../../shared-query'
import {
  type CommandLineAttachment,
  editorServer,
  type ProviderRuntime,
  type RunContext,
  sessionKey,
} from '../contract'
import { INSTRUCTIONS, promptFor } from '../editor-context'
import { PathDisplay } from '../path-display'
import { ProviderTurn } from '../turn'
import { stopCopilotClient, withCopilotTimeout } from './calls'
import { CopilotEvents } from './events'
import { type CopilotClient, type CopilotSession, createCopilotClient, readCopilotModels } from './library'
import { ownProvider } from './own-provider'
import { askForCopilot, type PermissionRequest, permitCopilot, type UserInputRequest } from './permissions'
import { prepareCopilotProfile } from './profile'

const INTERRUPT_MS = 5000
/** A program that dies tells nobody. */
const PING_MS = 5000
/** A server that the agent left running would hold the turn open for ever. */
const BACKGROUND_MS = 2 * 60 * 1000

const todosSchema = z.object({
  rows: z.array(z.object({ title: z.string().nullish(), status: z.string().nullish() })),
})
const PLAN_STATUS = { done: 'completed', completed: 'completed', in_progress: 'in_progress' } as const

/** One session of Copilot in the editor's own profile, which serves the runs of a conversation. */
export class CopilotProvider implements ProviderRuntime {
  readonly #key: string
  readonly #sessionId = randomUUID()
  readonly #events = new CopilotEvents()
  #client: CopilotClient | undefined
  #session: CopilotSession | undefined
  /** The model and effort last given to the session. */
  #selection = JSON.stringify([null, null])
  #turn: ProviderTurn | undefined
  #background: NodeJS.Timeout | undefined

  constructor(
    run: RunContext,
    private readonly profile: string,
    private readonly library: () => Promise<string>,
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
    const ping = setInterval(() => void this.#checkLife(turn), PING_MS)
    try {
      run.emit({ type: 'status', status: 'starting', message: 'Connecting to Copilot' })
      const isNewSession = !this.#session
      this.#session ??= await this.#open(run)
      await this.#configureSelection(this.#session, run)
      turn.begin('Copilot')
      await withCopilotTimeout(this.#session.send({ prompt: promptFor(run, isNewSession) }), run.signal)
      turn.noteTime('submitted')
      await Promise.race([turn.ended, rejection(run.signal)])
    } finally {
      clearInterval(ping)
      clearTimeout(this.#background)
      if (this.#turn === turn) this.#turn = undefined
    }
  }

  async steer(text: string): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#session) return false
    const mode = this.#events.hasRunningCommand ? 'enqueue' : 'immediate'
    return withCopilotTimeout(this.#session.send({ prompt: text, mode }), turn.run.signal).then(
      () => true,
      () => false,
    )
  }

  async interrupt(): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#session) return false
    await withCopilotTimeout(this.#session.abort(), turn.run.signal, INTERRUPT_MS)
    return Promise.race([turn.ended.then(() => true), wait(INTERRUPT_MS, false, { ref: false })])
  }

  async close(): Promise<void> {
    const client = this.#client
    const session = this.#session
    this.#client = undefined
    this.#session = undefined
    if (client) await stopCopilotClient(client, session, this.profile, this.#sessionId)
  }

  async #open({ executable, cwd, skillPack, signal }: RunContext): Promise<CopilotSession> {
    const workingFolder = join(this.profile, 'work')
    mkdirSync(workingFolder, { recursive: true, mode: 0o700 })
    const environment = prepareCopilotProfile(executable, workingFolder, this.profile, this.attachment)
    const runtime = { executable, sdkPath: await this.library() }
    signal.throwIfAborted()
    const client = await createCopilotClient(runtime, cwd, this.profile, environment)
    this.#client = client
    await withCopilotTimeout(client.start(), signal)
    const paths = new PathDisplay(cwd, skillPack)
    const session = client.createSession({
      sessionId: this.#sessionId,
      ...ownProvider(),
      streaming: true,
      systemMessage: { content: INSTRUCTIONS },
      ...(skillPack && { skillDirectories: [join(skillPack, 'skills')] }),
      ...(this.attachment && { mcpServers: { quobrix: editorServer(this.attachment) } }),
      // What stays of a session lies in its own folder, which goes with it.
      enableSessionStore: false,
      enableSessionTelemetry: false,
      manageScheduleEnabled: false,
      onEvent: (event: { type: string }) => this.#hear(event, paths),
      onPermissionRequest: (request: PermissionRequest) => permitCopilot(this.#turn?.run, request),
      onUserInputRequest: (request: UserInputRequest) => askForCopilot(this.#turn?.run, request),
    })
    return withCopilotTimeout(session, signal)
  }

  #hear(event: { type: string }, paths: PathDisplay): void {
    clearTimeout(this.#background)
    const turn = this.#turn
    if (event.type === 'assistant.idle') {
      this.#background = setTimeout(() => turn?.finish(), BACKGROUND_MS)
    }
    if (event.type === 'session.todos_changed') void this.#showPlan().catch(() => {})
    for (const message of this.#events.read(event)) turn?.show(paths.shorten(message))
  }

  /** The agent keeps its plan in a table of its session. */
  async #showPlan(): Promise<void> {
    const { rows } = todosSchema.parse(await this.#session?.rpc.plan.readSqlTodos())
    const steps = rows.flatMap(({ title, status }) => {
      const known = PLAN_STATUS[status as keyof typeof PLAN_STATUS] ?? 'pending'
      return title?.trim() ? [{ title, status: known }] : []
    })
    this.#turn?.show({ type: 'plan', steps })
  }

  async #checkLife(turn: ProviderTurn): Promise<void> {
    if (!this.#client || !this.#session) return
    await withCopilotTimeout(this.#client.ping(), turn.run.signal).catch(() =>
      turn.fail(new Error('Copilot has closed.')),
    )
  }

  async #configureSelection(session: CopilotSession, { request, signal }: RunContext): Promise<void> {
    const { modelId, reasoningEffort } = request
    const selection = JSON.stringify([modelId ?? null, reasoningEffort ?? null])
    if (selection === this.#selection) return
    if (!modelId) throw new Error('Choose a Copilot model before changing its settings.')
    const effort = reasoningEffort ?? (await this.#defaultEffort(modelId, signal))
    await withCopilotTimeout(session.setModel(modelId, { reasoningEffort: effort }), signal)
    this.#selection = selection
  }

  /** Without one the session would keep the effort of the last model. */
  async #defaultEffort(modelId: string, signal: AbortSignal): Promise<string | undefined> {
    if (!this.#client || ownProvider()) return undefined
    const models = readCopilotModels(await withCopilotTimeout(this.#client.listModels(), signal))
    return models.find(({ id }) => id === modelId)?.defaultReasoningEffort
  }
}
