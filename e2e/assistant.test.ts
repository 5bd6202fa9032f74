import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { homeOfTests } from './desktop-host'
import { addToRequest, writeRequest } from './scripted-agent'
import { studioOfTests } from './studio'

const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAAAH0lEQVR42mMwSJhAU8QwasGoBaMWjFowasGoBfSwAAB4QYgfAeDhWQAAAABJRU5ErkJggg=='

const studio = studioOfTests()
const home = homeOfTests()
mkdirSync(join(home, 'Harbour trip'))
writeFileSync(join(home, 'Harbour trip', 'harbour.png'), Buffer.from(PICTURE, 'base64'))

test('a sentence and a folder become a project on which the agent works with the person', async () => {
  const { page, messages } = await studio.open()
  const agent = await writeRequest(page, home)
  await page.getByText('Harbour trip · 1 media file').waitFor()
  await addToRequest(page, 'Length')
  await page.getByRole('menuitemradio', { name: 'About 0:30' }).click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()

  const assistant = page.getByTestId('editor-assistant-column')
  await assistant.getByText('Make a teaser of our trip').waitFor()
  const run = await agent.startedRun(1)
  expect(run.prompt).toBe('Make a teaser of our trip\n\n@length: 30 seconds [30]')
  const { assets } = (await agent.callTool(run, 'read_project', {})).data as { assets: { id: string }[] }
  expect(assets).toMatchObject([{ fileName: 'harbour.png' }])

  const question = agent.callTool(run, 'ask_user', {
    title: 'How long may it stand?',
    fields: [{ id: 'length', type: 'text', label: 'Seconds', initialValue: '2' }],
  })
  await assistant.getByRole('button', { name: 'Continue' }).click()
  expect((await question).data).toMatchObject({ answers: [{ id: 'length', text: '2' }] })

  const placed = await agent.callTool(run, 'insert_media', {
    assetId: assets[0]!.id,
    mode: 'append',
    target: { type: 'new' },
    durationFrames: 60,
  })
  expect(placed.summary).toContain('harbour.png')
  const clip = page.locator('[data-timeline-item]')
  await assistant.getByRole('button', { name: 'Stop' }).click()
  await assistant.getByText('Stopped. Completed edits are kept and can be undone.').waitFor()

  await assistant.getByRole('button', { name: /^Undo/ }).click()
  await clip.waitFor({ state: 'detached' })
  await assistant.getByRole('button', { name: /^Redo/ }).click()

  await clip.click()
  await page.keyboard.press('o')
  await page.getByRole('button', { name: 'More timeline actions' }).click()
  await page.getByRole('menuitem', { name: 'Ask about this span' }).click()
  await assistant.getByRole('textbox').and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Make this brighter')
  await page.keyboard.press('Enter')
  const { prompt } = await agent.startedRun(2)
  expect(prompt).toMatch(/^Make this brighter\n/)
  expect(prompt).toMatch(/^- clips: image /m)
  expect(prompt).toMatch(/^- span f0–/m)
  expect(messages.filter((message) => /error|failed/i.test(message))).toEqual([])
})
