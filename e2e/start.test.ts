/*
 * Checks how the studio starts, what it loads on the way, and the life of a project on the pages
 * around the editor. Each test opens a person of its own, so languages, themes and projects don't
 * carry over from one to the next. Several tests abort requests for chosen scripts to see what the
 * page does without them. Where `messages` is compared with an empty list, a single unexpected
 * line on the console fails the test.
 */
import { gzipSync } from 'node:zlib'
import type { Response } from 'playwright-core'
import { expect, test } from 'vitest'
import { studioOfTests } from './studio'

/**
 * Holds for the scripts of a start together, after gzip, and not for each of them.
 */
const START_LIMIT_BYTES = 250_000

const studio = studioOfTests()

test('home opens in English without a word on the console, and notes how long it took', async () => {
  const { page, messages } = await studio.open()
  await page.getByRole('heading', { name: 'What do you want to create today?' }).waitFor()
  const metrics = await page.waitForFunction(() => globalThis.__quobrixBootMetrics)
  const marks = Object.entries((await metrics.jsonValue())!)
  // Object entries keep the order in which string keys were added, so this checks the sequence of
  // the marks as well as their names.
  expect(marks.map(([name]) => name)).toEqual(['script', 'app', 'session', 'workspace', 'home'])
  const times = marks.map(([, time]) => time!)
  // Equal to its own sorted copy means that no mark is earlier than the one before it; equal times
  // pass.
  expect(times).toEqual(times.toSorted((a, b) => a - b))
  expect(messages).toEqual([])
})

test('the interface speaks the language of the browser, and another one when it is chosen', async () => {
  const { page, messages } = await studio.open('/', { locale: 'de-AT' })
  await page.getByRole('heading', { name: 'Was möchtest du heute erschaffen?' }).waitFor()
  expect(await page.getAttribute('html', 'lang')).toBe('de')
  await page.getByRole('button', { name: 'Sprache ändern' }).click()
  await page.getByRole('menuitemradio', { name: 'English' }).click()
  await page.waitForFunction(() => document.documentElement.lang === 'en')
  // The browser still asks for German, so English after this reload can only come from the stored
  // choice.
  await page.reload()
  await page.getByRole('heading', { name: 'What do you want to create today?' }).waitFor()
  expect(messages).toEqual([])
})

test('a part that could not be fetched is fetched when it is wanted again', async () => {
  const { page } = await studio.open()
  const chooseJapanese = async () => {
    await page.getByRole('button', { name: 'Change the language' }).click()
    await page.getByRole('menuitemradio', { name: '日本語' }).click()
  }
  await page.route('**/ja-*.js', (route) => route.abort())
  await chooseJapanese()
  await page.getByText('The language could not be loaded').waitFor()
  // The second choice runs on the same page without a reload, so a failed import that was kept for
  // good would fail here.
  await page.unroute('**/ja-*.js')
  await chooseJapanese()
  await page.waitForFunction(() => document.documentElement.lang === 'ja')
})

test('the chosen theme is painted before any script of the studio runs', async () => {
  const { page } = await studio.open()
  await page.getByRole('radio', { name: 'Light' }).click()
  await page.route('**/*.js', (route) => route.abort())
  // `commit` returns once the response has begun, without waiting for the load of a page whose
  // scripts are all aborted.
  await page.reload({ waitUntil: 'commit' })
  // With no script to fill it the root can stay empty, and Playwright counts an element without a
  // size as hidden; `attached` asks only that it exists.
  await page.waitForSelector('#root', { state: 'attached' })
  expect(await page.getAttribute('html', 'data-theme')).toBe('light')
  expect(await page.getAttribute('html', 'class')).toBeFalsy()
})

test.each([
  ['en-US', 1],
  ['de-AT', 3],
])('the start in %s loads %i small scripts, and nothing of the editor', async (locale, count) => {
  // Opening a picture sets up the page on the right origin without starting the app, so the init
  // script and the listener are in place before the first script is requested.
  const { page } = await studio.open('/favicon.svg', { locale })
  // What waits until the start is over is no part of it, however slow the machine.
  await page.addInitScript(() => {
    const later = globalThis.setTimeout
    // A timer of 1,999 ms runs as usual; one of 2,000 ms is never set and gets 0 as its id. This
    // keeps late work out of the count.
    globalThis.setTimeout = ((run: () => void, ms = 0) => (ms < 2_000 ? later(run, ms) : 0)) as typeof later
  })
  const scripts = new Map<string, Response>()
  page.on('response', (response) => {
    const url = response.url()
    // The lookbehind leaves out an address with `rolldown-runtime-` anywhere before its ending:
    // `rolldown-runtime-x.js` is skipped, `home-x.js` counts. The map keeps the first response for
    // an address, so a repeated request adds nothing.
    if (/(?<!rolldown-runtime-.*)\.js$/.test(url) && !scripts.has(url)) scripts.set(url, response)
  })
  await page.goto('/projects')
  await page.waitForFunction(() => globalThis.__quobrixBootMetrics)
  const sizes = await Promise.all(
    Array.from(scripts.values(), async (script) => gzipSync(await script.body()).length),
  )
  expect(sizes).toHaveLength(count)
  // `reduce` has no starting value and would throw on an empty list; the check of the length above
  // rules that out.
  expect(sizes.reduce((sum, size) => sum + size)).toBeLessThan(START_LIMIT_BYTES)
})

