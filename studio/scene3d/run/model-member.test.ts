/*
 * Checks that keyframes override a model's stored materials field by field.
 */
import { expect, it } from 'vitest'
import { makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import type { ModelItem } from '@/document/records'
import { modelMaterialValuesAt } from './model-member'

it('lets keys replace what a material of the model says', () => {
  const materials = { Steel: { color: '#ff0000', roughness: 0.9 } }
  const item = makeLayer('car', {}, { type: 'model', model: { materials } }) as ModelItem
  const keyframes = makeKeyframes('car', {
    'modelMaterial:Steel:roughness': [
      [0, 0],
      [10, 1],
    ],
    'modelMaterial:Glass:metalness': [[0, 0.5]],
  })
  // Halfway from 0 to 1 the roughness is 0.5 instead of 0.9, the colour stays, and Glass appears
  // though nothing was stored for it.
  expect(modelMaterialValuesAt(item, keyframes, 5, 30)).toEqual({
    Steel: { color: '#ff0000', roughness: 0.5 },
    Glass: { metalness: 0.5 },
  })
  // The stored materials must not be written to.
  expect(item.model).toEqual({ materials })
})
