/*
 * Lets the headless engine work with hidden pages of the desktop shell as if they were pages of a
 * browser. Functions are sent to a page as source text, and their result or error comes back as a
 * plain object that is unpacked here. A download is moved to a name of its own as soon as it is
 * announced, and copied to its target when somebody saves it. Contexts group pages for closing but
 * don't separate storage: they share one partition, and closing any of them clears it.
 */
import { copyFile, mkdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Browser, BrowserContext, Download, Page, PageEvents } from '@/headless/records'
import type { WarmBrowser } from '../../cli/settings'
import type { DesktopShell, HiddenDownload, HiddenPage } from '../shell/desktop-shell'

type Shell = Pick<DesktopShell, 'openHiddenPage' | 'clearPartition'>

const PARTITION = 'quobrix-headless'
const PAGE_SIZE = { width: 1280, height: 720 }
const READY_POLL_MS = 50

/** The engine's browser inside the desktop app: its pages are hidden pages of the shell. */
export function windowBrowser(shell: Shell, downloads: string): WarmBrowser {
  const contexts = new Set<BrowserContext>()
  let downloadCount = 0

  const browser: Browser = {
    isConnected: () => true,
    process: () => undefined,
    async newContext() {
      const pages = new Set<HiddenPage>()
      const context: BrowserContext = {
        async newPage() {
          await mkdir(downloads, { recursive: true, mode: 0o700 })
          const page = await shell.openHiddenPage({ ...PAGE_SIZE, partition: PARTITION, downloads })
          pages.add(page)
          return enginePage(page, keepDownload)
        },
        async close() {
          // The pages go first, so that none of them writes to the partition after it is cleared.
          // A failed clearing is swallowed and doesn't fail the close.
          await Promise.all([...pages].map((page) => page.close()))
          pages.clear()
          contexts.delete(context)
          await shell.clearPartition(PARTITION).catch(() => {})
        },
      }
      contexts.add(context)
      return context
    },
    async close() {
      await Promise.all([...contexts].map((context) => context.close()))
    },
  }
  // Each `acquire` gives the same browser. Closing it closes the contexts open at that moment, and
  // new ones can still be made.
  return { acquire: async () => browser, close: browser.close }

  /** Under a name that tells what it is, and that no other download has. */
  async function keepDownload({ path, fileName }: HiddenDownload): Promise<string> {
    // The counter separates downloads of the same millisecond: two `film.txt` end in `-1-film.txt`
    // and `-2-film.txt`. `basename` drops any folders in the name, so the file stays in
    // `downloads`.
    const file = join(downloads, `${Date.now()}-${++downloadCount}-${basename(fileName)}`)
    await rename(await path(), file)
    return file
  }
}

function enginePage(page: HiddenPage, keep: (download: HiddenDownload) => Promise<string>): Page {
  const listeners = new Map<keyof PageEvents, Set<(detail: never) => void>>()
  const emit = <Event extends keyof PageEvents>(event: Event, detail: PageEvents[Event]) => {
    for (const listener of listeners.get(event) ?? []) listener(detail as never)
  }
  page.on('console', ({ type, text }) => emit('console', { type: () => type, text: () => text }))
  page.on('pageerror', (error) => emit('pageerror', error))
  // `keep` starts here, not in `saveAs`, so the file gets its unique name even if nobody listens.
  page.on('download', (download) => emit('download', engineDownload(download.url, keep(download))))

  // The function sees the page's globals and its argument, nothing of the scope it was written in,
  // and the argument has to survive JSON.
  const evaluate: Page['evaluate'] = async (run, argument) => {
    const answer = (await page.evaluate(callText(run, argument))) as
      | { ok: true; value: never }
      | { ok: false; message: string }
      | undefined
    if (answer?.ok) return answer.value
    throw new Error(answer?.message ?? 'The page did not answer.')
  }

  return {
    on(event, listener) {
      listeners.set(event, (listeners.get(event) ?? new Set()).add(listener))
    },
    off(event, listener) {
      listeners.get(event)?.delete(listener)
    },
    async goto(url, { timeout }) {
      await within(timeout, page.load(url), `${url} did not load in ${timeout} ms.`)
    },
    evaluate,
    // Tests before it looks at the clock, so a condition that already holds passes even with a
    // timeout of 0. A test that throws ends the waiting at once. The test is called without an
    // argument, and the limit doesn't cut short a single slow call.
    async waitForFunction(test, _argument, { timeout }) {
      const deadline = Date.now() + timeout
      while (!(await evaluate(test, undefined))) {
        if (Date.now() > deadline) throw new Error(`The page was not ready within ${timeout} ms.`)
        await delay(READY_POLL_MS)
      }
    },
  }
}

/**
 * Errors are caught in the page and returned as data, so their message arrives intact. `[6,7]`
 * gives a call ending in `([6,7])`; undefined gives `()`, as it has no JSON form.
 */
function callText(run: unknown, argument: unknown): string {
  return `(async () => {
    try {
      return { ok: true, value: await (${run})(${argument === undefined ? '' : JSON.stringify(argument)}) }
    } catch (error) {
      return { ok: false, message: error?.message ?? String(error) }
    }
  })()`
}

function engineDownload(url: string, saved: Promise<string>): Download {
  saved.catch(() => {}) // perhaps nobody saves it
  return {
    url: () => url,
    // Works once for each download: the kept file is deleted after the copy.
    async saveAs(target) {
      const file = await saved
      await mkdir(dirname(target), { recursive: true })
      await copyFile(file, target)
      await rm(file, { force: true })
    },
  }
}

async function within(limitMs: number, task: Promise<void>, late: string): Promise<void> {
  const timer = new AbortController()
  const timeout = delay(limitMs, late, { signal: timer.signal }).catch(() => undefined)
  task.catch(() => {}) // it may fail after the time has run out
  try {
    // `task` resolves to nothing and the timer to `late`, so a message means that the time ran
    // out. The task itself is not stopped then. Aborting the timer rejects it, which its own
    // `catch` absorbs.
    const message = await Promise.race([task, timeout])
    if (message) throw new Error(message)
  } finally {
    timer.abort()
  }
}
