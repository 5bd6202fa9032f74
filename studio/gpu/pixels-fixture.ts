import { context2D } from '@/base/canvas-pool'
import { requestCachedDevice } from './device'

export type Pixel = [red: number, green: number, blue: number, alpha: number]

export const TEST_SIZE = { width: 64, height: 36 }

export async function testDevice(): Promise<GPUDevice> {
  const device = await requestCachedDevice()
  if (!device) throw new Error('These tests need WebGPU')
  device.onuncapturederror = ({ error }) => reportError(new Error(error.message))
  return device
}

/** A canvas of the test size in one CSS colour, or painted by a function. */
export function testCanvas(
  paint: string | ((context: OffscreenCanvasRenderingContext2D) => void),
  settings?: CanvasRenderingContext2DSettings & { colorType?: 'float16' },
): OffscreenCanvas {
  const canvas = new OffscreenCanvas(TEST_SIZE.width, TEST_SIZE.height)
  const context = context2D(canvas, settings)
  if (typeof paint === 'function') paint(context)
  else {
    context.fillStyle = paint
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  return canvas
}

/** What a 2D canvas shows of a picture at a point, without premultiplication. */
export function pixelAt(picture: OffscreenCanvas, x = 1, y = 1): Pixel {
  return readPixels(picture)(x, y)
}

/** For many points of one picture. */
export function readPixels(picture: OffscreenCanvas): (x: number, y: number) => Pixel {
  const { width, height } = picture
  const context = context2D(new OffscreenCanvas(width, height), { willReadFrequently: true })
  context.drawImage(picture, 0, 0)
  const { data } = context.getImageData(0, 0, width, height)
  return (x, y) => [...data.subarray((y * width + x) * 4, (y * width + x) * 4 + 4)] as Pixel
}

/** A canvas that the compositors can present on. */
export function gpuCanvas(
  device: GPUDevice,
  format: GPUTextureFormat = navigator.gpu.getPreferredCanvasFormat(),
): { canvas: OffscreenCanvas; context: GPUCanvasContext } {
  const canvas = new OffscreenCanvas(TEST_SIZE.width, TEST_SIZE.height)
  const context = canvas.getContext('webgpu')!
  context.configure({
    device,
    format,
    alphaMode: 'premultiplied',
    ...(format === 'rgba16float' && { toneMapping: { mode: 'extended' } }),
  })
  return { canvas, context }
}
