/*
 * Pins down how stored features of a timeline are repaired on loading: what is clamped, what is
 * dropped, what gets a default and what makes the whole value undefined. Simple cases sit in
 * tables of input and expected result. Recipes, nested shapes, model sources, layer states and
 * lens blur have tests of their own, some of which go through `normalizeItem` to cover the path
 * that a whole item takes.
 */
import { expect, it } from 'vitest'
import { makeClip } from '../core/timeline-fixture'
import { normalizeLayerStates } from '../records/groups'
import { normalizeCamera, normalizeExtrusion } from '../records/scene-3d'
import { normalizeShapeDefinition } from '../records/shapes'
import {
  depthOfFieldSettings,
  normalizeDepthOfField,
  normalizeGroupStyle,
  normalizeLight,
  normalizeOcclusion,
} from './feature-fields'
import { normalizeItem } from './normalize-timeline'

// The normalizers run while this table is built, before the first case starts, so one that throws
// stops the file from loading instead of failing its own row.
it.each<[string, unknown, unknown]>([
  ['an extrusion without a depth', normalizeExtrusion({ bevelDepth: 4 }), undefined],
  [
    'an extrusion beyond its limits',
    normalizeExtrusion({ depth: 1e9, bevelSegments: 12.6, sideColor: 'red', bevelStyle: 'round' }),
    { depth: 20_000, bevelSegments: 8 },
  ],
  [
    'a camera of nothing',
    normalizeCamera({}),
    { kind: 'two-node', filmSize: 36, measureFilmSize: 'horizontal' },
  ],
  [
    'a camera with impossible glass',
    normalizeCamera({ kind: 'one-node', filmSize: 0, zoom: -5, aperture: 25, autoOrient: 'path' }),
    { kind: 'one-node', filmSize: 36, measureFilmSize: 'horizontal', aperture: 25, autoOrient: 'path' },
  ],
  [
    'a light of no known type',
    normalizeLight({ lightType: 'laser', intensity: -5000, environment: { preset: 'studio' } }),
    { lightType: 'spot', intensity: -1000 },
  ],
  [
    'an environment light',
    normalizeLight({ lightType: 'environment', environment: { assetId: '..', preset: 'sunset' } }),
    { lightType: 'environment', environment: { preset: 'sunset' } },
  ],
  [
    'an occlusion by the layer itself',
    normalizeOcclusion({ mode: 'partial', sourceId: 'me', expand: -900, split: 3, part: 'left' }, 'me'),
    { mode: 'partial', expand: -500, split: 1 },
  ],
  ['an occlusion of no known mode', normalizeOcclusion({ mode: 'above' }, 'me'), undefined],
  [
    'a group with one padding for all sides',
    normalizeGroupStyle({
      padding: 8,
      cornerRadii: [1, 2, 3],
      clipContent: false,
      layout: { direction: 'row', gap: -4, columns: 3, sizing: 'hug' },
    }),
    { padding: [8, 8, 8, 8], layout: { direction: 'row', gap: 0 } },
  ],
  ['a path without vertices', normalizeShapeDefinition({ shapeType: 'path' }), undefined],
])('reads %s', (_, actual, expected) => {
  // `toEqual` passes over keys whose value is undefined, so these rows do not tell a missing key
  // from one set to undefined.
  expect(actual).toEqual(expected)
})

it('keeps a recipe whose one value no longer fits its setting', () => {
  const size = { id: 'size', label: 'Size', kind: 'number', default: 1, min: 0, max: 2 }
  // Both controls allow 0 to 2. The stored 3 for `size` is too high and goes, while the 2 for
  // `gap` sits on the limit and stays; the recipe around them is unchanged.
  const recipe = { version: 1, name: 'Title', source: 'text("Hi")', controls: [size, { ...size, id: 'gap' }] }
  const stored = { ...recipe, values: { size: 3, gap: 2 }, layers: { _recipe: 'title' } }
  const title = makeClip('title', 'V1', 0, 60, { type: 'controller', recipe: stored } as object)
  expect(normalizeItem(title)).toHaveProperty('recipe', { ...stored, values: { gap: 2 } })
})

