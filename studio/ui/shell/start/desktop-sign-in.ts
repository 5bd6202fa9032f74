import { LOCAL_SIGN_IN_PATH } from '@quobrix/desktop-bridge/bridge'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { DESKTOP_SIGN_IN_PATH, signInClient } from './sign-in-client'

/** What the desktop app asks for when it opens the browser: a sign-in that only its own key can redeem. */
export interface DesktopSignInRequest {
  client_id: 'quobrix-desktop'
  state: string
  code_challenge: string
  code_challenge_method: 'S256'
}

const FORM_BY_FIELD = {
  client_id: /^quobrix-desktop$/,
  state: /^[\w-]{16,128}$/,
  code_challenge: /^[\w-]{43}=?$/,
  code_challenge_method: /^S256$/,
} satisfies Record<keyof DesktopSignInRequest, RegExp>

const MAX_QUERY_LENGTH = 4096
const SAVED_REQUEST_KEY = 'quobrix-studio-desktop-sign-in'
const LOCAL_DELIVERY_TIMEOUT_MS = 35_000
const LOOPBACK_HOSTS = new Set(['localhost', '127.0.0.1', '[::1]'])
const APP_SCHEME: string = import.meta.env.VITE_APP_SCHEME || 'quobrix-studio'

export function validateDesktopSignInRequest(query: string): DesktopSignInRequest | null {
  if (query.length > MAX_QUERY_LENGTH) return null
  const parameters = new URLSearchParams(query)
  const fields = Object.entries(FORM_BY_FIELD).map(([name, form]) => {
    const values = parameters.getAll(name)
    return [name, values.length === 1 && form.test(values[0]!) ? values[0] : null]
  })
  if (fields.some(([, value]) => value === null)) return null
  return Object.fromEntries(fields) as DesktopSignInRequest
}

/** The page to come back to from the Google sign-in. */
export function desktopSignInReturnUrl(address: string): string {
  const url = new URL(address)
  const request = validateDesktopSignInRequest(url.search)
  if (!request) throw new Error('Invalid desktop sign-in request')
  const target = new URL(DESKTOP_SIGN_IN_PATH, url.origin)
  for (const [name, value] of Object.entries(request)) target.searchParams.set(name, value)
  target.searchParams.set('desktop_oauth', 'return')
  if (url.searchParams.get('desktop_transport') === 'dev-ipc') {
    target.searchParams.set('desktop_transport', 'dev-ipc')
  }
  return target.href
}

/** Ends with the browser on its way to Google. */
export async function startGoogleDesktopSignIn(signal: AbortSignal): Promise<void> {
  const request = currentRequest()
  if (!request) throw new Error('No browser desktop sign-in request')
  const callbackURL = desktopSignInReturnUrl(location.href)
  sessionStorage.setItem(SAVED_REQUEST_KEY, JSON.stringify(request))
  try {
    await signInClient.signInWithGoogle({ callbackURL, query: { ...request }, signal })
  } catch (error) {
    forgetStartedSignIn()
    throw error
  }
}

/** This tab began the sign-in that it comes back from: a link from elsewhere must not sign anybody in unasked. */
export function isReturnOfStartedSignIn(): boolean {
  const request = currentRequest()
  const isReturn = new URLSearchParams(location.search).get('desktop_oauth') === 'return'
  return isReturn && request !== null && sessionStorage.getItem(SAVED_REQUEST_KEY) === JSON.stringify(request)
}

/**
 * Hands the person's sign-in to the desktop app. `transfer` is the id of the account that they saw, which the service
 * compares with the one that is signed in.
 */
export async function deliverDesktopSignIn(
  transfer: string,
  signal: AbortSignal,
): Promise<{ callbackURL: string; delivery: 'completed' | 'protocol' }> {
  const request = currentRequest()
  if (!request) throw new Error('No desktop sign-in request')
  const code = await signInClient.transferToDesktop({ ...request }, transfer, signal)
  signal.throwIfAborted()
  forgetStartedSignIn()
  // Safe in an address as it stands; the state holds no point, so the last one parts the two.
  const token = `${encodeURIComponent(code)}.${request.state}`
  const callbackURL = `${APP_SCHEME}://auth/callback#token=${token}`
  if (isServedByApp()) {
    await deliverLocally(token, signal)
    return { callbackURL, delivery: 'completed' }
  }
  location.assign(callbackURL)
  return { callbackURL, delivery: 'protocol' }
}

async function deliverLocally(token: string, signal: AbortSignal): Promise<void> {
  const response = await fetch(LOCAL_SIGN_IN_PATH, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ token }),
    signal: AbortSignal.any([signal, AbortSignal.timeout(LOCAL_DELIVERY_TIMEOUT_MS)]),
  })
  if (!response.ok) throw new Error('The desktop app could not complete sign-in')
}

/** Only a desktop app under development serves this page itself, on this computer. */
function isServedByApp(): boolean {
  if (!import.meta.env.DEV) return false
  const transport = new URLSearchParams(location.search).get('desktop_transport')
  return transport === 'dev-ipc' && LOOPBACK_HOSTS.has(location.hostname)
}

function currentRequest(): DesktopSignInRequest | null {
  return getDesktopBridge() ? null : validateDesktopSignInRequest(location.search)
}

function forgetStartedSignIn(): void {
  sessionStorage.removeItem(SAVED_REQUEST_KEY)
}
