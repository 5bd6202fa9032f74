/*
 * Sends events that break the schema's limits through `capHostEvent` and checks that the results
 * parse and keep the expected fields.
 */
import { describe, expect, test } from 'vitest'
import { type AgentHostEvent, agentHostEventSchema, capHostEvent } from './agent-host-protocol'

/**
 * The empty path and the long diff each break a limit of the file schema.
 */
const file = { path: '', kind: 'edit', added: 1, removed: 0, diff: 'x'.repeat(3000) } as const

describe('an event that is too large is cut until its schema takes it', () => {
  // Each event comes with just the fields to compare, as `toMatchObject` ignores the others. The
  // first lasts 30 hours and comes down to the 24-hour limit of 86,400,000 ms.
  const events: [AgentHostEvent, object][] = [
    [{ type: 'timing', runId: 'r', stage: 'completed', elapsedMs: 108_000_000.4 }, { elapsedMs: 86_400_000 }],
    [{ type: 'timing', runId: 'r', stage: 'connected', elapsedMs: -3 }, { elapsedMs: 0 }],
    [
      { type: 'model', runId: 'r', model: '', effort: null },
      { model: null, effort: null },
    ],
    [
      {
        type: 'runtime',
        runId: 'r',
        activityId: 'shell call/7',
        stage: 'tool',
        status: 'running',
        message: 'm'.repeat(5000),
        output: `${'x'.repeat(9000)}done`,
        files: Array.from({ length: 40 }, () => file),
      },
      { activityId: 'shell-call-7', files: { length: 32, 0: { path: 'file' } } },
    ],
    [{ type: 'complete', runId: 'r', status: 'failed', message: 'm'.repeat(5000) }, { status: 'failed' }],
  ]
  test.each(events)('$type', (event, expected) => {
    const capped = capHostEvent(event)
    // Comparing the error instead of `success` lets a failed case show what the schema refused.
    expect(agentHostEventSchema.safeParse(capped).error).toBeUndefined()
    expect(capped).toMatchObject(expected)
  })
})

test('an unknown field makes an event invalid', () => {
  expect(agentHostEventSchema.safeParse({ type: 'revoked', runId: 'r', more: 1 }).success).toBe(false)
})
