import { statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { filesServedFrom, type StartedHarness, startHarness } from './lib/engine-input'
import type { FileResolver } from './lib/loopback-server'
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

/** The libraries of the calls that run. */
const libraries = new Set<FileResolver>()

/** Runs a call in a fresh page of a browser that this process keeps, as it keeps the servers. */
export async function withWarmPage<T>(
  browser: Browser,
  { workspace, distDir = BUILT_PAGES, build }: { workspace?: string; distDir?: string; build: boolean },
  operation: (page: Page, mediaUrlOf: MediaUrlOf) => Promise<T>,
): Promise<T> {
  const harness = await harnessFor(resolve(distDir), build)
  const library: FileResolver = workspace === undefined ? () => undefined : filesServedFrom(workspace)
  const page = (await takeNext(harness, browser)) ?? (await openPage(harness, browser))
  if (opensAhead) harness.next ??= { browser, opened: openPage(harness, browser).catch(() => undefined) }
  libraries.add(library)
  try {
    return await runInPage(page, (ready) => operation(ready, harness.mediaUrlOf))
  } finally {
    libraries.delete(library)
  }
}

async function harnessFor(distDir: string, build: boolean): Promise<KeptHarness> {
  const wanted = buildOf(distDir)
  const current = await kept?.catch(() => undefined)
  if (current?.build === wanted) return current
  if (current) await dropHarness(current)
  const resolveMedia: FileResolver = (id) => {
    for (const library of libraries) {
      const file = library(id)
      if (file !== undefined) return file
    }
    return undefined
  }
  kept = startHarness({ distDir, build, resolveMedia }).then((harness) => ({
    ...harness,
    build: buildOf(distDir),
  }))
  return kept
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
