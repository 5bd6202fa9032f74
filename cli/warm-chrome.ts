import { closeBrowser } from '@/headless/lib/browser-close'
import { chromeLaunchArgs, launchChrome } from '@/headless/lib/page-session'
import type { Browser, BrowserContext } from '@/headless/records'
import type { WarmBrowser } from './settings'

/** One headless browser for many commands. */
export function warmChrome(): WarmBrowser {
  let launch: Promise<Browser> | undefined
  const running = () => launch?.catch(() => undefined)
  return {
    async acquire() {
      const browser = await running()
      if (browser?.isConnected()) return browser
      launch = launchChrome({ args: chromeLaunchArgs() })
      return launch
    },
    async close() {
      const browser = await running()
      if (browser) await closeBrowser(browser)
    },
  }
}

/** The same browser; `closePages` ends whatever works in it. */
export function withClosablePages({ acquire, close }: WarmBrowser): WarmBrowser & { closePages(): void } {
  const open = new Set<BrowserContext>()
  return {
    close,
    async acquire() {
      const browser = await acquire()
      return {
        process: () => browser.process(),
        isConnected: () => browser.isConnected(),
        close: () => browser.close(),
        async newContext(options) {
          const context = await browser.newContext(options)
          open.add(context)
          return context
        },
      }
    },
    closePages() {
      for (const context of open) void context.close().catch(() => {})
      open.clear()
    },
  }
}
