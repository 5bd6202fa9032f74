import { expect, it } from 'vitest'
import { createFrameTexture } from '../frame-textures'
import { testDevice } from '../pixels-fixture'
import { TexturePixels } from './texture-pixels'

/** A row for each alpha with every colour that it can hold, and too narrow for the rows of a buffer. */
const SIZE = { width: 250, height: 256 }

function everyPremultipliedColor(): Uint8Array<ArrayBuffer> {
  const texels = new Uint8Array(SIZE.width * SIZE.height * 4)
  for (let at = 0; at < texels.length; at += 4) {
    const column = (at / 4) % SIZE.width
    const alpha = Math.floor(at / 4 / SIZE.width)
    texels.set(
      [column, column * 3, 255 - column].map((part) => Math.min(alpha, part & 255)),
      at,
    )
    texels[at + 3] = alpha
  }
  return texels
}

it.each([{ alpha: true }, { alpha: false }, { colorSpace: 'display-p3' } as const])(
  'leaves the same pixels on a canvas as a canvas of the GPU: %o',
  async (settings) => {
    const device = await testDevice()
    const { colorSpace = 'srgb' } = settings as CanvasRenderingContext2DSettings
    const texels = everyPremultipliedColor()
    const write = (texture: GPUTexture) =>
      device.queue.writeTexture({ texture }, texels, { bytesPerRow: SIZE.width * 4 }, SIZE)
    const openCanvas = () => new OffscreenCanvas(SIZE.width, SIZE.height)
    const readPixels = (context: OffscreenCanvasRenderingContext2D) =>
      context.getImageData(0, 0, SIZE.width, SIZE.height, { colorSpace }).data

    const gpuCanvas = openCanvas()
    const gpuContext = gpuCanvas.getContext('webgpu') as GPUCanvasContext
    gpuContext.configure({
      device,
      colorSpace,
      format: 'rgba8unorm',
      alphaMode: 'premultiplied',
      usage: GPUTextureUsage.COPY_DST | GPUTextureUsage.RENDER_ATTACHMENT,
    })
    write(gpuContext.getCurrentTexture())
    const drawn = openCanvas().getContext('2d', settings)!
    drawn.drawImage(gpuCanvas, 0, 0)

    const texture = createFrameTexture(device, 'picture', SIZE, 'rgba8unorm')
    write(texture)
    const put = openCanvas().getContext('2d', settings)!
    const pixels = new TexturePixels(device)
    await pixels.putOnto(put, texture, { x: 0, y: 0 }, colorSpace)
    pixels.destroy()
    texture.destroy()
    expect(readPixels(put)).toEqual(readPixels(drawn))
  },
)

it.each([
  [true, [200, 100, 50, 128]],
  [false, [100, 50, 25, 255]],
])(
  'puts straight colour onto a canvas, with black behind it where that has no alpha: %s',
  async (alpha, seen) => {
    const device = await testDevice()
    const texture = createFrameTexture(device, 'picture', { width: 1, height: 1 }, 'rgba8unorm')
    device.queue.writeTexture({ texture }, new Uint8Array([200, 100, 50, 128]), {}, [1, 1])
    const context = new OffscreenCanvas(1, 1).getContext('2d', { alpha })!
    const pixels = new TexturePixels(device)
    await pixels.putOnto(context, texture, { x: 0, y: 0 }, 'srgb', false)
    pixels.destroy()
    texture.destroy()
    const { data } = context.getImageData(0, 0, 1, 1)
    const losses = seen.map((value, channel) => Math.abs(value - data[channel]!))
    expect(Math.max(...losses)).toBeLessThanOrEqual(1)
  },
)
