import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll } from 'vitest'
import { addText, startProject, startStudio } from '../../e2e/studio'
import { faults, runOnce } from '../run-once'
import { KILLS, random, report, SEED } from './torture'

/**
 * The editor page dies at a random moment after an edit. Aim: every edit that it called saved is there afterwards, and
 * the project opens. It needs a build.
 */
const LONGEST_WAIT_MS = 4000
/** The timeline shows a limited number of layers. */
const KILLS_A_PROJECT = 20

const studio = await startStudio()
const found = { saved: 0, unsaved: 0 }

runOnce(`${KILLS} dead pages with seed ${SEED}`, async () => {
  for (let kills = 0; kills < KILLS; kills += KILLS_A_PROJECT) {
    const { page } = await studio.open()
    await startProject(page, 'Harbour')
    await killOften(page, Math.min(KILLS_A_PROJECT, KILLS - kills), kills)
    report(`${found.saved} pages died after saving, ${found.unsaved} before or while`)
  }
})

afterAll(() => studio.close())

async function killOften(first: Page, times: number, before: number): Promise<void> {
  const context = first.context()
  let page = first
  let layers = 0
  for (let kill = 1; kill <= times; kill++) {
    await addText(page)
    await delay(random() * LONGEST_WAIT_MS)
    const isSaved = await page.getByText('Saved', { exact: true }).isVisible()
    found[isSaved ? 'saved' : 'unsaved']++
    await crash(page)

    page = await context.newPage()
    const stored = await storedLayers(page)
    const due = layers + (isSaved ? 1 : 0)
    if (stored < due) faults.push(`${before + kill}: ${due} layers were saved, ${stored} are there`)
    try {
      await page.goto('/')
      await page.getByRole('link', { name: 'Open Harbour' }).click()
      await page.getByRole('tab', { name: 'Harbour', selected: true }).waitFor()
      if (stored > 0) await page.locator('[data-timeline-item]').first().waitFor()
    } catch (error) {
      faults.push(`${before + kill}: the project doesn't open: ${(error as Error).message.split('\n')[0]}`)
      break
    }
    layers = stored
  }
  await context.close()
}

async function crash(page: Page): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const crashed = page.waitForEvent('crash')
  devtools.send('Page.crash').catch(() => {}) // nobody is left to answer
  await crashed
  await page.close()
}

/** As they lie in the browser's private storage, which any page of the studio's address can read. */
async function storedLayers(page: Page): Promise<number> {
  await page.goto('/favicon.svg')
  return page.evaluate(async () => {
    const folders = [await navigator.storage.getDirectory()]
    for (const folder of folders) {
      for await (const entry of folder.values()) {
        if (entry.kind === 'directory') folders.push(entry)
        else if (entry.name === 'project.json') {
          return JSON.parse(await (await entry.getFile()).text()).timeline?.items?.length ?? 0
        }
      }
    }
    return 0
  })
}
