/*
 * Checks how text is cut into units, how units are ranked and when each one starts to move. The
 * steps are tried one by one on tiny inputs whose numbers can be worked out by hand. `stagger`
 * supplies a whole selector, so a timing case names only the fields it changes.
 */
import { expect, it } from 'vitest'
import type { UnitOrder } from '@/document/records'
import { type StaggerSelector, staggerTiming, textUnits, unitRanks } from './text-units'

// In the first case « waits for Hello and takes its unit 0, while the space gets null. A dash
// alone on its line becomes a unit of its own.
it.each([
  ['words', ['«Hello», world!'], [[0, 0, 0, 0, 0, 0, 0, 0, null, 1, 1, 1, 1, 1, 1]], 2],
  ['words', ['a', '—', 'b'], [[0], [1], [2]], 3],
  ['characters', ['a b', 'c'], [[0, 1, 2], [3]], 4],
  ['characters-excluding-spaces', ['a b', 'c'], [[0, null, 1], [2]], 3],
  ['lines', ['a b', ''], [[0, 0, 0], []], 2],
] as const)('counts %s on from line to line', (basedOn, lines, unitOf, unitCount) => {
  expect(textUnits(lines, basedOn)).toEqual({ unitOf, unitCount })
})

it.each<[UnitOrder, number[]]>([
  ['forward', [0, 1, 2, 3, 4]],
  ['backward', [4, 3, 2, 1, 0]],
  ['center', [2, 1, 0, 1, 2]],
  ['edges', [0, 1, 2, 1, 0]],
])('ranks the units %s', (order, ranks) => {
  expect(unitRanks(order, 5)).toEqual(ranks)
})

it('shuffles the same way for the same seed, whoever changed the last answer', () => {
  const first = unitRanks('random', 8, 3)
  const copy = [...first]
  // Reversing the returned array must not reach the remembered shuffle.
  first.reverse()
  expect(unitRanks('random', 8, 3)).toEqual(copy)
  expect([...copy].sort()).toEqual([0, 1, 2, 3, 4, 5, 6, 7])
  expect(unitRanks('random', 8, 4)).not.toEqual(copy)
})

const stagger = (fields: Partial<StaggerSelector>): StaggerSelector => ({
  id: 'stagger',
  type: 'stagger',
  mode: 'add',
  basedOn: 'characters',
  delayFrames: 10,
  durationFrames: 20,
  startFrame: 5,
  easing: 'linear',
  order: 'forward',
  direction: 'in',
  ...fields,
})

// Three characters need 20 + 2 × 10 = 40 frames. A share of 0.2 leaves 20 of the 100, so delays
// and duration are halved.
it.each([
  ['from the start of the clip', {}, [5, 15, 25], 20],
  ['back from its end', { anchor: 'end' as const }, [55, 65, 75], 20],
  ['within a share of it', { fitWithin: 0.2, startFrame: 0 }, [0, 5, 10], 10],
])('walks through the units %s', (_name, fields, starts, duration) => {
  expect(staggerTiming(stagger(fields), ['abc'], 100)).toEqual({ starts, duration })
})
