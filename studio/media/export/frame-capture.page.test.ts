/*
 * Checks the colours of captured frames in a real browser, in two ways. One reads the packed
 * planes and compares them with known values; the other encodes a frame, opens the resulting film
 * and looks at its colour tags and decoded pixels. Both start from a small canvas filled with a
 * single colour, so that halving the chroma blends no neighbours.
 */
import {
  ALL_FORMATS,
  BufferSource,
  BufferTarget,
  CanvasSink,
  Input,
  Mp4OutputFormat,
  Output,
  Quality,
  type VideoEncodingConfig,
  type VideoSample,
  VideoSampleSource,
} from 'mediabunny'
import { expect, it } from 'vitest'
import type { ExportColorSpace } from '../records'
import { encodesCanvasInBt709, withFilmTags } from './canvas-encoding'
import { TEN_BIT_CODEC } from './codecs'
import { FrameSampleCapture } from './frame-capture'

/** A canvas that is often read lies in plain memory, any other in that of the graphics card. */
function openCapture(colorSpace: ExportColorSpace, color: string, willReadFrequently = false) {
  const canvas = new OffscreenCanvas(16, 16)
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently })!
  context.fillStyle = color
  context.fillRect(0, 0, 16, 16)
  return {
    canvas,
    // Captures frame 3 at 10 frames per second, which starts at 0.3 seconds and lasts 0.1.
    capture: (encodesCanvas: boolean) =>
      FrameSampleCapture({
        canvas,
        context,
        fps: 10,
        colorSpace,
        workingColorSpace: 'srgb',
        encodesCanvas,
        isTransparent: false,
        renderer: { getLinearLight: () => null },
      }).captureSample(3),
  }
}

/** Luma and both chromas of the first pixel, as BT.709 has them. */
it.each<[ExportColorSpace, string, number[]]>([
  ['srgb', '#ff0000', [63, 102, 240]],
  ['srgb', '#00ff00', [173, 42, 26]],
  ['srgb', '#0000ff', [32, 240, 118]],
  ['rec709', '#808080', [132, 128, 128]],
  ['display-p3', '#ff0000', [92, 103, 209]],
])('writes %s in its own values: %s', async (colorSpace, color, expected) => {
  // False forces the path through planes, whatever this browser's encoder could do with the
  // canvas.
  const sample = await openCapture(colorSpace, color).capture(false)
  expect([sample.timestamp, sample.duration]).toEqual([0.3, 0.1])
  const planes = new Uint8Array(sample.allocationSize())
  await sample.copyTo(planes)
  // The 16 × 16 luma bytes come first, then two chroma planes of 8 × 8, so these start at 256 and
  // 320. For red, luma is 16 + 219 × 0.2126, about 63, and the second chroma reaches its upper
  // limit of 240.
  expect([0, 256, 320].map((place) => planes[place])).toEqual(expected)
  sample.close()
})

// The last value chooses the memory that the canvas lies in, as the browser's encoder may treat
// the two differently.
it.each([
  ['H.264 from graphics memory', 'avc', 'srgb', false],
  ['H.264 from plain memory', 'avc', 'srgb', true],
  ['VP9 from plain memory', 'vp9', 'srgb', true],
  ['VP9 from graphics memory', 'vp9', 'srgb', false],
  ['AV1 from graphics memory', 'av1', 'srgb', false],
  ['VP9 with ten bits', 'vp9', 'hdr-pq', false],
] as const)('writes colours that come back: %s', async (_, codec, colorSpace, willReadFrequently) => {
  const isHdr = colorSpace === 'hdr-pq'
  const config = withFilmTags({
    codec,
    quality: new Quality({ bitrate: 10_000_000 }),
    ...(isHdr && { fullCodecString: TEN_BIT_CODEC }),
  })
  for (const color of ['#ff0000', '#00ff00', '#0000ff']) {
    const { canvas, capture } = openCapture(colorSpace, color, willReadFrequently)
    // Asks the same question as the export does, so the test follows the path that a film would
    // take here. HDR skips it, because it needs ten-bit planes.
    const sample = await capture(!isHdr && (await encodesCanvasInBt709(canvas, config)))
    const track = await encode(sample, config)
    expect(await track.getColorSpace()).toMatchObject(
      isHdr
        ? { primaries: 'bt2020', transfer: 'pq', matrix: 'bt2020-ncl' }
        : { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709' },
    )
    // For HDR the tags are all that is compared, and one colour is enough for them.
    if (isHdr) return
    // The time of frame 3, the single picture in the film.
    const shown = await new CanvasSink(track).getCanvas(0.3)
    const context = shown!.canvas.getContext('2d') as CanvasRenderingContext2D
    const pixel = context.getImageData(8, 8, 1, 1).data
    // '#00ff00' gives 0, 255 and 0.
    const wanted = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
    // Lossy encoding and rounding to limited range shift values a little, so a difference of up to
    // 4 passes.
    for (const [channel, value] of wanted.entries()) expect(Math.abs(pixel[channel]! - value)).toBeLessThan(5)
  }
})

async function encode(sample: VideoSample, config: VideoEncodingConfig) {
  const target = new BufferTarget()
  const output = new Output({ format: new Mp4OutputFormat(), target })
  const source = new VideoSampleSource(config)
  output.addVideoTrack(source)
  await output.start()
  await source.add(sample)
  // Adding does not close the sample, so it is released here.
  sample.close()
  await output.finalize()
  const input = new Input({ source: new BufferSource(target.buffer!), formats: ALL_FORMATS })
  return (await input.getPrimaryVideoTrack())!
}
