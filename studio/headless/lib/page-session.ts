import { existsSync } from 'node:fs'
import { readlink } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { messageOf } from '@quobrix/agent-core/message-of'
import type { Browser as LaunchedBrowser } from 'playwright-core'
import type { Browser, BrowserContext, KillableProcess, Page } from '../records'
import { closeBrowser } from './browser-close'
import { findChrome } from './chrome-binary'
import { CANVASES_ON_PROCESSOR, chromeLaunchArgs } from './chrome-flags'
import { awaitStandstill, clientSignal, tellProgress } from './progress'
import { makeScratchFolder, removeScratchFolder } from './scratch-folder'
import { finishBeforeEnd, markUnfinished } from './unfinished-files'

export interface PageSessionOptions {
  harnessUrl: string
  /** On unless false. */
  headless?: boolean
  launchArgs?: string[]
  ignoreConsoleError?(text: string): boolean
  /** Answers the requests of the context where no server does. */
  route?(context: BrowserContext): Promise<void>
}

const PAGE_LOAD_MS = 60_000
const PAGE_READY_MS = 30_000
const CUT_OFF_CLOSE_MS = 1000

/** A card that renders, that of another driver, and that of a Linux inside Windows. */
const LINUX_GRAPHICS_CARDS = ['/dev/dri/renderD128', '/dev/nvidiactl', '/dev/dxg']

const NO_AUTOMATION_LIBRARY =
  'The headless engine needs the browser automation library (installed in the source checkout) and Chrome.'
const CODEX_SANDBOX_REFUSAL =
  "No browser can start inside Codex's macOS sandbox, so quobrix cannot render here. Run `quobrix --serve` outside the sandbox and allow its folder's sockets (codex --sandbox workspace-write -c sandbox_workspace_write.network_access=true), or open the project in Quobrix and work attached."

let acquireSharedBrowser: (() => Promise<Browser>) | undefined

/** From now on every harness page opens in that browser, which outlives the page. */
export function useSharedBrowser(acquire: () => Promise<Browser>): void {
  acquireSharedBrowser = acquire
}

export function sharedBrowser(): Promise<Browser> | undefined {
  return acquireSharedBrowser?.()
}

/** Opens the harness page in a browser of its own, waits until its methods are there and closes it afterwards. */
export async function withHarnessPage<T>(
  options: PageSessionOptions,
  operation: (page: Page) => Promise<T>,
): Promise<T> {
  const { headless, launchArgs: args } = options
  const browser = await launchChromeOnDisk({ headless, args })
  try {
    return await runInPage(await openHarnessPage(browser, options), operation)
  } finally {
    await closeBrowser(browser)
  }
}

export interface HarnessPage {
  browser: Browser
  page: Page
  context: BrowserContext
}

/** The page is ready for calls. */
export async function openHarnessPage(
  browser: Browser,
  options: Omit<PageSessionOptions, 'headless' | 'launchArgs'>,
): Promise<HarnessPage> {
  const { harnessUrl, route } = options
  const context = await browser.newContext()
  try {
    await route?.(context)
    const page = await context.newPage()
    tellErrors(page, options)
    await page.goto(harnessUrl, { waitUntil: 'load', timeout: PAGE_LOAD_MS })
    await page.waitForFunction(() => window.quobrix?.ready === true, undefined, { timeout: PAGE_READY_MS })
    return { browser, page, context }
  } catch (error) {
    await context.close().catch(() => {})
    throw error
  }
}

/** An operation that was cut off, and is not to begin anew. */
export class CutOffError extends Error {
  override name = 'CutOffError'
}

/** The page is closed afterwards; nobody waits for that. */
export async function runInPage<T>(
  { browser, page, context }: HarnessPage,
  operation: (page: Page) => Promise<T>,
): Promise<T> {
  const watch = new AbortController()
  let cutOff: (reason: CutOffError) => void = () => {}
  const end = new Promise<never>((_, failed) => {
    cutOff = failed
  })
  const signal = clientSignal()
  const cancel = () => cutOff(new CutOffError('The command was cancelled.'))
  if (signal?.aborted) cancel() // while the page opened
  signal?.addEventListener('abort', cancel)
  awaitStandstill(page, watch.signal).then(
    (reason) => cutOff(new CutOffError(reason)),
    () => {}, // the operation has ended
  )
  try {
    return await Promise.race([operation(page), end])
  } catch (error) {
    // The GPU would go on with what it was given, and let nobody else draw.
    const mustEnd = error instanceof CutOffError && !(await isSoonDrawn(page))
    if (mustEnd) await closeBrowser(browser, { timeoutMs: CUT_OFF_CLOSE_MS })
    throw error
  } finally {
    signal?.removeEventListener('abort', cancel)
    watch.abort()
    void context.close().catch(() => {})
  }
}

/** Whether the GPU soon has done all that the page gave it. */
async function isSoonDrawn(page: Page): Promise<boolean> {
  const drawn = page.evaluate(() => window.quobrix.awaitProgress(), undefined).then(() => true)
  return Promise.race([drawn.catch(() => false), delay(CUT_OFF_CLOSE_MS, false)])
}

/** Each once: a font out of reach is asked for with every picture. */
function tellErrors(page: Page, { ignoreConsoleError }: PageSessionOptions): void {
  const told = new Set<string>()
  page.on('pageerror', ({ message }) => tell('pageerror', message))
  page.on('console', (entry) => {
    const text = entry.text()
    if (entry.type() !== 'error' || told.has(text) || ignoreConsoleError?.(text)) return
    told.add(text)
    tell('page:error', text)
  })
}

