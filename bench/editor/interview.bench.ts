/*
 * Stores an hour-long interview in the studio's own browser storage, opens it, and then plays,
 * cuts and stops it. The project has to exist under `NAME` before its content is stored, and the
 * cut has to come while playback from the step before still runs.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll } from 'vitest'
import { startProject, startStudio } from '../../e2e/studio'
import { SETTLED_MS, startTable } from './page-tasks'
import { makeInterview, TALK } from './speech'
import { makeFilm, storeProject } from './stored-project'

/** Playing an hour with 500 cuts and three effects a clip. Aim: nothing holds the page for over 50 ms of processor time. */
const NAME = 'Interview'

const studio = await startStudio()
const { page } = await studio.open('/', { viewport: { width: 1600, height: 900 } })
const { rows, measure } = await startTable(page)
await startProject(page, NAME)
await page.waitForTimeout(SETTLED_MS)
// Leaves the studio for a plain image of the same origin, where its storage can be reached while
// the app isn't running.
await page.goto('/favicon.svg')
/**
 * The tone sounds for four of every five seconds: at 3 s it is heard, at 4.5 s it is silent. The
 * backslashes keep ffmpeg from reading the commas as breaks between filters.
 */
const film = makeFilm([
  ...['-f', 'lavfi', '-i', `color=gray:s=64x36:r=5:d=${TALK.seconds}`],
  ...['-f', 'lavfi', '-i', `aevalsrc=0.3*sin(1400*t)*lt(mod(t\\,5)\\,4):s=16000:d=${TALK.seconds}`],
])
await storeProject(page, film, makeInterview(film.length))
await page.goto('/')
page.setDefaultTimeout(20_000)

const clips = page.locator('[data-timeline-item]')

measure('open', async () => {
  await page
    .getByRole('link', { name: new RegExp(NAME) })
    .first()
    .click()
  await clips.first().waitFor()
  await delay(10_000)
})
measure('play', async () => {
  await page.keyboard.press('Space')
  await delay(20_000)
})
measure('cut while it plays', () => page.keyboard.press('Control+k'))
measure('undo the cut', () => page.keyboard.press('Control+z'))
measure('stop', () => page.keyboard.press('Space'))

afterAll(async () => {
  console.info(rows.join('\n'))
  await studio.close()
})
