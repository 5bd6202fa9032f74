import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startStudio } from './studio'

let studio: Awaited<ReturnType<typeof startStudio>>

beforeAll(async () => {
  studio = await startStudio()
})

afterAll(() => studio.close())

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

test('a film is exported while the editor stays in use', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Film')
  await addText(page)
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('o')
  await page.keyboard.press('Control+e')
  const dialog = page.getByRole('dialog', { name: 'Export' })
  await dialog.getByText('0:01 long').waitFor()
  await dialog.getByLabel('Size').click()
  await page.getByRole('option', { name: '854 × 480' }).click()
  await dialog.getByLabel('Frame rate').click()
  await page.getByRole('option', { name: '24 fps' }).click()
  await dialog.getByRole('button', { name: 'Export', exact: true }).click()
  await dialog.getByRole('button', { name: 'Keep editing' }).click()
  await page.keyboard.press('ArrowRight')
  await showsTime(page, 'Position', '00:00:01:01')

  await page.getByRole('button', { name: 'Show', exact: true }).click({ timeout: 150_000 })
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Save a copy…' }).click()
  expect((await download).suggestedFilename()).toBe('Film.mp4')
})

async function startProject(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Widescreen 1920 × 1080' }).click()
  await page.getByRole('dialog').getByLabel('Name').fill(name)
  await page.keyboard.press('Enter')
  await page.getByRole('tab', { name, selected: true }).waitFor()
}

async function addText(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  await page.getByRole('textbox', { name: 'Text' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Escape')
}

/** Retried, as a project is on its way when its tab already shows. */
async function showsTime(page: Page, label: 'Position' | 'Duration', time: string): Promise<void> {
  await expect
    .poll(() => page.getByLabel(label, { exact: true }).textContent(), { timeout: 20_000 })
    .toBe(time)
}
