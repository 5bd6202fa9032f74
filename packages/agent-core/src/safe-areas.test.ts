/*
 * Checks the percentage margins as pixels, and which area stands in for a missing name.
 */
import { expect, it } from 'vitest'
import { safeAreaRect } from './safe-areas'

it('leaves the margins of the named area free', () => {
  const rect = safeAreaRect('youtube', { width: 1000, height: 500 })
  expect(rect).toEqual({ left: 50, top: 25, width: 900, height: 415 })
})

it('takes the area of phone videos on a vertical canvas and the title area elsewhere', () => {
  const tall = { width: 1080, height: 1920 }
  // Equal sides are the boundary: only a height above the width picks `tiktok`.
  const square = { width: 1080, height: 1080 }
  expect(safeAreaRect(undefined, tall)).toEqual(safeAreaRect('tiktok', tall))
  expect(safeAreaRect(undefined, square)).toEqual(safeAreaRect('title', square))
})
