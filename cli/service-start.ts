/*
 * Gets a client the record of a live service, starting one if none answers. `ensureService` polls
 * `readService` until its deadline, and a lock file settles which waiting client may call `start`.
 * The child is detached and writes to a log, so success shows only in the record it leaves, and
 * failure in its early end.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { closeSync, openSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import { releaseLockFile, takeLockFile } from '@/headless/lib/file-lock'
import { QUOBRIX_PROGRAM } from '@/headless/paths'
import { type CommandServiceRecord, privateDir, readService, serviceFiles } from './service-files'

const START_MS = 20_000
const POLL_MS = 100
const STALE_LOCK_MS = 60_000

interface ServiceStart {
  folder: string
  version: string
  start(log: string): ChildProcess
  timeoutMs?: number
}

/** Answers a live service. Of several clients that find none, one starts it and the others wait. */
export async function ensureService({
  folder,
  version,
  start,
  timeoutMs = START_MS,
}: ServiceStart): Promise<CommandServiceRecord> {
  privateDir(folder)
  const { lock, log } = serviceFiles(folder, version)
  const deadline = Date.now() + timeoutMs
  let hasLock = false
  let child: ChildProcess | undefined
  try {
    while (Date.now() < deadline) {
      const record = await readService(folder, version)
      if (record) return record
      if (!hasLock && takeLockFile(lock, STALE_LOCK_MS)) {
        hasLock = true
        continue // another client may just have finished starting it
      }
      // Without the lock a client only polls, but it tries for the lock in each round and so can
      // take over. With it, `??=` starts one child at most.
      if (hasLock) child ??= start(log)
      if (child && hasEnded(child)) {
        throw new Error(
          `The render service stopped while starting; its log is ${log}. Set QUOBRIX_RENDER_SERVICE=off to run without it.`,
        )
      }
      await delay(POLL_MS)
    }
    // Told to stop before the lock goes, so that a slow start doesn't run on beside the next
    // client's.
    child?.kill()
    const seconds = Math.round(timeoutMs / 1000)
    throw new Error(`The render service did not start within ${seconds} s; its log is ${log}.`)
  } finally {
    if (hasLock) releaseLockFile(lock)
  }
}

function hasEnded({ exitCode, signalCode, pid }: ChildProcess): boolean {
  // A process ended by a signal has no exit code, and one that could not be spawned has no id.
  return exitCode !== null || signalCode !== null || pid === undefined
}

/** A process of its own that outlives this one. */
export function startService(log: string): ChildProcess {
  const output = openSync(log, 'w', 0o600)
  const child = spawn(process.execPath, [QUOBRIX_PROGRAM, '--quobrix-service'], {
    detached: true,
    stdio: ['ignore', output, output],
  })
  child.on('error', () => {}) // told by its missing process id
  child.unref()
  closeSync(output)
  return child
}
