import { expect, it, vi } from 'vitest'
import { askNewWorker } from './ask-worker'

/**
 * Shared by all cases and aborted for good by the last one, which therefore has to stay last.
 */
const stop = new AbortController()

it.each([
  ['answers once', new MessageEvent('message', { data: 7 }), 7],
  ['breaks without a word', new Event('error'), 'It stopped.'],
  ['breaks', Object.assign(new Event('error'), { message: 'Out of memory' }), 'Out of memory'],
  ['is given up', null, 'Enough'],
])('ends a worker that %s', async (_, event, end) => {
  const terminate = vi.fn()
  // Replies while the message is still being posted, so listeners must be attached before that.
  const postMessage = () => (event ? worker.dispatchEvent(event) : stop.abort(new Error('Enough')))
  const worker = Object.assign(new EventTarget(), { postMessage, terminate })
  const asked = askNewWorker(() => worker as unknown as Worker, 'question', {
    signal: stop.signal,
    failure: 'It stopped.',
  })
  expect(await asked.catch((error: Error) => error.message)).toBe(end)
  expect(terminate).toHaveBeenCalledOnce()
})
