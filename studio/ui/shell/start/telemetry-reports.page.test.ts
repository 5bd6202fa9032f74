/*
 * Follows error reports from capture to request, with `fetch` replaced so that each request can be
 * counted and read. One test walks through the answers in order, since the queue and the consent
 * are shared by its steps: no answer, a refusal, then permission.
 */
import { expect, test, vi } from 'vitest'
import { captureError } from '@/base/telemetry'
import { TelemetryClient } from './telemetry-consent'
import { startReports } from './telemetry-reports'

test('nothing is reported before the person allows it, and then in pieces that a closing page can send', async () => {
  vi.stubEnv('VITE_API_ORIGIN', location.origin)
  const serve = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => Response.json({ telemetry: { enabled: true } }))
  const bodies = () => serve.mock.calls.map(([, init]) => String(init?.body))
  const leavePage = () => dispatchEvent(new Event('pagehide'))
  const answer = (errors: boolean) =>
    TelemetryClient.getState().setConsent({
      enabled: errors,
      errors,
      agent: false,
      usage: false,
      answered: true,
    })
  const failOften = () => {
    for (let index = 0; index < 30; index++) {
      // Eight characters 600 times make a stack of 4,800, so thirty errors bring 144,000
      // characters and cannot fit into one batch.
      const error = Object.assign(new Error(`Fault ${index}`), { stack: 'at play '.repeat(600) })
      captureError(error, { subject: 'Player', handled: true })
    }
  }

  await startReports([])
  expect(serve.mock.calls.map(([address]) => address)).toEqual([`${location.origin}/api/runtime`])
  serve.mockClear()
  failOften()
  leavePage()
  expect(serve).not.toHaveBeenCalled()
  // Leaving after a refusal empties the queue, so the permission that follows finds none of the
  // earlier errors to send.
  answer(false)
  leavePage()
  answer(true)
  leavePage()
  expect(serve).not.toHaveBeenCalled()

  failOften()
  leavePage()
  expect(bodies().flatMap((body) => JSON.parse(body).events)).toHaveLength(30)
  expect(Math.max(...bodies().map((body) => body.length))).toBeLessThan(64 * 1024)
  // Three batches go out, and only the first asks to outlive the page.
  expect(serve.mock.calls.map(([, init]) => init?.keepalive)).toEqual([true, false, false])
})
