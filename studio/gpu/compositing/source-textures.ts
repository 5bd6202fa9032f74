import { createFrameTexture } from '../frame-textures'
import { copySourceToTexture, mediaSourceSize } from '../source-upload'
import { retainedSources } from './retained-sources'

const BYTES_PER_TEXEL = 8

/** Of this page or worker since it started. */
export const textureUploadStats = { uploadedBytes: 0, peakBytes: 0 }

/** The GPU copies of retained pictures. */
export class RetainedSourceTextures {
  private readonly copies = new Map<
    CanvasImageSource,
    { texture: GPUTexture; colorSpace: PredefinedColorSpace }
  >()

  of(device: GPUDevice, source: CanvasImageSource, colorSpace: PredefinedColorSpace): GPUTexture {
    const copy = this.copies.get(source)
    if (copy?.colorSpace === colorSpace) return copy.texture
    this.copies.delete(source)
    copy?.texture.destroy()
    const texture = uploadSourceTexture(device, source, colorSpace)
    this.copies.set(source, { texture, colorSpace })
    textureUploadStats.uploadedBytes += byteSizeOf(texture)
    return texture
  }

  /** Drops the copies of pictures that are no longer retained. */
  prune(): void {
    for (const [source, { texture }] of this.copies) {
      if (retainedSources.has(source)) continue
      texture.destroy()
      this.copies.delete(source)
    }
  }

  destroy(): void {
    for (const { texture } of this.copies.values()) texture.destroy()
    this.copies.clear()
  }
}

/** The pictures of one frame as textures, each uploaded once. */
export class SourceTexturePool {
  private readonly uploaded = new Map<CanvasImageSource, GPUTexture>()
  private liveBytes = 0
  private peakBytes = 0
  private uploadedBytes = 0

  constructor(
    private readonly device: GPUDevice,
    private readonly colorSpace: PredefinedColorSpace,
    private readonly retained?: RetainedSourceTextures,
  ) {}

  of(source: CanvasImageSource): GPUTexture {
    if (this.retained && retainedSources.has(source)) {
      return this.retained.of(this.device, source, this.colorSpace)
    }
    const held = this.uploaded.get(source)
    if (held) return held
    const texture = uploadSourceTexture(this.device, source, this.colorSpace)
    this.uploaded.set(source, texture)
    this.liveBytes += byteSizeOf(texture)
    this.uploadedBytes += byteSizeOf(texture)
    this.peakBytes = Math.max(this.peakBytes, this.liveBytes)
    return texture
  }

  releaseExcept(sources: ReadonlySet<CanvasImageSource>): void {
    for (const [source, texture] of this.uploaded) {
      if (sources.has(source)) continue
      this.liveBytes -= byteSizeOf(texture)
      texture.destroy()
      this.uploaded.delete(source)
    }
  }

  destroy(): void {
    this.releaseExcept(new Set())
    textureUploadStats.peakBytes = Math.max(textureUploadStats.peakBytes, this.peakBytes)
    textureUploadStats.uploadedBytes = Math.max(textureUploadStats.uploadedBytes, this.uploadedBytes)
  }
}

export function uploadSourceTexture(
  device: GPUDevice,
  source: CanvasImageSource,
  colorSpace: PredefinedColorSpace,
): GPUTexture {
  const texture = createFrameTexture(device, 'source-picture', mediaSourceSize(source), 'rgba16float')
  try {
    copySourceToTexture(device, source, texture, { colorSpace })
  } catch (error) {
    texture.destroy()
    throw error
  }
  return texture
}

function byteSizeOf({ width, height }: GPUTexture): number {
  return width * height * BYTES_PER_TEXEL
}
