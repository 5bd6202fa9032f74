/*
 * Drives the behaviours section in a real browser page, from the first click to undo, and checks
 * what lands in the keyframes store. A small wrapper reads clip a from the items store and hands
 * it to the section, so edits made by clicks come back as fresh props. Controls are found by their
 * English names, which is why the language is set and the texts are loaded before anything is
 * drawn.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useStore } from '@/base/use-store'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { BehavioursSection } from './behaviours-section'

/**
 * Made anew before a test and unmounted after it.
 */
let root: Root

/**
 * Reads the store at the time of the call, so it can be asked again after an edit; a clip without
 * keyframes gives an empty list.
 */
const behaviours = () => KeyframesStore.getState().getKeyframesForItem('a')?.behaviours ?? []
const field = (name: string) => page.getByRole('spinbutton', { name, exact: true })

async function add(type: string): Promise<void> {
  await page.getByRole('button', { name: 'Add behavior' }).click()
  await page.getByRole('menuitem', { name: type }).click()
}

beforeEach(async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100)] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<Section />)
  // The clip starts without behaviours, so its section starts closed and has to be opened first.
  await page.getByRole('button', { name: 'Behaviors' }).click()
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('a behaviour is added, tuned and removed', async () => {
  await add('Oscillate')
  await expect.element(field('Amplitude X')).toHaveValue('20')
  await userEvent.fill(field('Amplitude Y'), '5')
  await userEvent.keyboard('{Enter}')
  // A property made of a pair holds one amplitude for each axis; filling Y leaves X at 20.
  expect(behaviours()).toMatchObject([{ targetProperty: 'position', amplitude: { x: 20, y: 5 } }])
  await page.getByRole('combobox', { name: 'Property' }).click()
  await page.getByRole('option', { name: 'Rotation', exact: true }).click()
  // Rotation is a single number, so the two amplitude fields give way to one.
  await expect.element(field('Amplitude')).toHaveValue('20')
  await page.getByRole('button', { name: 'Remove Oscillate' }).click()
  expect(behaviours()).toEqual([])
  // Removal is a step of its own: one undo brings the behaviour back with rotation still chosen.
  stepEditorHistory('undo')
  expect(behaviours()).toMatchObject([{ targetProperty: 'rotation', amplitude: 20 }])

  await add('Follow path')
  // Clip a is alone on the timeline, so there is no layer whose path it could follow.
  await expect.element(page.getByText('No other layer')).toBeVisible()
})

function Section() {
  // Undefined until the store holds the clip; then nothing is drawn.
  const item = useStore(ItemsStore, (state) => state.itemById.get('a'))
  return item && <BehavioursSection item={item} />
}
