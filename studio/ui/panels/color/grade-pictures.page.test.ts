/*
 * Draws on real canvases in the page and reads single pixels back, for the histogram and the
 * preview sample. The last test needs no picture: it checks the order and the failures of the tile
 * queue.
 */
import { expect, test } from 'vitest'
import { queueTileRender } from './graded-pictures'
import { fitPreviewSample } from './look-preview-sample'
import { drawLumaHistogram } from './luma-histogram'

function filled(width: number, height: number, color: string): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, width, height)
  return canvas
}

const pixelAt = (canvas: OffscreenCanvas, x: number, y: number) => [
  ...canvas.getContext('2d')!.getImageData(x, y, 1, 1).data.slice(0, 3),
]

test('one flat colour is one bar of full height, however narrow the histogram', () => {
  const frame = filled(8, 8, '#808080').getContext('2d')!.getImageData(0, 0, 8, 8)
  const histogram = new OffscreenCanvas(100, 50)
  drawLumaHistogram(frame, histogram.getContext('2d')!)
  // #808080 is 128, and 128 / 255 * 99 rounds to column 50. Rows 1 and 49 show that the bar fills
  // the height.
  const bar = Math.round((128 / 255) * 99)
  expect(pixelAt(histogram, bar, 1)).toEqual([45, 212, 191])
  expect(pixelAt(histogram, bar, 49)).toEqual([45, 212, 191])
  expect(pixelAt(histogram, bar + 2, 30)).toEqual([3, 7, 18])
})

test('a picture of another shape stands whole before a dark copy of itself', () => {
  // The whole picture becomes 90 by about 51, which leaves bands of nearly 20 rows above and
  // below. Row 45 lies in the picture, row 8 in the darkened copy.
  const square = fitPreviewSample(filled(160, 90, '#ff0000'), { width: 90, height: 90 })!
  expect(pixelAt(square, 45, 45)).toEqual([255, 0, 0])
  const [red] = pixelAt(square, 45, 8)
  expect(red).toBeGreaterThan(60)
  expect(red).toBeLessThan(140)
  const same = fitPreviewSample(filled(160, 90, '#ff0000'), { width: 320, height: 180 })!
  expect(pixelAt(same, 1, 1)).toEqual([255, 0, 0])
  expect(fitPreviewSample(new OffscreenCanvas(0, 9), { width: 9, height: 9 })).toBeNull()
})

test('a tile that cannot be drawn does not hold up the next one', async () => {
  const order: string[] = []
  const first = queueTileRender(async () => {
    // Without the queue, this wait would let the second task push its name first.
    await new Promise((resolve) => setTimeout(resolve, 20))
    order.push('first')
    throw new Error('The picture has gone')
  })
  const second = queueTileRender(async () => order.push('second'))
  await expect(first).rejects.toThrow('The picture has gone')
  await second
  expect(order).toEqual(['first', 'second'])
})
