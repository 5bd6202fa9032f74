/*
 * Measures an hour of made speech in the dialogs that cut fillers and silence, then in the
 * captions. The steps share one page and each starts from what the one before left, so their order
 * matters: the filler cuts are undone before silence is sought in the same talk.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { makeTalk, TALK_SOURCES } from './speech'
import { startStoredProject } from './stored-project'

/**
 * Longer than the 20 s that startStoredProject sets as the page's default.
 */
const LONG_MS = 120_000

/** An hour of speech in the built studio. Aim: nothing holds the page for over 50 ms of processor time. */
const { page, measure, openProject } = await startStoredProject({
  name: 'Talk',
  film: TALK_SOURCES,
  project: makeTalk,
})

const clips = page.locator('[data-timeline-item]').filter({ hasText: 'talk.mp4' })
const dialog = page.getByRole('dialog')
const button = (name: string) => dialog.getByRole('button', { name, exact: true })

measure('open', async () => {
  await openProject()
  // These 10 s are part of the measured work, so tasks that follow the first clips count too.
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
// Each of the 720 phrases in the transcript has a word3, so the term occurs that many times.
measure('search the captions', async () => {
  await page.getByRole('searchbox').first().fill('word3')
})

async function chooseInMenu(name: string): Promise<void> {
  await clips.first().click({ button: 'right' })
  await page.getByRole('menuitem', { name }).click()
}
