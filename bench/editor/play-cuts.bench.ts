import { setTimeout as delay } from 'node:timers/promises'
import { makeInterview, TALK_SOURCES } from './speech'
import { startStoredProject } from './stored-project'

/** Playing an hour with 500 cuts and three effects a clip. Aim: nothing holds the page for over 50 ms of processor time. */
const { page, measure, openProject } = await startStoredProject({
  name: 'Interview',
  film: TALK_SOURCES,
  project: makeInterview,
})

measure('open', async () => {
  await openProject()
  await delay(10_000)
})
measure('play', async () => {
  await page.keyboard.press('Space')
  await delay(20_000)
})
measure('cut while it plays', () => page.keyboard.press('Control+k'))
measure('undo the cut', () => page.keyboard.press('Control+z'))
measure('stop', () => page.keyboard.press('Space'))
