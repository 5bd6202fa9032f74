/*
 * Checks which launch rule wins: asking beats writing, and writing beats both an active agent and
 * a wait that is over.
 */
import { expect, test } from 'vitest'
import { decideLaunch } from './launch-decision'

const QUIET = { asked: false, writing: false, agentActive: false, waitedMs: 0 }

test.each([
  [{}, null],
  [{ waitedMs: 5_000 }, 'go'],
  [{ agentActive: true }, 'go'],
  [{ writing: true, agentActive: true, waitedMs: 5_000 }, 'offer'],
  [{ writing: true, asked: true }, 'go'],
])('an editor that is ready, with %j: %s', (state, decision) => {
  expect(decideLaunch({ ...QUIET, ...state })).toBe(decision)
})