it('follows shapes in shapes four deep', () => {
  // `nest(10)` builds eleven circles, one inside the other, as level 0 is a circle too.
  const nest = (levels: number): object => ({
    shapeType: 'circle',
    operation: 'subtract',
    ...(levels > 0 && { shapeBooleans: [nest(levels - 1)] }),
  })
  const depthOf = (part: ReturnType<typeof normalizeShapeDefinition>): number =>
    part ? 1 + depthOf(part.shapeBooleans?.[0]) : 0
  // The outermost circle counts as the first, so three levels of `shapeBooleans` survive below it.
  expect(depthOf(normalizeShapeDefinition(nest(10)))).toBe(4)
})

// A setting survives where the shape uses it: the torus loses `cornerRadius` and the box loses
// `segments`. The torus also has its tube cut from 2 to 0.5 and its segments rounded from 20.4 to
// 20. The shape "toString" checks that an inherited property name does not pass for a known shape.
it.each([
  [
    { kind: 'primitive', shape: 'torus', tube: 2, segments: 20.4, cornerRadius: 5 },
    { kind: 'primitive', shape: 'torus', tube: 0.5, segments: 20 },
  ],
  [
    { kind: 'primitive', shape: 'box', cornerRadius: 5, segments: 20 },
    { kind: 'primitive', shape: 'box', cornerRadius: 5 },
  ],
  [{ kind: 'gltf', mediaId: '..' }, undefined],
  [{ kind: 'primitive', shape: 'toString' }, undefined],
])('reads the model source %j as %j', (source, expected) => {
  const item = normalizeItem({ ...makeClip('m', 'V1', 0, 10), type: 'model', source, isReversed: 'yes' })
  // The optional chaining lets a rejected model, for which no item is left, match an expected
  // undefined.
  expect(item?.source).toEqual(expected)
  expect(item?.isReversed).toBeUndefined()
})

it('keeps the moves to states that a group has', () => {
  const change = (id: string, frame: number, stateId: string) => ({ id, frame, stateId, durationFrames: 0 })
  // The second state repeats the id "open" and the third is empty, so one state remains. Of the
  // changes, the second "a" repeats an id and "c" leads to a state that does not exist.
  const states = normalizeLayerStates({
    states: [{ id: 'open', name: 'Open', layers: { a: { values: { x: 5, y: 'up' } } } }, { id: 'open' }, {}],
    changes: [
      change('b', 30, 'open'),
      change('a', 10.4, 'open'),
      change('a', 0, 'open'),
      change('c', 5, 'shut'),
    ],
  })
  // The remaining changes are sorted by frame, 10.4 becomes 10, a duration of 0 is raised to 1 and
  // the easing is filled in.
  expect(states).toEqual({
    states: [{ id: 'open', name: 'Open', layers: { a: { values: { x: 5 } } } }],
    changes: [
      { id: 'a', frame: 10, stateId: 'open', durationFrames: 1, easing: 'ease-in-out' },
      { id: 'b', frame: 30, stateId: 'open', durationFrames: 1, easing: 'ease-in-out' },
    ],
  })
})

it('focuses on what the camera is set to', () => {
  // The aperture is the zoom over the f-stop, 2000 / 4 = 500. Giving a focus distance also
  // releases the lock to the zoom.
  const settings = depthOfFieldSettings({ fStop: 4, focusDistance: 900, iris: { shape: 'hexagon' } }, 2000)
  expect(settings).toEqual({
    aperture: 500,
    focusDistance: 900,
    lockFocusToZoom: false,
    irisShape: 'hexagon',
  })
  // `enabled` is false because the change did not switch the blur on, and the blur level comes
  // from the default.
  expect(normalizeDepthOfField(settings, 2000)).toMatchObject({
    enabled: false,
    focusDistance: 900,
    blurLevel: 100,
  })
  // With the lock on, the zoom of 2000 wins over the stored distance of 900.
  expect(normalizeDepthOfField({ ...settings, lockFocusToZoom: true }, 2000).focusDistance).toBe(2000)
})
