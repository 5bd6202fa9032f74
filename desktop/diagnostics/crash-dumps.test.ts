/*
 * Builds a small tree of files with set times and checks which one findCrashDump picks for a given
 * moment.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { findCrashDump } from './crash-dumps'

const folder = mkdtempSync(join(tmpdir(), 'quobrix-dumps-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('a crash finds the dump that was written with it', async () => {
  for (const [name, second] of [
    ['new/a.dmp', 1000],
    ['pending/today/b.dmp', 1010],
    ['pending/today/deep/c.dmp', 1020],
    ['pending/notes.txt', 1020],
  ] as const) {
    const file = join(folder, name)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, '')
    // utimesSync counts in seconds and findCrashDump in milliseconds, so 1000 here is 1_000_000
    // there.
    utimesSync(file, second, second)
  }
  expect(await findCrashDump(folder, 1_004_000)).toBe(join(folder, 'new/a.dmp'))
  // c.dmp fits this time exactly but lies three folders down, deeper than the search goes, so
  // b.dmp wins at 10 seconds off.
  expect(await findCrashDump(folder, 1_020_000)).toBe(join(folder, 'pending/today/b.dmp'))
  expect(await findCrashDump(folder, 2_000_000)).toBeUndefined()
  expect(await findCrashDump(join(folder, 'missing'), 1_000_000)).toBeUndefined()
})
