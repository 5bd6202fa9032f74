/*
 * Pins down how the finishing effects tell an empty record, null and an unusable value apart when
 * the scene's settings are read.
 */
import { expect, it } from 'vitest'
import { normalizeScene3dSettings } from './scene-3d'

it.each([
  [
    { bloom: {}, ambientOcclusion: {} },
    { bloom: {}, ambientOcclusion: {} },
  ],
  [
    { bloom: null, ambientOcclusion: { radius: -2 } },
    { bloom: null, ambientOcclusion: { radius: 0 } },
  ],
  [{ bloom: 'on', exposure: 1 }, { exposure: 1 }],
])('reads the finishing %j', (stored, expected) => {
  expect(normalizeScene3dSettings(stored)).toEqual(expected)
})
