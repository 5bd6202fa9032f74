/*
 * Checks how designs turn into layer fields on one canvas size: what the scale changes, where the
 * floor of small lines holds, and how a layer's own words are spread over the lines of a design.
 * Nothing is drawn; the expected numbers follow from the token tables.
 */
import { expect, it } from 'vitest'
import type { TextItem } from '../records'
import {
  applyTextStylePreset,
  buildTextPresetFields,
  designedTextLines,
  textStylePresets,
} from './text-style-presets'

const hd = { width: 1920, height: 1080 }

it('keeps every design apart by its id', () => {
  expect(new Set(textStylePresets.map((preset) => preset.id)).size).toBe(textStylePresets.length)
})

it('scales all sizes but the radius of a pill', () => {
  const [plain, double] = [1, 2].map((scale) => buildTextPresetFields('badge', hd, scale))
  expect([plain?.backgroundRadius, double?.backgroundRadius]).toEqual([999, 999])
  expect([plain?.letterSpacing, double?.letterSpacing]).toEqual([2, 4])
  // Both sizes are rounded on their own, 41 and 83 here, so doubling is exact only to within a px;
  // a precision of -1 allows a difference below 5.
  expect(double?.fontSize).toBeCloseTo(2 * plain!.fontSize!, -1)
  expect([plain?.textWrap, buildTextPresetFields('quote', hd).textWrap]).toEqual([undefined, 'balance'])
})

it('never draws the small lines of a small title too small', () => {
  // The title comes to 0.435 × 91.8, rounded to 40. The shares alone would give 11 and 15 px, so
  // the floors of 16 and 20 take over.
  const { fontSize, textSpans } = buildTextPresetFields('breaking-update', hd, 0.435)
  expect(fontSize).toBe(40)
  expect(textSpans?.map((span) => span.fontSize)).toEqual([16, undefined, 20])
})

it('sets the layer’s own words in a design', () => {
  const text = (fields: Partial<TextItem>) => ({ type: 'text', text: 'words', ...fields }) as TextItem
  const stacked = text({ textSpans: ['A', 'B', 'C'].map((line) => ({ text: line, color: '#010203' })) })
  const spans = applyTextStylePreset(stacked, 'lower-third', hd).textSpans
  expect(spans).toMatchObject([
    { text: 'A', fontWeight: 'bold' },
    { text: 'B', color: '#b8beb9' },
    { text: 'C', color: '#b8beb9' },
  ])
  expect(designedTextLines(stacked)).toEqual(['A', 'B', 'C'])
  expect(applyTextStylePreset(text({ text: 'A\nB' }), 'lower-third', hd).textSpans).toMatchObject([
    { text: 'A', fontWeight: 'bold' },
    { text: 'B', color: '#b8beb9' },
  ])
  // Inline spans are one running text, not lines. Joined they make a single line, which takes the
  // title's look from the layer itself and needs no spans.
  const inline = text({ spanLayout: 'inline', textSpans: [{ text: 'so ' }, { text: 'it goes' }] })
  expect(applyTextStylePreset(inline, 'lower-third', hd)).toMatchObject({
    text: 'so it goes',
    textSpans: undefined,
  })
  expect(applyTextStylePreset(inline, 'unknown', hd)).toEqual({})
})
