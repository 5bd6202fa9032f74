import type { Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import { bindPass, encodeFullScreen, type FullScreenPass, fullScreenPass } from '../full-screen'
import { copySourceToTexture, mediaSourceSize } from '../source-upload'
import { HALVE_WGSL } from './media-shaders'

const MAX_BYTES = 256 * 1024 * 1024

/** Still pictures that stay on the GPU over frames, with a copy of half the size for each time that one shrinks by half. */
export class StillTextures {
  private readonly textures = new LruCache<CanvasImageSource, GPUTexture>({
    maxBytes: MAX_BYTES,
    sizeOf: ({ width, height }) => (width * height * 4 * 4) / 3,
    onEvict: (texture) => texture.destroy(),
  })
  private readonly colorSpaces = new WeakMap<GPUTexture, PredefinedColorSpace>()
  private halve: FullScreenPass | undefined

  constructor(private readonly device: GPUDevice) {}

  /** Good until the next call. */
  of(source: CanvasImageSource, colorSpace: PredefinedColorSpace): GPUTexture {
    const known = this.textures.get(source)
    if (known && this.colorSpaces.get(known) === colorSpace) return known
    const size = mediaSourceSize(source)
    const texture = this.create(size)
    copySourceToTexture(this.device, source, texture, { colorSpace })
    this.fillLevels(texture)
    this.colorSpaces.set(texture, colorSpace)
    this.textures.set(source, texture)
    return texture
  }

  destroy(): void {
    this.textures.clear()
  }

  private create({ width, height }: Size): GPUTexture {
    return this.device.createTexture({
      label: 'still-picture',
      size: [width, height],
      mipLevelCount: 1 + Math.floor(Math.log2(Math.max(width, height))),
      format: 'rgba8unorm',
      usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST | GPUTextureUsage.RENDER_ATTACHMENT,
    })
  }

  private fillLevels(texture: GPUTexture): void {
    this.halve ??= fullScreenPass(this.device, {
      label: 'halve-picture',
      code: HALVE_WGSL,
      bindings: ['texture'],
      format: 'rgba8unorm',
    })
    const encoder = this.device.createCommandEncoder({ label: 'halve-picture' })
    const levelView = (baseMipLevel: number) => texture.createView({ baseMipLevel, mipLevelCount: 1 })
    for (let level = 1; level < texture.mipLevelCount; level++) {
      const group = bindPass(this.device, this.halve, [levelView(level - 1)])
      encodeFullScreen(encoder, levelView(level), this.halve.pipeline, group)
    }
    this.device.queue.submit([encoder.finish()])
  }
}
