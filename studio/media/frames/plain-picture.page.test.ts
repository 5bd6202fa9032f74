/*
 * Holds `plainPicture` against the canvas drawing of the same sample, for several layouts, depths
 * and turns. Each sample carries four flat patches, and one pixel from each quarter of both
 * drawings is compared, so a wrong turn, stride or shift of bits shows as a wrong colour.
 */
import { VideoSample } from 'mediabunny'
import { expect, it } from 'vitest'
import { plainPicture } from './plain-picture'

const SIZE = { width: 64, height: 32 }

/** Four patches, whose luma and chroma tell them apart. */
function makeSample(format: string, rotation: VideoSample['rotation']): VideoSample {
  const [, chroma, depth = '8'] = /^I4(\d\d)(?:P(\d+))?$/.exec(format)!
  // Ten bits give 4, so a luma of 60 is stored as 240 and keeps its shade.
  const unit = 2 ** (Number(depth) - 8)
  // 4:2:0 halves both sides of the chroma to 32 by 16, 4:2:2 only its width, 4:4:4 neither.
  const half = { width: chroma === '44' ? 64 : 32, height: chroma === '20' ? 16 : 32 }
  const values = [SIZE, half, half].flatMap(({ width, height }, plane) =>
    Array.from({ length: width * height }, (_, at) => {
      // Bit 0 tells right from left, bit 1 bottom from top: the bottom right is patch 3, with luma
      // 180 and chroma 160 and 90.
      const patch = (at % width < width / 2 ? 0 : 1) + (at < (width * height) / 2 ? 0 : 2)
      return unit * [60 + 40 * patch, 100 + 20 * patch, 150 - 20 * patch][plane]!
    }),
  )
  const data = unit > 1 ? Uint16Array.from(values) : Uint8Array.from(values)
  const colorSpace = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: true } as const
  const init = { codedWidth: SIZE.width, codedHeight: SIZE.height, timestamp: 0, colorSpace }
  return new VideoSample(new VideoFrame(data, { ...init, format: format as VideoPixelFormat }), { rotation })
}

function cornersOf(draw: (context: OffscreenCanvasRenderingContext2D) => void, isTurned: boolean) {
  const [width, height] = isTurned ? [SIZE.height, SIZE.width] : [SIZE.width, SIZE.height]
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  draw(context)
  // The middle of each patch, away from borders where reduced chroma may blend two colours.
  const places = [0.25, 0.75].flatMap((y) => [0.25, 0.75].map((x) => [width * x, height * y] as const))
  return places.flatMap(([x, y]) => [...context.getImageData(x, y, 1, 1).data])
}

it.each([
  ['I420', 90],
  ['I420', 180],
  ['I420', 270],
  ['I422', 0],
  ['I444', 90],
  ['I420P10', 0],
  ['I422P10', 270],
  ['I444P10', 180],
] as const)('shows %s turned by %i° as a canvas does', async (format, rotation) => {
  const sample = makeSample(format, rotation)
  const isTurned = rotation % 180 !== 0
  const picture = (await plainPicture(sample))!
  const plain = cornersOf((context) => context.drawImage(picture, 0, 0), isTurned)
  const drawn = cornersOf((context) => sample.draw(context, 0, 0), isTurned)
  expect(picture.format).toBe('I420')
  // Two ways of converting colours may round differently, so each channel may be off by 2.
  expect(Math.max(...plain.map((value, at) => Math.abs(value - drawn[at]!)))).toBeLessThanOrEqual(2)
  picture.close()
  sample.close()
})
