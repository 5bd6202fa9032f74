/*
 * Checks with fake timers that ProviderChoice keeps looking while its agent is being installed,
 * and stops once it is ready.
 */
import { readyAgent } from '@quobrix/desktop-bridge/ready-agent-fixture'
import { afterEach, expect, it, vi } from 'vitest'
import type { AgentBridgeClient } from './bridge-client'
import { createConversationStore } from './conversation-store'
import { ProviderChoice } from './providers'

afterEach(() => vi.useRealTimers())

it('checks again by itself until what an agent needs is installed', async () => {
  vi.useFakeTimers()
  const claude = readyAgent('claude-code')
  const installing = { ...claude, status: 'unavailable', installing: true }
  const found = [installing, installing, claude]
  // Each call takes one state off the list: installing twice, then ready.
  const discover = vi.fn(async () => found.splice(0, 1))
  const store = createConversationStore()
  const choice = new ProviderChoice(store, { discover } as unknown as AgentBridgeClient, () => false)
  await choice.refresh()
  expect([store.getState().providerId, choice.isReady()]).toEqual(['claude-code', false])
  // A minute has room for thirty looks at 2000 ms, so exactly three calls prove that the polling
  // ended.
  await vi.advanceTimersByTimeAsync(60_000)
  expect([discover.mock.calls.length, choice.isReady()]).toEqual([3, true])
})
