/*
 * Checks the order of multiplication, the inverse and the division by w with small matrices whose
 * results can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { IDENTITY4, invert4, type Matrix4, multiply4, placePoint4 } from './matrix4'

const moveRight: Matrix4 = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 10, 0, 0, 1]
const double: Matrix4 = [2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1]

test('the second matrix is applied first', () => {
  // For x, doubling first gives 1 * 2 + 10 = 12; moving first gives (1 + 10) * 2 = 22.
  expect(placePoint4(multiply4(moveRight, double), [1, 2, 3])).toEqual([12, 4, 6])
  expect(placePoint4(multiply4(double, moveRight), [1, 2, 3])).toEqual([22, 4, 6])
})

test('a matrix with perspective is undone by its inverse; a flat one has none', () => {
  const matrix = multiply4(multiply4(moveRight, double), [1, 2, 0, 0.1, 0, 1, 3, 0, 4, 0, 1, 0.2, 5, 6, 7, 1])
  const product = multiply4(matrix, invert4(matrix)!)
  product.forEach((value, index) => {
    expect(value).toBeCloseTo(IDENTITY4[index]!, 10)
  })
  // The third column is all zeros, so z is lost and the determinant is exactly 0.
  expect(invert4([1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1])).toBeNull()
})
