import { isAbortError } from './failures'
import { createLogger } from './logger'

const IDLE_TIMEOUT_MS = 2_000

const logger = createLogger('BackgroundWork')
let heavyWork: Promise<void> = Promise.resolve()

/** Runs the task at the earliest after the delay, in idle time; heavy tasks run one at a time. */
export function scheduleBackgroundWork(
  task: () => void | Promise<void>,
  options: { priority: 'warm' | 'heavy'; delayMs: number },
): void {
  const run = async () => {
    try {
      await task()
    } catch (error) {
      if (!isAbortError(error)) logger.warn('A background task failed', error)
    }
  }
  scheduleIdleTask(
    () => {
      if (options.priority === 'warm') void run()
      else heavyWork = heavyWork.then(run)
    },
    options.delayMs,
    IDLE_TIMEOUT_MS,
  )
}

/** Runs the work once, after the delay, in idle time; the answer cancels it. */
export function scheduleIdleTask(work: () => void, delayMs: number, idleTimeoutMs: number): () => void {
  let cancelPending = () => {}
  const waitForIdle = () => {
    if ('requestIdleCallback' in globalThis) {
      const callback = requestIdleCallback(work, { timeout: idleTimeoutMs })
      cancelPending = () => cancelIdleCallback(callback)
    } else {
      const timer = setTimeout(work, 0)
      cancelPending = () => clearTimeout(timer)
    }
  }
  if (delayMs <= 0) waitForIdle()
  else {
    const timer = setTimeout(waitForIdle, delayMs)
    cancelPending = () => clearTimeout(timer)
  }
  return () => cancelPending()
}
