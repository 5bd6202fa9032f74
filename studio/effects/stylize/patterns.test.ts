/*
 * Checks how stored effect values are read when they are empty, unknown, too long or given as
 * pixel distances. It looks at the resolved glyphs and at single floats of the packed uniforms, so
 * no GPU is needed.
 */
import { expect, it } from 'vitest'
import type { EffectValues } from '@/document/records'
import { dither } from './dither'
import { halftone } from './halftone'
import { resolveAsciiGlyphs } from './patterns'

it.each<[charSet: string, text: string, glyphs: string | null]>([
  ['binary', '', '01'],
  ['custom', '', null],
  ['custom', '🙂'.repeat(70), '🙂'.repeat(64)],
  ['standard', 'abc', null],
  ['toString', 'abc', null],
])('draws the set %s with the text "%s" as %s', (charSet, text, glyphs) => {
  expect(resolveAsciiGlyphs(charSet, text)).toBe(glyphs)
})

it('dithers in its default pattern and palette where the stored ones are unknown', () => {
  // Every plain object inherits toString, so a lookup that ignored ownership would find a function
  // here instead of falling back.
  const packed = dither.packUniforms({ pattern: 'moire', palette: 'toString' }, 64, 36)!
  expect([packed[7], packed[11]]).toEqual([1, 1])
})

it.each<[values: EffectValues, size: number, radius: number]>([
  [{}, 0.5, 1.25],
  [{ spacing: 10, dotSize: 6 }, 0.5466, 1.2],
  [{ spacing: 200, dotSize: 500 }, 1, 2],
  [{ spacing: 10, dotSize: 6, size: 0.3, radius: 0.7 }, 0.3, 0.7],
])('reads halftone dots stored as %o', (values, size, radius) => {
  const packed = halftone.packUniforms(values, 1920, 1080)!
  // Size and radius follow two colours of four floats each.
  expect(packed[8]).toBeCloseTo(size, 3)
  expect(packed[9]).toBeCloseTo(radius, 3)
})
