/*
 * Keeps one session of Claude Code open across runs and lets each run take a turn in it. A run
 * opens the session if need be, applies the chosen model, pushes its prompt into the stream and
 * waits for the turn to end. Meanwhile a listener reads the session in the background and passes
 * what it hears to the current turn, so #turn links the two. The ids in #messages.unanswered tell
 * steering, interrupting and the reader of results what is still open.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { runText } from '@/base/run-texts'
import { newReason, TextError } from '@/base/text-error'
import { rejection } from '../../shared-query'
import {
  type CommandLineAttachment,
  editorServer,
  type ProviderRuntime,
  type RunContext,
  sessionKey,
} from '../contract'
import { promptFor } from '../editor-context'
import { PathDisplay } from '../path-display'
import { RefusedAccountError } from '../provider-errors'
import { commandFolders, hasSandbox, makeTemporaryFolder } from '../sandbox'
import { type SessionTable, sessionEntry } from '../session-table'
import { ProviderTurn } from '../turn'
import { type ClaudeQuery, loadClaudeLibrary } from './library'
import { ClaudeMessages } from './messages'
import { answerClaude, type PermissionDetails } from './permissions'
import { PromptStream } from './prompt-stream'
import { claudeQueryOptions } from './query-options'
import { claudeSandbox, removeSandboxTraces } from './sandbox'
import { claudeEnvironment, KEYS, readClaudeSettings } from './settings'

const INTERRUPT_MS = 5000

/** One session of Claude Code, which serves the runs of a conversation. */
export class ClaudeCodeProvider implements ProviderRuntime {
  readonly #key: string
  readonly #cwd: string
  readonly #messages = new ClaudeMessages()
  #prompt = new PromptStream()
  #query: Promise<ClaudeQuery> | undefined
  /** The one whose process runs, also while it does not answer yet. */
  #started: ClaudeQuery | undefined
  /** The session knows what was said before. */
  #remembers = false
  #selection: string
  #turn: ProviderTurn | undefined
  #temporaryFolder: string | undefined
  #isClosed = false

  constructor(
    run: RunContext,
    private readonly sessions: SessionTable,
    private readonly library: () => Promise<string>,
    private readonly attachment?: CommandLineAttachment,
  ) {
    this.#key = sessionKey(run)
    this.#cwd = run.cwd
    this.#selection = selectionOf(run)
  }

  matches(run: RunContext): boolean {
    return !this.#isClosed && this.#key === sessionKey(run)
  }

  async run(run: RunContext): Promise<void> {
    try {
      await this.#takeTurn(run)
    } catch (error) {
      if (error instanceof RefusedAccountError) throw refusedKey(run.executable) ?? error
      if (!isLostSession(error) || run.signal.aborted) throw error
      // Forgotten first, because #open resumes whatever id is stored and would ask for the lost
      // session again. There is one more try; its failure goes to the caller.
      this.sessions.set(sessionEntry(run), null)
      await this.close()
      // A late failure of the old session finds another #started and leaves the new turn alone.
      this.#started = undefined
      this.#query = undefined
      this.#isClosed = false
      await this.#takeTurn(run)
    }
  }

  async steer(text: string): Promise<boolean> {
    // Text can join only while a message is unanswered; its own id then keeps the turn open past
    // the earlier result.
    if (!this.#turn || this.#isClosed || this.#messages.unanswered.size === 0) return false
    this.#say(text)
    return true
  }

  /**
   * True once the turn has ended, also with an error while the provider is open; false when there
   * is nothing to stop, when the provider was closed or when 5000 ms went by after the request.
   * The timer doesn't keep the process alive.
   */
  async interrupt(): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#query) return false
    const stopped = this.#stop(await this.#query).then(() => turn.ended)
    const hasEnded = stopped.then(
      () => true,
      () => !this.#isClosed,
    )
    return Promise.race([hasEnded, wait(INTERRUPT_MS, false, { ref: false })])
  }

