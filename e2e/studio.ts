import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { type BrowserContextOptions, chromium, type Locator, type Page } from 'playwright-core'
import { type Connect, type PreviewServer, preview } from 'vite'
import { beforeAll, expect, onTestFinished } from 'vitest'
import { findChrome } from '../studio/headless/lib/chrome-binary'
import { CANVASES_ON_PROCESSOR, chromeLaunchArgs } from '../studio/headless/lib/chrome-flags'

const CONFIG = fileURLToPath(new URL('../vite.config.ts', import.meta.url))

/** That its WebGPU is new, how pixels are read faster, and that a test looked at what is covered. */
const REMARKS_OF_THE_BROWSER =
  /^(WebGPU is experimental|Canvas2D: Multiple readback|Rendering was performed in a subtree|Service Worker registration blocked)/

/**
 * Pages take a quarter less work to put together. Not for the engine: what WebGPU draws on a canvas can't be read from it
 * then.
 */
const PAGES_ON_PROCESSOR = [CANVASES_ON_PROCESSOR, '--disable-gpu-compositing']

export interface StudioWindow {
  page: Page
  /** What the page wrote to its console, and errors that nobody caught. */
  messages: string[]
}

type Studio = Awaited<ReturnType<typeof startStudio>>

/**
 * Runs as long as the tests of a file, and each person as long as a test: what a failed one left at work would slow down
 * the next. A `service` answers for the one that accounts live in.
 */
export function studioOfTests(service?: Connect.SimpleHandleFunction): Pick<Studio, 'open'> {
  let studio: Studio
  beforeAll(async () => {
    studio = await startStudio(service)
    return studio.close
  })
  return {
    async open(...request) {
      const opened = await studio.open(...request)
      onTestFinished(() => opened.page.context().close())
      return opened
    },
  }
}

/** The built product on an address of its own, and a browser for it. */
export async function startStudio(service?: Connect.SimpleHandleFunction) {
  const outDir = service && (await buildWithAccounts())
  const [server, chrome] = await Promise.all([
    preview({
      configFile: CONFIG,
      logLevel: 'error',
      preview: { port: 0 },
      build: { outDir },
      plugins: service && [
        {
          name: 'service',
          configurePreviewServer: ({ middlewares }: PreviewServer) => addService(middlewares, service),
        },
      ],
    }),
    findChrome(),
  ])
  const launch = {
    executablePath: chrome.path,
    env: { ...(process.env as Record<string, string>), ...chrome.env },
    args: [...chromeLaunchArgs({ softwareGpu: true }), ...PAGES_ON_PROCESSOR],
  }
  const browser = await chromium.launch(launch)

  return {
    /**
     * A new person: nothing stored, and the languages of `options`. Without a service worker, which no route sees. What
     * pages store fills the memory up to some 1.5 GB, except with an empty folder as `profile`; whoever names one closes
     * the context.
     */
    async open(
      path = '/',
      { profile, ...options }: BrowserContextOptions & { profile?: string } = {},
    ): Promise<StudioWindow> {
      const baseURL = server.resolvedUrls!.local[0]
      const viewport = { width: 1280, height: 720 }
      const settings = { baseURL, viewport, locale: 'en-US', serviceWorkers: 'block', ...options } as const
      const context = await (profile
        ? chromium.launchPersistentContext(profile, { ...launch, ...settings })
        : browser.newContext(settings))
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
      if (outDir) await rm(outDir, { recursive: true })
    },
  }
}

/** The page as it is built for an account service behind its own address. */
async function buildWithAccounts(): Promise<string> {
  const outDir = await mkdtemp(join(tmpdir(), 'quobrix-studio-'))
  const program = fileURLToPath(new URL('../node_modules/vite/bin/vite.js', import.meta.url))
  const env = { ...process.env, NODE_ENV: 'production', VITE_API_ORIGIN: '/' }
  await promisify(execFile)(
    process.execPath,
    [program, 'build', '-c', CONFIG, '--outDir', outDir, '--emptyOutDir'],
    {
      env,
    },
  )
  return outDir
}

function addService(middlewares: Connect.Server, service: Connect.SimpleHandleFunction): void {
  middlewares.use((request, response, next) => {
    if (/^\/(api|__quobrix-desktop)\//.test(request.url ?? '')) service(request, response)
    else next()
  })
}

/** From the home page into the editor. */
export async function startProject(
  page: Page,
  name: string,
  format = 'Widescreen 1920 × 1080',
): Promise<void> {
  await page.getByRole('button', { name: format }).click()
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
  await page.getByRole('tab', { name, selected: true }).waitFor()
}

/** From home and back: from then on only what saves on leaving does so. */
export async function turnAutosaveOff(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'Settings' }).click()
  await page.getByRole('tab', { name: 'Editing' }).click()
  await page.getByRole('combobox', { name: 'Autosave' }).click()
  await page.getByRole('option', { name: 'Off' }).click()
  await page.getByRole('link', { name: 'Home' }).click()
}

export async function addText(page: Page, words = ''): Promise<void> {
  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  await page.getByRole('textbox', { name: 'Text' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.type(words)
  await page.keyboard.press('Escape')
}

/** Retried, as a project is on its way when its tab already shows. */
export async function showsTime(page: Page, label: 'Position' | 'Duration', time: string): Promise<void> {
  await expect.poll(() => page.getByLabel(label, { exact: true }).textContent()).toBe(time)
}

/** Of the inspector. */
export async function openSection(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true, expanded: false }).click()
}

export async function addMask(page: Page, shape: string): Promise<void> {
  await openSection(page, 'Masks')
  await page.getByRole('button', { name: 'Add mask' }).click()
  await page.getByRole('menuitem', { name: shape }).click()
}

export async function addEffect(page: Page, family: string, name: string): Promise<void> {
  await openSection(page, 'Effects')
  await page.getByRole('button', { name: 'Add effect' }).click()
  await page.getByRole('menuitem', { name: family }).click()
  await page.getByRole('menuitem', { name }).click()
}

/** The letters as an input method shows them, a key that it takes for itself, then the word that it gives. */
export async function compose(page: Page, letters: string, word: string, key = 'Enter'): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const end = letters.length
  await devtools.send('Input.imeSetComposition', { text: letters, selectionStart: end, selectionEnd: end })
  const press = { key, code: key, windowsVirtualKeyCode: 229 }
  await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...press })
  await devtools.send('Input.insertText', { text: word })
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', ...press })
  await devtools.detach()
}

export interface Place {
  x: number
  y: number
}

export async function middleOf(target: Locator): Promise<Place> {
  const { x, y, width, height } = (await target.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** As from the person's desktop. */
export async function dropFiles(page: Page, { x, y }: Place, files: string[]): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await devtools.send('Input.dispatchDragEvent', { type, x, y, data })
  }
}
