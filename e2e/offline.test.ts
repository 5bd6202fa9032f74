/*
 * Visits the studio once so that a service worker takes control, then cuts the network and makes a
 * project, exports it and reloads the page.
 */
import { expect, test } from 'vitest'
import { addText, startProject, studioOfTests } from './studio'

const studio = studioOfTests()

test('after the first visit the studio opens, edits and exports without a connection', async () => {
  const { page, messages } = await studio.open('/', { serviceWorkers: 'allow' })
  // Only a page under a worker's control can load offline; `timeout: 0` lets the wait last as long
  // as the test itself may.
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 0 })
  await page.context().setOffline(true)
  expect(await page.evaluate(() => fetch('/?now').catch(() => 'no connection'))).toBe('no connection')
  // The failed fetch may itself have reached the console, which the last check must not count.
  messages.length = 0

  await page.goto('/')
  await startProject(page, 'At sea')
  await addText(page)
  // One second is film enough.
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('o')
  await page.keyboard.press('Control+e')
  const dialog = page.getByRole('dialog', { name: 'Export' })
  await dialog.getByLabel('Size').click()
  await page.getByRole('option', { name: '854 × 480' }).click()
  await dialog.getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByRole('button', { name: 'Save a copy…' }).waitFor({ timeout: 0 })

  await page.reload()
  await page.getByRole('tab', { name: 'At sea', selected: true }).waitFor()
  expect(messages).toEqual([])
})
