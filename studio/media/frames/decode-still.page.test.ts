/*
 * Feeds tiny PQ and HLG stills to the decoder and compares single pixels with fixed values. The
 * embedded pictures become blobs through a data URL, are decoded, drawn on a 2 by 2 canvas and
 * read back. Ordinary canvases show the toned-down result, while the last case needs a linear
 * half-float canvas, because 8 bits can't hold light above white.
 */
import { expect, it } from 'vitest'
import { createRenderCanvasContext } from '@/base/canvas-pool'
import { decodeStill } from './decode-still'

/** Grey of the value 128, each tagged with BT.2020. */
const PICTURES = {
  'PQ in a PNG':
    'iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAYAAABytg0kAAAABGNJQ1AJEAABTSMj/gAAABFJREFUeNpjaGho+A/CDDAGAFb0' +
    'Cf02pHYyAAAAAElFTkSuQmCC',
  'PQ in an AVIF':
    'AAAAIGZ0eXBhdmlmAAAAAGF2aWZtaWYxbWlhZk1BMUIAAADrbWV0YQAAAAAAAAAhaGRscgAAAAAAAAAAcGljdAAAAAAAAAAA' +
    'AAAAAAAAAAAOcGl0bQAAAAAAAQAAAB5pbG9jAAAAAEQAAAEAAQAAAAEAAAETAAAAFAAAAChpaW5mAAAAAAABAAAAGmluZmUC' +
    'AAAAAAEAAGF2MDFDb2xvcgAAAABqaXBycAAAAEtpcGNvAAAAFGlzcGUAAAAAAAAAEAAAABAAAAAQcGl4aQAAAAADCAgIAAAA' +
    'DGF2MUOBAAwAAAAAE2NvbHJuY2x4AAkAEAAJgAAAABdpcG1hAAAAAAAAAAEAAQQBAoMEAAAAHG1kYXQSAAoJGAz/2CAhoNCA' +
    'MgUQAAAOkA==',
  'HLG in a PNG that shines through':
    'iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAYAAABytg0kAAAABGNJQ1AJEgABTqf3kAAAABFJREFUeNpjaGhoMAZhBhgDAD8M' +
    'Bs1tFWLmAAAAAElFTkSuQmCC',
}

it.each([
  ['PQ in a PNG', [181, 181, 181, 255]],
  ['PQ in an AVIF', [181, 181, 181, 255]],
  ['HLG in a PNG that shines through', [137, 137, 137, 51]],
] as const)('gives %s the light that a film has', async (name, expected) => {
  const file = await (await fetch(`data:;base64,${PICTURES[name]}`)).blob()
  const picture = await decodeStill(file)
  const context = new OffscreenCanvas(2, 2).getContext('2d')!
  context.drawImage(picture, 0, 0)
  const pixel = [...context.getImageData(1, 1, 1, 1).data]
  // The worst of the four channels counts, alpha included. The tolerance matters at alpha 51: a
  // premultiplied 8-bit canvas keeps 137 × 0.2 = 27.4 as 27, which reads back as 135.
  expect(Math.max(...pixel.map((value, at) => Math.abs(value - expected[at]!))), `${pixel}`).toBeLessThan(3)
})

it('keeps light above white for HDR films', async () => {
  const white = new OffscreenCanvas(2, 2)
  white.getContext('2d')!.fillStyle = 'white'
  white.getContext('2d')!.fillRect(0, 0, 2, 2)
  const png = new Uint8Array(await (await white.convertToBlob()).arrayBuffer())
  // Behind the header.
  const tag = (await (await fetch(`data:;base64,${PICTURES['PQ in a PNG']}`)).bytes()).slice(33, 49)
  // A PNG starts with 8 bytes of signature and 25 of IHDR, so 33 is the first place for another
  // chunk. The tag fills 16 bytes: length, name, data and checksum of 4 each.
  const picture = await decodeStill(new Blob([png.slice(0, 33), tag, png.slice(33)]), 'srgb', true)
  const context = createRenderCanvasContext(new OffscreenCanvas(2, 2), { colorBlending: 'linear' })
  context.drawImage(picture, 0, 0)
  const { data } = context.getImageData(1, 1, 1, 1, { pixelFormat: 'rgba-float16' } as ImageDataSettings)
  expect(data[0]).toBeGreaterThan(5)
})