  async close(): Promise<void> {
    this.#isClosed = true
    this.#prompt.close()
    // Not #query, which may still be pending and would hold up the closing.
    this.#started?.close()
    if (this.#temporaryFolder) rmSync(this.#temporaryFolder, { recursive: true, force: true })
    removeSandboxTraces(this.#cwd)
  }

  async #takeTurn(run: RunContext): Promise<void> {
    const turn = new ProviderTurn(run)
    this.#turn = turn
    try {
      run.emit({ type: 'status', status: 'starting', ...runText('connecting', { agent: 'Claude Code' }) })
      this.#query ??= this.#open(run)
      const query = await Promise.race([this.#query, rejection(run.signal)])
      await Promise.race([this.#configureSelection(query, run), rejection(run.signal)])
      turn.begin('Claude Code')
      // Has to follow the opening, which sets #remembers by whether a session is resumed.
      this.#say(promptFor(run, !this.#remembers))
      this.#remembers = true
      turn.noteTime('submitted')
      await Promise.race([turn.ended, rejection(run.signal)])
    } finally {
      // A later turn may have taken the place already and must keep it.
      if (this.#turn === turn) this.#turn = undefined
    }
  }

  #say(text: string): void {
    const uuid = randomUUID()
    this.#messages.unanswered.add(uuid)
    this.#prompt.push(text, uuid)
  }

  /** What still waits would run after the interrupt. */
  async #stop(query: ClaudeQuery): Promise<void> {
    // A Set keeps the order in which messages were said, and the first is taken to be at work: of
    // a, b and c only b and c are cancelled.
    const [, ...waiting] = this.#messages.unanswered
    await Promise.all(waiting.map((uuid) => query.cancelAsyncMessage?.(uuid)))
    for (const uuid of waiting) this.#messages.unanswered.delete(uuid)
    await query.interrupt()
  }

  async #open(run: RunContext): Promise<ClaudeQuery> {
    const library = await loadClaudeLibrary(await this.library())
    // An abort while the library loaded stops here, before a temporary folder or a session exists.
    run.signal.throwIfAborted()
    const resume = this.sessions.get(sessionEntry(run))
    this.#remembers = resume !== undefined
    const { executable, cwd, skillPack } = run
    const temporary = makeTemporaryFolder()
    this.#temporaryFolder = temporary
    const env = { ...claudeEnvironment(executable, this.attachment), TMPDIR: temporary }
    const { settings, mcpServers } = readClaudeSettings(env)
    const isContained = run.request.approvalMode !== 'full-access' && (await hasSandbox(env))
    const sandbox = isContained && claudeSandbox(commandFolders(run, temporary, this.attachment), cwd)
    // On a second try close() has shut the former stream for good, and pushing to it would throw.
    this.#prompt = new PromptStream()
    const query = library.query({
      prompt: this.#prompt,
      options: {
        ...claudeQueryOptions(run, skillsOf(skillPack)),
        pathToClaudeCodeExecutable: executable,
        cwd,
        env,
        resume,
        settings,
        settingsDelivery: 'initialize',
        ...(sandbox && { sandbox }),
        mcpServers: {
          ...mcpServers,
          ...(this.attachment && { quobrix: { ...editorServer(this.attachment), alwaysLoad: true } }),
        },
        // Asks in the turn that is current at that moment, not in the run that opened the session;
        // between turns the answer is no.
        canUseTool: async (tool: string, input: Record<string, unknown>, details: PermissionDetails) => {
          const asking = this.#turn?.run
          if (asking) return answerClaude(asking, tool, input, details, isContained)
          return { behavior: 'deny', message: 'Nobody is there to allow this.' }
        },
      },
    })
    // Set before the first answer, so close() can end a session that is still silent.
    this.#started = query
    const heard = this.#listen(query, new PathDisplay(cwd, skillPack))
    // Listening has begun already, so a session that dies before it answers fails the opening
    // instead of leaving it to wait.
    await Promise.race([query.accountInfo(), heard])
    // From here on a failure goes to the current turn and closes the provider.
    heard.catch((error) => {
      if (this.#started !== query) return
      this.#turn?.fail(error)
      return this.close()
    })
    return query
  }

  /** Ends with the session, and then always with an error. */
  async #listen(query: ClaudeQuery, paths: PathDisplay): Promise<never> {
    for await (const message of query) {
      for (const told of this.#messages.read(message)) {
        const run = this.#turn?.run
        if (told.type === 'session' && run) this.sessions.set(sessionEntry(run), told.id)
        this.#turn?.show(paths.shorten(told))
      }
    }
    // Even a quiet end is an error, or a turn that waits for its result would go on waiting.
    throw new Error('Claude Code has closed.')
  }

  async #configureSelection(query: ClaudeQuery, run: RunContext): Promise<void> {
    const selection = selectionOf(run)
    if (selection === this.#selection) return
    const { modelId, reasoningEffort } = run.request
    await query.setModel(modelId)
    await query.applyFlagSettings({ effortLevel: reasoningEffort ?? null })
    // Stored last: if either call fails, the next run tries both again.
    this.#selection = selection
  }
}

function selectionOf({ request }: RunContext): string {
  return JSON.stringify([request.modelId, request.reasoningEffort])
}

/** With a key a sign-in changes nothing. */
function refusedKey(executable: string): Error | undefined {
  const env = claudeEnvironment(executable)
  // The first variable that is set gives its name to the message; with none, run() throws the
  // original error.
  const key = KEYS.find((name) => env[name])
  if (!key) return undefined
  return new TextError(newReason('errors.agentKeyRefused', { key, agent: 'Claude Code' }))
}

/** The person, or Claude Code itself, has cleared the conversation away. */
function isLostSession(error: unknown): boolean {
  return error instanceof Error && /No conversation found/i.test(error.message)
}

function skillsOf(skillPack: string | undefined): string[] {
  const folder = skillPack && join(skillPack, 'skills')
  if (!folder || !existsSync(folder)) return []
  // Only folders count as skills; loose files beside them are left out.
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) =>
    entry.isDirectory() ? [entry.name] : [],
  )
}
