/*
 * Tests how a person and an agent share one project: the first covers a run with a question, an
 * edit, undo and a follow-up about a clip, the second what happens to unsent text. Both begin with
 * a written request and a folder holding one picture. The test plays the agent's side by tool
 * calls on a started run, and the person's side in the page.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { homeOfTests } from './desktop-host'
import { addToRequest, writeRequest } from './scripted-agent'
import { compose, studioOfTests } from './studio'

const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAAAH0lEQVR42mMwSJhAU8QwasGoBaMWjFowasGoBfSwAAB4QYgfAeDhWQAAAABJRU5ErkJggg=='

/**
 * By default vi.waitFor gives up after one second, which is little for a page that has to reload
 * and restore its drafts.
 */
const PATIENCE = { timeout: 10_000 }

const studio = studioOfTests()
/**
 * Each test has a home of its own, so projects made in one don't show up in the other.
 */
const [home, otherHome] = [homeWithFootage(), homeWithFootage()]

function homeWithFootage(): string {
  const made = homeOfTests()
  mkdirSync(join(made, 'Harbour trip'))
  writeFileSync(join(made, 'Harbour trip', 'harbour.png'), Buffer.from(PICTURE, 'base64'))
  return made
}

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
  // The chosen length isn't part of the sentence. It follows after a blank line, with the bare
  // number of seconds in brackets.
  expect(run.prompt).toBe('Make a teaser of our trip\n\n@length: 30 seconds [30]')
  const { assets } = (await agent.callTool(run, 'read_project', {})).data as { assets: { id: string }[] }
  // Comparing arrays this way also checks their length, so the picture must be the only asset.
  expect(assets).toMatchObject([{ fileName: 'harbour.png' }])

  // Kept as a promise, since it's settled only by the person's press on Continue. The untouched
  // field then answers with its initial value, 2.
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

  // Stopping kept the placed clip, so undo has something to take away. Redo must bring it back,
  // because the following steps click on it.
  await assistant.getByRole('button', { name: /^Undo/ }).click()
  await clip.waitFor({ state: 'detached' })
  await assistant.getByRole('button', { name: /^Redo/ }).click()

  await clip.click()
  await page.keyboard.press('o')
  await page.getByRole('button', { name: 'More timeline actions' }).click()
  await page.getByRole('menuitem', { name: 'Ask about this span' }).click()
  // Waits until a text box of the assistant has the focus, since the typing below goes to whatever
  // is focused.
  await assistant.getByRole('textbox').and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Make this brighter')
  await page.keyboard.press('Enter')
  const { prompt } = await agent.startedRun(2)
  expect(prompt).toMatch(/^Make this brighter\n/)
  // The flag m lets these patterns match any line of the prompt, as the clip and the span come
  // after the typed sentence.
  expect(prompt).toMatch(/^- clips: image /m)
  expect(prompt).toMatch(/^- span f0–/m)
  expect(messages.filter((message) => /error|failed/i.test(message))).toEqual([])
})

test('what is typed and not sent outlives every change of view and a reload', async () => {
  const { page } = await studio.open()
  const agent = await writeRequest(page, otherHome)
  await page.getByText('Harbour trip · 1 media file').waitFor()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  const run = await agent.startedRun(1)
  const visual = { kind: 'footage', description: 'Boats.' }
  const scenes = [{ beat: 'Dawn', narration: 'The mackerel comes in.', visual }]
  const plan = { type: 'propose_plan', title: 'Harbour', brief: { goal: 'A teaser' }, scenes }
  await agent.callTool(run, 'organize_assets', { summary: 'Plan the teaser', operations: [plan] })
  const fields = [{ id: 'who', type: 'text', label: 'Who is it for?' }]
  // Left open on purpose: nobody presses Continue, so the answer typed below stays a draft.
  void agent.tryTool(run, 'ask_user', { title: 'Before I begin', fields })

  const planner = page.getByRole('tabpanel', { name: 'Plan' })
  const assistant = page.getByTestId('editor-assistant-column')
  const openPlan = page.getByRole('button', { name: 'Plan', exact: true })
  const message = { name: 'Message to the assistant' }
  await openPlan.click()
  await planner.getByRole('textbox', { name: 'Who is it for?' }).fill('Fishermen')
  // Stops in the middle of a word, so that text sent or completed by mistake would be noticed.
  await planner.getByRole('textbox', message).fill('Make it sh')
  await planner.getByRole('textbox', { name: 'Narration of scene 1' }).click()
  // Marks the whole narration, which gives the comment the words it belongs to.
  await page.keyboard.press('Control+A')
  await planner.getByRole('button', { name: 'Comment', exact: true }).click()
  await page.keyboard.type('name the ')
  // Types through an input method, whose composition must end up in the draft as fish and not as
  // the characters in between.
  await compose(page, 'ふぃっしゅ', 'fish', 'Escape')
  await page.getByRole('tab', { name: 'Editor' }).click()
  await vi.waitFor(async () => {
    // The answer was typed in the plan view. Finding it in the editor's assistant shows that both
    // views share one draft.
    expect(await assistant.getByRole('textbox', { name: 'Who is it for?' }).inputValue()).toBe('Fishermen')
  }, PATIENCE)

  await page.reload()
  await openPlan.click()
  const typedIn = (name: string) => planner.getByRole('textbox', { name }).inputValue()
  await vi.waitFor(async () => {
    // After the reload the unfinished answer is no longer in a field of its own. It stands with
    // its question in front of the message draft, with a blank line between them.
    expect(await typedIn(message.name)).toBe('Who is it for? Fishermen\n\nMake it sh')
  }, PATIENCE)
  expect(await typedIn('Comment on the marked words')).toBe('name the fish')

  await planner.getByRole('button', { name: 'Approve and build' }).click()
  const build = await agent.startedRun(2)
  const read = await agent.callTool(build, 'read_project', { plan: {} })
  // Approving passes the unsent comment on to the agent with the plan, while the message draft
  // stays behind unsent.
  expect(JSON.stringify(read.data)).toContain('name the fish')
  expect(await typedIn(message.name)).toContain('Make it sh')

  await planner.getByRole('button', { name: 'Stop' }).click()
  await planner.getByRole('button', { name: 'Go on building' }).click()
  expect((await agent.startedRun(3)).prompt).toContain('Go on building the plan')
  // Stopping and going on start a third run with a prompt of their own, which mustn't use up the
  // draft either.
  expect(await typedIn(message.name)).toContain('Make it sh')
})
