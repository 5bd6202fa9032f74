/*
 * Runs single 3D operations through the whole batch schema, so paths and defaults are checked as a
 * caller would see them. One table lists operations that must pass unchanged; the other pairs a
 * faulty operation with the place and text of its only error.
 */
import { expect, it } from 'vitest'
import { scene3DBatchSchema } from './scene-3d'

/**
 * Wraps one operation in the smallest valid batch, so its issues begin at `operations`, 0.
 */
function parse(operation: object) {
  return scene3DBatchSchema.safeParse({ expectedRevision: 0, summary: 'Scene', operations: [operation] })
}

// Null counts as a change, as in `bloom: null`, which differs from leaving the field out. An empty
// `iris` passes because that object has no rule against being empty. The material called
// `constructor` shows that a name also found on every object is treated as an ordinary key.
it.each([
  { type: 'add_camera', preset: 50, iris: {} },
  { type: 'add_light', lightType: 'environment', environment: { preset: 'sunset', background: 'blurred' } },
  { type: 'frame_camera', cameraItemId: 'c', itemIds: ['a'], frame: 0, from: [0, -1, 1] },
  { type: 'set_scene', bloom: null },
  { type: 'set_geometry', itemIds: ['a'], extrusion: null },
  { type: 'add_model', assetId: 'a', fit: { depth: 300 } },
  { type: 'set_model', itemId: 'a', surface: { color: null } },
  { type: 'set_model', itemId: 'a', materials: { 'Screen glass': null, constructor: { roughness: 0 } } },
])('takes %j', (operation) => {
  expect(parse(operation).data).toMatchObject({ override: false, operations: [operation] })
})

// A setting that is present but undefined, like `zoom` in the first row, does not count as a
// change.
it.each([
  [{ type: 'set_camera', itemId: 'a', zoom: undefined }, '', 'Give at least one camera setting to change.'],
  [
    { type: 'set_camera', itemId: 'a', aperture: 10, fStop: 2 },
    '',
    'Give focusDistance or focusOn, and aperture or fStop, not both.',
  ],
  [
    { type: 'add_camera', focusDistance: 10, focusOn: 'a' },
    '',
    'Give focusDistance or focusOn, and aperture or fStop, not both.',
  ],
  [{ type: 'set_light', itemId: 'a' }, '', 'Give at least one light setting to change.'],
  [{ type: 'set_material', itemIds: ['a'] }, '', 'Give at least one material option to set.'],
  [{ type: 'set_scene', compositionId: 'main' }, '', 'Give a scene setting to change.'],
  [{ type: 'set_geometry', itemIds: ['a'] }, '', 'Give perCharacter3D or extrusion.'],
  [
    { type: 'set_geometry', itemIds: ['a'], extrusion: {} },
    'extrusion',
    'Give at least one extrusion setting.',
  ],
  [{ type: 'set_model', itemId: 'a' }, '', 'Give at least one model setting to change.'],
  [{ type: 'set_model', itemId: 'a', surface: {} }, 'surface', 'Give at least one surface value.'],
  [
    { type: 'set_model', itemId: 'a', materials: { b: {} } },
    'materials.b',
    'Give at least one material value.',
  ],
  [
    {
      type: 'set_model',
      itemId: 'a',
      materials: Object.fromEntries(Array.from({ length: 33 }, (_, i) => [i, null])),
    },
    'materials',
    'At most 32 materials.',
  ],
  [
    { type: 'add_light', environment: { assetId: 'a', preset: 'studio' } },
    'environment',
    'Give an assetId or a preset, not both.',
  ],
])('refuses %j', (operation, place, message) => {
  // An empty place splits into one empty string, which the filter drops, so the path names the
  // operation itself. "materials.b" adds two steps, `materials` and `b`.
  const path = ['operations', 0, ...place.split('.').filter(Boolean)]
  expect(parse(operation).error?.issues).toMatchObject([{ path, message }])
})

it('takes one side of a model to fit', () => {
  // Two sides could contradict the model's own proportions, so no member of the `fit` union takes
  // both.
  expect(parse({ type: 'add_model', assetId: 'a', fit: { width: 1, height: 1 } }).success).toBe(false)
})
