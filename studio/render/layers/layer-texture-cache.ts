import { type GpuTexturePool, textureBytes } from '@/gpu/texture-pool'

/** What hasn't been drawn for so many frames has mostly been edited, and never looks like that again. */
const KEPT_FRAMES = 30
const BYTES_WITHOUT_MEMORY_REPORT = 500_000_000
const MAX_BYTES = 1_000_000_000
const MEMORY_SHARE = 1 / 8

/** Textures of what looks the same from frame to frame: still layers and the masks that cut them. */
export class LayerTextureCache {
  /** Least recently used first. */
  private readonly textures = new Map<string, { texture: GPUTexture; usedAt: number }>()
  /** The last look in each slot. */
  private readonly seen = new Map<string, string>()
  private readonly budget = textureBudget()
  private frames = 0

  get(look: string): GPUTexture | undefined {
    const kept = this.textures.get(look)
    if (kept) this.use(look, kept.texture)
    return kept?.texture
  }

  /** Keeps a texture of the pool from the second time on that its slot looks alike. */
  offer(slot: string, look: string, texture: GPUTexture, pool: GpuTexturePool): void {
    if (this.seen.get(slot) === look && !this.textures.has(look)) {
      pool.handOver(texture)
      this.use(look, texture)
    }
    this.seen.set(slot, look)
  }

  /** Between frames, as the one being drawn may still need any of them. */
  trim(): void {
    this.frames++
    let bytes = 0
    for (const { texture } of this.textures.values()) bytes += textureBytes(texture)
    for (const [look, { texture, usedAt }] of this.textures) {
      if (bytes <= this.budget && this.frames - usedAt <= KEPT_FRAMES) return
      bytes -= textureBytes(texture)
      this.textures.delete(look)
      texture.destroy()
    }
  }

  clear(): void {
    for (const { texture } of this.textures.values()) texture.destroy()
    this.textures.clear()
    this.seen.clear()
  }

  private use(look: string, texture: GPUTexture): void {
    this.textures.delete(look)
    this.textures.set(look, { texture, usedAt: this.frames })
  }
}

/** An eighth of the device's memory. */
function textureBudget(): number {
  const { deviceMemory } = navigator as Navigator & { deviceMemory?: number }
  if (deviceMemory === undefined) return BYTES_WITHOUT_MEMORY_REPORT
  return Math.min(deviceMemory * MEMORY_SHARE * 1_000_000_000, MAX_BYTES)
}
