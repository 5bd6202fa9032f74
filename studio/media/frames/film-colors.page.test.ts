/*
 * Makes frames of one solid colour by computing their YUV values by hand, draws them through
 * `drawSample` and compares the pixel in the middle with the colour that went in. One test passes
 * the frames through `toFullRange`, with various matrices and depths. The other encodes them to
 * WebM without a colour description and reads them back, so that the matrix must be chosen without
 * it. Both share the same patches and the same tolerance.
 */
import {
  BufferSource,
  BufferTarget,
  Output,
  VideoSample,
  VideoSampleSource,
  WebMOutputFormat,
} from 'mediabunny'
import { expect, it } from 'vitest'
import { drawSample } from './draw-sample'
import { toFullRange } from './exact-blue'
import { openVideoSource } from './video-source'

/** Shares of red and blue in the luma. */
const LUMA = { smpte170m: [0.299, 0.114], bt709: [0.2126, 0.0722], 'bt2020-ncl': [0.2627, 0.0593] } as const
type Matrix = keyof typeof LUMA

const PATCHES = [
  [255, 0, 0],
  [0, 255, 0],
  [0, 0, 255],
  [255, 255, 0],
  [40, 90, 200],
  [128, 128, 128],
  [255, 255, 255],
] as const
type Rgb = readonly [number, number, number]

/** One colour in limited range. */
function makeSample(
  [red, green, blue]: Rgb,
  matrix: Matrix,
  { depth = 8, width = 64, height = 64 } = {},
): VideoSample {
  // Blue in 8 bits with `bt709` has a luma of 0.0722 and becomes Y 32, U 240, V 118. In 10 bits
  // the values are multiplied by 4 before rounding, which gives 127, 960 and 471.
  const [r, g, b] = [red / 255, green / 255, blue / 255]
  const [redShare, blueShare] = LUMA[matrix]
  const luma = redShare * r + (1 - redShare - blueShare) * g + blueShare * b
  const values = [
    16 + 219 * luma,
    128 + (224 * (b - luma)) / (2 * (1 - blueShare)),
    128 + (224 * (r - luma)) / (2 * (1 - redShare)),
  ].map((value) => Math.round(value * 2 ** (depth - 8))) as [number, number, number]
  // The planes lie one behind the other: for 64 by 64 that is Y up to 4096, U up to 5120 and V up
  // to 6144. Width and height must be even for the quarters to fit.
  const size = width * height
  const data = new (depth > 8 ? Uint16Array : Uint8Array)(size * 1.5)
  data.fill(values[0], 0, size)
  data.fill(values[1], size, size * 1.25)
  data.fill(values[2], size * 1.25)
  const colorSpace = { primaries: 'bt709', transfer: 'bt709', matrix, fullRange: false }
  const frame = new VideoFrame(data, {
    format: (depth > 8 ? `I420P${depth}` : 'I420') as VideoPixelFormat,
    codedWidth: width,
    codedHeight: height,
    timestamp: 0,
    duration: 100_000,
    colorSpace: colorSpace as VideoColorSpaceInit,
  })
  return new VideoSample(frame)
}

/**
 * Closes the sample, so it can be read only once. Any height is squeezed into the square, which
 * does no harm to a single colour.
 */
function colorOf(sample: VideoSample, willReadFrequently: boolean): number[] {
  const context = new OffscreenCanvas(64, 64).getContext('2d', { willReadFrequently })!
  const look = { hdr: null, colorSpace: 'srgb', keepLight: false } as const
  drawSample(context, sample, { x: 0, y: 0, width: 64, height: 64 }, look)
  sample.close()
  return [...context.getImageData(32, 32, 1, 1).data.slice(0, 3)]
}

/**
 * The worst channel of the worst patch decides; the message lists all colours that were read.
 */
function expectNear(colors: readonly number[][], patches: readonly Rgb[]): void {
  const distances = colors.map((color, at) =>
    Math.max(...color.map((value, channel) => Math.abs(value - patches[at]![channel]!))),
  )
  expect(Math.max(...distances), JSON.stringify(colors)).toBeLessThanOrEqual(3)
}

it.each([
  ['smpte170m', 10],
  ['bt709', 8],
  ['bt709', 10],
  ['bt2020-ncl', 8],
  ['bt2020-ncl', 10],
] as const)('keeps the blue of %s in %d bits where the processor draws', async (matrix, depth) => {
  const colors: number[][] = []
  for (const patch of PATCHES) {
    const sample = await toFullRange(makeSample(patch, matrix, { depth }), depth)
    expect(sample).toMatchObject({ timestamp: 0, duration: 0.1 })
    colors.push(colorOf(sample, true))
  }
  expectNear(colors, PATCHES)
})

// Both heights are even, as `makeSample` needs, and stand close to either side of the size where
// the expected matrix changes.
it.each([
  ['smpte170m', 576],
  ['bt709', 578],
] as const)('reads a film without colour tags as %s at %d lines', async (matrix, height) => {
  const colors: number[][] = []
  for (const patch of PATCHES) {
    const target = new BufferTarget()
    const film = new Output({ format: new WebMOutputFormat(), target })
    const source = new VideoSampleSource({
      codec: 'vp8',
      bitrate: 2_000_000,
      // The frames do carry their matrix when they are encoded; without this line the reader could
      // take it from the film.
      onEncodedPacket: (_, meta) => delete meta?.decoderConfig?.colorSpace,
    })
    film.addVideoTrack(source)
    await film.start()
    await source.add(makeSample(patch, matrix, { height }))
    // The target has its buffer only once the film is finalized.
    await film.finalize()
    const { input, sink } = await openVideoSource(new BufferSource(target.buffer!))
    colors.push(colorOf((await sink.getSample(0))!, false))
    input.dispose()
  }
  expectNear(colors, PATCHES)
})