test('a project is made, found, renamed, thrown away, brought back and copied', async () => {
  const { page, messages } = await studio.open()
  await page.getByRole('main').getByRole('button', { name: 'New project' }).click()
  const dialog = page.getByRole('dialog', { name: 'New project' })
  await dialog.getByRole('combobox', { name: 'Frame', exact: true }).click()
  await page.getByRole('option', { name: 'Vertical' }).click()
  // A lone space counts as no name: the dialog shows an alert and keeps its button disabled.
  await dialog.getByLabel('Name').fill(' ')
  await dialog.getByRole('alert').waitFor()
  expect(await dialog.getByRole('button', { name: 'Create project' }).isDisabled()).toBe(true)
  await dialog.getByLabel('Name').fill('Harbour')
  await page.keyboard.press('Enter')
  await page.waitForURL('**/editor/*')
  await page.getByRole('tab', { name: 'Harbour' }).waitFor()

  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByRole('link', { name: 'Projects', exact: true }).click()
  // The vertical frame chosen above files the project under Portrait, and the 1 is the number of
  // projects there.
  await page.getByRole('tab', { name: 'Portrait 1' }).click()
  await page.getByRole('link', { name: 'Open Harbour' }).waitFor()
  await page.getByRole('searchbox').fill('lake')
  await page.getByText('No matching projects').waitFor()
  // This search stays in place during the renaming, and `harb` still matches the new name, so the
  // row remains visible.
  await page.getByRole('searchbox').fill('harb')

  await page.getByRole('link', { name: 'Open Harbour' }).hover()
  await page.getByRole('button', { name: 'More about Harbour' }).click()
  await page.getByRole('menuitem', { name: 'Edit details…' }).click()
  await page.getByRole('dialog').getByLabel('Name').fill('Harbour at night')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('button', { name: 'More about Harbour at night' }).click()
  await page.getByRole('menuitem', { name: 'Move to trash' }).click()
  // Either text will do, as the list is now empty both with the search and without it.
  await page.getByText('No matching projects').or(page.getByText('No projects yet')).waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await page.getByRole('link', { name: 'Open Harbour at night' }).waitFor()
  await page.getByRole('button', { name: 'More about Harbour at night' }).click()
  await page.getByRole('menuitem', { name: 'Duplicate' }).click()
  await page.getByRole('link', { name: 'Open Harbour at night copy' }).waitFor()

  await page.getByRole('button', { name: 'More about Harbour at night copy' }).click()
  await page.getByRole('menuitem', { name: 'Move to trash' }).click()
  await page.getByRole('button', { name: 'Trash' }).click()
  await page.getByRole('dialog', { name: 'Trash' }).getByRole('button', { name: 'Put back' }).click()
  await page.getByText('The trash is empty.').waitFor()
  await page.keyboard.press('Escape')

  await page.reload()
  // Names match by substring unless `exact` is set, and this one is also the beginning of the
  // copy's.
  await page.getByRole('link', { name: 'Open Harbour at night', exact: true }).waitFor()
  await page.getByRole('link', { name: 'Open Harbour at night copy' }).click()
  await page.getByRole('tab', { name: 'Harbour at night copy', selected: true }).waitFor()
  expect(messages).toEqual([])
})

test('a page that fails says so and leads back', async () => {
  const { page } = await studio.open('/projects')
  await page.getByRole('link', { name: 'Projects', exact: true }).waitFor()
  // The name of the chunk is matched with a wildcard for its changing part, and `goto` loads the
  // document anew, so the page has to ask for it again.
  await page.route('**/projects-page-*.js', (route) => route.abort())
  await page.goto('/projects/all')
  await page.getByRole('heading', { name: 'Something went wrong' }).waitFor()
  await page.getByRole('button', { name: 'Back to projects' }).click()
  await page.getByRole('heading', { name: 'What do you want to create today?' }).waitFor()

  await page.goto('/nowhere')
  await page.getByRole('heading', { name: 'This page doesn’t exist' }).waitFor()
  // The address fits the route of the editor but names no stored project, which gives another
  // message than an unknown address.
  await page.goto('/editor/no-such-project')
  await page.getByRole('heading', { name: 'This project can’t be found' }).waitFor()
  await page.getByRole('button', { name: 'Back to projects' }).click()
  await page.getByRole('heading', { name: 'What do you want to create today?' }).waitFor()
})
