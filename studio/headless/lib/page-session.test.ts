/*
 * Checks how the browser's flags are put together, what a failed launch reports, and when a
 * cut-off operation takes the browser down with it. Flags and failures are steered through stubbed
 * environment variables, which are restored after each test. The last test launches nothing: a
 * hand-made browser, context and page stand in, and it counts the calls of `close`.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { Browser, BrowserContext, Page } from '../records'
import { CutOffError, chromeArgsOfEnvironment, launchChrome, runInPage } from './page-session'
import { runForClient } from './progress'

afterEach(() => {
  vi.unstubAllEnvs()
})

it('starts the browser as the environment asks for it', () => {
  vi.stubEnv('QUOBRIX_STUDIO_CHROME_ARGS', ' --one  --two ')
  vi.stubEnv('QUOBRIX_STUDIO_SOFTWARE_GPU', 'true')
  expect(chromeArgsOfEnvironment().slice(-2)).toEqual(['--one', '--two'])
  // Only the exact value 1 turns software drawing on; any other text that is set turns it off.
  expect(chromeArgsOfEnvironment()).not.toContain('--use-angle=swiftshader')
  vi.stubEnv('QUOBRIX_STUDIO_SOFTWARE_GPU', '1')
  expect(chromeArgsOfEnvironment()).toContain('--use-angle=swiftshader')
  vi.stubEnv('QUOBRIX_STUDIO_CHROME_ARGS_REPLACE', '--a   --b')
  expect(chromeArgsOfEnvironment()).toEqual(['--a', '--b'])
})

it('says what to do when no browser starts', async () => {
  vi.stubEnv('QUOBRIX_CHROME', '/nowhere/chrome')
  await expect(launchChrome()).rejects.toThrow(
    /^Chrome did not start for the headless engine \(QUOBRIX_CHROME=\/nowhere\/chrome\): install Google Chrome/,
  )
  vi.stubEnv('CODEX_SANDBOX', 'seatbelt')
  await expect(launchChrome()).rejects.toThrow('outside the sandbox')
})

it('ends the browser with the operation of a client that goes when its GPU would draw on', async () => {
  const browser = { close: vi.fn(async () => {}), process: () => undefined } as unknown as Browser
  const context = { close: async () => {} } as BrowserContext
  // It never settles, so the check whether the GPU is soon done gives up after a second and the
  // browser must go.
  const evaluate = vi.fn(async () => new Promise(() => {}))
  const harness = { browser, context, page: { evaluate } as unknown as Page }
  const client = new AbortController()
  const run = (operation: () => Promise<unknown>) =>
    runForClient({ signal: client.signal, tell: () => {} }, () => runInPage(harness, operation))
  const endless = run(() => new Promise(() => {}))
  // An operation that finishes closes only its context, so the browser stays for others.
  expect(await run(async () => 'drawn')).toBe('drawn')
  expect(browser.close).not.toHaveBeenCalled()

  client.abort()
  await expect(endless).rejects.toThrow(CutOffError)
  // The signal is already aborted here, so the run is cut off without waiting for an event.
  await expect(run(() => new Promise(() => {}))).rejects.toThrow(CutOffError)
  expect(browser.close).toHaveBeenCalledTimes(2)
  // Now the page answers that its drawing is done, so the count stays at two.
  evaluate.mockResolvedValue(null)
  await expect(run(() => new Promise(() => {}))).rejects.toThrow(CutOffError)
  expect(browser.close).toHaveBeenCalledTimes(2)
})
