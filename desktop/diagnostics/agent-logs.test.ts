/*
 * Looks up run logs in a temporary folder where each file contains its own relative name, so the
 * text found tells which file was picked.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { findAgentRunLog } from './agent-logs'

const folder = mkdtempSync(join(tmpdir(), 'quobrix-logs-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('the newest log of a run is found by the start of its id', async () => {
  for (const name of [
    '2026-01-02/100000000-abcdefgh-123.jsonl',
    '2026-01-03/090000000-abcdefgh-123.jsonl',
    '2026-01-03/110000000-abcdefgh-123.jsonl',
    '2026-01-04/110000000-another-run1.jsonl',
    'notes/120000000-abcdefgh-123.jsonl',
  ]) {
    const file = join(folder, 'agent-runs', name)
    mkdirSync(join(file, '..'), { recursive: true })
    writeFileSync(file, name)
    // Equal times everywhere: the newest must be told by folder and file name. 1000 seconds come
    // back as 1,000,000 ms.
    utimesSync(file, 1000, 1000)
  }
  // The slash is dropped and the rest cut to 12 characters, `abcdefgh-123`.
  expect(await findAgentRunLog(folder, 'abcd/efgh-123456')).toEqual({
    text: '2026-01-03/110000000-abcdefgh-123.jsonl',
    endedAt: 1_000_000,
  })
  // `../..` has no character left after cleaning, so it counts as empty.
  for (const id of ['../..', '', 'unknown']) expect(await findAgentRunLog(folder, id)).toBeNull()
  expect(await findAgentRunLog(join(folder, 'missing'), 'abcdefgh-123')).toBeNull()
})
