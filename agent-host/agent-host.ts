/*
 * Takes requests from the studio, answers each with a result, and reports everything else through
 * `emit`. `start` only sets a run going: `#work` authorizes it, opens the workspace, reads the
 * editor's state and hands the run to an agent, while `#finish` waits for that or for the abort
 * signal and emits the one `complete`. Tool calls leave as events and return as `reply` requests,
 * matched by run and call id. Command lines take the same way under the run id `attached`, without
 * a run. `#run` is set from the start of a run until just before its `complete`, which is what
 * keeps a second one out.
 */
import { EXIT } from '@quobrix/agent-core/commands/host'
import {
  type AgentScope,
  EDITOR_API_VERSION,
  sameEditorScope,
  type ToolReceipt,
} from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import {
  type AgentHostEvent,
  type AgentHostRequest,
  type AgentHostResult,
  type AgentRunRequest,
  type AgentWorkspaceRoots,
  agentHostEventSchema,
  agentHostRequestSchema,
  PROVIDER_LABELS,
  type ProviderId,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import { runText } from '@/base/run-texts'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { HostRun, type PendingCall, UNREADABLE_CALL } from './host-run'
import { Installations } from './installations'
import { claudeSessions, forgetClaudeSession } from './providers/claude/sessions'
import { codexThreads, forgetCodexThread } from './providers/codex/thread'
import type { CommandLineAttachment, Installation, RunContext } from './providers/contract'
import type { ProviderPlaces } from './providers/create-runtime'
import { refreshEditorContext } from './providers/editor-context'
import { inspectProvider } from './providers/inspect'
import { KeptRuntime } from './providers/kept-runtime'
import { RefusedAccountError } from './providers/provider-errors'
import { conversationKey } from './providers/session-table'
import { INSTALLATION_GUIDES, runSignIn } from './providers/sign-in'
import { openRunLog } from './run-log'
import { rejection, SharedQuery } from './shared-query'
import { type RunEnd, terminalFor } from './terminal-event'
import { UsageTotals } from './usage-totals'
import { within } from './within'

export interface AgentHostOptions extends ProviderPlaces {
  emit(event: AgentHostEvent): void
  /** Fails unless the scope's account is signed in and its workspace open. */
  authorize(scope: AgentScope): Promise<void>
  /** The folders of a run; the signal ends with the workspace. */
  openWorkspace(scope: AgentScope): Promise<{ roots: AgentWorkspaceRoots; closed: AbortSignal }>
  openLink(url: string): void
  /** Replaces the check of an installed agent. */
  discover?(providerId: ProviderId, signal: AbortSignal): Promise<Installation>
  /** Holds `agent-runs`. */
  logFolder: string
  /**
   * A folder that agents may read besides those of their project.
   */
  skillPack?: string
  /** For the `quobrix` commands of the agents. */
  commandLine?: Omit<CommandLineAttachment, 'token'>
}

/**
 * For calls that were open when the project changed, and for one whose project changed while it
 * was being authorized.
 */
const PROJECT_CLOSED = 'The project was closed before the command had finished. Check what it did.'

/** For the agent to end its turn; a stop takes five seconds at most, and its process may need to be ended too. */
const INTERRUPT_MS = 2000

/** A command line call without an open project. */
export class UnattachedError extends Error {
  override name = 'UnattachedError'
  /**
   * `CommandHosts` turns this error into an ordinary result with this exit code instead of
   * throwing it on.
   */
  readonly exit = EXIT.unattached
}

/** Serves the studio's requests, and holds one run of a coding agent at a time. */
export class AgentHost {
  #run: HostRun | undefined
  /** What its agent still sends is answered by the run that has ended. */
  #lastRun: HostRun | undefined
  #attached: AgentScope | undefined
  /**
   * Nothing here times these out: an entry stays until its reply, a change of project or the
   * shutdown.
   */
  readonly #attachedCalls = new Map<string, PendingCall>()
  /** What calls in work wait for, by call id. */
  readonly #notes = new Map<string, string>()
  readonly #installations: Installations
  readonly #runtime: KeptRuntime
  #login: SharedQuery<void> | undefined

  constructor(private readonly options: AgentHostOptions) {
    this.#runtime = new KeptRuntime(options, options.commandLine)
    this.#installations = new Installations(
      options.discover ?? ((id, signal) => inspectProvider(id, options, signal)),
      (id) => {
        // During a run the kept agent may be the one at work, so it is left alone.
        if (!this.#run) void this.#runtime.close(({ providerId }) => providerId === id)
      },
    )
  }

  async handle(request: AgentHostRequest): Promise<AgentHostResult> {
    // The editor's request is checked at run time as well. What fails the schema, like an error
    // from `#serve`, becomes `ok: false` instead of a rejection.
    const { data } = agentHostRequestSchema.safeParse(request)
    if (!data)
      return {
        ok: false,
        ...newReason('errors.hostOutdated'),
        message: 'The editor sent a request that this build does not read. Restart Quobrix.',
      }
    try {
      return { ok: true, ...(await this.#serve(data)) }
    } catch (error) {
      return { ok: false, ...reasonOf(error) }
    }
  }

  /** A call of the command line, which works on the open project. */
  async call(
    tool: ToolName,
    args: Record<string, unknown>,
    callId: string,
    sequence?: string,
  ): Promise<ToolReceipt> {
    const scope = this.#attached
    if (!scope) throw new UnattachedError('No project is open in Quobrix. Open one and try again.')
    await this.options.authorize(scope)
    // While `authorize` was pending, the call was not yet in `#attachedCalls`, so `#attach` could
    // not reject it. It has to notice the change itself.
    if (this.#attached !== scope) throw new Error(PROJECT_CLOSED)
    const runId = 'attached'
    const call = { version: EDITOR_API_VERSION, runId, callId, scope, tool, args, sequence }
    // Checked before the call is noted, or an unreadable one would leave an entry that no reply
    // ever settles.
    const { data: event } = agentHostEventSchema.safeParse({ type: 'attach-call', runId, call })
    if (!event) throw new Error(UNREADABLE_CALL)
    return new Promise((resolve, reject) => {
      // Must come before `emit`: a reply that arrives at once would otherwise find no call and be
      // refused.
      this.#attachedCalls.set(callId, { tool, startedAt: performance.now(), resolve, reject })
      this.options.emit(event)
    })
  }

  /** That of the open project. */
  async projectFolder(): Promise<string | undefined> {
    const scope = this.#attached
    return scope && (await this.options.openWorkspace(scope)).roots.cwd
  }

  /** The run whose coding agent shows the token, with the folders that it may read. */
  runOf(token: unknown): { run: HostRun; readable: string[]; writable?: string } | undefined {
    const runId = this.#runtime.runIdOf(token)
    const run = [this.#run, this.#lastRun].find((known) => known?.request.runId === runId)
    // The workspace is set in `#work`, so a token opens no folder before the run is authorized.
    if (!run?.workspace) return undefined
    const { cwd, writableRoots, readableRoots } = run.workspace
    const { skillPack } = this.options
    const readable = [cwd, ...writableRoots, ...readableRoots, ...(skillPack ? [skillPack] : [])]
    // The first writable folder is where the agent's pictures go; it is undefined if the run may
    // write nowhere.
    return { run, readable, writable: writableRoots[0] }
  }

  noteOf(callId: string): string | undefined {
    return this.#notes.get(callId)
  }

  /** Stops a run; without an id, all that the host does. */
  async cancel(runId?: string): Promise<void> {
    const run = this.#run
    // The run may be over while its agent is still kept. Then that agent is all there is to close.
    if (runId !== undefined && run?.request.runId !== runId) {
      return this.#runtime.close((request) => request.runId === runId)
    }
    // The first reason stays: a shutdown during a person's stop still ends as the person's stop.
    if (run) run.stopReason ??= runId === undefined ? 'shutdown' : 'user'
    // Only for a first stop by the person. The open calls are answered before the interrupt, so
    // that the agent isn't left waiting for the editor when it is told to end its turn.
    if (run && runId !== undefined && !run.signal.aborted) {
      run.emitEnd({ type: 'revoked', runId })
      run.cancelPendingCalls()
      const interrupt = this.#runtime.of(runId)?.interrupt()
      // Gives `false` if the agent hasn't ended its turn after 2000 ms, and `#finish` then closes
      // its process. With `true` the agent is kept for the next request.
      if (interrupt) run.interrupted = within(INTERRUPT_MS, interrupt, false)
      run.log.record('run.interrupt', { keptSession: await run.interrupted })
    }
    // Comes after the interrupt, because it makes `#finish` go on to the end of the run.
    run?.controller.abort()
    if (runId !== undefined) {
      // When the stop is answered, the `complete` has been emitted and the next run can start.
      await run?.done
      return
    }
    this.#login?.controller.abort()
    this.#rejectAttachedCalls('Quobrix closed before the command had finished. Check what it did.')
    const runs = [run?.done, this.#lastRun?.done] // the last one may still write its log
    // None of these may keep the agent's process from being closed below, so failures are passed
    // over.
    await Promise.allSettled([this.#installations.shutDown(), this.#login?.done, ...runs])
    await this.#runtime.close()
  }

  async #serve(request: AgentHostRequest): Promise<Omit<Extract<AgentHostResult, { ok: true }>, 'ok'>> {
    switch (request.op) {
      case 'discover': {
        const found = await this.#installations.list(request.refresh)
        return { providers: found.map(({ provider }) => provider) }
      }
      case 'models':
        return { models: (await this.#installations.ready(request.providerId)).models ?? [] }
      case 'start':
        await this.#start(request.request)
        return {}
      case 'cancel':
        await this.cancel(request.runId)
        return {}
      case 'forget':
        await this.#forget(request.conversationId, request.scope)
        return {}
      case 'steer': {
        const run = this.#run
        const runtime = this.#runtime.of(request.runId)
        if (!runtime || run?.request.runId !== request.runId || run.signal.aborted) return { accepted: false }
        // A stop in the meantime answers the steer with `accepted: false` instead of leaving it
        // open. So does an error of the agent.
        const accepted = Promise.race([runtime.steer(request.text), rejection(run.signal)])
        return { accepted: await accepted.catch(() => false) }
      }
      case 'reply':
        await this.#reply(request.receipt)
        return {}
      case 'progress':
        if (request.text) this.#notes.set(request.callId, request.text)
        else this.#notes.delete(request.callId)
        return {}
      case 'attach':
        this.#attach(request.scope)
        return {}
      case 'help':
        this.options.openLink(INSTALLATION_GUIDES[request.providerId])
        return {}
      case 'sign-in':
        await this.#signIn(request.providerId)
        return {}
    }
  }

  async #start(request: AgentRunRequest): Promise<void> {
    const before = this.#run
    // A run that is being stopped is waited for, so a new request right after a stop isn't turned
    // away. One that simply runs makes the next line throw.
    if (before?.stopReason || before?.signal.aborted) await before.done
    // Checked after the wait, as another start may have waited too and been quicker. There must be
    // no `await` between this and setting `#run`.
    if (this.#run) throw new TextError(newReason('errors.agentBusy'))
    const { emit, authorize, logFolder } = this.options
    const run = new HostRun(request, openRunLog(logFolder, request.runId), { emit, authorize })
    this.#run = run
    // Not awaited, so `start` is answered while the run goes on. `cancel` and the next start wait
    // for this promise.
    run.done = this.#finish(run)
  }

  /** The run from its first step to its `complete`. */
  async #finish(run: HostRun): Promise<void> {
    const { request, signal, log, counts } = run
    const { runId, providerId } = request
    const usage = new UsageTotals()
    const startedAt = performance.now()
    let end: RunEnd = { type: 'complete', runId, status: 'completed' }
    try {
      run.emit({ type: 'status', runId, status: 'starting', ...runText('reading') })
      // The abort wins even if a step of `#work` hangs. `#work` isn't ended by that and goes on
      // until it checks the signal.
      await Promise.race([this.#work(run, usage), rejection(signal)])
      // An interrupted agent can end its turn normally, which must not count as completed.
      if (run.stopReason) throw new Error('Agent run stopped.')
    } catch (error) {
      end = terminalFor(run, PROVIDER_LABELS[providerId], error)
      if (error instanceof RefusedAccountError) this.#installations.noteAccount(providerId, true)
    }
    // `interrupted` is only set by a person's stop. After a failure it is undefined, so the agent
    // is closed; after a stop that the agent followed it is true, and the agent stays.
    if (end.status !== 'completed' && !(await run.interrupted)) await this.#runtime.close()
    // The next request then checks the installation anew.
    if (end.status === 'failed') this.#installations.forget(providerId)
    run.end()
    this.#notes.clear()
    const totals = usage.summary()
    if (totals) log.record('provider.usage', totals)
    const ms = Math.round(performance.now() - startedAt)
    log.summarize({ runId, providerId, status: end.status, ms, ...counts })
    // Cleared before the `complete` goes out, so that the editor can start the next run as soon as
    // it gets the event.
    this.#run = undefined
    this.#lastRun = run
    run.emitEnd(end)
    // Part of `done`, but the editor has its `complete` by now and doesn't wait for the log.
    await log.closed
  }

  async #work(run: HostRun, usage: UsageTotals): Promise<void> {
    const { request, signal, log } = run
    await this.options.authorize(request.scope)
    const { roots: workspace, closed } = await this.options.openWorkspace(request.scope)
    // A signal that has already aborted fires no more events, so it is checked first.
    if (closed.aborted) run.scope.abort()
    else closed.addEventListener('abort', () => run.scope.abort(), { signal })
    run.workspace = workspace
    const invoke = run.invoke.bind(run)
    // Before the agent is looked up or started: if the editor's tools don't fit, the run ends
    // without a request to a model.
    const editorContext = await refreshEditorContext({ signal, invoke })
    const { executable } = await this.#installations.ready(request.providerId, signal)
    const { skillPack } = this.options
    const context: RunContext = {
      request,
      signal,
      log,
      invoke,
      editorContext,
      executable,
      workspace,
      cwd: workspace.cwd,
      ...(skillPack !== undefined && { skillPack }),
      emit: (event) => run.emit({ ...event, runId: request.runId }),
      approveNative: async (prompt, callId) =>
        (await invoke('request_agent_access', { ...prompt }, callId)).status === 'success',
      addUsage: (report) => usage.add(report),
    }
    // `#finish` may have given up on this run during the waits above. Without the checks here and
    // after `take`, a stopped run would still start an agent or a turn.
    signal.throwIfAborted()
    const runtime = await this.#runtime.take(context)
    signal.throwIfAborted()
    await runtime.run(context)
  }

  async #reply(receipt: ToolReceipt): Promise<void> {
    this.#notes.delete(receipt.callId)
    if (receipt.runId !== 'attached') {
      // A receipt for any other run is late and is ignored, not refused.
      if (receipt.runId === this.#run?.request.runId) await this.#run.accept(receipt)
      return
    }
    const call = this.#attachedCalls.get(receipt.callId)
    // Also catches an unknown id, where `call` is undefined. On a mismatch the call stays open for
    // its proper reply.
    if (call?.tool !== receipt.tool) throw new Error('Unknown editor tool reply')
    this.#attachedCalls.delete(receipt.callId)
    call.resolve(receipt)
  }

  #attach(scope: AgentScope | null): void {
    // False whenever either side is missing, so `null` detaches: it rejects the open calls and
    // ends a run that isn't already stopping.
    const isAttached = (other: AgentScope | undefined) => other && scope && sameEditorScope(other, scope)
    // Nobody is left to answer them.
    if (!isAttached(this.#attached)) this.#rejectAttachedCalls(PROJECT_CLOSED)
    const run = this.#run
    if (run && !run.stopReason && !isAttached(run.request.scope)) run.scope.abort()
    this.#attached = scope ?? undefined
  }

  #rejectAttachedCalls(reason: string): void {
    for (const { reject } of this.#attachedCalls.values()) reject(new Error(reason))
    this.#attachedCalls.clear()
  }

  async #forget(conversationId: string, scope: AgentScope): Promise<void> {
    if (this.#run?.request.conversationId === conversationId) {
      throw new TextError(newReason('errors.conversationRuns'))
    }
    // The agent goes first, so that none is left holding the conversation while its stored
    // sessions are removed.
    await this.#runtime.close((request) => request.conversationId === conversationId)
    const { roots } = await this.options.openWorkspace(scope)
    const key = conversationKey(conversationId, scope, roots.cwd)
    forgetClaudeSession(claudeSessions(this.options), key)
    await forgetCodexThread(
      codexThreads(this.options),
      key,
      async () => (await this.#installations.one('codex')).executable,
    )
  }

  async #signIn(id: ProviderId): Promise<void> {
    const { executable, provider } = await this.#installations.one(id)
    // Without an executable there is nothing to sign in with; the detail of the provider tells the
    // person why.
    if (executable === undefined) throw new TextError(provider.detail)
    this.#login ??= new SharedQuery((signal) => runSignIn(id, executable, this.options, signal))
    try {
      await this.#login.join()
      this.#installations.noteAccount(id, false)
    } finally {
      // After a failure too, so that the next attempt starts a new sign-in and the installation is
      // checked again.
      this.#login = undefined
      this.#installations.forget(id)
    }
  }
}
