import { statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { closeBrowser } from './lib/browser-close'
import { filesOf, type StartedHarness, startHarness } from './lib/engine-input'
import { type NamedFiles, nameFiles } from './lib/named-files'
import { type HarnessPage, openHarnessPage, runInPage } from './lib/page-session'
import type { MediaUrlOf } from './lib/workspace'
import { BUILT_PAGES } from './paths'
import type { Browser, Page } from './records'

interface KeptHarness extends StartedHarness {
  /** The pages that it serves, and when they were built. */
  build: string
  /** Opened ahead of the next calls. */
  ahead: { browser: Browser; opened: Promise<HarnessPage | undefined> }[]
}

let kept: Promise<KeptHarness> | undefined

/** Scripts call in rows, and a page takes longer to open than most calls take. */
const PAGES_AHEAD = 2

let opensAhead = false

/** For processes that answer many calls: the pages of the next ones open before anybody asks for them. */
export function openPagesAhead(): void {
  opensAhead = true
}

/** The files of the calls that run. */
const served = new Set<NamedFiles>()

/** Lost their GPU once and would soon refuse it: the next call is to find none and start another. */
const worn = new WeakSet<Browser>()

/** Runs a call in a fresh page of a browser that this process keeps, as it keeps the servers. */
export async function withWarmPage<T>(
  browser: Browser,
  { workspace, distDir = BUILT_PAGES, build }: { workspace?: string; distDir?: string; build: boolean },
  operation: (page: Page, mediaUrlOf: MediaUrlOf) => Promise<T>,
): Promise<T> {
  const harness = await harnessFor(resolve(distDir), build)
  const files = nameFiles(workspace === undefined ? () => undefined : filesOf(workspace))
  const page = (await takeNext(harness, browser)) ?? (await openPage(harness, browser))
  while (opensAhead && harness.ahead.length < PAGES_AHEAD) {
    harness.ahead.push({ browser, opened: openPage(harness, browser).catch(() => undefined) })
  }
  served.add(files)
  try {
    return await runInPage(page, async (ready) => {
      try {
        return await operation(ready, (id) => harness.mediaUrlOf(files.nameOf(id)))
      } finally {
        if (await hasLostGpu(ready)) worn.add(browser)
      }
    })
  } finally {
    served.delete(files)
    if (worn.has(browser) && served.size === 0) await closeBrowser(browser)
  }
}

async function hasLostGpu(page: Page): Promise<boolean> {
  return page.evaluate(() => window.quobrix.hasLostGpu(), undefined).catch(() => false)
}

async function harnessFor(distDir: string, build: boolean): Promise<KeptHarness> {
  const wanted = buildOf(distDir)
  const current = await kept?.catch(() => undefined)
  if (current?.build === wanted) return current
  if (current) await dropHarness(current)
  kept = startHarness({ distDir, build, files: { nameOf: (name) => name, find: findServed } }).then(
    (harness) => ({
      ...harness,
      build: buildOf(distDir),
      ahead: [],
    }),
  )
  return kept
}

function findServed(name: string): string | undefined {
  for (const { find } of served) {
    const file = find(name)
    if (file !== undefined) return file
  }
  return undefined
}

function buildOf(distDir: string): string {
  const page = statSync(join(distDir, 'headless.html'), { throwIfNoEntry: false })
  return `${distDir} ${page?.mtimeMs}`
}

async function dropHarness({ ahead, closeServers }: KeptHarness): Promise<void> {
  await Promise.all(ahead.map(async ({ opened }) => closePage(await opened)))
  await closeServers()
}

async function closePage(page: HarnessPage | undefined): Promise<void> {
  await page?.context.close().catch(() => {})
}

function openPage({ harnessUrl, route }: StartedHarness, browser: Browser): Promise<HarnessPage> {
  return openHarnessPage(browser, { harnessUrl, route })
}

/** Nothing when none waits or it has died meanwhile. */
async function takeNext(harness: KeptHarness, browser: Browser): Promise<HarnessPage | undefined> {
  const next = harness.ahead.shift()
  const opened = await next?.opened
  const isAlive =
    next?.browser === browser &&
    (await opened?.page.evaluate(() => window.quobrix.ready, undefined).catch(() => false))
  if (isAlive) return opened
  await closePage(opened)
  return undefined
}
