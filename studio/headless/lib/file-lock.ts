import { rmSync, statSync, writeFileSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import { markUnfinished, settleUnfinished } from './unfinished-files'

const RETRY_MS = 25
/** A lock is held for one short write, so an old one was left by a process that died. */
const STALE_MS = 10_000

/** One process at a time reads and changes the file. */
export async function withFileLock<T>(file: string, task: () => Promise<T>): Promise<T> {
  const lock = `${file}.lock`
  while (!takeLockFile(lock, { staleMs: STALE_MS })) await delay(RETRY_MS)
  markUnfinished(lock)
  try {
    return await task()
  } finally {
    rmSync(lock, { force: true })
    settleUnfinished(lock)
  }
}

/** False while somebody else has it. A stale one is removed, for the next try. */
export function takeLockFile(
  lock: string,
  { staleMs = Number.POSITIVE_INFINITY, content = '' }: { staleMs?: number; content?: string },
): boolean {
  try {
    writeFileSync(lock, content, { flag: 'wx', mode: 0o600 })
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    const heldSince = statSync(lock, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
    if (Date.now() - heldSince > staleMs) rmSync(lock, { force: true })
    return false
  }
}
