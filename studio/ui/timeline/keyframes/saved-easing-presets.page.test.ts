/*
 * Runs a migration, two saves and a reload against a test workspace, to show that the file on disk
 * and the store agree.
 */
import { expect, it } from 'vitest'
import { EASING_PRESETS_PATH } from '@/storage/workspace/paths'
import { makeTestFolder, openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { readJson } from '@/storage/workspace/workspace-files'
import { loadEasingPresets, SavedEasingPresetsStore, saveNamedEasingPreset } from './saved-easing-presets'

const bezier = { x1: 0.1, y1: 0, x2: 0.2, y2: 1 }

it('keeps curves with the projects, those of earlier versions too', async () => {
  const root = await makeTestFolder()
  await openTestWorkspace(root)
  // The second entry has no type or curve, so loading drops it.
  const earlier = [{ name: 'Soft', type: 'Easing', bezier }, { name: 'Broken' }]
  localStorage.setItem('quobrix-easing-presets', JSON.stringify(earlier))
  await loadEasingPresets()
  await saveNamedEasingPreset(' Hard ', { type: 'cubic-bezier', bezier })
  // The same name again: the bezier curve gives way to the spring, which moves behind Hard.
  const again = await saveNamedEasingPreset('Soft', {
    type: 'spring',
    spring: { tension: 1, friction: 2, mass: 3 },
  })

  const { presets } = (await readJson(root, EASING_PRESETS_PATH)) as { presets: { name: string }[] }
  expect(presets.map(({ name }) => name)).toEqual(['Hard', 'Soft'])
  expect(presets[1]).toEqual(again)
  // A second load must not bring the old bezier curve back from the browser's storage.
  await loadEasingPresets()
  expect(SavedEasingPresetsStore.getState().presets).toEqual(presets)
})
