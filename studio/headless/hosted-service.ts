/*
 * Sends requests to the hosted service in the name of a signed-in account. The address and cookie
 * come from the environment, hostedRequest checks the address before it attaches the cookie, and
 * hostedJson reads the answer and turns a refusal into an error for the command line.
 */
import { CliError } from './lib/cli-error'

/** The cookie is that of the signed-in account: it goes nowhere but to the service. */
export interface HostedCredentials {
  api: string
  cookie: string
}

/**
 * The anchors matter: localhost.example.com must not pass for this machine. URL gives an IPv6 host
 * with its brackets.
 */
const LOOPBACK = /^(localhost|127(\.\d+){3}|\[::1\])$/

export function hostedCredentials(): HostedCredentials | undefined {
  const { QUOBRIX_API_URL: api, QUOBRIX_SESSION_COOKIE: cookie } = process.env
  // An empty variable counts as unset. The slash at the end goes because paths are appended as
  // they stand.
  return api && cookie ? { api: api.replace(/\/$/, ''), cookie } : undefined
}

export async function hostedRequest(
  { api, cookie }: HostedCredentials,
  path: string,
  request: RequestInit,
): Promise<Response> {
  // An address that can't be parsed gets an empty protocol and so fails the check below.
  const { protocol, hostname } = URL.canParse(api) ? new URL(api) : { protocol: '', hostname: '' }
  if (protocol !== 'https:' && !(protocol === 'http:' && LOOPBACK.test(hostname))) {
    throw new CliError('invalid_input', 'QUOBRIX_API_URL must begin with https://.')
  }
  const headers = new Headers(request.headers)
  headers.set('cookie', cookie)
  // A redirect could carry the cookie elsewhere.
  return fetch(api + path, { ...request, headers, redirect: 'manual' }).catch((error) => {
    // Node's fetch often says only 'fetch failed' and keeps the reason in the cause.
    const reason = error.cause?.message || error.message
    throw new CliError('service_unavailable', `Quobrix' service is unreachable: ${reason}`)
  })
}

export async function hostedJson<Answer>(
  credentials: HostedCredentials,
  path: string,
  request: RequestInit = {},
): Promise<Answer> {
  const response = await hostedRequest(credentials, path, request)
  // A body that is null or no JSON becomes {}, so reading its error can't throw.
  const body = ((await response.json().catch(() => null)) ?? {}) as { error?: unknown }
  if (response.status === 401 || response.status === 403) {
    throw new CliError('invalid_input', 'The session in QUOBRIX_SESSION_COOKIE was refused; sign in again.')
  }
  if (response.ok) return body as Answer
  const message = typeof body.error === 'string' ? body.error : `The service answered ${response.status}.`
  throw new CliError('engine_failed', message)
}
