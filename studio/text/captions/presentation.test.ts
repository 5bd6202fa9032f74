/*
 * Checks how looks are laid over one another: a patch over a stored look, a line's own look over
 * that of its captions, and the limits of a line's values. The merges share `stored`, so they must
 * build new objects and not write into it.
 */
import { expect, it } from 'vitest'
import type { CaptionPresentation } from '@/document/records'
import {
  captionStyleChange,
  mergeCaptionPresentation,
  mergeCuePresentation,
  normalizeCuePresentation,
} from './presentation'
import { findCaptionRecipe } from './recipes'

const stored: CaptionPresentation = {
  recipeId: 'mine',
  recipeVersion: 1,
  recipeSnapshot: findCaptionRecipe('noir')!,
  position: { xPercent: 20, yPercent: 60 },
  canvasScale: 2,
  writingMode: 'vertical-rl',
  background: { color: '#000000' },
  wordStyles: { default: { color: '#ffffff', fontFamily: 'Lora' } },
}

it('lays a patch over what is stored and keeps the rest', () => {
  // The null background replaces the stored one, whereas an undefined field would keep it. Only
  // `yPercent` is given, so x stays at 20.
  const change = { ...captionStyleChange({ yPercent: 30, color: '#ff0000' }), background: null }
  expect(mergeCaptionPresentation(stored, change)).toEqual({
    ...stored,
    position: { xPercent: 20, yPercent: 30 },
    background: null,
    wordStyles: { default: { color: '#ff0000', fontFamily: 'Lora' } },
  })
  // The stored snapshot belongs to 'mine' and must not follow a change to another recipe.
  expect(mergeCaptionPresentation(stored, { recipeId: 'radiant' })).not.toHaveProperty('recipeSnapshot')
  expect(mergeCaptionPresentation(undefined, { casing: 'upper' })).toBeNull()
})

it('lays the look of a line over that of its captions', () => {
  // A line's position is not part of this merge, so nothing is laid over and the same object comes
  // back.
  expect(mergeCuePresentation(stored, { positionYPercent: 10 })).toBe(stored)
  const own = { recipeId: 'radiant', color: '#00ff00', emphasisScale: 1.5, motion: { word: 'pop' } }
  expect(mergeCuePresentation({ ...stored, motion: { caption: 'fade' } }, own)).toMatchObject({
    recipeId: 'radiant',
    motion: { caption: 'fade', word: 'pop' },
    wordStyles: {
      default: { color: '#00ff00', fontFamily: 'Lora' },
      emphasis: { fontSizeMultiplier: 1.5 },
    },
  })
})

it('keeps what can be used of a line’s own look', () => {
  const wanted = {
    positionXPercent: 120,
    canvasScale: 0,
    fontFamily: '  ',
    color: ' #fff ',
    fontSizeMultiplier: 9,
  }
  // Numbers are pulled to the nearest limit (120 to 100, 0 to 0.1, 9 to 4), while a blank family
  // and NaN are dropped.
  expect(normalizeCuePresentation({ ...wanted, canvasRotation: Number.NaN })).toEqual({
    positionXPercent: 100,
    canvasScale: 0.1,
    color: '#fff',
    fontSizeMultiplier: 4,
  })
})
