/*
 * Keeps at most one worker, together with the session it was made for: the open workspace, or else
 * the account. `getWorker` starts it on demand and replaces it when that session is no longer the
 * current one. It ends through `terminate`, called by the owner, by the abort of the session's
 * signal or by the saver registered for a session switch.
 */
import { createLogger } from '@/base/logger'
import { currentAccount, currentWorkspace } from '../session'
import { isSessionClosing, registerSessionSaver } from '../session-switch'

export interface SessionScopedWorker {
  /** Makes the worker when needed; throws an `AbortError` while the session or the worker ends. */
  getWorker(): Worker
  peekWorker(): Worker | null
  terminate(): void
}

interface HeldWorker {
  worker: Worker
  session: { signal: AbortSignal } | null
  cleanUp?: () => void
  leaveSession?: () => void
}

/** A cancelled worker gets this long to remove its file. */
export const CANCEL_TIMEOUT_MS = 5_000

const log = createLogger('SessionWorker')

/** One long-lived worker that ends with the account or workspace it was made for. */
export function createSessionScopedWorker(options: {
  createWorker(): Worker
  /** Installs handlers; answers the clean-up. */
  setupWorker?(worker: Worker): (() => void) | undefined
}): SessionScopedWorker {
  let held: HeldWorker | null = null
  let isTerminating = false

  function getWorker(): Worker {
    if (isSessionClosing()) throw abortError('Session closed')
    if (isTerminating) throw abortError('Worker is terminating')
    // An abort doesn't cover every change: a worker made with only the account open belongs to
    // that account, whose signal stays live when a workspace opens.
    if (held && held.session !== currentSession()) terminate()
    return held?.worker ?? startWorker()
  }

  function startWorker(): Worker {
    const started: HeldWorker = { worker: options.createWorker(), session: currentSession() }
    // Held before the set-up runs, so that a `terminate` from within it reaches this worker.
    held = started
    try {
      const cleanUp = options.setupWorker?.(started.worker)
      // The set-up ended or replaced this worker. Its clean-up was never stored, so it has to run
      // here.
      if (held !== started) {
        cleanUp?.()
        throw abortError('Worker closed during setup')
      }
      started.cleanUp = cleanUp
      started.leaveSession = followSession(started.session, endWithSession)
      return started.worker
    } catch (error) {
      terminate()
      throw error
    }
  }

  function endWithSession(): void {
    try {
      terminate()
    } catch (error) {
      log.warn('Could not finish worker cleanup', error)
    }
  }

  function terminate(): void {
    if (!held) return
    const { worker, cleanUp, leaveSession } = held
    // Let go first, so that a clean-up which calls `terminate` again returns at once.
    held = null
    isTerminating = true
    try {
      leaveSession?.()
      cleanUp?.()
    } finally {
      // Even when the clean-up throws, the worker ends and the flag is lifted; otherwise
      // `getWorker` would refuse for good.
      worker.onmessage = null
      worker.onerror = null
      worker.onmessageerror = null
      worker.terminate()
      isTerminating = false
    }
  }

  return { getWorker, peekWorker: () => held?.worker ?? null, terminate }
}

function currentSession(): { signal: AbortSignal } | null {
  return currentWorkspace() ?? currentAccount()
}

/** Answers the end of the watch. */
function followSession(session: { signal: AbortSignal } | null, end: () => void): () => void {
  // The set-up may have changed the session, and a signal that has already aborted would never
  // call `end`.
  if (session !== currentSession() || isSessionClosing()) throw abortError('Session closed')
  if (!session) return () => {}
  const stopFollowing = registerSessionSaver({ stop: end })
  session.signal.addEventListener('abort', end)
  return () => {
    stopFollowing()
    session.signal.removeEventListener('abort', end)
  }
}

function abortError(message: string): DOMException {
  return new DOMException(message, 'AbortError')
}
