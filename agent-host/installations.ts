import { PROVIDER_IDS, PROVIDER_LABELS, type ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import { newReason, TextError } from '@/base/text-error'
import type { Installation } from './providers/contract'
import { rejection, SharedQuery } from './shared-query'

const FRESH_MS = 60_000
const CHECK_MS = 10_000

/** The coding agents of this machine, as the last check found them. */
export class Installations {
  readonly #known = new Map<ProviderId, { value: Installation; checkedAt: number }>()
  /** Must sign in again, whatever the agents themselves say. */
  readonly #refused = new Set<ProviderId>()
  readonly #checks = new Map<ProviderId, SharedQuery<Installation>>()
  #discovery: Promise<Installation[]> | undefined
  /** A check that began before a shutdown leaves nothing behind. */
  #revision = 0
  #shutdowns = 0

  constructor(
    private readonly check: (id: ProviderId, signal: AbortSignal) => Promise<Installation>,
    /** What runs of another build of the agent must not go on. */
    private readonly onChange: (id: ProviderId) => void,
  ) {}

  /** All of them, in provider order. */
  async list(refresh = false): Promise<Installation[]> {
    this.#assertOpen()
    this.#discovery ??= Promise.all(
      PROVIDER_IDS.map((id) => this.one(id, refresh).catch(() => unchecked(id))),
    ).finally(() => {
      this.#discovery = undefined
    })
    return structuredClone(await this.#discovery)
  }

  async one(id: ProviderId, refresh = false, signal?: AbortSignal): Promise<Installation> {
    this.#assertOpen()
    const known = this.#known.get(id)
    const isFresh = known && !known.value.provider.installing && Date.now() - known.checkedAt < FRESH_MS
    if (isFresh && !refresh) return known.value
    let query = this.#checks.get(id)
    if (!query) {
      query = new SharedQuery((ended) => this.#inspect(id, ended))
      this.#checks.set(id, query)
      const forget = () => this.#checks.delete(id)
      query.done.then(forget, forget)
    }
    return query.join(signal)
  }

  /** As it was last found, however long ago: whoever uses it notices when it has gone. */
  async ready(id: ProviderId, signal?: AbortSignal): Promise<Installation & { executable: string }> {
    const known = this.#known.get(id)?.value
    const found = known?.provider.status === 'ready' ? known : await this.one(id, false, signal)
    const { provider, executable } = found
    if (provider.status !== 'ready' || executable === undefined) throw new TextError(provider.detail)
    return { ...found, executable }
  }

  forget(id: ProviderId): void {
    this.#known.delete(id)
  }

  /** After a turn or a sign-in has shown whether the model service takes the account. */
  noteAccount(id: ProviderId, isRefused: boolean): void {
    if (isRefused) this.#refused.add(id)
    else this.#refused.delete(id)
    this.forget(id)
  }

  async shutDown(): Promise<void> {
    this.#shutdowns++
    this.#revision++
    this.#known.clear()
    const checks = [...this.#checks.values()]
    for (const { controller } of checks) controller.abort(new Error('The agent session is closing.'))
    await Promise.allSettled([this.#discovery, ...checks.map(({ done }) => done)])
    this.#shutdowns--
  }

  async #inspect(id: ProviderId, ended: AbortSignal): Promise<Installation> {
    const revision = this.#revision
    const signal = AbortSignal.any([ended, AbortSignal.timeout(CHECK_MS)])
    const found = await Promise.race([this.check(id, signal), rejection(signal)])
    const value = this.#refused.has(id) && found.provider.status === 'ready' ? signedOut(found) : found
    if (revision !== this.#revision) return value
    const known = this.#known.get(id)?.value
    const isSame =
      known?.executable === value.executable && known?.provider.version === value.provider.version
    if (value.provider.status !== 'ready' || (known && !isSame)) this.onChange(id)
    this.#known.set(id, { value, checkedAt: Date.now() })
    return value
  }

  #assertOpen(): void {
    if (this.#shutdowns > 0) throw new Error('The agent session is closing.')
  }
}

function signedOut({ provider, ...found }: Installation): Installation {
  const detail = newReason('errors.agentSignInAgain', { agent: provider.label })
  return { ...found, provider: { ...provider, status: 'sign-in', detail } }
}

function unchecked(id: ProviderId): Installation {
  const label = PROVIDER_LABELS[id]
  const detail = newReason('errors.agentUnchecked', { agent: label })
  return { provider: { id, label, location: 'local', status: 'unavailable', detail } }
}
