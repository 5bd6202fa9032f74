/*
 * Checks where a scene is cut into depth slabs, listed from the farthest to the nearest. Each case
 * gives surfaces and a greatest number of slabs and compares side and ends.
 */
import { expect, it } from 'vitest'
import { type DepthRange, depthSlabs } from './depth-slabs'

const dof = {
  zoom: 1000,
  focusDistance: 1000,
  aperture: 40,
  blurLevel: 100,
  fringe: 0,
  highlightGain: 0,
  highlightThreshold: 100,
  highlightSaturation: 0,
  iris: { shape: 'round', rotation: 0, roundness: 0, aspectRatio: 1 },
}
const flat = (distance: number): DepthRange => ({ nearest: distance, farthest: distance })
const slabsOf = (surfaces: DepthRange[], most = 4) =>
  depthSlabs(surfaces, dof, most).map(({ nearest, farthest, side }) => [side, nearest, farthest])

// Cuts lie halfway between neighbours: 3000 and 1000 give 2000, 1000 and 500 give 750. A surface
// across the focus is split at 999.9, just before 1000, so a layer at the focus itself stays whole
// on the far side.
it.each<[string, DepthRange[], number, unknown[]]>([
  [
    'between layers that are blurred apart',
    [flat(1000), flat(3000), flat(500)],
    4,
    [
      ['far', 2000, Infinity],
      ['far', 750, 2000],
      ['near', 0, 750],
    ],
  ],
  ['not between layers of the same blur', [flat(2000), flat(2040)], 4, [['far', 0, Infinity]]],
  [
    'at the focus, through what crosses it',
    [{ nearest: 500, farthest: 3000 }, flat(2000)],
    4,
    [
      ['far', 999.9, Infinity],
      ['near', 0, 999.9],
    ],
  ],
  [
    'where the blur differs most, when there are too many',
    [flat(1000), flat(1200), flat(4000)],
    2,
    [
      ['far', 2600, Infinity],
      ['far', 0, 2600],
    ],
  ],
  ['not behind the camera', [flat(-200), flat(1000)], 4, [['far', 0, Infinity]]],
])('cuts a scene %s', (_, surfaces, most, slabs) => {
  expect(slabsOf(surfaces, most)).toEqual(slabs)
})

it('sets the sky apart', () => {
  // No midpoint exists towards infinity, so the cut lies 1 percent behind the nearer surface: 1000
  // gives 1010.
  expect(slabsOf([flat(1000), flat(Infinity)])).toEqual([
    ['far', 1010, Infinity],
    ['far', 0, 1010],
  ])
})
