/*
 * Holds two readers to the rule that a binding needs both of the child's poses, and shows where
 * they part: an empty parent id is kept by `readTransformParent` but makes
 * `normalizeRigParentEntry` refuse the whole entry.
 */
import { expect, it } from 'vitest'
import { normalizeRigParentEntry, readTransformParent } from './placement'

it('reads a weighted parent with its poses or not at all', () => {
  const pose = { x: 0, y: 0, width: 1, height: 1, rotation: 0, opacity: 1 }
  const binding = { parentItemId: 'p', childLocalReference: pose, childWorldReference: pose }
  // The weight 4 comes back as 1, the top of its range, and the unknown `junk` is dropped.
  expect(normalizeRigParentEntry({ id: 'r', weight: 4, binding, junk: 1 })).toEqual({
    id: 'r',
    weight: 1,
    binding,
  })
  expect(
    normalizeRigParentEntry({ id: 'r', binding: { ...binding, childWorldReference: undefined } }),
  ).toBeUndefined()
})

it('keeps the place of a layer that was taken off its parent', () => {
  const pose = { x: 300, y: 100, width: 1, height: 1, rotation: 45, opacity: 1 }
  const binding = { parentItemId: '', childLocalReference: pose, childWorldReference: pose }
  expect(readTransformParent(binding)).toEqual(binding)
  expect(normalizeRigParentEntry({ id: 'r', binding })).toBeUndefined()
})
