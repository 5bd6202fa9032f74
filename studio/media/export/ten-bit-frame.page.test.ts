/*
 * Packs a picture of colored bars for each color space and reads the samples back from the planes.
 * The CPU result is made once for each space and serves twice: its codes are held against known
 * levels, and it is the measure for the GPU.
 */
import { describe, expect, it } from 'vitest'
import { lightToHalf } from '@/assets/half-float'
import { requestCachedDevice } from '@/gpu/device'
import type { ExportColorSpace } from '../records'
import { packYuv420P10, packYuv420P10OnCpu, type TenBitFrame } from './ten-bit-frame'

/** Its chroma rows have an odd length. */
const SIZE = { width: 22, height: 12 }

/**
 * Each bar is painted to the right edge and the next covers the rest. They start at 0, 4, 8, 12
 * and 16, and the grey one ends at 22.
 */
function drawBars(colors: readonly string[]) {
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
  const context = canvas.getContext('2d', { alpha: false })!
  colors.forEach((color, index) => {
    context.fillStyle = color
    context.fillRect(index * 4, 0, SIZE.width, SIZE.height)
  })
  return { canvas, context }
}

/**
 * Follows the stride of each plane, which drops padding: 11 chroma samples take 22 bytes, but a
 * row from the GPU has 24.
 */
function samplesOf({ data, layout }: TenBitFrame): number[][] {
  const view = new DataView(data.buffer)
  return layout.map(({ offset, stride }, plane) => {
    const [width, height] = plane === 0 ? [SIZE.width, SIZE.height] : [SIZE.width / 2, SIZE.height / 2]
    return Array.from({ length: width * height }, (_, index) =>
      view.getUint16(offset + Math.floor(index / width) * stride + (index % width) * 2, true),
    )
  })
}

const BARS = ['#000000', '#ffffff', '#ff0000', '#3366cc', '#808080']

// White of standard range is 64 + 876 = 940. The two HDR curves put it at about 0.58 and 0.75 of
// that span, which leaves codes for brighter light.
describe.each<[ExportColorSpace, white: number]>([
  ['rec2020', 940],
  ['hdr-pq', 573],
  ['hdr-hlg', 721],
])('%s', (colorSpace, white) => {
  const { canvas, context } = drawBars(BARS)
  // Half floats, as the CPU path takes them.
  const { data } = context.getImageData(0, 0, SIZE.width, SIZE.height, { pixelFormat: 'rgba-float16' })
  const pixels = new Uint16Array(data.buffer)
  const request = { ...SIZE, workingGamut: 'srgb', colorSpace } as const
  const onCpu = samplesOf(packYuv420P10OnCpu({ ...request, pixels }))

  it('has black, white and grey where the signal wants them', () => {
    const [luma, cb, cr] = onCpu
    expect(luma![0]).toBe(64)
    // Pixel 5 lies in the white bar. In the chroma below, places 0, 2 and 9 are black, white and
    // grey.
    expect(Math.abs(luma![5]! - white)).toBeLessThanOrEqual(1)
    expect([cb![0], cr![0], cb![2], cr![2], cb![9], cr![9]]).toEqual(Array(6).fill(512))
  })

  it('keeps light above white where the signal has room for it', () => {
    // Through the sRGB curve, 1.353 is about twice the light of white.
    const bright = new Uint16Array(pixels.length).fill(lightToHalf(1.353))
    const [luma] = samplesOf(packYuv420P10OnCpu({ ...request, pixels: bright }))
    if (colorSpace === 'rec2020') expect(luma![0]).toBe(white)
    else expect(luma![0]).toBeGreaterThan(white + 50)
  })

  it('comes out of the GPU as out of the CPU', async () => {
    const device = (await requestCachedDevice())!
    const packed = await packYuv420P10(device, request, null, { source: canvas, workingColorSpace: 'srgb' })
    const difference = samplesOf(packed!.frame).flatMap((plane, index) =>
      plane.map((sample, at) => Math.abs(sample - onCpu[index]![at]!)),
    )
    // Float precision may tip a rounding, so one code of difference is allowed.
    expect(Math.max(...difference)).toBeLessThanOrEqual(1)
  })
})
