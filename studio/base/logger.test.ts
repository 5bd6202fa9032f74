/*
 * Replaces the console channels and the global sink with recorders, then checks what loggers print
 * and what they forward. The two are compared separately, since the level holds back lines but not
 * records.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createLogger, type ForwardedLogRecord } from './logger'

let forwarded: ForwardedLogRecord[]
const lines: unknown[][] = []

beforeEach(() => {
  forwarded = []
  lines.length = 0
  globalThis.quobrixLogSink = (record) => forwarded.push(record)
  for (const channel of ['log', 'info', 'warn', 'error'] as const) {
    vi.spyOn(console, channel).mockImplementation((...values) => lines.push([channel, ...values]))
  }
})

afterEach(() => {
  globalThis.quobrixLogSink = undefined
  vi.restoreAllMocks()
})

test('lines carry the scope, and a child keeps the level that its parent had', () => {
  const boot = createLogger('Boot', 1)
  const io = boot.child('io')
  // Comes after the child was made, so it raises the parent's level alone.
  boot.setLevel(3)
  boot.info('hidden')
  io.info('shown', 7)
  // With an empty parent scope the child's name stands without a colon.
  createLogger('', 0).child('io').debug('bare')
  expect(lines).toEqual([
    ['info', '[Boot:io] shown', 7],
    ['log', '[io] bare'],
  ])
})

test('errors and ended events reach the sink even when the level hides their lines', () => {
  const logger = createLogger('Export', 3)
  const fault = new RangeError('too long')
  // The error is found among the values although a string comes before it.
  logger.error('failed', 'at 3', fault)
  // The given duration replaces the measured one, which makes the result predictable.
  logger.startEvent('render', 'op-1').success({ frames: 9, duration_ms: 5 })
  logger.startEvent('render').failure(fault)
  logger.startEvent('render').failure('timeout')
  expect(forwarded).toMatchObject([
    { kind: 'error', scope: 'Export', message: 'failed', error: fault },
    { outcome: 'success', data: { opId: 'op-1', outcome: 'success', frames: 9, duration_ms: 5 } },
    { outcome: 'failure', error: fault, data: { error: { name: 'RangeError', message: 'too long' } } },
    { outcome: 'failure', error: 'timeout', data: { outcome: 'error', error: 'timeout' } },
  ])
  // One line comes from `error` and two from the failures; the success prints at level 1, below 3.
  expect(lines.map(([channel]) => channel)).toEqual(['error', 'error', 'error'])
})

test('a sink that throws does not reach the caller', () => {
  globalThis.quobrixLogSink = () => {
    throw new Error('offline')
  }
  expect(() => createLogger('Boot').error('failed')).not.toThrow()
})
