/*
 * Walks through a purchase in the real page: sign in, describe a picture, pay, and find it on the
 * timeline. `answerGenerations` plays the generation service and hands every other request to
 * `accounts`. Its orders collect in `paid`, which the test reads at the end.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { AccountService } from './account-service'
import { startProject, studioOfTests } from './studio'

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAAAH0lEQVR42mMwSJhAU8QwasGoBaMWjFowasGoBfSwAAB4QYgfAeDhWQAAAABJRU5ErkJggg==',
  'base64',
)

const accounts = new AccountService()
/** What the service was paid for, by operation id. */
const paid: (string | undefined)[] = []
/**
 * The handler is a function declaration and so exists here already. It reads `MODEL`, which is set
 * further down, only when a request arrives.
 */
const studio = studioOfTests(answerGenerations)

test('a signed-in person pays for a picture, which lands on the timeline', async () => {
  // Comes before the page is opened, so that the page finds the person signed in from its first
  // request on.
  accounts.signIn()
  const { page, messages } = await studio.open()
  await page.getByRole('button', { name: 'Not now' }).click()
  await startProject(page, 'Harbour')
  await page.getByTestId('editor-panel-rail').getByRole('button', { name: 'Create' }).click()
  await page.getByRole('textbox', { name: 'Prompt' }).fill('A quiet harbour')
  await page.getByRole('button', { name: 'Generate · 4 credits' }).click()
  // A project that was empty becomes three seconds long once the picture lies on the timeline, so
  // the duration tells that it has arrived.
  const duration = page.getByLabel('Duration', { exact: true })
  await duration.filter({ hasText: '00:00:03:00' }).waitFor({ timeout: 90_000 })
  // Exactly one order: a click that was sent twice would be charged twice and show up here.
  expect(paid).toHaveLength(1)
  expect(messages).toEqual([])
})

async function answerGenerations(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const answer = (data: unknown) => {
    response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(data))
  }
  const view = {
    id: 'one',
    modelId: 'image.harbour',
    modality: 'image',
    status: 'completed',
    createdAt: new Date(),
    outputs: [{ index: 0, kind: 'image', contentType: 'image/png' }],
  }
  switch (`${request.method} ${request.url}`) {
    case 'GET /api/generations/models':
      return answer({ rateCardVersion: '1', models: [MODEL] })
    case 'GET /api/generations?limit=40':
      return answer([])
    case 'POST /api/generations':
      await buffer(request)
      paid.push(request.headers['idempotency-key']?.toString())
      return answer(view)
    case 'GET /api/generations/one':
      return answer(view)
    case 'GET /api/generations/one/outputs/0':
      response.writeHead(200, { 'Content-Type': 'image/png' }).end(PICTURE)
      return
    default:
      return accounts.handle(request, response)
  }
}

/**
 * The rate of 4 for each item is what the button shows as `4 credits`; the test finds the button
 * by that text, so the two must change together.
 */
const MODEL = {
  id: 'image.harbour',
  modality: 'image',
  name: 'Harbour',
  vendor: 'Quay Labs',
  tier: 'standard',
  description: 'Quick pictures.',
  output: { kind: 'image' },
  prompt: { maxLength: 2000 },
  params: [],
  inputs: [],
  pricing: { unit: 'item', rate: 4 },
}
