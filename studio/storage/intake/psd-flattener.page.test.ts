import { expect, it } from 'vitest'
import { readPsdDocument } from './psd-document'
import { makePsd } from './psd-fixture'

it('draws the picture of a document that was saved without one', async () => {
  const document = makePsd({
    ...{ width: 5, height: 1, planes: [255, 255, 255], isPictureReal: false },
    layers: [
      { box: [0, 0, 5, 1], rgba: [200, 100, 0, 255], hasMask: true },
      { box: [2, 0, 1, 1], rgba: [255, 0, 128, 255], blendKey: 'mul ' },
      { box: [3, 0, 1, 1], rgba: [0, 0, 255, 255], isHidden: true },
      // It covers the whole picture, yet shows on the layer below alone.
      { box: [4, 0, 1, 1], rgba: [0, 0, 0, 255], opacity: 102 },
      { box: [0, 0, 5, 1], rgba: [255, 255, 255, 255], isClipped: true },
    ],
  })
  const read = await readPsdDocument(document.buffer)
  if (!read.ok) throw new Error(read.message)
  const context = new OffscreenCanvas(5, 1).getContext('2d')!
  context.drawImage(await createImageBitmap(new Blob([read.composite])), 0, 0)
  const { data } = context.getImageData(0, 0, 5, 1)
  expect([0, 1, 2, 3, 4].map((x) => [...data.subarray(x * 4, x * 4 + 4)])).toEqual([
    [0, 0, 0, 0],
    [200, 100, 0, 255],
    [200, 0, 0, 255],
    [200, 100, 0, 255],
    [222, 162, 102, 255],
  ])
  expect(read.notes).toContain('the flattened picture was drawn from the layers')
})
