/*
 * Checks how absolute keys become the tracks of a motion layer, relative to the values of a
 * resting layer.
 */
import { expect, it } from 'vitest'
import { buildMotionLayer } from './motion-layers'

it('makes keys into what they add to a layer at rest', () => {
  const key = (property: string, frame: number, value: number) =>
    ({ property, frame, value, easing: 'linear' }) as const
  const { tracks } = buildMotionLayer({
    ...{ name: 'Rise', source: 'built-in-preset', sourcePresetId: 'rise' },
    payloads: [
      key('x', 10, 30),
      key('width', 0, 50),
      key('x', 0, 10),
      key('height', 0, 9),
      key('blur', 0, 1),
    ],
    anchor: { x: 10, width: 100, height: 0 },
  })
  // With x resting at 10, 30 becomes 20; width 50 of 100 becomes 0.5. A resting height of 0 yields
  // the neutral 1, keys come out by frame, and `blur` gets no track.
  expect(
    tracks.map(({ property, blend, keyframes }) => [
      property,
      blend,
      ...keyframes.map(({ frame, value }) => [frame, value]),
    ]),
  ).toEqual([
    ['x', 'add', [0, 0], [10, 20]],
    ['width', 'multiply', [0, 0.5]],
    ['height', 'multiply', [0, 1]],
  ])
})
