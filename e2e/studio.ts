import { fileURLToPath } from 'node:url'
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { preview } from 'vite'
import { afterAll, beforeAll } from 'vitest'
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

type Studio = Awaited<ReturnType<typeof startStudio>>

/** Runs as long as the tests of a file. */
export function studioOfTests(): Pick<Studio, 'open'> {
  let studio: Studio
  beforeAll(async () => {
    studio = await startStudio()
  })
  afterAll(() => studio.close())
  return { open: (...request) => studio.open(...request) }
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

/** From the home page into the editor. */
export async function startProject(
  page: Page,
  name: string,
  format = 'Widescreen 1920 × 1080',
): Promise<void> {
  await page.getByRole('button', { name: format }).click()
  await page.getByRole('dialog').getByLabel('Name').fill(name)
  await page.keyboard.press('Enter')
  await page.getByRole('tab', { name, selected: true }).waitFor()
}
