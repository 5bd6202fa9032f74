/*
 * Draws a funnel through the occlusion pass on a GPU device and compares each channel with a
 * reference worked out from the same arrays. Pixels go up and come back as half floats, so
 * conversions sit at both ends.
 */
import { expect, it } from 'vitest'
import { halfToFloat, lightToHalf } from '@/assets/half-float'
import { createFrameTexture } from '@/gpu/frame-textures'
import { testDevice } from '@/gpu/pixels-fixture'
import { copyTexture, readTexels } from '@/gpu/shaders/texture-readback'
import { Finisher } from './finisher'
import { type FloatImage, occlusionReference } from './reference'

const size = { width: 33, height: 24 }
const centre = { x: size.width / 2, y: size.height / 2 }
const PIXEL_BYTES = 8

/**
 * Passes `draw` the offset of each pixel's middle from `centre`: column 16 gives x = 0, row 12
 * gives y = 0.5. Rounding to half floats here gives the reference the same values as the texture.
 */
function image(draw: (x: number, y: number) => number[]): FloatImage {
  const pixels = Array.from({ length: size.width * size.height }, (_, at) =>
    draw((at % size.width) + 0.5 - centre.x, Math.floor(at / size.width) + 0.5 - centre.y),
  )
  return { ...size, data: Float32Array.from(pixels.flat(), (value) => halfToFloat(toHalf(value))) }
}

/**
 * The magnitude is converted alone and the sign bit is set afterwards, as normals have negative
 * parts.
 */
function toHalf(value: number): number {
  return value < 0 ? 0x8000 | lightToHalf(-value) : lightToHalf(value)
}

function upload(device: GPUDevice, { data }: FloatImage): GPUTexture {
  const texture = createFrameTexture(device, 'occlusion-input', size, 'rgba16float')
  const layout = { bytesPerRow: size.width * PIXEL_BYTES }
  device.queue.writeTexture({ texture }, Uint16Array.from(data, toHalf), layout, [size.width, size.height])
  return texture
}

async function download(device: GPUDevice, texture: GPUTexture): Promise<Float32Array> {
  const encoder = device.createCommandEncoder()
  const copy = copyTexture(device, encoder, texture, PIXEL_BYTES)
  // The copy has to be submitted before its texels are read.
  device.queue.submit([encoder.finish()])
  return Float32Array.from(new Uint16Array((await readTexels(copy)).buffer as ArrayBuffer), halfToFloat)
}

it.each([1, 2.5])(
  'shades the walls of a funnel as the reference does, at intensity %d',
  async (intensity) => {
    const device = await testDevice()
    const settings = { intensity, radius: 24, zoom: 1000, focusDistance: 1000, centre }
    const color = image(() => [0.6, 0.5, 0.4, 1])
    // Depth is 1000 − 0.8 · `away`, so the middle lies deepest; 10 px out the magnification is
    // 1000 / 992 ≈ 1.008. Alpha 0 means fully covered.
    const aux = image((x, y) => {
      const away = Math.max(Math.hypot(x, y), 0.001)
      return [1000 / (1000 - 0.8 * away), (0.4 * x) / away, (-0.4 * y) / away, 0]
    })
    const shaded = new Finisher(device).occlude(upload(device, color), upload(device, aux), settings)
    const drawn = await download(device, shaded)
    const expected = occlusionReference(color, aux, settings).data
    const apart = drawn.map((value, at) => Math.abs(value - expected[at]!))
    expect(Math.max(...apart)).toBeLessThan(0.005)
    // Red of column 16, row 12: 4 · (12 · 33 + 16) = 1648. It starts at 0.6, so two unshaded
    // pictures that agree would still fail.
    const middle = 4 * (Math.floor(centre.y) * size.width + Math.floor(centre.x))
    expect(drawn[middle]).toBeLessThan(0.55)
  },
)
