import { randomBytes } from 'node:crypto'
import { sameToken } from '@/headless/lib/same-token'
import { within } from '../within'
import type { CommandLineAttachment, ProviderRuntime, RunContext } from './contract'
import { createProviderRuntime, type ProviderPlaces } from './create-runtime'

/** One that takes longer is ended by force, and nobody waits for that. */
const CLOSE_MS = 1500

interface Kept {
  runtime: ProviderRuntime
  request: RunContext['request']
  /** Its `quobrix` commands show it; dead once the runtime is closed. */
  token: string
}

/** The coding agent of the last run, which may serve the next one. */
export class KeptRuntime {
  #kept: Kept | undefined

  constructor(
    private readonly places: ProviderPlaces,
    private readonly commandLine?: Omit<CommandLineAttachment, 'token'>,
  ) {}

  async take(run: RunContext): Promise<ProviderRuntime> {
    if (this.#kept?.runtime.matches(run)) {
      this.#kept.request = run.request
      return this.#kept.runtime
    }
    await this.close()
    const token = randomBytes(24).toString('base64url')
    const attachment = this.commandLine && { ...this.commandLine, token }
    const runtime = createProviderRuntime(run, this.places, attachment)
    this.#kept = { runtime, request: run.request, token }
    return runtime
  }

  of(runId: string): ProviderRuntime | undefined {
    return this.#kept?.request.runId === runId ? this.#kept.runtime : undefined
  }

  /** The run whose agent shows the token. */
  runIdOf(token: unknown): string | undefined {
    return this.#kept && sameToken(token, this.#kept.token) ? this.#kept.request.runId : undefined
  }

  /** Closes it when it is the one that is meant. */
  async close(isMeant: (request: RunContext['request']) => boolean = () => true): Promise<void> {
    const kept = this.#kept
    if (!kept || !isMeant(kept.request)) return
    this.#kept = undefined
    await within(CLOSE_MS, kept.runtime.close(), undefined)
  }
}
