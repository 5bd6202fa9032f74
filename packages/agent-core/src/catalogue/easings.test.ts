/*
 * Checks that the easing table matches the id list and that wrong names lead to the expected
 * suggestion or to none.
 */
import { expect, it } from 'vitest'
import { EASING_DEFINITIONS, EASING_IDS, easingDefinition, suggestEasingName } from './easings'

it('defines every easing in the order of the ids', () => {
  expect(EASING_DEFINITIONS.map(({ id }) => id)).toEqual(EASING_IDS)
  expect(easingDefinition('ease-in-out-elastic')).toMatchObject({
    label: 'Elastic In Out',
    direction: 'in-out',
  })
})

// Covers exact aliases, near misses, and names too far off or too long, up to five million
// characters, which must give undefined.
it.each([
  ['none', 'linear'],
  ['power1.in', 'ease-in-quad'],
  ['Power2.InOut', 'power2.inOut'],
  ['easeIn', 'ease-in'],
  ['easeInOut', 'ease-out'],
  ['power0.in', 'power1.in'],
  ['step', 'steps'],
  ['bounce', undefined],
  ['', undefined],
  ['ease-in-out-elastic'.padEnd(29, 'x'), undefined],
  ['e'.repeat(5_000_000), undefined],
])('suggests for %.30s', (name, suggestion) => {
  expect(suggestEasingName(name)).toBe(suggestion)
})
