/*
 * Runs saved caption styles through a real workspace store: saving, loading again, renaming and
 * removing. The steps build on one another, so their order matters.
 */
import { beforeAll, expect, it } from 'vitest'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { SavedCaptionStyleStore, saveCaptionStyle } from './saved-styles'

beforeAll(() => openTestWorkspace())

it('keeps a style with its recipe under one name', async () => {
  const { load, rename, remove } = SavedCaptionStyleStore.getState()
  const presentation = { recipeId: 'clean-highlight', recipeVersion: 1 } as const
  // A blank name and an unknown recipe are each refused with false, not with an error.
  expect(await saveCaptionStyle('  ', presentation)).toBe(false)
  expect(await saveCaptionStyle('Mine', { ...presentation, recipeId: 'none' })).toBe(false)
  expect(await saveCaptionStyle(' Mine ', presentation)).toBe(true)
  // The name is trimmed, and 'mine' matches 'Mine', so this replaces the first style instead of
  // adding a second.
  expect(await saveCaptionStyle('mine', { ...presentation, casing: 'upper' })).toBe(true)

  // Emptying the state first proves that the style comes back from storage.
  SavedCaptionStyleStore.setState({ presets: [] })
  await load()
  const { presets } = SavedCaptionStyleStore.getState()
  expect(presets).toHaveLength(1)
  const [{ id, name, presentation: saved }] = presets as [(typeof presets)[number]]
  expect([name, saved.casing]).toEqual(['mine', 'upper'])
  expect(saved.recipeSnapshot).toMatchObject({ id: `saved-${id}`, label: 'mine', galleryVisible: false })
  expect(saved.recipeId).toBe(saved.recipeSnapshot!.id)

  expect(await saveCaptionStyle('Second', presentation)).toBe(true)
  // 'Second' already has this name in another case.
  expect(await rename(id, 'second')).toBe(false)
  expect(await rename(id, 'First')).toBe(true)
  await load()
  const [renamed, second] = SavedCaptionStyleStore.getState().presets
  expect([renamed!.name, renamed!.presentation.recipeSnapshot!.label]).toEqual(['First', 'First'])
  await remove(id)
  expect(SavedCaptionStyleStore.getState().presets).toEqual([second])
})
