/*
 * Holds `withLocalPage` to its rule for retries: a call is made again only if its browser is gone.
 * The warm page is mocked, so no real page is opened.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { withLocalPage } from './engine-calls'
import { useSharedBrowser } from './lib/page-session'
import type { Browser } from './records'
import { withWarmPage } from './warm-page'

vi.mock('./warm-page', () => ({ withWarmPage: vi.fn() }))

const browserThat = (isConnected: boolean) => ({ isConnected: () => isConnected }) as Browser
const call = () => withLocalPage({}, undefined, async () => 'answer')

// A reset also drops answers still queued by an earlier test.
beforeEach(() => void vi.mocked(withWarmPage).mockReset())

it('begins a call anew in another browser when the first one crashes under it', async () => {
  const [crashed, next] = [browserThat(false), browserThat(true)]
  // The value queued once comes first: the crashed browser, then the next one.
  useSharedBrowser(vi.fn().mockResolvedValue(next).mockResolvedValueOnce(crashed))
  vi.mocked(withWarmPage).mockRejectedValueOnce(new Error('Target closed')).mockResolvedValueOnce('answer')
  expect(await call()).toBe('answer')
  expect(vi.mocked(withWarmPage).mock.calls.map(([browser]) => browser)).toEqual([crashed, next])
})

it('tells what failed in a browser that lives', async () => {
  useSharedBrowser(async () => browserThat(true))
  vi.mocked(withWarmPage).mockRejectedValueOnce(new Error('No such frame'))
  await expect(call()).rejects.toThrow('No such frame')
  // One call shows that the error was passed on without a retry.
  expect(withWarmPage).toHaveBeenCalledOnce()
})
