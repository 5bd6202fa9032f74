import type { Canvas2D } from '@/base/canvas-pool'
import type { Point, Size } from '@/base/geometry'
import { answerOf } from '../device'

const PIXEL_BYTES = 4
const HALVES_BYTES = 8
const ROW_ALIGNMENT = 256
const OPAQUE = 0xff

/** Brings textures into plain memory, and onto 2D canvases by their pixels. */
export class TexturePixels {
  /** Kept between frames, as fresh memory costs more than the copy; taken out while they are in use. */
  private idle: { buffer: GPUBuffer; image: ImageData } | null = null

  constructor(private readonly device: GPUDevice) {}

  /** In place of what lies there. The texture is `rgba8unorm` and in the colours of the canvas. */
  async putOnto(
    target: Canvas2D,
    texture: GPUTexture,
    { x, y }: Point,
    colorSpace: PredefinedColorSpace,
    isPremultiplied = true,
  ): Promise<void> {
    const { buffer, image } = this.take(texture, colorSpace)
    const rowBytes = paddedRow(texture)
    const encoder = this.device.createCommandEncoder({ label: 'texture-pixels' })
    encoder.copyTextureToBuffer({ texture }, { buffer, bytesPerRow: rowBytes }, [
      texture.width,
      texture.height,
    ])
    this.device.queue.submit([encoder.finish()])
    try {
      await answerOf(this.device, buffer.mapAsync(GPUMapMode.READ))
      const pixels = new Uint32Array(buffer.getMappedRange())
      fillImage(image, pixels, rowBytes / PIXEL_BYTES, isPremultiplied, hasAlpha(target))
    } catch (error) {
      buffer.destroy()
      throw error
    }
    buffer.unmap()
    target.putImageData(image, x, y)
    this.idle?.buffer.destroy()
    this.idle = { buffer, image }
  }

  /** Of an `rgba16float` texture, as `read` gets them, in rows of `stride` halves. */
  async readHalves<Result>(
    texture: GPUTexture,
    read: (halves: Uint16Array, stride: number) => Result,
  ): Promise<Result> {
    const bytesPerRow = alignedRow(texture.width * HALVES_BYTES)
    const buffer = this.device.createBuffer({
      label: 'texture-halves',
      size: bytesPerRow * texture.height,
      usage: GPUBufferUsage.COPY_DST | GPUBufferUsage.MAP_READ,
    })
    try {
      const encoder = this.device.createCommandEncoder({ label: 'texture-halves' })
      const size = [texture.width, texture.height]
      encoder.copyTextureToBuffer({ texture }, { buffer, bytesPerRow }, size)
      this.device.queue.submit([encoder.finish()])
      await answerOf(this.device, buffer.mapAsync(GPUMapMode.READ))
      return read(new Uint16Array(buffer.getMappedRange()), bytesPerRow / 2)
    } finally {
      buffer.destroy()
    }
  }

  destroy(): void {
    this.idle?.buffer.destroy()
    this.idle = null
  }

  private take(texture: GPUTexture, colorSpace: PredefinedColorSpace) {
    const { idle } = this
    const { width, height } = texture
    this.idle = null
    if (idle?.image.width === width && idle.image.height === height && idle.image.colorSpace === colorSpace) {
      return idle
    }
    idle?.buffer.destroy()
    const buffer = this.device.createBuffer({
      label: 'texture-pixels',
      size: paddedRow(texture) * height,
      usage: GPUBufferUsage.COPY_DST | GPUBufferUsage.MAP_READ,
    })
    return { buffer, image: new ImageData(width, height, { colorSpace }) }
  }
}

function paddedRow({ width }: Size): number {
  return alignedRow(width * PIXEL_BYTES)
}

function alignedRow(bytes: number): number {
  return Math.ceil(bytes / ROW_ALIGNMENT) * ROW_ALIGNMENT
}

/** Images hold straight colour. A canvas without alpha has black behind the picture. */
function fillImage(
  { data, width, height }: ImageData,
  pixels: Uint32Array,
  stride: number,
  isPremultiplied: boolean,
  keepsAlpha: boolean,
): void {
  const straight = new Uint32Array(data.buffer)
  const isSame = isPremultiplied !== keepsAlpha
  for (let row = 0; row < height; row++) {
    const start = row * stride
    for (let column = 0; column < width; column++) {
      const pixel = pixels[start + column]!
      const alpha = pixel >>> 24
      straight[row * width + column] =
        alpha === OPAQUE || alpha === 0 || isSame
          ? pixel
          : isPremultiplied
            ? scaleColor(pixel, OPAQUE / alpha)
            : scaleColor(pixel, alpha / OPAQUE)
    }
  }
  if (!keepsAlpha) for (let at = 3; at < data.length; at += PIXEL_BYTES) data[at] = OPAQUE
}

function scaleColor(pixel: number, factor: number): number {
  const part = (shift: number) => Math.round(((pixel >>> shift) & 255) * factor) << shift
  return (pixel & 0xff000000) | part(16) | part(8) | part(0)
}

function hasAlpha(context: Canvas2D): boolean {
  return (context as CanvasRenderingContext2D).getContextAttributes().alpha !== false
}
