import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { ClipInspector } from '../inspector/clip-inspector'

let root: Root

const transition = () => TransitionsStore.getState().transitions[0]!
const choose = async (list: string, option: string) => {
  await page.getByRole('combobox', { name: list, exact: true }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
}

beforeEach(async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await page.viewport(400, 900)
  const items = [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200)]
  fillTimeline({ items })
  TransitionsStore.getState().setTransitions([{ ...makeCrossfade('a', 'b'), presentation: 'pixelate' }])
  HistoryStore.getState().clearHistory()
  SelectionStore.getState().selectTransition('a-b')
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<ClipInspector />)
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('a parameter follows its default again once it is reset', async () => {
  const reset = page.getByRole('button', { name: 'Reset Block Size' })
  await expect.element(reset).toBeDisabled()
  await userEvent.click(page.getByRole('spinbutton', { name: 'Block Size' }))
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(transition().properties).toEqual({ maxBlockSize: 49 })
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  await reset.click()
  expect(transition().properties).toEqual({})
})

test('another look and another curve are chosen from lists that hold only what fits', async () => {
  await choose('Presets', 'Iris open')
  expect(transition()).toMatchObject({ id: 'a-b', presetId: 'transition:iris-open' })
  stepEditorHistory('undo')
  expect(transition().presentation).toBe('pixelate')
  await choose('Pace', 'Cubic, In and out')
  expect(transition().easing).toEqual({ type: 'ease-in-out-cubic' })
  await page.getByRole('combobox', { name: 'Pace' }).click()
  await expect.element(page.getByRole('option', { name: 'Sine, In', exact: true })).toBeVisible()
  expect(page.getByRole('option', { name: 'Back, Out' }).query()).toBeNull()
})
