/*
 * Checks the run log against real files in a temporary folder that is made afresh for each test
 * and removed afterwards. The tests cover the size cap, the scrubbing of personal data and the
 * pruning of old logs. Recording only queues a write, so `closed` has to be awaited before a log
 * is read back.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { pruneRunLogs, RunLog } from './run-log'
import { UsageTotals } from './usage-totals'

let folder = ''

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quobrix-log-'))
})

afterEach(() => rmSync(folder, { recursive: true }))

it('stops at its cap with one last line, and still sums the usage up', async () => {
  const log = new RunLog(join(folder, 'run.jsonl'), join(folder, 'runs.jsonl'))
  // The text alone is 3,950 bytes a line, so 2,200 lines offer 8,690,000 bytes, more than the cap
  // of 8,388,608.
  for (let index = 0; index < 2200; index++) log.record('note', { text: 'word '.repeat(790) })
  const usage = new UsageTotals()
  usage.add({ inputTokens: 5, outputTokens: 1 })
  usage.add({ inputTokens: 7 })
  // The log is already cut off here, but `record` keeps the usage before it checks for that, so
  // the index line still gets it.
  log.record('provider.usage', usage.summary()!)
  log.summarize({ status: 'completed' })
  await log.closed
  const lines = readFileSync(join(folder, 'run.jsonl'), 'utf8').trimEnd().split('\n')
  const events = lines.map((line) => JSON.parse(line).event)
  expect(statSync(join(folder, 'run.jsonl')).size).toBeLessThanOrEqual(8 * 1024 ** 2)
  expect(events.indexOf('log.truncated')).toBe(events.length - 1)
  expect(JSON.parse(readFileSync(join(folder, 'runs.jsonl'), 'utf8'))).toMatchObject({
    status: 'completed',
    usage: { calls: 2, firstCallInputTokens: 5, inputTokens: 12, premiumRequests: 0 },
  })
})

it.each([
  ['Bearer abc.def for me@example.org', /abc|example/],
  ['in /Users/me/film', /film/],
  [`open ${join(homedir(), 'film', 'a.mp4')}: no such file`, /film|a\.mp4/],
  ['{"api_key": "abcdef"}', /abcdef/],
  ['sk-proj-Ab12Cd34 was refused', /Ab12/],
  ['ghp_Ab12Cd34Ef56', /Ab12/],
])('keeps of “%s” nothing that is the person’s alone', async (message, secret) => {
  const log = new RunLog(join(folder, 'run.jsonl'))
  // The message also sits in an object within an array, so scrubbing has to reach nested values.
  log.record('native.failed', { message, files: [{ path: message }] })
  await log.closed
  const line = readFileSync(join(folder, 'run.jsonl'), 'utf8')
  expect(JSON.parse(line).event).toBe('native.failed')
  expect(line).not.toMatch(secret)
})

it.each([
  [4 * 1024 ** 2, false],
  [4 * 1024 ** 2 + 1, true],
])('starts a new index after %i bytes: %s', async (size, isNew) => {
  const index = join(folder, 'agent-runs', 'runs.jsonl')
  mkdirSync(join(folder, 'agent-runs'))
  writeFileSync(index, '')
  // Stretches the empty file to the wanted size without building its content; exactly 4,194,304
  // bytes is still allowed.
  truncateSync(index, size)
  await pruneRunLogs(folder, new Date())
  expect(existsSync(index)).toBe(!isNew)
})

it('removes old days and nothing else', async () => {
  const names = ['2024-01-01', '2024-01-02', 'notes']
  for (const name of names) mkdirSync(join(folder, 'agent-runs', name), { recursive: true })
  const old = new Date('2024-01-01')
  // Pruning needs both a day's name and an old modification time. `2024-01-02` keeps its fresh
  // time and `notes` is no day, so both stay.
  for (const name of ['2024-01-01', 'notes']) utimesSync(join(folder, 'agent-runs', name), old, old)
  await pruneRunLogs(folder, new Date())
  expect(names.map((name) => existsSync(join(folder, 'agent-runs', name)))).toEqual([false, true, true])
})
