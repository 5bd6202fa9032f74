import { createFrameTexture } from './frame-textures'

/** Idle textures are kept as long as the fullest frame needed about as much. */
const MIN_KEPT_BYTES = 256 * 1024 * 1024

/** What the pool lends; light and distances need more than 8 bits. */
export type PooledFormat = 'rgba8unorm' | 'rgba16float' | 'r32float' | 'rg32float'

const BYTES_PER_PIXEL: Record<PooledFormat, number> = {
  rgba8unorm: 4,
  rgba16float: 8,
  r32float: 4,
  rg32float: 8,
}

/** Lends textures to draw into, copy to and sample. */
export class GpuTexturePool {
  private readonly inUse = new Set<GPUTexture>()
  /** Last released last. */
  private readonly idle: GPUTexture[] = []
  private bytesInUse = 0
  private idleBytes = 0
  private peakBytes = 0

  constructor(private readonly device: GPUDevice) {}

  /** Its content is whatever the last borrower left. */
  acquire(width: number, height: number, format: PooledFormat = 'rgba8unorm'): GPUTexture {
    const index = this.idle.findLastIndex(
      (texture) => texture.width === width && texture.height === height && texture.format === format,
    )
    const texture =
      index < 0
        ? createFrameTexture(this.device, 'pooled-frame', { width, height }, format)
        : this.idle.splice(index, 1)[0]!
    const bytes = textureBytes(texture)
    if (index >= 0) this.idleBytes -= bytes
    this.inUse.add(texture)
    this.bytesInUse += bytes
    this.peakBytes = Math.max(this.peakBytes, this.bytesInUse)
    return texture
  }

  /** Textures of sizes no longer asked for are the first to go. One that isn't lent is left alone: false. */
  release(texture: GPUTexture): boolean {
    if (!this.inUse.delete(texture)) return false
    const bytes = textureBytes(texture)
    this.bytesInUse -= bytes
    this.idle.push(texture)
    this.idleBytes += bytes
    while (this.idleBytes > Math.max(MIN_KEPT_BYTES, 2 * this.peakBytes)) {
      const oldest = this.idle.shift()!
      this.idleBytes -= textureBytes(oldest)
      oldest.destroy()
    }
    return true
  }

  /** It belongs to the caller from now on, also when it is released. */
  handOver(texture: GPUTexture): void {
    if (this.inUse.delete(texture)) this.bytesInUse -= textureBytes(texture)
  }

  destroy(): void {
    for (const texture of [...this.inUse, ...this.idle]) texture.destroy()
    this.inUse.clear()
    this.idle.length = 0
    this.bytesInUse = 0
    this.idleBytes = 0
  }
}

/** Of a texture that the pool made. */
export function textureFormat({ format }: GPUTexture): PooledFormat {
  return format as PooledFormat
}

export function textureBytes(texture: GPUTexture): number {
  return texture.width * texture.height * BYTES_PER_PIXEL[textureFormat(texture)]
}
