import { createHash, randomBytes } from 'node:crypto'
import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import { type AccountSession, parseAccountSession } from './account-session'
import type { TextStore } from './sign-in-store'

const CLIENT_ID = 'quobrix-desktop'
/** Of the web studio. */
const SIGN_IN_PATH = '/sign-in/desktop'
const REQUEST_TIMEOUT_MS = 30_000

export interface AuthClientOptions {
  apiOrigin: string
  signInPage: string
  /** The app's own, which the service takes for the origin of its requests. */
  scheme: string
  tokenKey: string
}

export function authClientOptions(build: BuildInfo): AuthClientOptions {
  const signInPage = new URL(SIGN_IN_PATH, build.studioOrigin)
  if (build.rendererDevOrigin) signInPage.searchParams.set('desktop_transport', 'dev-ipc')
  return {
    apiOrigin: build.apiOrigin,
    signInPage: signInPage.href,
    scheme: build.authProtocol,
    tokenKey: `quobrix-${build.environment}.session`,
  }
}

/** The person's sign-in with the account service. Its token never leaves the host. */
export class AccountClient {
  private pending: { state: string; verifier: string } | null = null

  constructor(
    private readonly options: AuthClientOptions,
    private readonly store: TextStore,
    private readonly openLink: (url: string) => void,
  ) {}

  /** Sends the person to the sign-in page in their own browser. A second call gives up the first. */
  signIn(): void {
    const state = randomBytes(24).toString('base64url')
    const verifier = randomBytes(32).toString('base64url')
    this.pending = { state, verifier }
    const page = new URL(this.options.signInPage)
    const request = {
      client_id: CLIENT_ID,
      state,
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
    }
    for (const [name, value] of Object.entries(request)) page.searchParams.set(name, value)
    this.openLink(page.href)
  }

  /** Takes what the sign-in page handed over: the service's code, a point and the state of the sign-in begun here. */
  async authenticate(token: string): Promise<void> {
    const end = token.lastIndexOf('.')
    const pending = this.pending
    if (!pending || token.slice(end + 1) !== pending.state) throw new Error('No sign-in waits for this code')
    const response = await this.fetch('/api/auth/desktop/token', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({
        client_id: CLIENT_ID,
        code: decodeURIComponent(token.slice(0, end)),
        code_verifier: pending.verifier,
      }),
    })
    const { token: session } = response.ok ? ((await response.json()) as { token?: unknown }) : {}
    if (typeof session !== 'string' || !session) throw new Error('The account service refused the code')
    if (this.pending !== pending) throw new Error('Another sign-in has begun')
    this.store.setItem(this.options.tokenKey, session)
    this.pending = null
  }

  /** Null when nobody is signed in. */
  async session(): Promise<AccountSession | null> {
    if (!this.token) return null
    const response = await this.fetch('/api/auth/get-session')
    if (response.status === 401 || response.status === 204) return null
    if (!response.ok) throw new Error('The account service could not be asked')
    return parseAccountSession(await response.json())
  }

  /** The sign-in is gone from here even when the service can't be told. */
  async signOut(): Promise<void> {
    this.pending = null
    if (!this.token) return
    const told = this.fetch('/api/auth/sign-out', { method: 'POST' })
    this.store.setItem(this.options.tokenKey, '')
    await told.catch(() => {})
  }

  /** What a request of the page needs on its way to the service. */
  authorization(): Record<string, string> {
    const origin = { origin: `${this.options.scheme}:/` }
    return this.token ? { ...origin, authorization: `Bearer ${this.token}` } : origin
  }

  private get token(): string | null {
    return this.store.getItem(this.options.tokenKey)
  }

  private fetch(path: string, init: { method?: string; headers?: object; body?: string } = {}) {
    return fetch(new URL(path, this.options.apiOrigin), {
      ...init,
      headers: { ...init.headers, ...this.authorization() },
      redirect: 'error',
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    })
  }
}
