/*
 * Tests the agent section in a browser page against the item and selection stores. Each test fills
 * the timeline, selects clips, clicks controls by their English names and then reads the outcome
 * from the store, not from the page. The inspector is opened before each test and closed after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openInspector } from './inspector-fixture'

let close: () => void

/**
 * Looks the item up anew on each call, so that a check after a click does not read an object from
 * before it.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)!
const protection = () => page.getByRole('switch', { name: 'Protect from agent' })

beforeEach(async () => {
  close = await openInspector()
})
afterEach(() => close())

test('what a person changed on a clip of the agent goes back, setting by setting', async () => {
  const transform = { x: 10, y: 20, width: 400, height: 200, rotation: 0, opacity: 1 }
  const ownership = { madeByAgent: { callId: 'call' } }
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100, { transform, ownership })] })
  // Two edits on top of what the agent made: x from 10 to 99 and opacity from 1 to 0.5. Each gets
  // its own way back.
  updateItem('a', { transform: { ...transform, x: 99, opacity: 0.5 } })
  SelectionStore.getState().selectItems(['a'])
  await userEvent.click(page.getByRole('button', { name: 'Put Opacity back as the agent made it' }))
  // Opacity is 1 again while x stays at 99: one reset must not take the other along.
  expect(item('a').transform).toEqual({ ...transform, x: 99 })
  await userEvent.click(page.getByRole('button', { name: 'Put X Position back as the agent made it' }))
  expect(item('a')).toMatchObject({ transform, ownership })
  // `toMatchObject` above would let a leftover `manual` mark pass; this comparison does not.
  expect(item('a').ownership).toEqual(ownership)
})

test('clips are protected from the agent, and given back to it', async () => {
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200)] })
  SelectionStore.getState().selectItems(['a', 'b'])
  const header = page.getByRole('button', { name: 'Agent', exact: true })
  await expect.element(header).toBeVisible()
  // Without changes or protection the section starts closed. The click depends on its state, since
  // it would close an open one.
  if (header.element().getAttribute('aria-expanded') === 'false') await userEvent.click(header)
  await userEvent.click(protection())
  expect([item('a').ownership, item('b').ownership]).toEqual([{ protected: true }, { protected: true }])
  await userEvent.click(protection())
  // The key itself has to be gone, which asks for more than an undefined value.
  expect(item('a')).not.toHaveProperty('ownership')
})
