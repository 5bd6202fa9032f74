import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import { towards } from './file-failures'
import { isMissingPath } from './http-security'
import { isLeftBehind, markUnfinished, settleUnfinished } from './unfinished-files'

const RETRY_MS = 25
/** A lock is held for one short write: the number of a dead holder may have gone to another process. */
const STALE_MS = 60_000
/** A holder writes its number at once. */
const NAMELESS_MS = 1_000

/** One process at a time reads and changes the file. */
export async function withFileLock<T>(file: string, task: () => Promise<T>): Promise<T> {
  const lock = `${file}.lock`
  while (!towards(file, () => takeLockFile(lock, STALE_MS))) await delay(RETRY_MS)
  try {
    return await task()
  } finally {
    releaseLockFile(lock)
  }
}

/** False while somebody else has it. One that a dead process left or that is older than `staleMs` is taken over. */
export function takeLockFile(lock: string, staleMs = Number.POSITIVE_INFINITY): boolean {
  if (createLock(lock)) return true
  if (!isStale(lock, staleMs)) return false
  // Of several that see an old lock only one may remove it: a slower one would remove the new lock of a faster.
  const removal = `${lock}.stale`
  if (!takeLockFile(removal)) return false
  try {
    if (isStale(lock, staleMs)) rmSync(lock, { force: true })
    return createLock(lock)
  } finally {
    releaseLockFile(removal)
  }
}

/** Leaves the lock of whoever has taken it over. */
export function releaseLockFile(lock: string): void {
  settleUnfinished(lock)
  if (holderOf(lock) === process.pid) rmSync(lock, { force: true })
}

function createLock(lock: string): boolean {
  try {
    writeFileSync(lock, String(process.pid), { flag: 'wx', mode: 0o600 })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    rmSync(lock, { force: true }) // a full disk leaves it empty
    throw error
  }
  markUnfinished(lock)
  return true
}

function isStale(lock: string, staleMs: number): boolean {
  const since = statSync(lock, { throwIfNoEntry: false })?.mtimeMs
  if (since === undefined) return true
  const age = Math.abs(Date.now() - since) // the clock may have been set back
  const holder = holderOf(lock)
  if (age > staleMs || holder === undefined) return age > Math.min(staleMs, NAMELESS_MS)
  return isLeftBehind(lock, holder)
}

function holderOf(lock: string): number | undefined {
  try {
    return Number(readFileSync(lock, 'utf8')) || undefined
  } catch (error) {
    if (isMissingPath(error)) return undefined
    throw error
  }
}
