/*
 * Drives one Copilot session through its client library and feeds what it reports into the turn
 * under way. A run opens the client and session if there is none yet, settles the model, sends the
 * prompt and waits until the turn ends or the run is aborted. The session outlives a single run,
 * so its callbacks look up the current turn when they fire. Text that arrives while a command runs
 * is held back until none does. Closing stops the client and then removes the temporary folder.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import { runText } from '@/base/run-texts'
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
import { commandFolders, hasSandbox, makeTemporaryFolder } from '../sandbox'
import { ProviderTurn } from '../turn'
import { stopCopilotClient, withCopilotTimeout } from './calls'
import { CopilotEvents } from './events'
import { type CopilotClient, type CopilotSession, createCopilotClient, readCopilotModels } from './library'
import { ownProvider } from './own-provider'
import { askForCopilot, type PermissionRequest, permitCopilot, type UserInputRequest } from './permissions'
import { prepareCopilotProfile } from './profile'
import { CopilotSandbox } from './sandbox'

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
  /**
   * Chosen here, so that close() can name the session even when its creation never returned.
   */
  readonly #sessionId = randomUUID()
  readonly #events = new CopilotEvents()
  #client: CopilotClient | undefined
  #session: CopilotSession | undefined
  #sandbox: CopilotSandbox | undefined
  #temporaryFolder: string | undefined
  /** What the person said while a command ran. */
  #unsaid: string[] = []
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

  /**
   * False until a session has opened, so a runtime whose first run failed while opening is
   * replaced, not reused.
   */
  matches(run: RunContext): boolean {
    return this.#session !== undefined && this.#key === sessionKey(run)
  }

  async run(run: RunContext): Promise<void> {
    const turn = new ProviderTurn(run)
    this.#turn = turn
    const ping = setInterval(() => void this.#checkLife(turn), PING_MS)
    try {
      run.emit({ type: 'status', status: 'starting', ...runText('connecting', { agent: 'Copilot' }) })
      // Must be read before the next line fills the field: only a new session gets the earlier
      // conversation in its prompt.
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
      // A later run may have set its own turn by now, which must stay.
      if (this.#turn === turn) this.#turn = undefined
    }
  }

  async steer(text: string): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#session) return false
    if (this.#events.hasRunningCommand) {
      // Counts as accepted although nothing is sent yet; #goOn sends it once no command runs.
      this.#unsaid.push(text)
      return true
    }
    return this.#say(text, turn).then(
      () => true,
      () => false,
    )
  }

  async interrupt(): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#session) return false
    // Otherwise #goOn would send the held text after the abort and set the agent to work again.
    this.#unsaid = []
    await withCopilotTimeout(this.#session.abort(), turn.run.signal, INTERRUPT_MS)
    // True if the turn ends within 5 seconds, false if not. The timer alone does not keep the
    // process alive.
    return Promise.race([turn.ended.then(() => true), wait(INTERRUPT_MS, false, { ref: false })])
  }

  async close(): Promise<void> {
    const client = this.#client
    const session = this.#session
    // Emptied before the first wait, so that a second call does not stop the client again and
    // matches() is false at once.
    this.#client = undefined
    this.#session = undefined
    if (client) await stopCopilotClient(client, session, this.profile, this.#sessionId)
    if (this.#temporaryFolder) rmSync(this.#temporaryFolder, { recursive: true, force: true })
  }

  /** Between two steps of the turn. */
  async #say(text: string, { run }: ProviderTurn): Promise<void> {
    if (!this.#session) return
    await withCopilotTimeout(this.#session.send({ prompt: text, mode: 'immediate' }), run.signal)
  }

  async #open(run: RunContext): Promise<CopilotSession> {
    const { executable, cwd, skillPack, signal } = run
    const workingFolder = join(this.profile, 'work')
    mkdirSync(workingFolder, { recursive: true, mode: 0o700 })
    const temporary = makeTemporaryFolder()
    // Kept before the steps that can fail, so that close() still removes the folder.
    this.#temporaryFolder = temporary
    const environment = {
      ...prepareCopilotProfile(executable, workingFolder, this.profile, this.attachment),
      TMPDIR: temporary,
    }
    const runtime = { executable, sdkPath: await this.library() }
    // Fetching the library takes no signal, so an abort meanwhile is noticed here, before a client
    // is created.
    signal.throwIfAborted()
    const client = await createCopilotClient(runtime, cwd, this.profile, environment)
    // Set before the start, so that close() can also stop a client that fails to start.
    this.#client = client
    await withCopilotTimeout(client.start(), signal)
    const paths = new PathDisplay(cwd, skillPack)
    const opening = client.createSession({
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
      onEvent: (event: { type: string; data?: { toolCallId?: string } }) => this.#hear(event, paths),
      onPermissionRequest: (request: PermissionRequest) =>
        permitCopilot(this.#turn?.run, request, this.#sandbox),
      onUserInputRequest: (request: UserInputRequest) => askForCopilot(this.#turn?.run, request),
    })
    const session = await withCopilotTimeout(opening, signal)
    // Settled before the session is returned, and so before the first prompt. If Copilot refuses
    // the switch, open() gives undefined and the session goes on without a sandbox.
    if (run.request.approvalMode !== 'full-access' && (await hasSandbox(environment))) {
      const folders = commandFolders(run, temporary, this.attachment)
      this.#sandbox = await withCopilotTimeout(CopilotSandbox.open(session, folders), signal)
    }
    return session
  }

  #hear(event: { type: string; data?: { toolCallId?: string } }, paths: PathDisplay): void {
    // Each event cancels the pending finish. Idle at 0:00 would end the turn at 2:00, but a tool
    // event at 1:30 calls that off until the assistant is idle again.
    clearTimeout(this.#background)
    const turn = this.#turn
    if (event.type === 'assistant.idle') {
      this.#background = setTimeout(() => turn?.finish(), BACKGROUND_MS)
    }
    if (event.type === 'session.todos_changed') void this.#showPlan().catch(() => {})
    for (const message of this.#events.read(event)) turn?.show(paths.shorten(message))
    const hasEnded = event.type === 'session.idle'
    if (hasEnded || event.type === 'tool.execution_complete') {
      // The end of the whole turn passes no id, which releases all calls in the sandbox; a
      // completed tool passes its own.
      this.#goOn(hasEnded ? undefined : event.data?.toolCallId).catch((error) => turn?.fail(error))
    }
  }

  /** After a command, or the whole turn. */
  async #goOn(callId: string | undefined): Promise<void> {
    const turn = this.#turn
    if (turn && !this.#events.hasRunningCommand) {
      // The queue is emptied before the first wait, so two events close together cannot send the
      // same text twice.
      await Promise.all(this.#unsaid.splice(0).map((text) => this.#say(text, turn)))
    }
    await this.#sandbox?.end(callId)
  }

  /** The agent keeps its plan in a table of its session. */
  async #showPlan(): Promise<void> {
    const { rows } = todosSchema.parse(await this.#session?.rpc.plan.readSqlTodos())
    // A row without a title is dropped, and a status outside the table counts as pending: "Cut
    // intro" with "blocked" is shown as pending.
    const steps = rows.flatMap(({ title, status }) => {
      const known = PLAN_STATUS[status as keyof typeof PLAN_STATUS] ?? 'pending'
      return title?.trim() ? [{ title, status: known }] : []
    })
    this.#turn?.show({ type: 'plan', steps })
  }

  async #checkLife(turn: ProviderTurn): Promise<void> {
    if (!this.#client || !this.#session) return
    // The turn is passed in, so a ping that fails late fails the turn it was sent for, not the
    // next one.
    await withCopilotTimeout(this.#client.ping(), turn.run.signal).catch(() =>
      turn.fail(new Error('Copilot has closed.')),
    )
  }

  async #configureSelection(session: CopilotSession, { request, signal }: RunContext): Promise<void> {
    const { modelId, reasoningEffort } = request
    const selection = JSON.stringify([modelId ?? null, reasoningEffort ?? null])
    // The starting value stands for no model and no effort, so a run that names neither changes
    // nothing. Once a model was set, a run without one differs and fails below.
    if (selection === this.#selection) return
    if (!modelId) throw new Error('Choose a Copilot model before changing its settings.')
    const effort = reasoningEffort ?? (await this.#defaultEffort(modelId, signal))
    await withCopilotTimeout(session.setModel(modelId, { reasoningEffort: effort }), signal)
    // Saved only after the change succeeded, so a failed one is tried again on the next run.
    this.#selection = selection
  }

  /** Without one the session would keep the effort of the last model. */
  async #defaultEffort(modelId: string, signal: AbortSignal): Promise<string | undefined> {
    if (!this.#client || ownProvider()) return undefined
    const models = readCopilotModels(await withCopilotTimeout(this.#client.listModels(), signal))
    return models.find(({ id }) => id === modelId)?.defaultReasoningEffort
  }
}
