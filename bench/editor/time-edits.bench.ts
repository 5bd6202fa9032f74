import { setTimeout as delay } from 'node:timers/promises'
import { FILM_SOURCES } from './documentary'
import { makeInterviews } from './interviews'
import { startStoredProject } from './stored-project'

const SHOTS = 1000

/**
 * 5,000 clips on twelve tracks in the built studio, near the start of the film, where most of it has to follow. Aim: no
 * edit of time holds the page for over 50 ms of processor time, and neither does a drag before its release.
 */
const { page, measure, openProject } = await startStoredProject({
  name: 'Interviews',
  film: FILM_SOURCES,
  project: (fileSize) => makeInterviews(fileSize, SHOTS),
  height: 1200,
})

const clip = (id: string) => page.locator(`[data-item-id="${id}"]`).first()
const speed = page.getByRole('region', { name: 'Speed' })

measure('open', async () => {
  await openProject()
  await delay(10_000)
})
for (const [name, tool, id, share, byPx] of [
  ['ripple trim', 't', 'shot-1', 0.97, -20],
  ['push the clips behind a gap', 't', 'shot-5', -0.03, 20],
  ['stretch', 'r', 'shot-1', 0.97, 20],
] as const) {
  measure(`${name}: drag`, () => drag(tool, id, share, byPx))
  measure(`${name}: release`, () => page.mouse.up())
  measure('undo', () => page.keyboard.press('Control+z'))
}
measure('select a clip', async () => {
  await page.keyboard.press('v')
  await clip('shot-1').click()
  await page.getByRole('button', { name: 'Inspector', exact: true }).click()
  await page.getByRole('button', { name: 'Speed', exact: true }).click()
})
measure('half the speed', async () => {
  await speed.locator('input').first().fill('50')
  await page.keyboard.press('Enter')
})
measure('undo', async () => {
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+z')
})
measure('delete and close the gap', async () => {
  await clip('shot-2').click()
  await page.keyboard.press('Control+Delete')
})
measure('undo', () => page.keyboard.press('Control+z'))
measure('close a gap', async () => {
  const { x, y, height } = (await clip('shot-5').boundingBox())!
  await page.mouse.click(x - 10, y + height / 2, { button: 'right' })
  await page.getByRole('menuitem').first().click()
})
measure('undo', () => page.keyboard.press('Control+z'))
measure('open a source', async () => {
  await page.getByRole('button', { name: 'Assets', exact: true }).first().click()
  await page.getByText('talk.mp4').first().dblclick()
})
measure('insert at the playhead', async () => {
  await page.locator('[data-timeline-ruler]').click()
  await page.getByRole('button', { name: 'Insert', exact: false }).first().click()
})
measure('undo', () => page.keyboard.press('Control+z'))

/** Leaves the button held. */
async function drag(tool: string, id: string, share: number, byPx: number): Promise<void> {
  // The key of the tool that is on takes it off.
  await page.keyboard.press('v')
  await page.keyboard.press(tool)
  const { x, y, width, height } = (await clip(id).boundingBox())!
  const [fromX, fromY] = [x + width * share, y + height / 2]
  await page.mouse.move(x + width / 2, fromY)
  await page.mouse.move(fromX, fromY, { steps: 5 })
  await page.mouse.down()
  await page.mouse.move(fromX + byPx, fromY, { steps: 20 })
}
