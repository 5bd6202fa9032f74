import { isRecord } from '@quobrix/agent-core/plain-data'
import { API_PROXY_PREFIX } from '@quobrix/desktop-bridge/bridge'
import { getDesktopBridge } from './desktop-bridge'
import { newId } from './ids'
import { type ErrorKey, newReason, TextError } from './text-error'

/** A signed-in account; its signal ends when it closes or another takes its place. */
interface HostedApiAccount {
  userId: string
  signal: AbortSignal
}

interface ApiErrorBody {
  error?: string | { message?: string }
  message?: string
  code?: string
}

/** A fault of the hosted service. Status 0: unreachable, 499: cancelled. */
export class ApiError extends TextError {
  override name = 'ApiError'

  constructor(
    readonly status: number,
    readonly body: ApiErrorBody,
    key?: ErrorKey,
  ) {
    super({ message: messageOfBody(body) ?? '', key })
  }
}

/** Set when the pages are built; none, or only `/`, means the page's own origin. */
const API_ORIGIN: string =
  (import.meta.env?.VITE_API_ORIGIN ?? '').replace(/\/+$/, '') || (globalThis.location?.origin ?? '')
const ACCOUNT_HEADER = 'X-Quobrix-User'
const UPLOAD_PATH = '/api/upload/serve'

/** Answers come back whatever their status; an unreachable server throws an `ApiError` with status 0. */
export async function hostedApiFetch(
  path: string,
  init: RequestInit,
  account: HostedApiAccount | null,
  signal?: AbortSignal,
): Promise<Response> {
  const headers = new Headers(init.headers)
  if (account) headers.set(ACCOUNT_HEADER, account.userId)
  else headers.delete(ACCOUNT_HEADER)
  const signals = [account?.signal, signal, init.signal].filter((one) => one instanceof AbortSignal)
  const stop = AbortSignal.any(signals)
  stop.throwIfAborted()
  try {
    const url = serviceAddress(path.startsWith('/') ? path : `/${path}`)
    const response = await fetch(url, { ...init, headers, credentials: 'include', signal: stop })
    stop.throwIfAborted()
    return response
  } catch (error) {
    stop.throwIfAborted()
    if (!(error instanceof TypeError)) throw error
    const { message } = newReason('errors.serviceUnreachable')
    throw new ApiError(0, { message }, 'errors.serviceUnreachable')
  }
}

/** The parsed answer; one without success throws an `ApiError` with its status and body. */
export async function hostedApiJson<T>(
  path: string,
  init: RequestInit,
  account: HostedApiAccount | null,
  signal?: AbortSignal,
): Promise<T> {
  const response = await hostedApiFetch(path, init, account, signal)
  if (response.status === 204) return undefined as T
  const body: unknown = await response.json().catch(() => null)
  if (response.ok && body !== null) return body as T
  throw new ApiError(
    response.ok ? 502 : response.status,
    isRecord(body) ? body : { error: response.statusText || 'The server gave no readable answer.' },
  )
}

/** An address of the service with credentials, any other plainly. */
export function fetchWithApiCredentials(url: string): Promise<Response> {
  const path = servicePath(url)
  return path ? fetch(serviceAddress(path), { credentials: 'include' }) : fetch(url)
}

/** Nothing is taken over a connection on which others could change it. */
export function requireSafeAddress(url: string): void {
  if (servicePath(url) || url.startsWith('https://')) return
  throw new Error('The service named an address that is not safe to load.')
}

/** For logs and agents. */
export function apiErrorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}

export interface CaptionResult {
  detectedLanguage?: string
  /** Milliseconds of the sound. */
  words: { text: string; start: number; stop: number; confidence?: number }[]
}

interface CaptionJob {
  id: string
  status: string
  result?: CaptionResult
  error?: { message?: string; code?: string }
  creditsCharged?: number
}

const CAPTION_POLL_MS = 1_000
const CAPTION_POLL_FAILURES = 5

/** Answers once the service has written the captions. */
export async function requestCaptionGeneration(request: {
  audio: Blob
  durationSeconds: number
  account: HostedApiAccount
  outputMode?: string
  language?: string
  idempotencyKey?: string
  signal?: AbortSignal
}): Promise<CaptionResult & { creditsCharged?: number }> {
  const { audio, account, signal } = request
  const query = new URLSearchParams({
    idempotencyKey: request.idempotencyKey ?? newId(),
    durationSeconds: String(request.durationSeconds),
    outputMode: request.outputMode ?? 'native',
    ...(request.language && { sourceLanguage: request.language }),
  })
  const headers = { 'Content-Type': audio.type || 'audio/ogg' }
  const init = { method: 'POST', body: audio, headers }
  let job = await hostedApiJson<CaptionJob>(`/api/captions?${query}`, init, account, signal)
  while (job.status !== 'completed' && job.status !== 'failed') {
    if (job.status === 'cancelled') throw new ApiError(499, { error: 'Caption generation was cancelled.' })
    job = await readCaptionJob(job.id, account, signal)
  }
  if (job.status === 'failed' || !job.result) {
    const { message, code } = job.error ?? {}
    throw new ApiError(500, { error: message || 'Caption generation failed.', ...(code && { code }) })
  }
  return { ...job.result, creditsCharged: job.creditsCharged }
}

