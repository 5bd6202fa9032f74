/*
 * Checks the pictures that are drawn from layers when a document says its own flattened picture is
 * not real. Documents come from the fixture, go through the whole reader and are compared pixel by
 * pixel after their PNGs are decoded. The stored planes are white, so a reader that used them
 * would fail the comparison. It needs the canvas and image decoding of a browser.
 */
import { expect, it } from 'vitest'
import { readPsdDocument } from './psd-document'
import { makeInkProfile, makePsd } from './psd-fixture'

it('draws the picture of a document that was saved without one', async () => {
  const document = makePsd({
    width: 5,
    height: 1,
    planes: [255, 255, 255],
    isPictureReal: false,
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
  // The mask empties the first pixel, and multiplying turns green into 100 × 0 / 255 = 0 in the
  // third. The clipped white covers the black layer, which then shows at 102 / 255 = 0.4: red is
  // 200 × 0.6 + 255 × 0.4 = 222.
  expect(await pixelsOf(read.composite, 5)).toEqual([
    [0, 0, 0, 0],
    [200, 100, 0, 255],
    [200, 0, 0, 255],
    [200, 100, 0, 255],
    [222, 162, 102, 255],
  ])
  expect(read.notes).toContain('the flattened picture was drawn from the layers')
})

it.each([
  ['lbrn', [145, 0, 0]],
  ['vLit', [255, 0, 0]],
  ['lLit', [255, 0, 0]],
  ['pLit', [200, 100, 0]],
  ['hMix', [255, 0, 0]],
  ['fsub', [0, 50, 0]],
  ['fdiv', [255, 255, 0]],
  ['dkCl', [200, 50, 60]],
  ['lgCl', [200, 100, 0]],
])('blends the layers of such a document as %s', async (blendKey, color) => {
  // The upper layer starts one pixel to the left of the document, so it reaches the first pixel
  // alone. For lbrn, red is 200 + 200 - 255 = 145, and the other channels stop at 0.
  const document = makePsd({
    width: 2,
    height: 1,
    planes: [255, 255, 255],
    isPictureReal: false,
    layers: [
      { box: [0, 0, 2, 1], rgba: [200, 100, 0, 255] },
      { box: [-1, 0, 2, 1], rgba: [200, 50, 60, 255], blendKey },
    ],
  })
  const read = await readPsdDocument(document.buffer)
  if (!read.ok) throw new Error(read.message)
  expect(await pixelsOf(read.composite, 2)).toEqual([
    [...color, 255],
    [200, 100, 0, 255],
  ])
})

it.each([8, 16])('draws inks of %i bits in the colours of their profile', async (depth) => {
  const document = makePsd({
    width: 2,
    height: 1,
    planes: [255, 255, 255, 255],
    isPictureReal: false,
    mode: 4,
    depth,
    profile: makeInkProfile(),
    layers: [{ box: [0, 0, 2, 1], rgba: [0, 255, 255, 255], hasMask: true }],
  })
  const read = await readPsdDocument(document.buffer)
  if (!read.ok) throw new Error(read.message)
  // Full cyan by the profile's grid. Both depths must give the same colour, in the layer and in
  // the composite.
  const cyan = [0, 161, 214, 255]
  expect(await pixelsOf(read.layers[0]!.png, 2)).toEqual([cyan, cyan])
  expect(await pixelsOf(read.composite, 2)).toEqual([[0, 0, 0, 0], cyan])
})

/** Of the first row. */
async function pixelsOf(png: Uint8Array<ArrayBuffer>, width: number): Promise<number[][]> {
  const context = new OffscreenCanvas(width, 1).getContext('2d')!
  context.drawImage(await createImageBitmap(new Blob([png])), 0, 0)
  const { data } = context.getImageData(0, 0, width, 1)
  return Array.from({ length: width }, (_, x) => [...data.subarray(x * 4, x * 4 + 4)])
}
