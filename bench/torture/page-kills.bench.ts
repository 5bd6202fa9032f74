/*
 * Crashes editor pages and compares what the browser's storage holds afterwards with what each
 * page had shown just before it died. Several workers each open a project and take it through a
 * loop of edit, optional import or export, random wait, crash, reading of the storage and
 * reopening. They share the kill counter, the tallies and the seeded random source. Losses and
 * errors within the loop go into the fault list instead of being thrown.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll } from 'vitest'
import { addText, dropFiles, middleOf, startProject, startStudio } from '../../e2e/studio'
import { FFMPEG } from '../../e2e/terminal'
import { faults, runOnce } from '../run-once'
import { KILLS, random, report, SEED } from './torture'

/**
 * The editor page dies at a random moment after an edit, and often while it imports or exports too. Aim: every edit
 * that it called saved and every medium that it showed is there afterwards, and the project opens. It needs a build.
 */
const LONGEST_WAIT_MS = 4000
const HANGS_MS = 120_000
/** The timeline shows a limited number of layers. */
const KILLS_A_PROJECT = 20
/** People at work side by side, as a page mostly waits. */
const PEOPLE = 3
const NOTE_EVERY = 25

const folder = mkdtempSync(join(tmpdir(), 'quobrix-torture-'))
const boat = join(folder, 'boat.mp4')
execFileSync(FFMPEG, ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:d=2', '-b:v', '20M', boat])

const studio = await startStudio()
const found = { saved: 0, unsaved: 0, importing: 0, exporting: 0 }
/**
 * Shared by the workers. The loop in killOften checks and raises it with no await in between, so
 * the total cannot pass KILLS.
 */
let begun = 0

runOnce(`${KILLS} dead pages with seed ${SEED}`, async () => {
  await Promise.all(Array.from({ length: PEOPLE }, work))
})

afterAll(async () => {
  // With the default of 20 kills NOTE_EVERY is not reached, so this is then the only call that
  // tells the totals.
  tellDeaths()
  await studio.close()
  rmSync(folder, { recursive: true })
})

async function work(): Promise<void> {
  while (begun < KILLS) {
    const { page } = await studio.open()
    page.context().setDefaultTimeout(HANGS_MS)
    await startProject(page, 'Harbour')
    await killOften(page)
    await page.context().close()
  }
}

async function killOften(first: Page): Promise<void> {
  const context = first.context()
  const address = first.url()
  let page = first
  let before = { layers: 0, media: 0 }
  for (let count = 0; count < KILLS_A_PROJECT && begun < KILLS; count++) {
    const kill = ++begun
    try {
      await addText(page)
      const task = (['importing', 'exporting', undefined] as const)[Math.floor(random() * 3)]
      if (task === 'importing') await importBoat(page)
      if (task === 'exporting') await exportFilm(page)
      // Neither helper waits for its work to end, so this pause of 0 to just under 4000 ms decides
      // how far the import or export gets before the crash.
      await delay(random() * LONGEST_WAIT_MS)
      const isSaved = await page.getByText('Saved', { exact: true }).isVisible()
      const shown = await assetsOf(page).count()
      found[isSaved ? 'saved' : 'unsaved']++
      if (task) found[task]++
      await crash(page)

      page = await context.newPage()
      const stored = await readStored(page)
      // The added text counts only when the page called it saved. With 4 layers before, a saved
      // edit requires 5 and an unsaved one 4. More than that is no fault, as an edit may reach
      // storage before the page says so.
      const due = { layers: before.layers + (isSaved ? 1 : 0), media: shown }
      if (stored.layers < due.layers || stored.media < due.media) {
        faults.push(`${kill}: ${JSON.stringify(due)} were saved, ${JSON.stringify(stored)} are there`)
      }
      await page.goto(address)
      await page.getByRole('tab', { name: 'Harbour', selected: true }).waitFor()
      if (stored.layers > 0) await page.locator('[data-timeline-item]').first().waitFor()
      // Takes what was found, not what was due, so an unsaved edit that did arrive raises the next
      // floor and one loss is not reported again at each later kill.
      before = stored
    } catch (error) {
      faults.push(`${kill}: ${(error as Error).message.split('\n').slice(0, 3).join(' ')}`)
      // Gives up this project only: the worker closes its context and opens another while kills
      // are left.
      break
    }
    if (kill % NOTE_EVERY === 0) tellDeaths()
  }
}

function assetsOf(page: Page) {
  return page.getByRole('listbox', { name: 'Assets' }).getByRole('option')
}

async function importBoat(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Assets', exact: true }).click()
  await dropFiles(page, await middleOf(page.getByRole('region', { name: 'Assets' }).first()), [boat])
}

async function exportFilm(page: Page): Promise<void> {
  await page.keyboard.press('Control+e')
  // An export that was cut off waits there for the person.
  const begin = page.getByRole('dialog').getByRole('button', { name: /^(Export|Resume queue)$/ })
  await begin.click()
}

async function crash(page: Page): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  // Listens before the command is sent, or the crash event could pass unheard.
  const crashed = page.waitForEvent('crash')
  devtools.send('Page.crash').catch(() => {}) // nobody is left to answer
  await crashed
  await page.close()
}

/** As it lies in the browser's private storage, which any page of the studio's address can read. */
async function readStored(page: Page): Promise<{ layers: number; media: number }> {
  // An image runs none of the editor's scripts, so the storage is read as the crash left it,
  // before the project is opened again.
  await page.goto('/favicon.svg')
  return page.evaluate(async () => {
    const stored = { layers: 0, media: 0 }
    const folders = [await navigator.storage.getDirectory()]
    // The list grows while it is walked: a for-of loop over an array also visits what is pushed
    // meanwhile, so nested folders are reached without recursion.
    for (const folder of folders) {
      for await (const entry of folder.values()) {
        if (entry.kind === 'directory') folders.push(entry)
        else if (entry.name === 'metadata.json') stored.media++
        else if (entry.name === 'project.json') {
          stored.layers = JSON.parse(await (await entry.getFile()).text()).timeline?.items?.length ?? 0
        }
      }
    }
    return stored
  })
}

function tellDeaths(): void {
  const { saved, unsaved, importing, exporting } = found
  const work = `${importing} while importing, ${exporting} while exporting`
  report(`${saved} pages died after saving, ${unsaved} before or while; ${work}`)
}
