import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ShaderTranslatorClient } from './shader-translator'
import type { TranslationAnswer, TranslationRequest } from './translation'

/**
 * Being a real EventTarget, it lets the client's own listeners receive the dispatched messages and
 * errors.
 */
class TestWorker extends EventTarget {
  readonly requests: TranslationRequest[] = []
  readonly terminate = vi.fn()
  postMessage(request: TranslationRequest): void {
    this.requests.push(request)
  }
  answer(answer: TranslationAnswer): void {
    this.dispatchEvent(new MessageEvent('message', { data: answer }))
  }
}

let workers: TestWorker[]
let client: ShaderTranslatorClient

beforeEach(() => {
  vi.useFakeTimers()
  workers = []
  client = new ShaderTranslatorClient(
    () => {
      // Every worker made is kept, so a test can tell a replacement from the first.
      workers.push(new TestWorker())
      return workers.at(-1) as unknown as Worker
    },
    2000,
    5000,
  )
})
afterEach(() => {
  vi.useRealTimers()
})

const pasted = (source: string) => ({ dialect: 'glsl', source, canvas: { width: 8, height: 8 } }) as const
/**
 * Advancing by nothing still lets pending promise callbacks run. The client makes its worker in
 * such a callback, so none exists before the first turn.
 */
const turn = () => vi.advanceTimersByTimeAsync(0)

it('asks for one translation after another and rests afterwards', async () => {
  const both = Promise.all([client.translate(pasted('a')), client.translate(pasted('b'))])
  await turn()
  const [worker] = workers as [TestWorker]
  // The second translation is already asked for but must not be sent until the first is answered.
  expect(worker.requests).toEqual([{ id: 1, pasted: pasted('a') }])
  // An answer with a foreign id must be ignored; otherwise the first translation would end as a
  // success.
  worker.answer({ id: 7, ok: true, code: { issues: [] }, ms: 1 })
  // A parse failure concerns the shader alone, so the same worker gets the next request.
  worker.answer({ id: 1, ok: false, kind: 'parse', message: 'Bad', formatted: 'Bad code' })
  await turn()
  expect(worker.requests[1]).toEqual({ id: 2, pasted: pasted('b') })
  worker.answer({ id: 2, ok: true, code: { issues: [] }, ms: 3 })
  expect(await both).toEqual([
    { error: { kind: 'parse', message: 'Bad', formatted: 'Bad code' } },
    { code: { issues: [] }, ms: 3 },
  ])
  expect(worker.terminate).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(5000)
  expect(worker.terminate).toHaveBeenCalledOnce()
})

it.each([
  ['timeout', () => vi.advanceTimersByTimeAsync(2000), 'did not finish within 2 s'],
  ['crash', async () => workers[0]!.dispatchEvent(new Event('error')), 'stopped unexpectedly'],
  ['crash', async () => client.dispose(), 'stopped unexpectedly'],
])('replaces the worker after a %s (%#)', async (kind, fail, message) => {
  const first = client.translate(pasted('slow'))
  await turn()
  await fail()
  expect(await first).toMatchObject({ error: { kind, message: expect.stringContaining(message) } })
  // Once, although disposing by hand is followed by the client's own clean-up after the crash
  // result.
  expect(workers[0]!.terminate).toHaveBeenCalledOnce()
  void client.translate(pasted('next'))
  await turn()
  // Ids go on counting across workers.
  expect(workers[1]!.requests).toEqual([{ id: 2, pasted: pasted('next') }])
})
