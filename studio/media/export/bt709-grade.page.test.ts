/*
 * Checks that a baked colour table regrades planes in place, block by block, and that baking
 * refuses a correction whose edges are too hard.
 */
import { expect, it } from 'vitest'
import { bakeBt709Grade, gradeBt709 } from './bt709-grade'

const changed = (change: (value: number) => number) => (pixels: ImageData) => {
  const graded = new ImageData(pixels.width, pixels.height)
  pixels.data.forEach((value, at) => {
    graded.data[at] = at % 4 === 3 ? value : change(value)
  })
  return graded
}

it('grades each block of a film by its own colours, unless the correction has hard edges', () => {
  // Grey, with a white pixel; then a red.
  const film = new Uint8Array([126, 126, 63, 63, 126, 235, 63, 63, 128, 102, 128, 240])
  const size = { width: 4, height: 2 }
  const kept = film.slice()
  gradeBt709(kept, size, bakeBt709Grade(changed((value) => value))!)
  expect(kept).toEqual(film)

  gradeBt709(film, size, bakeBt709Grade(changed((value) => value / 2))!)
  // Halving moves luma halfway to 16, so 126 becomes 16 + 110 / 2 = 71, and chroma halfway to 128,
  // so 240 becomes 184.
  const expected = [71, 71, 39, 39, 71, 126, 39, 39, 128, 115, 128, 184]
  expect(Math.max(...film.map((code, at) => Math.abs(code - expected[at]!)))).toBeLessThanOrEqual(1)

  expect(bakeBt709Grade(changed((value) => (value > 100 ? 255 : 0)))).toBeNull()
})
