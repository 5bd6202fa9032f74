import { findChrome } from '@/headless/lib/chrome-binary'
import { programEnvironment } from '@/headless/lib/outside-programs'
import type { HiddenPage } from '../shell/desktop-shell'
import type { HiddenPages } from './capture-window'
import { ToolbeltError } from './errors'

const BROWSER_ARGS = [
  '--block-new-web-contents', // only the small headless browser knows it; others block what no click asked for
  // Calls between browsers would go round the proxy.
  '--force-webrtc-ip-handling-policy=disable_non_proxied_udp',
  '--disable-extensions',
]

const NO_SANDBOX = /sandboxing failed|no usable sandbox/i
const SANDBOX_FAILED =
  'The browser found here cannot shut foreign pages off from this computer, so none is opened. Install Google Chrome, or set QUOBRIX_CHROME to a browser whose sandbox works.'

/** Hidden pages where no window's program runs: each has a browser of its own, as it shows what nobody here wrote. */
export function headlessPages(): HiddenPages {
  let engine = 'Chromium'
  return {
    get engine() {
      return engine
    },
    async openHiddenPage({ width, height, proxy }): Promise<HiddenPage> {
      const { chromium } = await import('playwright-core')
      const { path, env } = await findChrome()
      const browser = await chromium
        .launch({
          executablePath: path,
          env: { ...programEnvironment(), ...env },
          args: BROWSER_ARGS,
          ignoreDefaultArgs: ['--disable-popup-blocking'],
          chromiumSandbox: process.getuid?.() !== 0, // it doesn't start for root
          proxy: { server: proxy },
        })
        .catch(({ message }: Error) => {
          throw new ToolbeltError(NO_SANDBOX.test(message) ? SANDBOX_FAILED : message)
        })
      try {
        engine = `Chromium ${browser.version().split('.')[0]}`
        const context = await browser.newContext({ viewport: { width, height }, acceptDownloads: false })
        const page = await context.newPage()
        const devtools = await context.newCDPSession(page)
        return {
          async load(url) {
            await page.goto(url, { timeout: 0 }).catch(({ message }: Error) => {
              throw new Error(message.replace(/\n.*/s, '').replace(/^page\.goto: /, ''))
            })
          },
          async evaluate(expression, { isolated = false } = {}) {
            const { frameTree } = await devtools.send('Page.getFrameTree')
            const world = isolated
              ? await devtools.send('Page.createIsolatedWorld', {
                  frameId: frameTree.frame.id,
                  worldName: 'quobrix',
                })
              : undefined
            const { result, exceptionDetails } = await devtools.send('Runtime.evaluate', {
              expression,
              contextId: world?.executionContextId,
              awaitPromise: true,
              returnByValue: true,
            })
            if (!exceptionDetails) return result.value as unknown
            throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
          },
          async screenshot(format, quality) {
            const { data } = await devtools.send('Page.captureScreenshot', { format, quality })
            return Buffer.from(data, 'base64')
          },
          close: () => browser.close(),
        }
      } catch (error) {
        await browser.close()
        throw error
      }
    },
  }
}
