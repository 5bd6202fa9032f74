/*
 * Walks in a real browser page through the life of a composition control: a text layer is made
 * inside a new composition, offered as a control in the canvas panel, and then set from the
 * inspector of the clip that plays the composition. Both panels are mounted side by side because
 * the two halves of the path lie in different ones, joined only by the document stores.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { CompositionsStore } from '@/document/core/compositions-store'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { addComposition, addLayer } from '@/ui/shell/editor/add-layer'
import { ClipInspector } from '../inspector/clip-inspector'
import { CanvasPanel } from './canvas-panel'

let root: Root

beforeEach(async () => {
  // Texts have to be loaded before anything renders, since the test finds its buttons and fields
  // by their English names.
  await startTranslation()
  await loadEditorTexts()
  await page.viewport(700, 900)
  const metadata = { width: 1920, height: 1080, fps: 30 }
  CurrentProjectStore.setState({ currentProject: { id: 'film', name: 'Film', metadata } as Project })
  // Occupies V1 for 300 frames, which later explains both the length and the track of the
  // composition's clip.
  fillTimeline({ items: [makeClip('below', 'V1', 0, 300)] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <div style={{ display: 'flex', width: 600, height: 900 }}>
      <CanvasPanel />
      <ClipInspector />
    </div>,
  )
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('a text of a new composition becomes a setting of the clip that plays it', async () => {
  addComposition()
  // The new composition is open at once, so the items in the store are now its own, and it has
  // none.
  expect(ItemsStore.getState().items).toEqual([])
  addLayer({ itemType: 'text', label: 'Name' })
  await userEvent.click(page.getByRole('button', { name: 'Add a control' }))
  await userEvent.click(page.getByRole('menuitem', { name: 'Name · Text', exact: true }))
  await expect.element(page.getByRole('textbox', { name: 'Rename Name · Text' })).toBeVisible()

  // Back to the main timeline, where the clip that plays the composition can be found and
  // selected.
  CompositionNavigationStore.getState().leaveTo(0)
  const clip = () => ItemsStore.getState().items.find(({ type }) => type === 'composition')!
  expect(clip()).toMatchObject({ from: 0, durationInFrames: 300 })
  expect(clip().trackId).not.toBe('V1')
  SelectionStore.getState().selectItems([clip().id])
  await userEvent.fill(page.getByRole('textbox', { name: 'Name · Text', exact: true }), 'Ada')
  // Control and Enter commit the text.
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  const [control] = CompositionsStore.getState().compositions[0]!.compositionControls!.controls
  // The value is kept on the clip under the control's id, so the name can change without losing
  // it.
  expect(clip().compositionControlOverrides).toEqual({ [control!.id]: 'Ada' })
  stepEditorHistory('undo')
  // The whole property goes, rather than staying behind as an empty object.
  expect(clip()).not.toHaveProperty('compositionControlOverrides')
})