function tell(source: string, text: string): void {
  process.stderr.write(`  [${source}] ${text}\n`)
}

/** As the environment asks for them. */
export function chromeArgsOfEnvironment(): string[] {
  const replacement = process.env.QUOBRIX_STUDIO_CHROME_ARGS_REPLACE
  if (replacement) return words(replacement)
  const softwareGpu = drawsInSoftware()
  return [
    ...chromeLaunchArgs({ softwareGpu }),
    ...(softwareGpu ? [CANVASES_ON_PROCESSOR] : []),
    ...words(process.env.QUOBRIX_STUDIO_CHROME_ARGS),
  ]
}

/** Without a graphics card the flags for one lose the GPU device, and with it every layer it composes. */
function drawsInSoftware(): boolean {
  const chosen = process.env.QUOBRIX_STUDIO_SOFTWARE_GPU
  if (chosen) return chosen === '1'
  return process.platform === 'linux' && !LINUX_GRAPHICS_CARDS.some((device) => existsSync(device))
}

function words(text = ''): string[] {
  return text.split(/\s+/).filter(Boolean)
}

/** For the pages of many calls, each in a private window. Whoever launches it closes it before the process ends. */
export async function launchChrome({ args }: { args?: string[] } = {}): Promise<Browser> {
  const { chromium } = automationLibrary()
  try {
    const { path, env } = await findChrome()
    const launch = {
      executablePath: path,
      env: { ...process.env, ...env },
      args,
      // Closed by the library as well, it would be killed, and leave its socket behind.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    }
    const browser = await inSandbox((sandbox) => chromium.launch({ ...launch, ...sandbox }))
    const killable = await processOf(browser)
    let isClosing = false
    return {
      // Nobody looks at its pages, and each opens sooner without a size to hold.
      newContext: () => browser.newContext({ viewport: null }),
      isConnected: () => !isClosing && browser.isConnected(),
      process: () => killable,
      close() {
        isClosing = true
        return browser.close()
      },
    }
  } catch (error) {
    throw new Error(launchFailure(error), { cause: error })
  }
}

/**
 * A browser for one page, whose files lie on the disk. In the private windows of the others they fill the memory, and
 * end a film above some 1.5 GB.
 */
async function launchChromeOnDisk({
  headless = true,
  args,
}: {
  headless?: boolean
  args?: string[]
}): Promise<Browser> {
  const { chromium } = automationLibrary()
  const profile = await makeScratchFolder('browser')
  const folders = [profile]
  const removeFolders = () => Promise.all(folders.map(removeScratchFolder)).then(() => {})
  try {
    const { path, env } = await findChrome()
    const launch = { executablePath: path, env: { ...process.env, ...env }, headless, args, viewport: null }
    const context = await inSandbox((sandbox) =>
      chromium.launchPersistentContext(profile, { ...launch, ...sandbox }),
    )
    // A browser that is killed leaves the folder of its socket; Windows has none.
    const socket = await readlink(join(profile, 'SingletonSocket')).catch(() => undefined)
    if (socket) folders.push(dirname(socket))
    // The profile once more, so that both go after the browser when the process ends.
    folders.forEach(markUnfinished)
    const killable = await processOf(context.browser())
    return {
      newContext: async () => context,
      isConnected: () => context.browser()?.isConnected() ?? false,
      process: () => killable,
      close: () => context.close().finally(removeFolders),
    }
  } catch (error) {
    await removeFolders()
    throw new Error(launchFailure(error), { cause: error })
  }
}

/** Of the browser itself, which has no call for it. */
async function processOf(browser: LaunchedBrowser | null): Promise<KillableProcess | undefined> {
  const session = await browser?.newBrowserCDPSession()
  const processes = await session?.send('SystemInfo.getProcessInfo')
  const pid = processes?.processInfo.find(({ type }) => type === 'browser')?.id
  return pid ? { kill: (signal) => process.kill(pid, signal) } : undefined
}

/** Required, not imported: what `import()` reads of it beforehand to learn its names takes a third longer. */
function automationLibrary(): typeof import('playwright-core') {
  try {
    return createRequire(import.meta.url)('playwright-core')
  } catch (error) {
    throw new Error(NO_AUTOMATION_LIBRARY, { cause: error })
  }
}

/** Foreign films, fonts and scripts are read there. Only where the system allows no sandbox it goes without one. */
async function inSandbox<T>(start: (sandbox: { chromiumSandbox: boolean }) => Promise<T>): Promise<T> {
  const isRoot = process.getuid?.() === 0 // Chrome then refuses at once
  const sandboxed = isRoot
    ? undefined
    : await finishBeforeEnd(() => start({ chromiumSandbox: true })).catch(() => undefined)
  if (sandboxed) return sandboxed
  const bare = await finishBeforeEnd(() => start({ chromiumSandbox: false }))
  tellProgress(`The browser runs without its sandbox, which ${isRoot ? 'root' : 'this system'} can't have.`)
  return bare
}

function launchFailure(error: unknown): string {
  if (process.env.CODEX_SANDBOX === 'seatbelt') return CODEX_SANDBOX_REFUSAL
  const chosen = process.env.QUOBRIX_CHROME
  const binary = chosen ? ` (QUOBRIX_CHROME=${chosen})` : ''
  const reason = messageOf(error).split('\n')[0]
  return `Chrome did not start for the headless engine${binary}: install Google Chrome, or set QUOBRIX_CHROME to a Chromium executable. ${reason}`
}