/** A short loss of the connection must not lose a job that is paid for. */
async function readCaptionJob(
  id: string,
  account: HostedApiAccount,
  signal?: AbortSignal,
): Promise<CaptionJob> {
  for (let failures = 0; ; failures++) {
    await waitFor(CAPTION_POLL_MS, AbortSignal.any(signal ? [account.signal, signal] : [account.signal]))
    try {
      return await hostedApiJson<CaptionJob>(
        `/api/captions/${encodeURIComponent(id)}`,
        { method: 'GET' },
        account,
        signal,
      )
    } catch (error) {
      const isPassing = error instanceof ApiError && (error.status === 0 || error.status >= 500)
      if (!isPassing || failures >= CAPTION_POLL_FAILURES) throw error
    }
  }
}

export async function requestVideoGeneration(request: {
  audio: Blob
  /** The portrait. */
  avatar: Blob
  resolution: '480p' | '720p'
  durationSeconds: number
  account: HostedApiAccount
  idempotencyKey?: string
}): Promise<{ id: string; status: string; creditsCharged: number | null }> {
  const form = new FormData()
  form.set('audio', request.audio)
  form.set('avatar', request.avatar)
  form.set('resolution', request.resolution)
  form.set('duration', String(Math.ceil(request.durationSeconds)))
  const headers = { 'Idempotency-Key': request.idempotencyKey ?? newId() }
  const answer = await hostedApiJson<{ id: string; status: string; creditsCharged?: number }>(
    '/api/video/generate',
    { method: 'POST', body: form, headers },
    request.account,
  )
  return {
    id: answer.id,
    status: answer.status.toLowerCase(),
    creditsCharged: answer.creditsCharged ?? null,
  }
}

const TOO_LARGE = 'The media response exceeds the approved download size.'

/** Fails as soon as the limit is passed, whatever length the server named. */
export async function downloadBoundedMedia(
  response: Response,
  { signal, maxBytes }: { signal?: AbortSignal; maxBytes?: number },
): Promise<Blob> {
  signal?.throwIfAborted()
  if (maxBytes === undefined) return response.blob()
  if (Number(response.headers.get('content-length')) > maxBytes) {
    await response.body?.cancel().catch(() => {})
    throw new Error(TOO_LARGE)
  }
  if (!response.body) throw new Error('The media response has no body.')
  const reader = response.body.getReader()
  const chunks: Uint8Array<ArrayBuffer>[] = []
  let bytes = 0
  try {
    for (;;) {
      signal?.throwIfAborted()
      const { done, value } = await reader.read()
      signal?.throwIfAborted()
      if (done) break
      bytes += value.byteLength
      if (bytes > maxBytes) throw new Error(TOO_LARGE)
      chunks.push(value.slice())
    }
  } finally {
    await reader.cancel().catch(() => {})
    reader.releaseLock()
  }
  return new Blob(chunks, { type: response.headers.get('content-type')?.split(';')[0] ?? '' })
}

/** The desktop page may reach only its own origin, so its host passes the calls on. */
function serviceAddress(path: string): string {
  if (!getDesktopBridge()) return API_ORIGIN + path
  if (!new URL(path, 'https://service').pathname.startsWith('/api/'))
    throw new Error('Not a Quobrix API request')
  return API_PROXY_PREFIX + path
}

/** Path and query of an address of the service; null for any other address. */
function servicePath(address: string): string | null {
  if (!URL.canParse(address)) return null
  const url = new URL(address)
  const isService = url.origin === API_ORIGIN && url.pathname.startsWith('/api/')
  return isService || url.pathname === UPLOAD_PATH ? url.pathname + url.search : null
}

function messageOfBody({ error, message }: ApiErrorBody): string | undefined {
  if (isRecord(error) && typeof error.message === 'string') return error.message
  // The service tells this of a fault that it could not put into words.
  if (error === '[object Object]') return undefined
  if (typeof error === 'string') return error
  return typeof message === 'string' ? message : undefined
}

export function waitFor(milliseconds: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const stop = () => {
      clearTimeout(timer)
      reject(signal.reason)
    }
    const timer = setTimeout(() => {
      signal.removeEventListener('abort', stop)
      resolve()
    }, milliseconds)
    signal.addEventListener('abort', stop, { once: true })
  })
}
