import { beforeAll, expect, it } from 'vitest'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { SavedCaptionStyleStore } from './saved-styles'

beforeAll(() => openTestWorkspace())

it('keeps a style with its recipe under one name', async () => {
  const { savePreset, loadPresets } = SavedCaptionStyleStore.getState()
  const presentation = { recipeId: 'clean-highlight', recipeVersion: 1 } as const
  expect(await savePreset('  ', presentation)).toBe(false)
  expect(await savePreset('Mine', { ...presentation, recipeId: 'none' })).toBe(false)
  expect(await savePreset(' Mine ', presentation)).toBe(true)
  expect(await savePreset('mine', { ...presentation, casing: 'upper' })).toBe(true)

  SavedCaptionStyleStore.setState({ presets: [] })
  await loadPresets()
  const { presets } = SavedCaptionStyleStore.getState()
  expect(presets).toHaveLength(1)
  const [{ id, name, presentation: saved }] = presets as [(typeof presets)[number]]
  expect([name, saved.casing]).toEqual(['mine', 'upper'])
  expect(saved.recipeSnapshot).toMatchObject({ id: `saved-${id}`, label: 'mine', galleryVisible: false })
  expect(saved.recipeId).toBe(saved.recipeSnapshot!.id)
})
