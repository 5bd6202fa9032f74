/*
 * Serves speech requests inside a worker, with one runtime for them all and a nested worker for
 * the tokenizer. Messages from the page go to `takeRequest`, which asks for the runtime when it
 * needs one and posts its answers back. The tokenizer is started by the first call over the global
 * bridge and replaced after a crash.
 */
import { workerScope } from '@/base/worker-scope'
import { PendingTokenizerRequests } from './tokenizer-requests'
import { configureRuntime, createRuntime, serveTtsRequests } from './tts-container'
import { WORKER_SOURCE } from './tts-messages'
import type { BrowserOnnxTtsRuntime } from './tts-runtime'

// The page then takes its other way.
if (!('Worker' in globalThis)) throw new Error('A worker cannot start another one here.')

/** Shared by all requests, also when it failed, until the client disposes of it. */
let runtime: Promise<BrowserOnnxTtsRuntime> | null = null
let tokenizer: Worker | null = null
const tokenizerRequests = new PendingTokenizerRequests('Tokenizer request failed.')

globalThis.__quobrixStudioMossTokenizerBridge = (action) => {
  tokenizer ??= startTokenizer()
  // Holds on to this worker, as the shared variable may be cleared in the meantime.
  const worker = tokenizer
  return tokenizerRequests.send(action, (request) => worker.postMessage(request))
}

const takeRequest = serveTtsRequests({
  name: 'worker',
  source: WORKER_SOURCE,
  getRuntime(threadCount, report) {
    // The first call decides the thread count; later ones get the same runtime whatever they ask
    // for.
    runtime ??= configureRuntime(createRuntime(), threadCount, report)
    return runtime
  },
  dispose() {
    tokenizer?.terminate()
    tokenizer = null
    runtime = null
  },
  post: (answer, transfer) => workerScope.postMessage(answer, transfer),
})

workerScope.addEventListener('message', ({ data }) => takeRequest(data))

function startTokenizer(): Worker {
  const worker = new Worker(new URL('./tokenizer-sandbox.ts', import.meta.url), { type: 'module' })
  worker.onmessage = ({ data }) => tokenizerRequests.settle(data)
  // Fails the pending requests, which would otherwise never settle, and clears the variable so
  // that the next call starts a new worker.
  worker.onerror = () => {
    worker.terminate()
    tokenizer = null
    tokenizerRequests.fail()
  }
  return worker
}
