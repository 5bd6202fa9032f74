import { setTimeout as delay } from 'node:timers/promises'
import { afterAll } from 'vitest'
import { startProject, startStudio } from '../../e2e/studio'
import { SETTLED_MS, startTable } from './page-tasks'
import { makeTalk, TALK } from './speech'
import { makeFilm, storeProject } from './stored-project'

/** An hour of speech in the built studio. Aim: nothing holds the page for over 50 ms of processor time. */
const NAME = 'Talk'
const LONG_MS = 120_000

const studio = await startStudio()
const { page } = await studio.open('/', { viewport: { width: 1600, height: 900 } })
const { rows, measure } = await startTable(page)
await startProject(page, NAME)
await page.waitForTimeout(SETTLED_MS)
await page.goto('/favicon.svg')
const film = makeFilm([
  ...['-f', 'lavfi', '-i', `color=gray:s=64x36:r=5:d=${TALK.seconds}`],
  ...['-f', 'lavfi', '-i', `aevalsrc=0.3*sin(1400*t)*lt(mod(t\\,5)\\,4):s=16000:d=${TALK.seconds}`],
])
await storeProject(page, film, makeTalk(film.length))
await page.goto('/')
page.setDefaultTimeout(20_000)

const clips = page.locator('[data-timeline-item]').filter({ hasText: 'talk.mp4' })
const dialog = page.getByRole('dialog')
const button = (name: string) => dialog.getByRole('button', { name, exact: true })

measure('open', async () => {
  await page
    .getByRole('link', { name: new RegExp(NAME) })
    .first()
    .click()
  await clips.first().waitFor()
  await delay(10_000)
})
measure('find fillers', async () => {
  await chooseInMenu('Remove filler words…')
  await dialog.getByText('are marked on the clips').waitFor({ timeout: LONG_MS })
})
measure('cut fillers', async () => {
  await button('Remove').click()
  await dialog.getByText('places were cut').waitFor({ timeout: LONG_MS })
})
measure('close the dialog', () => button('Close').click())
measure('undo', () => page.keyboard.press('Control+z'))
measure('find silence', async () => {
  await chooseInMenu('Remove silence…')
  await dialog.getByText('are marked on the clips').waitFor({ timeout: LONG_MS })
})
measure('cut silence', async () => {
  await button('Remove').click()
  await dialog.getByText('places were cut').waitFor({ timeout: LONG_MS })
})
measure('save the cuts', async () => {
  await button('Close').click()
  await page.keyboard.press('Control+s')
})
measure('undo the cuts', () => page.keyboard.press('Control+z'))
measure('open Captions', () => page.getByRole('button', { name: 'Captions', exact: true }).first().click())
measure('search the captions', async () => {
  await page.getByRole('searchbox').first().fill('word3')
})

afterAll(async () => {
  console.info(rows.join('\n'))
  await studio.close()
})

async function chooseInMenu(name: string): Promise<void> {
  await clips.first().click({ button: 'right' })
  await page.getByRole('menuitem', { name }).click()
}
