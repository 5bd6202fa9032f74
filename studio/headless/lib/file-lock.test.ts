/*
 * Checks on real files in a temporary folder when a lock may be taken over and when a release must
 * leave it.
 */
import { existsSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { releaseLockFile, takeLockFile } from './file-lock'
import { makeFolder } from './workspace-fixture'

const DEAD = '999999999'

it('takes over the lock of a dead process, but never while somebody else does', () => {
  const lock = join(makeFolder(), 'list.lock')
  writeFileSync(lock, DEAD)
  // The parent process is alive, so this second lock counts as held and the dead one must stay
  // untouched.
  writeFileSync(`${lock}.stale`, String(process.ppid))
  expect([takeLockFile(lock), readFileSync(lock, 'utf8')]).toEqual([false, DEAD])
  writeFileSync(`${lock}.stale`, DEAD)
  expect([takeLockFile(lock), takeLockFile(lock)]).toEqual([true, false])
  releaseLockFile(lock)
  expect([existsSync(lock), existsSync(`${lock}.stale`)]).toEqual([false, false])
})

it('takes over a lock that is too old or from the future, and its holder then leaves the new one alone', () => {
  const lock = join(makeFolder(), 'list.lock')
  writeFileSync(lock, String(process.ppid))
  expect(takeLockFile(lock, 60_000)).toBe(false)
  // One second over the limit, then a day ahead of the clock: age is measured without its sign, so
  // both exceed 60,000 ms.
  for (const age of [61_000, -24 * 3_600_000]) {
    writeFileSync(lock, String(process.ppid))
    utimesSync(lock, new Date(), new Date(Date.now() - age))
    expect(takeLockFile(lock, 60_000)).toBe(true)
  }
  writeFileSync(lock, String(process.ppid))
  releaseLockFile(lock)
  expect(existsSync(lock)).toBe(true)
})
