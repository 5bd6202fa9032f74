/*
 * Gives a worker access to the storage of one scope. The page sends the scope's id and root folder
 * together with a message port; the worker binds its document scope to them and answers through
 * that port. After that the page goes on watching the worker and the scope, and a failure of
 * either closes the binding for good. Jobs in the worker get the bound scope by its id.
 */
import type { StorageScope } from '../records'
import { storageClosedError } from '../session'
import { bindDocumentScope, boundDocumentScope, jobScope, sharedRoot } from './storage-scope'

/**
 * Covers the whole handshake, including the wait for the root folder on the page.
 */
const BIND_TIMEOUT_MS = 30_000

interface Binding {
  scopeId: string
  ready: Promise<void>
  /**
   * The first failure. It is needed beside `ready`, which can no longer reject once the handshake
   * has succeeded.
   */
  closed: Error | null
}

interface BindAnswer {
  success: boolean
  scopeId: string
  error?: string
}

/**
 * Weak keys, so that this map does not keep a worker in memory.
 */
const bindings = new WeakMap<Worker, Binding>()

/**
 * Ties a worker to one scope for its life. A failure, then or later, and the scope's end terminate the worker
 * unless `onFailure` does something else.
 */
export async function initializeWorkerStorage(
  worker: Worker,
  scope: StorageScope,
  onFailure: () => void = () => worker.terminate(),
): Promise<void> {
  scope.assertCurrent()
  let binding = bindings.get(worker)
  if (binding && binding.scopeId !== scope.id)
    throw new Error('Worker storage is already bound to another scope')
  // A later call for the same scope shares the first handshake, and its own `onFailure` is not
  // used.
  if (!binding) {
    binding = openBinding(worker, scope, onFailure)
    bindings.set(worker, binding)
  }
  await binding.ready
  // The worker may have failed long after `ready` was resolved.
  if (binding.closed) throw binding.closed
  scope.assertCurrent()
}

/** The worker's side of `initialize-storage`. */
export function bindWorkerStorage(message: MessageEvent): void {
  void answerBinding(message)
}

/** Throws for another id than the one that this worker serves. */
export function boundWorkerScope(scopeId: string, signal?: AbortSignal): StorageScope {
  const scope = boundDocumentScope()
  if (!scope || scope.id !== scopeId) throw new Error('Worker storage identity mismatch')
  scope.assertCurrent()
  return signal ? jobScope(scope, signal) : scope
}

function openBinding(worker: Worker, scope: StorageScope, onFailure: () => void): Binding {
  const { promise, resolve, reject } = promiseParts()
  const binding: Binding = { scopeId: scope.id, ready: promise, closed: null }
  // Marks a rejection as handled; callers still get it through their own `await`.
  promise.catch(() => {})
  const watching = new AbortController()
  const channel = new MessageChannel()

  const fail = (error: Error) => {
    // The first failure wins, so `onFailure` runs at most once for a binding.
    if (binding.closed) return
    binding.closed = error
    finishHandshake()
    watching.abort()
    reject(error)
    onFailure()
  }
  const timer = setTimeout(() => fail(new Error('OPFS worker initialization timed out')), BIND_TIMEOUT_MS)
  const finishHandshake = () => {
    clearTimeout(timer)
    channel.port1.close()
    channel.port2.close()
  }
  const failWorker = () => fail(new Error('OPFS worker failed'))
  const options = { signal: watching.signal }
  // These listeners outlast the handshake and so catch later failures too. `watching` removes them
  // together.
  scope.signal.addEventListener('abort', () => fail(storageClosedError()), options)
  worker.addEventListener('error', failWorker, options)
  worker.addEventListener('messageerror', failWorker, options)
  channel.port1.onmessageerror = failWorker
  channel.port1.onmessage = (event: MessageEvent<BindAnswer>) => {
    const answer = event.data
    try {
      scope.assertCurrent()
      if (answer.scopeId !== scope.id || answer.success !== true) {
        throw new Error(answer.error ?? 'Worker storage identity mismatch')
      }
      finishHandshake()
      resolve()
    } catch (error) {
      fail(error as Error)
    }
  }

  const post = async () => {
    const root = await scope.getRoot()
    // The binding may have failed during the wait, and its ports are then closed.
    if (binding.closed) return
    scope.assertCurrent()
    worker.postMessage({ type: 'initialize-storage', scopeId: scope.id, root }, [channel.port2])
  }
  post().catch(fail)
  return binding
}

async function answerBinding(message: MessageEvent): Promise<void> {
  const port = message.ports[0]
  const { scopeId, root } = message.data as { scopeId: string; root: FileSystemDirectoryHandle }
  const ending = new AbortController()
  try {
    const assertCurrent = () => {
      if (ending.signal.aborted) throw storageClosedError()
    }
    const scope = bindDocumentScope({
      id: scopeId,
      signal: ending.signal,
      assertCurrent,
      getRoot: sharedRoot(ending.signal, assertCurrent, async () => {
        // Checked when the root is first asked for, which happens below before success is
        // reported.
        if (typeof scopeId !== 'string' || !scopeId || root?.kind !== 'directory') {
          throw new Error('A scoped OPFS directory and scope identity are required')
        }
        return root
      }),
    })
    if (!port) throw new Error('Worker storage initialization requires a reply port')
    await scope.getRoot()
    port.postMessage({ success: true, scopeId })
  } catch (error) {
    // Ends the scope that may already be bound, so its `assertCurrent` throws from now on.
    ending.abort()
    port?.postMessage({ success: false, scopeId, error: (error as Error).message })
  } finally {
    for (const each of message.ports) each.close()
  }
}

/**
 * Hands out both ends of a promise, because `openBinding` settles it from several event handlers.
 */
function promiseParts(): { promise: Promise<void>; resolve(): void; reject(error: Error): void } {
  let resolve = () => {}
  let reject: (error: Error) => void = () => {}
  const promise = new Promise<void>((onResolve, onReject) => {
    resolve = onResolve
    reject = onReject
  })
  return { promise, resolve, reject }
}
