import { statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { filesOf, type StartedHarness, startHarness } from './lib/engine-input'
import { type NamedFiles, nameFiles } from './lib/named-files'
import { type HarnessPage, openHarnessPage, runInPage } from './lib/page-session'
import type { MediaUrlOf } from './lib/workspace'
import { BUILT_PAGES } from './paths'
import type { Browser, Page } from './records'

interface KeptHarness extends StartedHarness {
  /** The pages that it serves, and when they were built. */
  build: string
  /** Opened ahead of the next call. */
  next?: { browser: Browser; opened: Promise<HarnessPage | undefined> }
}

let kept: Promise<KeptHarness> | undefined

let opensAhead = false

/** For processes that answer many calls: the page of the next one opens before anybody asks for it. */
export function openPagesAhead(): void {
  opensAhead = true
}

/** The files of the calls that run. */
const served = new Set<NamedFiles>()

/** Runs a call in a fresh page of a browser that this process keeps, as it keeps the servers. */
export async function withWarmPage<T>(
  browser: Browser,
  { workspace, distDir = BUILT_PAGES, build }: { workspace?: string; distDir?: string; build: boolean },
  operation: (page: Page, mediaUrlOf: MediaUrlOf) => Promise<T>,
): Promise<T> {
  const harness = await harnessFor(resolve(distDir), build)
  const files = nameFiles(workspace === undefined ? () => undefined : filesOf(workspace))
  const page = (await takeNext(harness, browser)) ?? (await openPage(harness, browser))
  if (opensAhead) harness.next ??= { browser, opened: openPage(harness, browser).catch(() => undefined) }
  served.add(files)
  try {
    return await runInPage(page, (ready) => operation(ready, (id) => harness.mediaUrlOf(files.nameOf(id))))
  } finally {
    served.delete(files)
  }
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

async function dropHarness({ next, closeServers }: KeptHarness): Promise<void> {
  await closePage(await next?.opened)
  await closeServers()
}

async function closePage(page: HarnessPage | undefined): Promise<void> {
  await page?.context.close().catch(() => {})
}

function openPage({ harnessUrl, route }: StartedHarness, browser: Browser): Promise<HarnessPage> {
  return openHarnessPage(browser, { harnessUrl, route, acceptDownloads: true })
}

/** Nothing when none waits or it has died meanwhile. */
async function takeNext(harness: KeptHarness, browser: Browser): Promise<HarnessPage | undefined> {
  const { next } = harness
  harness.next = undefined
  const opened = await next?.opened
  const isAlive =
    next?.browser === browser &&
    (await opened?.page.evaluate(() => window.quobrix.ready, undefined).catch(() => false))
  if (isAlive) return opened
  await closePage(opened)
  return undefined
}
