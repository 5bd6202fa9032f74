/*
 * Drives the transition dialog in a real browser, from opening it through its store to the
 * transitions it leaves on the timeline, and checks that stored presets which cannot be read are
 * dropped. Before each test the texts, the workspace and the presets are loaded, then four
 * adjoining clips with one existing transition are laid out and the dialog is mounted. The long
 * test goes on from its own results: the preset saved in its first half is used in the second.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import '@/ui/kit/theme.css'
import { readTransitionPresets, TransitionPresetStore } from '../presets/transition-preset-store'
import { TransitionDialog } from './transition-dialog'
import { TransitionDialogStore } from './transition-dialog-store'

let root: Root

/**
 * A function, so each check reads the store as it is then.
 */
const transitions = () => TransitionsStore.getState().transitions
const dialog = page.getByRole('dialog', { name: 'Transition' })
const choose = async (list: string, option: string) => {
  await page.getByRole('combobox', { name: list, exact: true }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
}

beforeEach(async () => {
  // Set before the translation starts, because the tests find elements by their English texts.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openTestWorkspace()
  await TransitionPresetStore.getState().load()
  await page.viewport(900, 900)
  // Each clip shows source frames 60 to 160 of 400, which leaves 60 unused frames before it and
  // 240 after it for a transition to draw on.
  const clip = (id: string, from: number) =>
    makeClip(id, 'V1', from, from + 100, { sourceStart: 60, sourceEnd: 160, sourceDuration: 400 })
  fillTimeline({ items: [clip('a', 0), clip('b', 100), clip('c', 200), clip('d', 300)] })
  // The cut from b to c starts out with a look and a setting that the first test must replace and
  // then get back by undo.
  TransitionsStore.getState().setTransitions([
    { ...makeCrossfade('b', 'c'), presentation: 'pixelate', properties: { maxBlockSize: 80 } },
  ])
  // Cleared last, so that laying out the timeline is not a step that undo could reach.
  HistoryStore.getState().clearHistory()
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<TransitionDialog />)
})
// The dialog store outlives the root, so it has to be closed or the next test would start with an
// open dialog.
afterEach(() => {
  TransitionDialogStore.getState().close()
  root.unmount()
  document.body.replaceChildren()
})

test('several clips get a transition with settings of its own, which stays as a preset', async () => {
  // Three adjoining clips have two cuts between them, a to b and b to c.
  TransitionDialogStore.getState().open(['a', 'b', 'c'])
  await expect.element(dialog).toHaveTextContent('One transition for 2 cuts.')
  await choose('Presets', 'Iris open')
  const length = page.getByRole('spinbutton', { name: 'Duration' })
  await userEvent.fill(length, '0.5')
  // Escape in the field takes back the typed length only; the dialog has to stay open.
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).toBeVisible()
  await expect.element(length).not.toHaveValue('0.5 s')
  await userEvent.fill(length, '0.5')
  await userEvent.keyboard('{Enter}')
  await userEvent.click(page.getByRole('button', { name: 'Save as preset' }))
  await userEvent.fill(page.getByRole('textbox', { name: 'Name of the preset' }), 'Porthole')
  await userEvent.click(page.getByRole('button', { name: 'Save', exact: true }))
  await userEvent.click(page.getByRole('button', { name: 'Apply' }))
  await expect.element(dialog).not.toBeInTheDocument()
  expect(
    transitions()
      .map(({ leftClipId }) => leftClipId)
      .toSorted(),
  ).toEqual(['a', 'b'])
  // Half a second at 30 fps is 15 frames, on the new transition and on the replaced one alike, and
  // nothing of the pixelate settings may be left over.
  for (const transition of transitions()) {
    expect(transition).toMatchObject({ durationInFrames: 15, presentation: 'iris' })
    expect(transition.properties).not.toHaveProperty('maxBlockSize')
  }
  // A single undo must remove one transition and restore the other, so applying to several cuts is
  // one step in the history.
  stepEditorHistory('undo')
  expect(transitions()).toMatchObject([
    { id: 'b-c', presentation: 'pixelate', properties: { maxBlockSize: 80 } },
  ])

  // The preset is still offered after the undo. The new transition comes second, behind the
  // restored one between b and c.
  TransitionDialogStore.getState().open(['c', 'd'])
  await choose('Presets', 'Porthole')
  await userEvent.click(page.getByRole('button', { name: 'Apply' }))
  expect(transitions()[1]).toMatchObject({
    leftClipId: 'c',
    presentation: 'iris',
    durationInFrames: 15,
    presetName: 'Porthole',
  })
})

// Each case breaks the stored data at another level: the list itself, the look of an entry, and
// its missing seconds. Reading must give an empty list and not throw.
test.each([
  ['no list', { presets: 7 }],
  ['an unknown look', { presets: [{ id: 'a', name: 'A', seconds: 1, look: { presentation: 'gone' } }] }],
  ['no length', { presets: [{ id: 'a', name: 'A', look: { presentation: 'fade' } }] }],
])('a file with %s gives no preset', (_, stored) => {
  expect(readTransitionPresets(stored)).toEqual([])
})
