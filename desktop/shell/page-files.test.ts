/*
 * Tries the exchange of files with a page in a real browser: a path on the disk becomes a file in
 * an input field, and a file that the page holds leads back to its path. Test and page share the
 * map `quobrixFiles`, where a key names either an input or a list of files.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { findChrome } from '@/headless/lib/chrome-binary'
import { chromeLaunchArgs } from '@/headless/lib/chrome-flags'
import { type PageFiles, pageFilesOf } from './page-files'

let browser: Browser
let page: Page
let files: PageFiles
let folder: string

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quobrix-page-files-'))
  const { path, env } = await findChrome()
  browser = await chromium.launch({
    executablePath: path,
    env: { ...(process.env as Record<string, string>), ...env },
    args: chromeLaunchArgs({ softwareGpu: true }),
  })
  page = await browser.newPage()
  files = pageFilesOf(await page.context().newCDPSession(page))
})

afterAll(async () => {
  // `browser` is still undefined when `beforeAll` failed before the launch was done.
  await browser?.close()
  rmSync(folder, { recursive: true, force: true })
})

it('gives the page a file of the disk, and tells the path of one that the page was given', async () => {
  const film = join(folder, 'harbour "1".mp4')
  writeFileSync(film, 'film')
  await page.evaluate(() => {
    const field = document.createElement('input')
    field.type = 'file'
    globalThis.quobrixFiles = new Map([['field', field]])
  })
  await files.place('field', film)
  const text = await page.evaluate(async () => {
    const kept = globalThis.quobrixFiles!
    const [file] = (kept.get('field') as HTMLInputElement).files!
    // The second file is made by the script and lies nowhere on the disk.
    kept.set('dropped', [file!, new File(['made'], 'made.txt')])
    return file!.text()
  })
  expect(text).toBe('film')
  expect(await files.pathsOf('dropped')).toEqual([film, ''])
  // An unknown key is no error when asking for paths, but it makes `place` fail.
  expect(await files.pathsOf('forgotten')).toEqual([])
  await expect(files.place('forgotten', film)).rejects.toThrow('The page no longer has this file.')
})
