import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { rejection } from '../../shared-query'
import { type CommandLineAttachment, type ProviderRuntime, type RunContext, sessionKey } from '../contract'
import { promptFor } from '../editor-context'
import { providerEnvironment } from '../environment'
import { permitOperation } from '../permit-operation'
import { ProviderTurn, type TurnMessage } from '../turn'
import { type ClaudeQuery, loadClaudeLibrary } from './library'
import { PathDisplay } from './path-display'
import { PromptStream } from './prompt-stream'
import { claudeQueryOptions, readClaudeSettings } from './query-options'
import { type ClaudeSessionTable, conversationKey } from './session-table'

const INTERRUPT_MS = 5000

/** One session of Claude Code, which serves the runs of a conversation. */
export class ClaudeCodeProvider implements ProviderRuntime {
  readonly #key: string
  readonly #model: string
  readonly #prompt = new PromptStream()
  #query: Promise<ClaudeQuery> | undefined
  #turn: ProviderTurn | undefined
  #isClosed = false

  constructor(
    run: RunContext,
    private readonly sessions: ClaudeSessionTable,
    private readonly library: string | undefined,
    private readonly attachment?: CommandLineAttachment,
  ) {
    this.#key = sessionKey(run)
    this.#model = modelOf(run)
  }

  matches(run: RunContext): boolean {
    return !this.#isClosed && this.#key === sessionKey(run) && this.#model === modelOf(run)
  }

  async run(run: RunContext): Promise<void> {
    const turn = new ProviderTurn(run)
    this.#turn = turn
    try {
      run.emit({ type: 'status', status: 'starting', message: 'Connecting to Claude Code' })
      const isNewSession = !this.#query && this.#savedSession(run) === undefined
      this.#query ??= this.#open(run)
      await Promise.race([this.#query, rejection(run.signal)])
      turn.begin('Claude Code')
      this.#prompt.push(promptFor(run, isNewSession), randomUUID())
      turn.noteTime('submitted')
      await Promise.race([turn.ended, rejection(run.signal)])
    } finally {
      if (this.#turn === turn) this.#turn = undefined
    }
  }

  async steer(text: string): Promise<boolean> {
    if (!this.#turn || this.#isClosed) return false
    this.#prompt.push(text, randomUUID())
    return true
  }

  async interrupt(): Promise<boolean> {
    const turn = this.#turn
    if (!turn || !this.#query) return false
    await (await this.#query).interrupt()
    const hasEnded = turn.ended.then(
      () => true,
      () => !this.#isClosed,
    )
    return Promise.race([hasEnded, wait(INTERRUPT_MS, false, { ref: false })])
  }

  async close(): Promise<void> {
    this.#isClosed = true
    this.#prompt.close()
    const query = await this.#query?.catch(() => undefined)
    await query?.close()
  }

  async #open(run: RunContext): Promise<ClaudeQuery> {
    const { executable, cwd } = run
    const library = await loadClaudeLibrary(this.library)
    const env = providerEnvironment(executable, this.attachment)
    const { settings, mcpServers } = readClaudeSettings(env)
    const query = library.query({
      prompt: this.#prompt,
      options: {
        ...claudeQueryOptions(run, skillsOf(run.skillPack)),
        ...{ pathToClaudeCodeExecutable: executable, cwd, env, settings },
        mcpServers: { ...mcpServers, ...this.#editorServer() },
      },
      resume: this.#savedSession(run),
      permit: async (operation, callId) => {
        const asking = this.#turn?.run
        return asking ? permitOperation(asking, operation, `claude:${callId}`) : false
      },
    })
    void this.#listen(query, new PathDisplay(cwd, run.skillPack))
    return query
  }

  /** Our commands, as tools that the agent need not run in a shell. */
  #editorServer(): object {
    if (!this.attachment) return {}
    const { bin, socket, token } = this.attachment
    const env = { QUOBRIX_SOCKET: socket, QUOBRIX_TOKEN: token }
    return { quobrix: { command: join(bin, 'quobrix'), args: ['mcp'], env } }
  }

  async #listen(query: ClaudeQuery, paths: PathDisplay): Promise<void> {
    try {
      for await (const message of query) {
        const run = this.#turn?.run
        if (message.type === 'session' && run) this.sessions.set(sessionEntry(run), message.id)
        this.#turn?.show(withShortPaths(message, paths))
      }
      this.#turn?.fail(new Error('Claude Code has closed.'))
    } catch (error) {
      this.#turn?.fail(error)
    }
    this.#isClosed = true
  }

  #savedSession(run: RunContext): string | undefined {
    return this.sessions.get(sessionEntry(run))
  }
}

function sessionEntry({ request, cwd }: RunContext): string {
  return conversationKey(request.conversationId ?? request.runId, request.scope, cwd)
}

/** A session keeps the model and effort that it began with. */
function modelOf({ request }: RunContext): string {
  return JSON.stringify([request.modelId, request.reasoningEffort])
}

function withShortPaths(message: TurnMessage, paths: PathDisplay): TurnMessage {
  if (message.type !== 'runtime') return message
  const { message: text, output } = message
  return { ...message, message: paths.relative(text), ...(output && { output: paths.relative(output) }) }
}

function skillsOf(skillPack: string | undefined): string[] {
  const folder = skillPack && join(skillPack, 'skills')
  if (!folder || !existsSync(folder)) return []
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) =>
    entry.isDirectory() ? [entry.name] : [],
  )
}
