/*
 * Feeds the watcher of a page scripted answers until the page falls silent, and checks which lines
 * reach the client and how the wait ends.
 */
import { getEventListeners } from 'node:events'
import { expect, it, vi } from 'vitest'
import type { Page } from '../records'
import { awaitStandstill, runForClient } from './progress'

it('tells how far a render is, and stops waiting for one that gets no further', async () => {
  const tell = vi.fn()
  // Null, a repeated line and a failed call are passed over; once the list is empty, 50 ms of
  // silence count as a standstill.
  const answers = [null, '12 % rendered', '12 % rendered', new Error('busy'), '30 % rendered']
  const evaluate = vi.fn(async () => {
    if (answers.length === 0) return new Promise(() => {})
    const answer = answers.shift()
    if (answer instanceof Error) throw answer
    return answer
  })
  const times = { betweenMs: 1, stuckMs: 50 }
  const { signal } = new AbortController()
  const reason = await runForClient({ signal, tell }, () =>
    awaitStandstill({ evaluate } as unknown as Page, signal, times),
  )
  expect(reason).toContain('Nothing was drawn')
  expect(tell.mock.calls).toEqual([['12 % rendered'], ['30 % rendered']])
  expect(getEventListeners(signal, 'abort')).toEqual([])
})
