import { expect, it, onTestFinished, vi } from 'vitest'
import type { Page } from '../records'
import { awaitStandstill, tellProgressTo } from './progress'

it('tells how far a render is, and stops waiting for one that gets no further', async () => {
  const told = vi.fn()
  tellProgressTo(told)
  onTestFinished(() => tellProgressTo())
  const answers = [null, 0.4, 12.7, 12.9, new Error('busy'), 30]
  const evaluate = vi.fn(async () => {
    if (answers.length === 0) return new Promise(() => {})
    const answer = answers.shift()
    if (answer instanceof Error) throw answer
    return answer
  })
  const times = { betweenMs: 1, stuckMs: 50 }
  const reason = await awaitStandstill({ evaluate } as unknown as Page, new AbortController().signal, times)
  expect(reason).toContain('Nothing was drawn')
  expect(told.mock.calls).toEqual([['12 % rendered'], ['30 % rendered']])
})
