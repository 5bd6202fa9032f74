/*
 * Runs in a worker and makes proxies on request, answering the page with progress and then with
 * how it ended. The storage has to be bound by an initialize-storage message before a request can
 * use it. Each request goes through handleRequest, which turns every thrown error into an answer,
 * and generate, which holds the lock of the key while the film is written.
 */
import { workerScope } from '@/base/worker-scope'
import { assertStorageSegment } from '@/storage/workspace/storage-scope'
import { bindWorkerStorage, boundWorkerScope } from '@/storage/workspace/worker-storage'
import { mediaSourceOfWorker } from '../workers/media-source'
import { makeProxy } from './make-proxy'
import type { GenerateProxyRequest, ProxyAnswer, ProxyRequest } from './proxy-messages'
import { withProxyLock } from './stored-proxies'

/**
 * Keyed by the request's mediaId. The requestId is kept beside it so that a late cancel for an
 * earlier request doesn't end the present one.
 */
const runningByKey = new Map<string, { requestId: string; ending: AbortController }>()

workerScope.addEventListener('message', (event) => {
  if (event.data.type === 'initialize-storage') bindWorkerStorage(event)
  else void handleRequest(event.data)
})

async function handleRequest(request: ProxyRequest): Promise<void> {
  const { mediaId, scopeId, requestId, type } = request
  // Every answer repeats the ids of its request, by which the page tells its own answers from
  // others.
  const answer = (reply: Pick<ProxyAnswer, 'type'> & { error?: string; progress?: number }) =>
    workerScope.postMessage({ mediaId, scopeId, requestId, ...reply })
  try {
    assertStorageSegment(mediaId)
    if (!requestId) throw new Error('Proxy request identity is required')
    await boundWorkerScope(scopeId).getRoot()
    if (type === 'generate') {
      const isComplete = await generate(request, (progress) => answer({ type: 'progress', progress }))
      answer({ type: isComplete ? 'complete' : 'cancelled' })
    } else if (type === 'cancel') {
      const running = runningByKey.get(mediaId)
      if (running?.requestId === requestId) running.ending.abort()
    } else throw new Error(`Unknown message type: ${type}`)
  } catch (error) {
    answer({ type: 'error', error: (error as Error).message })
  }
}

/** False when it was cancelled. */
async function generate(
  request: GenerateProxyRequest,
  onProgress: (progress: number) => void,
): Promise<boolean> {
  const { mediaId: key, scopeId, requestId, sourceWidth, sourceHeight } = request
  // No await stands between this check and the set below, so two requests for one key can't both
  // pass.
  if (runningByKey.has(key)) throw new Error('Proxy already generating')
  const ending = new AbortController()
  runningByKey.set(key, { requestId, ending })
  const scope = boundWorkerScope(scopeId, ending.signal)
  const source =
    'source' in request
      ? mediaSourceOfWorker(request.source)
      : mediaSourceOfWorker('', { metadata: { opfsPath: request.sourceOpfsPath } })
  const size = { width: sourceWidth, height: sourceHeight }
  try {
    await withProxyLock(scope, key, () => makeProxy(scope, key, { source, size }, onProgress))
    return true
  } catch (error) {
    // A cancel surfaces as an error from whichever step it interrupts, so the signal decides, not
    // the error.
    if (ending.signal.aborted) return false
    throw error
  } finally {
    runningByKey.delete(key)
  }
}
