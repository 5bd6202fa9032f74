/*
 * Drives the clip inspector and the timeline together in a browser page and checks how edits to
 * transitions reach the document. The setup refills the shared stores, empties the undo history,
 * selects one transition and mounts both panels on one root. The tests then act through roles and
 * visible names, and read the outcome from the stores rather than from the page. Because the
 * stores outlive a test, the setup has to put their contents back before the next one.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { TimelinePanel } from '@/ui/timeline/timeline-panel'
import { ClipInspector } from '../inspector/clip-inspector'

let root: Root

/**
 * Read anew at each call, so that an assertion sees the state after the latest edit or undo. Index
 * 0 is a-b, the transition that the setup selects.
 */
const transition = () => TransitionsStore.getState().transitions[0]!
/**
 * The exact names keep an option whose name merely contains the wanted text from matching as well.
 */
const choose = async (list: string, option: string) => {
  await page.getByRole('combobox', { name: list, exact: true }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
}

beforeEach(async () => {
  // The language must be stored before the translation starts, because the tests find controls by
  // their English names.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await page.viewport(1000, 900)
  const clip = (id: string, from: number, end: number) => makeClip(id, 'V1', from, end, { type: 'image' })
  // The last clip is only 25 frames long, which later leaves no room for a transition of 30 frames
  // between c and d.
  const items = [clip('a', 0, 100), clip('b', 100, 200), clip('c', 200, 300), clip('d', 300, 325)]
  fillTimeline({ items })
  TransitionsStore.getState().setTransitions([
    { ...makeCrossfade('a', 'b'), presentation: 'pixelate' },
    makeCrossfade('b', 'c'),
    makeCrossfade('c', 'd', 20),
  ])
  // Cleared after the fixtures are in place, so that the undo stack counts only what a test does.
  HistoryStore.getState().clearHistory()
  SelectionStore.getState().selectTransition('a-b')
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <>
      <div style={{ height: 600 }}>
        <ClipInspector />
      </div>
      <div style={{ height: 300 }}>
        <TimelinePanel />
      </div>
    </>,
  )
})
afterEach(() => {
  // Unmounted before the body is emptied, so that React takes down its tree while its nodes are
  // still in the page.
  root.unmount()
  document.body.replaceChildren()
})

test('a parameter follows its default again once it is reset', async () => {
  const reset = page.getByRole('button', { name: 'Reset Block Size' })
  await expect.element(reset).toBeDisabled()
  await userEvent.click(page.getByRole('spinbutton', { name: 'Block Size' }))
  await userEvent.keyboard('{ArrowUp}{Enter}')
  // One step up stores 49 under the parameter's own key, and the live change and the commit
  // together make a single undo entry.
  expect(transition().properties).toEqual({ maxBlockSize: 49 })
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  await reset.click()
  // The key is gone instead of holding the default value, which is what lets the parameter follow
  // its default.
  expect(transition().properties).toEqual({})
})

test('another look and another curve are chosen from lists that hold only what fits', async () => {
  await choose('Presets', 'Iris open')
  expect(transition()).toMatchObject({ id: 'a-b', presetId: 'transition:iris-open' })
  // The undo brings pixelate back, so the curves below are those offered for that look.
  stepEditorHistory('undo')
  expect(transition().presentation).toBe('pixelate')
  await choose('Pace', 'Cubic, In and out')
  expect(transition().easing).toEqual({ type: 'ease-in-out-cubic' })
  await page.getByRole('combobox', { name: 'Pace' }).click()
  // Waiting for an option that must be there proves the list is open. Without it the check for a
  // missing option would also pass on a closed list.
  await expect.element(page.getByRole('option', { name: 'Sine, In', exact: true })).toBeVisible()
  expect(page.getByRole('option', { name: 'Back, Out' }).query()).toBeNull()
})

test('several that are selected on the timeline change together, and go together', async () => {
  const box = (id: string) =>
    page.elementLocator(document.querySelector(`[data-transition-id="${id}"] span`)!)
  const all = () => TransitionsStore.getState().transitions
  const lengths = () => all().map(({ durationInFrames }) => durationInFrames)
  const length = page.getByRole('spinbutton', { name: 'Duration' })
  const told: Notice[] = []
  installNoticePresenter((notice) => told.push(notice))
  // The query behind the boxes does not wait, so the three transitions must be drawn before the
  // first click.
  await expect.poll(() => document.querySelectorAll('[data-transition-id]').length).toBe(3)
  await box('a-b').click()
  // No Enter follows. The click on the next transition ends the edit, and the value must still
  // land on a-b alone: 0.5 s at 30 frames per second is 15 frames, while b-c keeps 10.
  await userEvent.fill(length, '0.5')
  await box('b-c').click({ modifiers: ['Shift'] })
  await box('c-d').click({ modifiers: ['Control'] })
  expect(lengths()).toEqual([15, 10, 20])
  await expect.element(page.getByRole('heading', { name: '3 transitions selected' })).toBeVisible()
  await expect.element(length).toHaveAttribute('placeholder', 'Mixed')

  await userEvent.fill(length, '1')
  await userEvent.keyboard('{Enter}')
  // One second is 30 frames. The transition into the short clip keeps its 20, and the refusal is
  // told once, not once for each transition.
  expect(lengths()).toEqual([30, 30, 20])
  expect(told).toHaveLength(1)
  await choose('Presets', 'Iris open')
  expect(new Set(all().map(({ presentation }) => presentation))).toEqual(new Set(['iris']))
  // A single undo takes the look back from all three, so the joint change is one history entry.
  stepEditorHistory('undo')
  expect(all().map(({ presentation }) => presentation)).toEqual(['pixelate', 'fade', 'fade'])

  // Shift on a transition that is already selected takes it out of the selection, so the deletion
  // spares c-d.
  await box('c-d').click({ modifiers: ['Shift'] })
  await page.getByRole('button', { name: 'Delete' }).click()
  expect(all().map(({ id }) => id)).toEqual(['c-d'])
})
