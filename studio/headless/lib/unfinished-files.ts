import { rmSync } from 'node:fs'
import { isRunning } from './running'

/** Of whoever wants a process to end: the person, the system, and the terminal that closes. */
export const END_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const

const unfinished = new Set<string>()

/** What is being written for a longer while: it goes when the process is told to end. Settle it in every case. */
export function markUnfinished(path: string): void {
  if (unfinished.size === 0) for (const signal of END_SIGNALS) process.on(signal, removeAndEnd)
  unfinished.add(path)
  // Behind all others: what they end writes to the last.
  process.off('exit', removeUnfinished).on('exit', removeUnfinished)
}

export function settleUnfinished(path: string): void {
  if (!unfinished.delete(path) || unfinished.size > 0) return
  process.off('exit', removeUnfinished)
  for (const signal of END_SIGNALS) process.off(signal, removeAndEnd)
}

function isUnfinished(path: string): boolean {
  return unfinished.has(path)
}

/** Whether the process that noted its number for the path is gone. Our own may be that of a dead one before us. */
export function isLeftBehind(path: string, holder: number): boolean {
  return holder === process.pid ? !isUnfinished(path) : !isRunning(holder)
}

/** A task that can't be undone half-way is finished before the process ends. */
export async function finishBeforeEnd<T>(task: () => Promise<T>): Promise<T> {
  let told: NodeJS.Signals | undefined
  const hold = (signal: NodeJS.Signals) => {
    told = signal
  }
  const release = () => {
    for (const signal of END_SIGNALS) process.off(signal, hold)
  }
  for (const signal of END_SIGNALS) process.on(signal, hold)
  const result = await task().finally(release)
  if (told) process.kill(process.pid, told)
  return result
}

function removeUnfinished(): void {
  for (const path of [...unfinished]) {
    rmSync(path, { recursive: true, force: true, maxRetries: 3 })
    settleUnfinished(path)
  }
}

/** Whoever else listens for the signal ends the process; without anybody it ends as if nobody had listened. */
function removeAndEnd(signal: NodeJS.Signals): void {
  if (process.listenerCount(signal) > 1) return
  removeUnfinished()
  process.kill(process.pid, signal)
}
