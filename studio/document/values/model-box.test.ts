/*
 * Compares boxes, anchors and mapped points with exact numbers for three sample bounds: a solid, a
 * flat one and a single point. The solid is 2 × 4 × 2 units, with its origin in the middle of its
 * bottom face.
 */
import { expect, it } from 'vitest'
import { placePoint4 } from '@/base/matrix4'
import { fitModelBox, fitModelInBox, modelBoxAnchor, modelBoxMatrix, primitiveDepth } from './model-box'

const bounds = { min: [-1, 0, -1], max: [1, 4, 1] } as const
const flat = { min: [0, 0, 0], max: [2, 4, 0] } as const
const point = { min: [1, 1, 1], max: [1, 1, 1] } as const

// With 'auto' the height of 4 becomes 500, half the reference, so a unit is 125 px. The flat model
// has no depth to scale by, so its longest side, 4, becomes the 100 asked for.
it.each([
  [bounds, 'auto', { width: 250, height: 500, depth: 250 }],
  [bounds, { width: 100 }, { width: 100, height: 200, depth: 100 }],
  [flat, { depth: 100 }, { width: 50, height: 100, depth: 1 }],
  [point, 'auto', { width: 1, height: 1, depth: 1 }],
] as const)('fits a model %#', (model, fit, box) => {
  expect(fitModelBox(model, fit, 1000)).toEqual(box)
})

it('maps the model into its box, top up and mirrored in depth', () => {
  const box = { width: 200, height: 400, depth: 200 }
  const matrix = modelBoxMatrix(bounds, box)
  expect(placePoint4(matrix, [-1, 4, 0])).toEqual([0, 0, 0])
  expect(placePoint4(matrix, [1, 0, 1])).toEqual([200, 400, -100])
})

it('puts the anchor where the pivot lies', () => {
  const box = { width: 200, height: 400, depth: 200 }
  expect(modelBoxAnchor(bounds, box, 'origin')).toEqual({ anchorX: 100, anchorY: 400, modelZ: 0 })
  expect(fitModelInBox(bounds, { width: 200, height: 200 }, 'bounds-bottom')).toEqual({
    width: 100,
    height: 200,
    depth: 100,
    anchorX: 50,
    anchorY: 200,
  })
  expect(fitModelInBox(bounds, { width: 200, height: 200 })).not.toHaveProperty('anchorX')
})

it('makes rings and planes flatter than balls', () => {
  const size = { width: 120, height: 120 }
  // The torus gets 120 × 0.2 / 1.2 = 20.
  const depths = (['sphere', 'torus', 'plane'] as const).map((shape) =>
    primitiveDepth({ kind: 'primitive', shape, tube: 0.2 }, size),
  )
  expect(depths).toEqual([120, 20, 1])
})
