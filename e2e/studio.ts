import { fileURLToPath } from 'node:url'
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { preview } from 'vite'
import { findChrome } from '../studio/headless/lib/chrome-binary'
import { chromeLaunchArgs } from '../studio/headless/lib/chrome-flags'

const CONFIG = fileURLToPath(new URL('../vite.config.ts', import.meta.url))

/** That its WebGPU is new, how pixels are read faster, and that a test looked at what is covered. */
const REMARKS_OF_THE_BROWSER =
  /^(WebGPU is experimental|Canvas2D: Multiple readback|Rendering was performed in a subtree)/

export interface StudioWindow {
  page: Page
  /** What the page wrote to its console, and errors that nobody caught. */
  messages: string[]
}

/** The built product on an address of its own, and a browser for it. */
export async function startStudio() {
  const [server, chrome] = await Promise.all([
    preview({ configFile: CONFIG, logLevel: 'error', preview: { port: 0 } }),
    findChrome(),
  ])
  const browser = await chromium.launch({
    executablePath: chrome.path,
    env: { ...(process.env as Record<string, string>), ...chrome.env },
    args: chromeLaunchArgs({ softwareGpu: true }),
  })

  return {
    /** A new person: nothing stored, and the languages of `options`. */
    async open(path = '/', options: BrowserContextOptions = {}): Promise<StudioWindow> {
      const baseURL = server.resolvedUrls!.local[0]
      const viewport = { width: 1280, height: 720 }
      const context = await browser.newContext({ baseURL, viewport, locale: 'en-US', ...options })
      const page = await context.newPage()
      const messages: string[] = []
      page.on('console', (message) => {
        if (!REMARKS_OF_THE_BROWSER.test(message.text())) messages.push(message.text())
      })
      page.on('pageerror', (error) => messages.push(String(error)))
      await page.goto(path)
      return { page, messages }
    },

    async close(): Promise<void> {
      await browser.close()
      await server.close()
    },
  }
}
