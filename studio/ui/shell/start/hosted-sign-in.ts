import { getDesktopBridge } from '@/base/desktop-bridge'
import { ApiError, hostedApiFetch, hostedApiJson } from '@/base/hosted-api'
import { createStore } from '@/base/store'
import { useStore } from '@/base/use-store'
import type { SessionQuery, SignedInSession, SignInClient } from './sign-in-client'

interface StoredSession {
  user: {
    id: string
    name?: string
    email?: string
    image?: string | null
    onboardedAt?: string | null
  }
  session: { expiresAt: string }
}

const REQUEST_TIMEOUT_MS = 20_000
/** A window that comes back to the front asks again when its answer is older. */
const FRESH_MS = 5 * 60_000

// A build without a service leaves this file out, for which the bundler must know that the call does nothing else.
const SessionStore = /* @__PURE__ */ createStore<SessionQuery>(() => ({
  data: null,
  isPending: true,
  error: null,
  refetch: readSession,
}))

let running: Promise<void> | null = null
let checkedAt = 0

export const hostedSignInClient: SignInClient = {
  realm: import.meta.env.VITE_AUTH_REALM || 'quobrix-production',

  useSession() {
    startSessionChecks()
    return useStore(SessionStore, wholeState)
  },

  async signInWithGoogle({ callbackURL, query, signal }) {
    const request = { provider: 'google', callbackURL, errorCallbackURL: callbackURL, additionalData: query }
    const { url = '' } = await hostedApiJson<{ url?: string }>(
      '/api/auth/sign-in/social',
      jsonRequest(request),
      null,
      withTimeout(signal),
    )
    // The desktop host has opened the browser itself.
    if (getDesktopBridge()) return
    // Only a page: an address that runs something would run it as the studio.
    if (!/^https?:/.test(url)) throw new Error('Google sign-in could not start')
    location.assign(url)
  },

  async signOut() {
    await hostedApiJson('/api/auth/sign-out', jsonRequest({}), null, withTimeout(undefined))
  },

  async transferToDesktop(query, header, signal) {
    const answer = await hostedApiJson<{ code?: string }>(
      `/api/auth/desktop/transfer?${new URLSearchParams(query)}`,
      { method: 'POST', headers: { 'X-Quobrix-Transfer': header } },
      null,
      withTimeout(signal),
    )
    if (!answer.code) throw new Error('Desktop sign-in transfer failed')
    return answer.code
  },
}

function startSessionChecks(): void {
  if (checkedAt > 0) return
  void readSession()
  addEventListener('focus', () => {
    // Somebody signed out may have signed in elsewhere: in another tab, or in the browser for the desktop app.
    const isOld = Date.now() - checkedAt > FRESH_MS || SessionStore.getState().data === null
    if (isOld) void readSession()
  })
}

function readSession(): Promise<void> {
  checkedAt = Date.now()
  running ??= askForSession().finally(() => {
    running = null
  })
  return running
}

/** A failed check keeps the known session beside its error. */
async function askForSession(): Promise<void> {
  try {
    const stop = AbortSignal.timeout(REQUEST_TIMEOUT_MS)
    const response = await hostedApiFetch('/api/auth/get-session', { method: 'GET' }, null, stop)
    const isSignedOut = response.status === 401 || response.status === 204
    if (!response.ok && !isSignedOut) throw new ApiError(response.status, {})
    const answer: StoredSession | null = isSignedOut ? null : await response.json()
    SessionStore.setState({ data: answer && sessionOf(answer), isPending: false, error: null })
  } catch (error) {
    SessionStore.setState({ isPending: false, error: error as Error })
  }
}

function sessionOf({ user, session }: StoredSession): SignedInSession {
  return {
    user: {
      id: user.id,
      name: user.name ?? '',
      email: user.email,
      image: user.image ?? undefined,
      onboardedAt: user.onboardedAt ? Date.parse(user.onboardedAt) : null,
    },
    session: { expiresAt: Date.parse(session.expiresAt) },
  }
}

function jsonRequest(body: object): RequestInit {
  return { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
}

function withTimeout(signal: AbortSignal | undefined): AbortSignal {
  const timeout = AbortSignal.timeout(REQUEST_TIMEOUT_MS)
  return signal ? AbortSignal.any([signal, timeout]) : timeout
}

function wholeState(state: SessionQuery): SessionQuery {
  return state
}
