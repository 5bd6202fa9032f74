/*
 * Follows a series from its making to its deletion in one continuous session. A video with a text
 * layer becomes episode 1, a topic typed into the series creates episode 2, and the list of series
 * must then count both. Deleting the series at the end must leave the videos in place.
 */
import { expect, test } from 'vitest'
import { addText, startProject, studioOfTests } from './studio'

const studio = studioOfTests()

test('a video becomes a series, and a topic its next episode', async () => {
  const { page, messages } = await studio.open('/projects/series')
  await page.getByRole('heading', { name: 'A new video every day, in the style of one you like' }).waitFor()
  await page.getByRole('link', { name: 'Home' }).click()
  await startProject(page, 'Bridges')
  await addText(page)

  await page.getByRole('button', { name: 'Project menu' }).click()
  await page.getByRole('menuitem', { name: 'Make a series from this video' }).click()
  const dialog = page.getByRole('dialog', { name: 'Make it a series' })
  await dialog.getByLabel('Name').fill('How things hum')
  await dialog.getByLabel('Rules').fill('Plain words, no hype.')
  await dialog.getByRole('button', { name: 'Make the series' }).click()
  await page.getByRole('button', { name: 'Show it' }).click()
  await page.getByText('Read from episode 1.').waitFor()

  await page.getByRole('textbox', { name: 'What is the next episode about?' }).fill('Why power lines buzz')
  await page.keyboard.press('Enter')
  // The title is put together from the name of the series, the number of the episode and the
  // topic.
  const episode = 'How things hum 2: Why power lines buzz'
  await page.getByRole('tab', { name: episode, selected: true }).waitFor()

  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByRole('link', { name: 'Projects', exact: true }).click()
  await page.getByRole('link', { name: 'Series' }).click()
  const row = page.getByRole('row', { name: 'How things hum' })
  const episodesAndDrafts = async () => (await row.getByRole('cell').allTextContents()).slice(0, 2)
  // A video is no draft once it has its picture.
  await expect.poll(episodesAndDrafts).toEqual(['2', '1'])
  await page.reload()
  // `allTextContents` doesn't wait and would give an empty list right after the reload; `hover`
  // waits for the row first.
  await row.hover()
  expect(await episodesAndDrafts()).toEqual(['2', '1'])
  await row.getByRole('button', { name: 'Actions for How things hum' }).click()
  await page.getByRole('menuitem', { name: 'Delete series' }).click()
  await page.getByText('Its 2 episodes stay in Projects as ordinary videos.').waitFor()
  await page.getByRole('button', { name: 'Delete series' }).click()
  await page.getByText('Its episodes are still in Projects.').waitFor()
  expect(messages).toEqual([])
})
