/*
 * Checks that the built-in looks are consistent and that a presentation changes its recipe only
 * within the rules. Most cases go through `resolveCaptionRecipe`, which picks a recipe by id, then
 * applies grouping, casing, punctuation and word styles. The looks named here are real ones, so a
 * change to their letters, fonts or grouping can break an expected value.
 */
import { expect, it } from 'vitest'
import type { CaptionPresentation, CaptionRecipe } from '@/document/records'
import { FONT_FAMILIES } from '../fonts/font-families'
import { captionGalleryRecipes, captionRecipes, findCaptionRecipe, resolveCaptionRecipe } from './recipes'

/**
 * Fields are spread last, so a case may also replace the 'radiant' id.
 */
const presentation = (fields: Partial<CaptionPresentation>): CaptionPresentation => ({
  recipeId: 'radiant',
  recipeVersion: 1,
  ...fields,
})

it('offers looks under ids of their own, set in families that the product has', () => {
  const families = new Set(FONT_FAMILIES.map(([family]) => family))
  const used = captionRecipes.flatMap((recipe) => Object.values(recipe.wordStyles))
  // Styles that name no family are passed over, as they set no font of their own.
  expect(used.map((style) => style.fontFamily).filter((family) => family && !families.has(family))).toEqual(
    [],
  )
  // Recipes are looked up through a map by id, where a second one with the same id would hide the
  // first.
  expect(new Set(captionRecipes.map(({ id }) => id)).size).toBe(captionRecipes.length)
  expect(captionGalleryRecipes('bold').every(({ family }) => family === 'bold')).toBe(true)
})

// Word, line and character counts are clamped and then rounded, so 2.6 gives 3; the pause is
// clamped but keeps its fraction. The text '1' is no number, so the recipe's own 0.2 stands.
it.each([
  [{ maxWordsPerPage: 30 }, { maxWordsPerPage: 24 }],
  [{ maxWordsPerPage: 2.6 }, { maxWordsPerPage: 3 }],
  [{ maxLinesPerPage: 0 }, { maxLinesPerPage: 1 }],
  [{ maxCharactersPerLine: 200 }, { maxCharactersPerLine: 120 }],
  [{ pauseBreakSeconds: 0.001 }, { pauseBreakSeconds: 0.02 }],
  [{ pauseBreakSeconds: '1' as unknown as number }, { pauseBreakSeconds: 0.2 }],
])('holds a grouping of %j within its limits', (grouping, expected) => {
  expect(resolveCaptionRecipe(presentation({ grouping }))?.grouping).toMatchObject(expected)
})

it('lets a presentation change letters and marks, but not back to the source', () => {
  // 'source' is not taken as a wish, so what 'radiant' sets stays in force.
  const resolved = resolveCaptionRecipe(presentation({ casing: 'source', punctuation: 'source' }))
  expect(resolved).toMatchObject({ casing: 'upper', punctuation: 'hide' })
  expect(resolveCaptionRecipe(presentation({ casing: 'lower' }))?.casing).toBe('lower')
})

it('takes a look of its own only under the id that is asked for', () => {
  const own: CaptionRecipe = { ...findCaptionRecipe('noir')!, id: 'mine', label: 'Mine' }
  expect(resolveCaptionRecipe(presentation({ recipeId: 'mine', recipeSnapshot: own }))?.label).toBe('Mine')
  // The snapshot's id is 'mine' but 'radiant' is asked for, so the built-in look wins.
  expect(resolveCaptionRecipe(presentation({ recipeSnapshot: own }))?.label).toBe('Radiant')
  expect(resolveCaptionRecipe(presentation({ recipeId: 'unknown' }))).toBeNull()
})

it('shows a chosen colour where the look has a gradient', () => {
  const wordStyles = { emphasis: { color: '#ff0000' }, activeAccent: { underline: true } }
  const styles = resolveCaptionRecipe(presentation({ recipeId: 'dynamic-lime', wordStyles }))!.wordStyles
  expect(styles.emphasis).toMatchObject({ color: '#ff0000', fontFamily: 'Anton' })
  // A colour that is chosen has to remove the gradient as well, not just stand beside it.
  expect(styles.emphasis).not.toHaveProperty('fill')
  expect(styles.activeAccent).toEqual({ underline: true })
})
