/*
 * Runs the recording question through three outcomes in a row: no window, a yes, and a question
 * that fails.
 */
import { expect, test, vi } from 'vitest'
import { installPermissionHandlers } from './permissions'

test('without an answer of the person nobody listens, and an earlier answer stays', async () => {
  const window = { allowMicrophone: vi.fn(async () => {}) }
  const ask = vi.fn(async () => ({ button: 0, isChecked: false }))
  let shown: typeof window | null = null
  const mayRecord = installPermissionHandlers({ allowPages() {}, ask }, () => shown)
  expect(await mayRecord()).toBe(false)
  shown = window
  expect(await mayRecord()).toBe(true)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  ask.mockRejectedValueOnce(new Error('The browser has closed.'))
  expect(await mayRecord()).toBe(false)
  // One call in all: neither the missing window nor the failed question passed a `false` on to the
  // window.
  expect(window.allowMicrophone.mock.calls).toEqual([[true]])
})
