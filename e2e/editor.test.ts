import { expect, test } from 'vitest'
import { addText, showsTime, startProject, studioOfTests } from './studio'

const studio = studioOfTests()

test('a new project opens, is edited with keys, saves itself and comes back as it was', async () => {
  const { page, messages } = await studio.open()
  await startProject(page, 'Harbour')
  await addText(page)
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('ArrowRight')
  await showsTime(page, 'Position', '00:00:01:01')
  await showsTime(page, 'Duration', '00:00:05:00')

  await page.keyboard.press('Control+z')
  await showsTime(page, 'Duration', '00:00:00:00')
  await page.keyboard.press('Control+Shift+z')
  await page.getByText('Saved', { exact: true }).waitFor()

  await page.reload()
  await page.getByRole('tab', { name: 'Harbour', selected: true }).waitFor()
  await showsTime(page, 'Position', '00:00:01:01')
  await showsTime(page, 'Duration', '00:00:05:00')
  expect(messages).toEqual([])
})

test('what was changed in the last moment is there when the project opens again', async () => {
  const { page, messages } = await studio.open()
  await startProject(page, 'First')
  await addText(page)
  await page.getByRole('button', { name: 'New project' }).click()
  await page.getByRole('tab', { name: 'Untitled project', selected: true }).waitFor()
  await showsTime(page, 'Duration', '00:00:00:00')
  await page.getByRole('tab', { name: 'First' }).click()
  await page.getByRole('tab', { name: 'First', selected: true }).waitFor()
  await showsTime(page, 'Duration', '00:00:05:00')
  expect(messages).toEqual([])
})

test('a project is edited in one tab at a time', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Twice')
  await addText(page)
  await page.getByText('Saved', { exact: true }).waitFor()
  const other = await page.context().newPage()
  await other.goto(page.url())
  await other.getByText('This project is open in another tab.').waitFor()

  await page.close()
  await other.getByRole('button', { name: 'Retry' }).click()
  await showsTime(other, 'Duration', '00:00:05:00')
})
