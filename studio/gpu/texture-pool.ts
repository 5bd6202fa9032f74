import { createFrameTexture } from './frame-textures'

const MIN_KEPT_TEXTURES = 8

/** Lends frame-sized `rgba8unorm` textures to draw into, copy to and sample. */
export class GpuTexturePool {
  private readonly inUse = new Set<GPUTexture>()
  /** Last released last. */
  private readonly idle: GPUTexture[] = []
  private peakInUse = 0

  constructor(private readonly device: GPUDevice) {}

  /** Its content is whatever the last borrower left. */
  acquire(width: number, height: number): GPUTexture {
    const index = this.idle.findLastIndex((texture) => texture.width === width && texture.height === height)
    const texture =
      index < 0
        ? createFrameTexture(this.device, 'pooled-frame', { width, height }, 'rgba8unorm')
        : this.idle.splice(index, 1)[0]!
    this.inUse.add(texture)
    this.peakInUse = Math.max(this.peakInUse, this.inUse.size)
    return texture
  }

  /** Keeps what the fullest frame needed; textures of sizes no longer asked for are the first to go. */
  release(texture: GPUTexture): void {
    if (!this.inUse.delete(texture)) return
    this.idle.push(texture)
    if (this.idle.length > Math.max(MIN_KEPT_TEXTURES, this.peakInUse)) this.idle.shift()?.destroy()
  }

  destroy(): void {
    for (const texture of [...this.inUse, ...this.idle]) texture.destroy()
    this.inUse.clear()
    this.idle.length = 0
  }
}
