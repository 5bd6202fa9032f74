/*
 * Checks that reading a stored caption look keeps what can be used and leaves out the rest, and
 * that lines and words without ids get ones built from their times and places.
 */
import { expect, it } from 'vitest'
import type { CaptionRecipe } from '../records'
import { CAPTION_FIELDS, readCaptionPresentation } from './captions'

/**
 * Every field that reading would fill with a default is written out, so the whole look is expected
 * back just as it went in.
 */
const recipe = {
  version: 1,
  id: 'mine',
  label: '',
  description: '',
  previewText: '',
  family: '',
  casing: 'source',
  punctuation: 'source',
  lineHeight: 1.2,
  grouping: { maxWordsPerPage: 8, maxLinesPerPage: 2, maxCharactersPerLine: 30, pauseBreakSeconds: 0.4 },
  wordStyles: { default: { color: '#ffffff' } },
} satisfies CaptionRecipe
const head = { recipeId: 'mine', recipeVersion: 1 }

it.each([
  [
    'a whole look',
    { recipeSnapshot: recipe, background: null },
    { recipeSnapshot: recipe, background: null },
  ],
  ['a look without its lines', { recipeSnapshot: { ...recipe, grouping: undefined } }, {}],
  [
    'styles of the wrong types',
    { wordStyles: { default: { fontFamily: 7, color: 'red' }, active: 'loud' }, stroke: 4, shadow: {} },
    { wordStyles: { default: { color: 'red' } } },
  ],
])('reads %s as far as it can be drawn', (_, stored, read) => {
  // `toEqual` takes a key that holds undefined for a missing one, so either way of leaving out a
  // field passes.
  expect(readCaptionPresentation({ ...head, ...stored })).toEqual({ ...head, ...read })
})

it('gives lines and words that were written without ids their own', () => {
  const words = ['Good', 'day'].map((text, at) => ({ text, startSeconds: at, endSeconds: at + 1 }))
  const cues = CAPTION_FIELDS.cues([{ startSeconds: 0, endSeconds: 2, text: 'Good day', words }])!
  expect(cues[0]?.words?.map(({ id }) => id)).toEqual(['0-2:0', '0-2:1'])
  // `toBe` compares identity: a second read finds every id in place and has to hand back the same
  // list, not an equal copy.
  expect(CAPTION_FIELDS.cues(cues)).toBe(cues)
})
