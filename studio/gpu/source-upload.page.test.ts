/*
 * Checks uploads, the texture pool and the cached device against a real GPU. Most upload tests
 * draw a picture with known colours, copy it onto a texture and read single texels back through
 * `texelAt`. They share one device, while the last test requests its own through the cache and
 * destroys it.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { createRenderCanvasContext } from '@/base/canvas-pool'
import { requestCachedDevice } from './device'
import { createFrameTexture } from './frame-textures'
import { gpuCanvas, type Pixel, TEST_SIZE, testCanvas, testDevice } from './pixels-fixture'
import { copySourceToTexture, mediaSourceSize } from './source-upload'
import { GpuTexturePool } from './texture-pool'
import { drawVideoFrame } from './video-frames'

type UploadOfFrame = [device: GPUDevice, frame: VideoFrame, texture: GPUTexture]

const { width, height } = TEST_SIZE
let device: GPUDevice

beforeAll(async () => {
  device = await testDevice()
})

async function texelAt(texture: GPUTexture, x = 0, y = 0): Promise<Pixel> {
  const { COPY_DST, MAP_READ } = GPUBufferUsage
  // One row of 256 bytes is the smallest that WebGPU's row alignment allows, although a single
  // texel is read.
  const buffer = device.createBuffer({ size: 256, usage: COPY_DST | MAP_READ })
  const encoder = device.createCommandEncoder()
  encoder.copyTextureToBuffer({ texture, origin: [x, y] }, { buffer, bytesPerRow: 256 }, [1, 1])
  device.queue.submit([encoder.finish()])
  await buffer.mapAsync(GPUMapMode.READ)
  // Four bytes are a whole `rgba8unorm` texel, but only red and green of an `rgba16float` one.
  return [...new Uint8Array(buffer.getMappedRange(), 0, 4)] as Pixel
}

/** A half-float canvas that the GPU has filled with half-covered red. */
function gpuRed(): OffscreenCanvas {
  const { canvas, context } = gpuCanvas(device, 'rgba16float')
  const encoder = device.createCommandEncoder()
  const view = context.getCurrentTexture().createView()
  // Premultiplied: full red at half cover has 0.5 in both the red and the alpha channel.
  const clearValue = [0.5, 0, 0, 0.5]
  encoder
    .beginRenderPass({ colorAttachments: [{ view, loadOp: 'clear', storeOp: 'store', clearValue }] })
    .end()
  device.queue.submit([encoder.finish()])
  return canvas
}

describe('copySourceToTexture', () => {
  const sources: [string, () => OffscreenCanvas][] = [
    ['8-bit', () => testCanvas('rgb(255 0 0 / 0.5)')],
    ['half-float', () => testCanvas('rgb(255 0 0 / 0.5)', { colorType: 'float16' })],
    ['half-float WebGPU', gpuRed],
  ]

  // The same half-covered red has to come out as 255 with straight alpha and as 128 when
  // premultiplied, whatever kind of canvas it came from.
  it.each(sources)('takes %s canvases, with straight or premultiplied alpha', async (_, draw) => {
    const texture = new GpuTexturePool(device).acquire(width, height)
    copySourceToTexture(device, draw(), texture)
    expect(await texelAt(texture)).toEqual([255, 0, 0, 128])
    copySourceToTexture(device, draw(), texture, { premultiplied: true })
    expect(await texelAt(texture)).toEqual([128, 0, 0, 128])
    texture.destroy()
  })

  it('takes pictures that are larger than a buffer may be', async () => {
    // 8190 × 4100 pixels of 8 bytes are 268,632,000 bytes, just above 256 MB (268,435,456), so the
    // copy has to be split.
    const [wide, high] = [8190, 4100]
    const canvas = new OffscreenCanvas(wide, high)
    const context = createRenderCanvasContext(canvas, { colorBlending: 'linear' })
    context.fillStyle = '#ff0000'
    // The only red pixel is the very last one, so it arrives only if the last strip is copied and
    // lands in its place.
    context.fillRect(wide - 1, high - 1, 1, 1)
    const texture = createFrameTexture(device, 'large', canvas, 'rgba16float')
    copySourceToTexture(device, canvas, texture)
    // 1.0 as a half float is 0x3c00, with the low byte first; the other two bytes are green.
    const halfFloatRed = [0, 0x3c, 0, 0]
    expect(await texelAt(texture, wide - 1, high - 1)).toEqual(halfFloatRed)
    expect(await texelAt(texture, wide - 1, high - 2)).toEqual([0, 0, 0, 0])
    texture.destroy()
  })

  it('knows the size of a video frame as it is shown', () => {
    const frame = new VideoFrame(testCanvas('#000000'), { timestamp: 0, displayWidth: 32, displayHeight: 36 })
    expect(mediaSourceSize(frame)).toEqual({ width: 32, height: 36 })
    frame.close()
  })

  it.each([
    ['copied', copySourceToTexture],
    ['imported', (...[to, frame, texture]: UploadOfFrame) => drawVideoFrame(to, frame, texture, 'srgb')],
  ])('keeps all of a video frame that is shown wider than it is stored: %s', async (_, upload) => {
    const canvas = testCanvas((context) => {
      context.fillStyle = '#ff0000'
      context.fillRect(0, 0, width, height)
      context.fillStyle = '#0000ff'
      context.fillRect(width * 0.75, 0, width / 4, height)
    })
    // Shown at twice its width, the frame's blue quarter covers 1.5 to 2 widths. The samples at
    // 1.25 and 1.75 lie beyond the stored width, so a copy that doesn't stretch the picture fails.
    const frame = new VideoFrame(canvas, { timestamp: 0, displayWidth: width * 2, displayHeight: height })
    const texture = createFrameTexture(device, 'shown', mediaSourceSize(frame), 'rgba8unorm')
    upload(device, frame, texture)
    expect(await texelAt(texture, width * 1.25)).toEqual([255, 0, 0, 255])
    expect(await texelAt(texture, width * 1.75)).toEqual([0, 0, 255, 255])
    frame.close()
    texture.destroy()
  })
})

it('lends textures again and keeps as many as a frame needs', () => {
  const pool = new GpuTexturePool(device)
  const frame = () => Array.from({ length: 12 }, () => pool.acquire(8, 8))
  const first = frame()
  expect(new Set(first).size).toBe(12)
  // The first texture is released twice on purpose. If the pool then lent it twice, the second
  // frame would hold fewer than twelve different textures and the sets would differ.
  for (const texture of [...first, first[0]!]) pool.release(texture)
  const second = frame()
  expect(new Set(second)).toEqual(new Set(first))
  expect(pool.acquire(16, 8)).not.toBe(second[0])
  pool.destroy()
})

it('shares one device until it is lost', async () => {
  // Both requests start before either has finished, so they have to share the pending one.
  const [first, second] = await Promise.all([requestCachedDevice(), requestCachedDevice()])
  expect(first).toBe(second)
  first!.destroy()
  // The loss is reported asynchronously; asking again before that could still give the old device.
  await first!.lost
  const next = await requestCachedDevice()
  expect(next).not.toBe(first)
  expect(next!.features.has('float32-filterable')).toBe(true)
})
