/*
 * Draws small canvases and checks that `samePngPictures` goes by size and pixels, not by the bytes
 * of the files.
 */
import { expect, it } from 'vitest'
import { samePngPictures } from './same-pictures'

it('compares pictures by what they show', async () => {
  const draw = (color: string, width = 4) => {
    const canvas = new OffscreenCanvas(width, 4)
    const context = canvas.getContext('2d')!
    context.fillStyle = color
    // Fills only the two left columns, so the wide picture differs from the red one just by an
    // empty column.
    context.fillRect(0, 0, 2, 4)
    return canvas.convertToBlob()
  }
  const [red, blue, wide] = await Promise.all([draw('#f00'), draw('#00f'), draw('#f00', 5)])
  // Behind its last chunk a file may hold anything.
  const padded = new Blob([red, new Uint8Array(8)])
  const answers = await Promise.all([padded, blue, wide].map((picture) => samePngPictures(red, picture)))
  expect(answers).toEqual([true, false, false])
})
