/*
 * Tries `windowBrowser` on real hidden pages that load one small document from a loopback server.
 * Both tests share the pages and the server, which are started once and closed before their folder
 * is removed. Each test has a downloads folder of its own, while the storage is common to all
 * contexts, so a test closes its contexts when it is done.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startLoopbackServer } from '@/headless/lib/loopback-server'
import type { Download, Page } from '@/headless/records'
import { type HiddenPages, startHiddenPages } from '../shell/hidden-pages'
import { windowBrowser } from './window-browser'

/**
 * `isReady` turns true after 100 ms, so waiting for it takes more than one look. Each `save`
 * offers a file of the same name, which makes two downloads collide unless they are renamed.
 */
const PAGE = `<!doctype html><script>
  window.save = (text) => Object.assign(document.createElement('a'), {
    href: URL.createObjectURL(new Blob([text])), download: 'film.txt',
  }).click()
  window.isReady = false
  setTimeout(() => { window.isReady = true }, 100)
</script>`

/**
 * These exist in the page alone. Functions passed to `evaluate` travel as source text, so the
 * declarations serve the type checker.
 */
declare const save: (text: string) => void
declare const isReady: boolean

let folder: string
let pages: HiddenPages
let server: Awaited<ReturnType<typeof startLoopbackServer>>

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quobrix-hidden-'))
  pages = await startHiddenPages(folder)
  server = await startLoopbackServer({ 'Content-Type': 'text/html' }, async (path, _request, response) => {
    if (path === '/') response.end(PAGE)
  })
})
afterAll(async () => {
  await pages.close()
  await server.close()
  await rm(folder, { recursive: true })
})

const openPage = async (browser: ReturnType<typeof windowBrowser>) => {
  const context = await (await browser.acquire()).newContext()
  const page = await context.newPage()
  await page.goto(server.base, { waitUntil: 'load', timeout: 20_000 })
  return { context, page }
}

it('drives a page as the engine does, and keeps no download that was saved elsewhere', async () => {
  const downloads = join(folder, 'downloads')
  const browser = windowBrowser(pages, downloads)
  const { page, context } = await openPage(browser)
  const told: string[] = []
  page.on('console', (entry) => told.push(`${entry.type()}: ${entry.text()}`))
  page.on('pageerror', ({ message }) => told.push(message.split('\n')[0]!))

  await page.waitForFunction(() => isReady, undefined, { timeout: 20_000 })
  // The argument travels as JSON and the promise is awaited in the page: 6 × 7 = 42.
  expect(await page.evaluate(async ([a, b]) => a! * b!, [6, 7])).toBe(42)
  const failing = () => {
    throw new Error('No such frame.')
  }
  await expect(page.evaluate(failing, undefined)).rejects.toThrow('No such frame.')
  // With a look about every 50 ms, the ones at 0 and 50 are still in time; the one near 100 is
  // past 60 and fails.
  await expect(page.waitForFunction(() => false, undefined, { timeout: 60 })).rejects.toThrow(
    'The page was not ready within 60 ms.',
  )
  // The timer lets the parse error escape after `evaluate` has answered. Being uncaught, it is
  // told twice, as a console entry and as a page error, which makes three with `Frame 3`.
  await page.evaluate(() => {
    setTimeout(() => JSON.parse('{'))
    console.error('Frame', 3)
  }, undefined)
  await expect.poll(() => told).toHaveLength(3)
  expect(told).toEqual([
    'error: Frame 3',
    expect.stringMatching(/^error: Uncaught SyntaxError/),
    expect.stringMatching(/^Uncaught SyntaxError/),
  ])

  // Two of one name at once stay two.
  const begun = collectDownloads(page)
  await page.evaluate(() => ['one', 'two'].forEach((text) => void save(text)), undefined)
  await expect.poll(() => begun).toHaveLength(2)
  await Promise.all(begun.map((download, at) => download.saveAs(join(folder, 'out', `${at}.txt`))))
  const texts = [0, 1].map((at) => readFile(join(folder, 'out', `${at}.txt`), 'utf8'))
  // Sorted, because either download may begin first.
  expect((await Promise.all(texts)).sort()).toEqual(['one', 'two'])
  // `saveAs` removes the kept file once it is copied.
  expect(await readdir(downloads)).toEqual([])
  await context.close()
})

it('shares its storage between contexts, and the first that closes clears it', async () => {
  const browser = windowBrowser(pages, join(folder, 'other-downloads'))
  const [one, other] = [await openPage(browser), await openPage(browser)]
  // A hidden page has to go on drawing: without frames this promise would never resolve.
  const drawFrame = () => new Promise((drawn) => requestAnimationFrame(() => drawn('drawn')))
  for (const { page } of [one, other]) expect(await page.evaluate(drawFrame, undefined)).toBe('drawn')
  const readStored = () => localStorage.getItem('film')
  await one.page.evaluate(() => localStorage.setItem('film', 'harbour'), undefined)
  expect(await other.page.evaluate(readStored, undefined)).toBe('harbour')
  await one.context.close()
  // The other page is still open, yet its storage is gone, since both contexts use one partition.
  await expect.poll(() => other.page.evaluate(readStored, undefined)).toBeNull()
  await browser.close()
})

/**
 * Must be called before the page starts a download, as earlier events are not repeated.
 */
function collectDownloads(page: Page): Download[] {
  const begun: Download[] = []
  page.on('download', (download) => begun.push(download))
  return begun
}
