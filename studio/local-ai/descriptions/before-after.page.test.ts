import { expect, test } from 'vitest'
import { joinSideBySide } from './before-after-model'

async function picture(color: string, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, width, height)
  return canvas.convertToBlob()
}

test('before and after stand side by side, at the top', async () => {
  const joined = await joinSideBySide(await picture('#ff0000', 32, 16), await picture('#0000ff', 48, 64))
  const bitmap = await createImageBitmap(joined)
  expect([bitmap.width, bitmap.height]).toEqual([80, 64])
  const context = new OffscreenCanvas(80, 64).getContext('2d')!
  context.drawImage(bitmap, 0, 0)
  const colorAt = (x: number, y: number) =>
    [...context.getImageData(x, y, 1, 1).data].map((value) => value > 127)
  expect(colorAt(4, 4)).toEqual([true, false, false, true])
  expect(colorAt(4, 40)).toEqual([false, false, false, true])
  expect(colorAt(60, 40)).toEqual([false, false, true, true])
})
