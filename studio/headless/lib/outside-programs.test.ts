/*
 * Starts real programs to check that an overrun time limit and a departed client each end them.
 */
import { expect, it, vi } from 'vitest'
import { runProgram } from './outside-programs'
import { runForClient } from './progress'

it('ends a program that takes too long, though it hears no signal', async () => {
  vi.useFakeTimers()
  const deaf = runProgram('sh', ['-c', 'trap "" INT; while :; do sleep 0.1; done'], { timeoutMs: 60_000 })
  // The forced SIGKILL falls due at 65 s, the limit plus 5 s of patience, so 70 s is past it.
  vi.advanceTimersByTime(70_000)
  await expect(deaf).rejects.toMatchObject({ killed: true })
  vi.useRealTimers()
})

it('ends the program of a client that has gone', async () => {
  const client = new AbortController()
  const running = runForClient({ signal: client.signal, tell() {} }, () => runProgram('sleep', ['60']))
  client.abort()
  await expect(running).rejects.toThrow('aborted')
})
