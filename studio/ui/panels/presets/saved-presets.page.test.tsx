/*
 * Drives the save dialog in a browser and follows a preset from there into the store and the
 * workspace file. The setup writes a file that already has a foreign entry, puts one clip with two
 * opacity keyframes on the timeline and mounts the dialog. The test then saves, renames, removes
 * and reloads, and at the end compares the file itself with what the store lists.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { listSavedPresets } from '@/animation/presets/saved-presets'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { savedPresetFile } from '@/storage/workspace/workspace-lists'
import '@/ui/kit/theme.css'
import { requestPresetSave, SaveAnimationPresetDialog } from './save-animation-preset-dialog'
import { SavedPresetStore } from './saved-preset-store'

/**
 * It never shows up among the motion presets, yet the file must still hold it after all the
 * changes below.
 */
const OF_A_NEWER_STUDIO = { id: 'later', name: 'Later', entry: { capture: 'other' } }

let root: Root

const saveAs = async (name: string) => {
  requestPresetSave({ itemId: 'a' })
  await userEvent.fill(page.getByRole('textbox', { name: 'Name of the preset' }), name)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
}

beforeEach(async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openTestWorkspace()
  await savedPresetFile.write({ version: 2, presets: [OF_A_NEWER_STUDIO] })
  // The ids come from the frames, so the two keys are `k0` and `k10`.
  const key = (frame: number, value: number) => ({ id: `k${frame}`, frame, value, easing: 'linear' as const })
  fillTimeline({
    items: [makeClip('a', 'V1', 0, 100)],
    keyframes: [{ itemId: 'a', properties: [{ property: 'opacity', keyframes: [key(0, 0), key(10, 1)] }] }],
  })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<SaveAnimationPresetDialog />)
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('the animation of a clip is kept under a name of its own, beside what others wrote', async () => {
  requestPresetSave({ itemId: 'a' })
  await expect.element(page.getByText('✓ 2 keyframes')).toBeVisible()
  await saveAs('Soft start')
  // Opacity rises from 0 at frame 0 to 1 at frame 10, and this is filed under the slot `in`.
  await expect.poll(() => listSavedPresets('motion')).toMatchObject([{ name: 'Soft start', slot: 'in' }])
  // Differs from the first name only in case and a trailing space, so it counts as taken and the
  // dialog stays open.
  await saveAs('soft START ')
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await saveAs('Second')
  await expect.poll(() => listSavedPresets('motion').length).toBe(2)

  const { rename, remove, load } = SavedPresetStore.getState()
  const [first, second] = listSavedPresets('motion')
  // Renaming keeps the same rule as saving: a name in use is refused and the preset keeps its old
  // one.
  expect(await rename(second!.id, 'Soft start')).toBe(false)
  expect(await rename(second!.id, 'Third')).toBe(true)
  await remove(first!.id)
  // Loading again makes the next check cover what was stored, not just what was in memory.
  await load()
  expect(listSavedPresets('motion')).toMatchObject([{ id: second!.id, name: 'Third' }])
  expect(await savedPresetFile.load()).toMatchObject({
    version: 2,
    presets: [{ name: 'Third' }, OF_A_NEWER_STUDIO],
  })
})
