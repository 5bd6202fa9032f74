/*
 * Renders every kind of effect at both ends of the intensity range and checks peak level, silent
 * last sample, repeatability and the influence of the seed. A second test keeps the ids of the
 * library unique.
 */
import { SFX_KIND_IDS } from '@quobrix/agent-core/catalogue/audio-effects'
import { expect, it } from 'vitest'
import { decibelsToGain } from '../gains'
import { largestDifference, largestMagnitude } from '../signals-fixture'
import { renderSoundEffect } from './sound-effects'
import { soundLibraryCatalogue } from './sound-library'

it.each(SFX_KIND_IDS)('makes the same %s again, as loud as it is intense, and ends it in silence', (kind) => {
  const loud = renderSoundEffect({ kind, intensity: 1 }).channels
  const peak = Math.max(...loud.map(largestMagnitude))
  expect(peak).toBeCloseTo(decibelsToGain(-1), 5)
  expect(loud.every((samples) => Math.abs(samples.at(-1)!) === 0)).toBe(true)
  const again = renderSoundEffect({ kind, intensity: 1 }).channels
  expect(largestDifference(loud[0]!, again[0]!)).toBe(0)
  // The renders above use the default seed 1, so a recipe that ignores its random source fails
  // here.
  const other = renderSoundEffect({ kind, intensity: 1, seed: 2 }).channels
  expect(largestDifference(loud[0]!, other[0]!)).toBeGreaterThan(0.01)
  const soft = renderSoundEffect({ kind, intensity: 0 }).channels
  expect(Math.max(...soft.map(largestMagnitude))).toBeCloseTo(decibelsToGain(-6), 5)
})

it('has every sound of the library once', () => {
  // A set drops repeated ids, so its size falls below the length of the list.
  expect(new Set(soundLibraryCatalogue.map(({ id }) => id)).size).toBe(soundLibraryCatalogue.length)
})
