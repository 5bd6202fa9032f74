/*
 * Checks the calls to the hosted service against a stubbed `fetch`, so that no request leaves the
 * test. Each test scripts the answers, makes one or more calls, and looks at what was sent or how
 * the call failed. The account's signal comes from a controller made anew for each test, since an
 * aborted one stays aborted.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  ApiError,
  apiErrorMessage,
  downloadBoundedMedia,
  hostedApiFetch,
  hostedApiJson,
  requestCaptionGeneration,
} from './hosted-api'

const serve = vi.fn<typeof fetch>()
let closeAccount: AbortController
const account = () => ({ userId: 'ada', signal: closeAccount.signal })

beforeEach(() => {
  closeAccount = new AbortController()
  serve.mockReset()
  vi.stubGlobal('fetch', serve)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('calls', () => {
  test('carry the account, or none even when the caller set one', async () => {
    // A function rather than one fixed value, so that each call gets a response of its own; a body
    // can be read only once.
    serve.mockImplementation(async () => new Response('', { status: 404 }))
    const headers = { 'X-Quobrix-User': 'mallory' }
    expect((await hostedApiFetch('api/voices', { headers }, account())).status).toBe(404)
    await hostedApiFetch('/api/voices', { headers }, null)
    const sent = serve.mock.calls.map(([, init]) => new Headers(init?.headers).get('X-Quobrix-User'))
    expect(sent).toEqual(['ada', null])
  })

  test('fail when the account closes before the answer is handed over', async () => {
    serve.mockImplementation(async () => {
      // Aborts while `fetch` is under way, so the check before the request passes and the one
      // after it has to throw.
      closeAccount.abort(new Error('Account changed'))
      return new Response('{}')
    })
    await expect(hostedApiFetch('/api/voices', {}, account())).rejects.toThrow('Account changed')
  })

  test('tell an unreachable server from a refusal', async () => {
    // `fetch` rejects with a `TypeError` when the network fails, and only that kind is turned into
    // status 0.
    serve.mockRejectedValueOnce(new TypeError('Failed to fetch'))
    await expect(hostedApiFetch('/api/voices', {}, account())).rejects.toMatchObject({ status: 0 })
    serve.mockResolvedValueOnce(Response.json({ error: { message: 'Out of credits' } }, { status: 402 }))
    const refusal = await hostedApiJson('/api/voices', {}, account()).catch((error) => error)
    expect(refusal).toMatchObject({ status: 402 })
    expect(apiErrorMessage(refusal, 'Failed')).toBe('Out of credits')
    // An empty body gives an empty message, which makes the fallback show.
    expect(apiErrorMessage(new ApiError(500, {}), 'Failed')).toBe('Failed')
  })

  test('go through the host on the desktop, and only to the service', async () => {
    vi.stubGlobal('quobrixDesktop', {})
    serve.mockImplementation(async () => new Response(''))
    await hostedApiFetch('/api/x?y=1', {}, null)
    expect(serve.mock.calls[0]![0]).toMatch(/^\/__quobrix-desktop\/\w+\/api\/x\?y=1$/)
    // The path resolves to `/health`, outside of `/api/`, and is refused before `fetch`; hence
    // still one call below.
    await expect(hostedApiFetch('/api/../health', {}, null)).rejects.toThrow('Not a Quobrix API request')
    expect(serve).toHaveBeenCalledOnce()
  })
})

describe('captions', () => {
  const audio = new Blob(['sound'])
  const words = [{ text: 'Hi', start: 0, stop: 400 }]

  test('are polled until done, past a short loss of the connection', async () => {
    vi.useFakeTimers()
    // The POST is answered as queued, the first poll loses the connection and the second finds the
    // job done.
    serve
      .mockResolvedValueOnce(Response.json({ id: 'job', status: 'queued' }))
      .mockRejectedValueOnce(new TypeError('Failed to fetch'))
      .mockResolvedValueOnce(
        Response.json({ id: 'job', status: 'completed', result: { words }, creditsCharged: 2 }),
      )
    const request = requestCaptionGeneration({ audio, durationSeconds: 1.5, account: account() })
    // Polling waits a second before each try; this runs both waits at once.
    await vi.runAllTimersAsync()
    expect(await request).toEqual({ words, creditsCharged: 2 })
    expect(String(serve.mock.calls[0]![0])).toContain('durationSeconds=1.5&outputMode=native')
  })

  test.each([
    [{ status: 'cancelled' }, 499, 'Caption generation was cancelled.'],
    [{ status: 'failed', error: { message: 'No speech' } }, 500, 'No speech'],
    [{ status: 'completed' }, 500, 'Caption generation failed.'],
  ])('end as an error for %j', async (job, status, message) => {
    // The first answer already ends the job, so no poll and no fake timers are needed.
    serve.mockResolvedValueOnce(Response.json({ id: 'job', ...job }))
    const request = requestCaptionGeneration({ audio, durationSeconds: 1, account: account() })
    await expect(request).rejects.toMatchObject({ status, message })
  })
})

test('a download may fill its limit but not pass it', async () => {
  // Carries no `content-length`, so the limit is enforced by counting the bytes read: 5 is not
  // above 5, but is above 4.
  const response = () => new Response('12345', { headers: { 'content-type': 'video/mp4; codecs=avc1' } })
  const blob = await downloadBoundedMedia(response(), { maxBytes: 5 })
  expect([blob.size, blob.type]).toEqual([5, 'video/mp4'])
  await expect(downloadBoundedMedia(response(), { maxBytes: 4 })).rejects.toThrow('approved download size')
})
