import { LruCache } from '@/base/lru-cache'
import type { ItemTransform, ShapeItem } from '@/document/records'
import { createFrameTexture } from '../frame-textures'
import { copySourceToTexture } from '../source-upload'

const MAX_BYTES = 64 * 1024 * 1024

/** A shape mask that was drawn into a picture of the frame's size. */
export interface BitmapMask {
  shape: ShapeItem
  transform: ItemTransform
  bitmap: OffscreenCanvas | ImageBitmap
  maskType: 'clip' | 'alpha'
  feather: number
  opacity: number
}

/** Mask pictures that stay on the GPU while their shape stays as it is. */
export class BitmapMaskTextures {
  private readonly textures = new LruCache<string, GPUTexture>({
    maxBytes: MAX_BYTES,
    sizeOf: (texture) => texture.width * texture.height * 4,
    onEvict: (texture) => texture.destroy(),
  })

  /** False when the target has another size than the mask. */
  copyTo(
    device: GPUDevice,
    mask: BitmapMask,
    target: GPUTexture,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): boolean {
    const { width, height } = mask.bitmap
    if (target.width !== width || target.height !== height) return false
    const key = maskKey(mask)
    let texture = this.textures.get(key)
    if (!texture) {
      texture = createFrameTexture(device, 'bitmap-mask', mask.bitmap, 'rgba8unorm')
      copySourceToTexture(device, mask.bitmap, texture, { colorSpace })
      this.textures.set(key, texture)
    }
    const encoder = device.createCommandEncoder({ label: 'bitmap-mask' })
    encoder.copyTextureToTexture({ texture }, { texture: target }, [width, height])
    device.queue.submit([encoder.finish()])
    return true
  }

  destroy(): void {
    this.textures.clear()
  }
}

/** Records are replaced when they change, so a shape's identity stands for all of its settings. */
const shapeNumbers = new WeakMap<ShapeItem, number>()
let lastShapeNumber = 0

function maskKey({ shape, transform, bitmap, maskType, feather, opacity }: BitmapMask): string {
  let number = shapeNumbers.get(shape)
  if (number === undefined) {
    number = ++lastShapeNumber
    shapeNumbers.set(shape, number)
  }
  const { x, y, width, height, rotation, cornerRadius } = transform
  const place = [x, y, width, height, rotation, transform.opacity, cornerRadius]
  return [number, bitmap.width, bitmap.height, ...place, maskType, feather, opacity].join()
}
