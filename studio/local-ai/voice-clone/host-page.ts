/*
 * Serves speech requests inside a frame: messages from the parent window under the same origin go
 * to takeRequest, and answers are posted back to that parent.
 */
import { configureRuntime, createRuntime, serveTtsRequests } from './tts-container'
import { HOST_PAGE_SOURCE } from './tts-messages'
import type { BrowserOnnxTtsRuntime } from './tts-runtime'

let runtime: BrowserOnnxTtsRuntime | null = null

const takeRequest = serveTtsRequests({
  name: 'host',
  source: HOST_PAGE_SOURCE,
  getRuntime(threadCount, report) {
    // Later requests share this runtime until dispose clears it.
    runtime ??= createRuntime()
    return configureRuntime(runtime, threadCount, report)
  },
  dispose() {
    runtime = null
  },
  post: (answer, transfer) => window.parent.postMessage(answer, location.origin, transfer),
})

window.addEventListener('message', ({ data, source, origin }) => {
  if (source === window.parent && origin === location.origin) takeRequest(data)
})
