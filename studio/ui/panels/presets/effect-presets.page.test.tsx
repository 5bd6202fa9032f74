/*
 * Drives effect presets in a browser page through the buttons and menus of two panels: saving from
 * a clip, applying to another, undoing, renaming and deleting. Two more tests cover a preset whose
 * shader is not there and the reading of damaged data. The stores are shared, so the setup opens a
 * workspace and fills the timeline anew before each test.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useStore } from '@/base/use-store'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import '@/ui/kit/theme.css'
import { ClipEffects } from '../inspector/clip-effects'
import { LibraryPanel } from '../library/library-panel'
import { EffectPresetStore, readEffectPresets, saveEffectPreset } from './effect-preset-store'

/**
 * Leaves `enabled` out unless it is false, which is the shape that `saveEffectPreset` writes.
 */
const effect = (id: string, gpuEffectType: string, amount: number, enabled?: boolean) => ({
  id,
  ...(enabled === false && { enabled }),
  effect: { type: 'gpu-effect' as const, gpuEffectType, params: { amount } },
})
/**
 * One effect is on and one is off, so a lost `enabled: false` would make the comparison fail.
 */
const OWN = [effect('one', 'gpu-saturation', 0.4), effect('two', 'gpu-contrast', 1.5, false)]

let root: Root

const button = (name: string) => page.getByRole('button', { name, exact: true })
const effectsOf = (id: string) => ItemsStore.getState().itemById.get(id)?.effects ?? []

/**
 * Puts the two ends of the flow side by side: the clip's effects, where a preset is saved, and the
 * library, where it is applied.
 */
function Editor() {
  const clip = useStore(ItemsStore, ({ itemById }) => itemById.get('first')!)
  return (
    <div className="quobrix-side-panel" style={{ width: 284, height: 500 }}>
      <ClipEffects items={[clip]} />
      <LibraryPanel page="effects" />
    </div>
  )
}

// The order matters: texts are loaded before rendering because buttons are found by their English
// names, and the workspace is open before the preset store loads.
beforeEach(async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openTestWorkspace()
  await EffectPresetStore.getState().load()
  registerBuiltInEffects()
  // Only `first` has effects, so whatever `second` carries later came from the preset.
  fillTimeline({
    items: [makeClip('first', 'V1', 0, 100, { effects: OWN }), makeClip('second', 'V1', 100, 200)],
  })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<Editor />)
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('the effects of a clip are kept under a name and put onto the next clip in one step', async () => {
  await userEvent.click(button('Save as preset'))
  await userEvent.fill(page.getByRole('textbox', { name: 'Name of the preset' }), 'Harbour')
  await userEvent.click(button('Save'))
  await expect.element(button('Harbour')).toBeVisible()

  SelectionStore.getState().selectItems(['second'])
  await userEvent.click(button('Harbour'))
  // Ids are left out of the comparison, since applied effects need not keep those of the
  // originals.
  expect(effectsOf('second').map(({ id: _id, ...entry }) => entry)).toEqual(
    OWN.map(({ id: _id, ...entry }) => entry),
  )
  // A single undo has to take away both effects, which shows that applying them was one step.
  stepEditorHistory('undo')
  expect(effectsOf('second')).toEqual([])

  // Differs from `Harbour` in case and by a trailing space, yet counts as the same name.
  expect(await saveEffectPreset('harbour ', OWN)).toBe(false)
  await userEvent.click(button('Harbour'), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name: 'Rename' }))
  // No field is clicked first, so renaming has to move the focus to the name and let typing
  // replace it.
  await userEvent.keyboard('Pier{Enter}')
  await expect.element(button('Pier')).toBeVisible()
  await userEvent.click(button('Pier'), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name: 'Delete' }))
  await expect.poll(() => EffectPresetStore.getState().presets).toEqual([])
})

test('a preset with a shader that the project lacks says so', async () => {
  await saveEffectPreset('Foreign', [effect('x', 'custom:elsewhere', 1)])
  await expect.element(button('Foreign')).toHaveAttribute('aria-disabled', 'true')
  await expect
    .element(button('Foreign'))
    .toHaveAttribute('data-tooltip', 'This preset uses a shader of another project.')
})

// The last row mixes faults: null is skipped, the effect 1 is dropped and the text date becomes 0,
// but the preset survives with its one valid effect.
test.each([
  ['no list', { presets: 'none' }, []],
  ['only broken effects', { presets: [{ id: 'a', name: 'A', effects: [{ id: 'x' }] }] }, []],
  [
    'a date as text',
    { presets: [null, { id: 'a', name: 'A', effects: [OWN[0], 1], createdAt: 'now' }] },
    [{ id: 'a', name: 'A', effects: [OWN[0]], createdAt: 0 }],
  ],
])('a file with %s is read as far as it goes', (_, stored, presets) => {
  expect(readEffectPresets(stored)).toEqual(presets)
})
