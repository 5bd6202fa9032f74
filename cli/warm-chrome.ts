/*
 * Keeps one launched browser for the commands that ask for it, and launches another when it has
 * disconnected, until `close` ends that for good.
 */
import { closeBrowser } from '@/headless/lib/browser-close'
import { chromeArgsOfEnvironment, launchChrome } from '@/headless/lib/page-session'
import type { Browser } from '@/headless/records'
import type { WarmBrowser } from './settings'

const DEFAULT_IDLE_SECONDS = 600

/** One headless browser for many commands. */
export function warmChrome(): WarmBrowser {
  let launch: Promise<Browser> | undefined
  let isClosed = false
  // A failed launch counts as no browser, so the next `acquire` tries again instead of repeating
  // the old error.
  const running = () => launch?.catch(() => undefined)
  return {
    async acquire() {
      const browser = await running()
      if (browser?.isConnected()) return browser
      if (isClosed) throw new Error('The browser has been closed.')
      launch = launchChrome({ args: chromeArgsOfEnvironment() })
      return launch
    },
    async close() {
      isClosed = true
      const browser = await running()
      if (browser) await closeBrowser(browser)
    },
  }
}

/** How long it waits for work. */
export function idleMs({ QUOBRIX_RENDER_SERVICE_IDLE }: NodeJS.ProcessEnv): number {
  const seconds = Number(QUOBRIX_RENDER_SERVICE_IDLE)
  // "30" gives 30,000 ms; a missing, zero, negative or unreadable value gives 600,000.
  return (Number.isFinite(seconds) && seconds > 0 ? seconds : DEFAULT_IDLE_SECONDS) * 1000
}
