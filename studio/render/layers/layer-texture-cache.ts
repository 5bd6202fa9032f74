import { type GpuTexturePool, textureBytes } from '@/gpu/texture-pool'

const BYTES_WITHOUT_MEMORY_REPORT = 500_000_000
const MAX_BYTES = 1_000_000_000
const MEMORY_SHARE = 1 / 8

/** Textures of what looks the same from frame to frame: still layers and the masks that cut them. */
export class LayerTextureCache {
  /** Least recently used first. */
  private readonly textures = new Map<string, GPUTexture>()
  /** The last look in each slot. */
  private readonly seen = new Map<string, string>()
  private readonly budget = textureBudget()

  get(look: string): GPUTexture | undefined {
    const texture = this.textures.get(look)
    if (!texture) return undefined
    this.textures.delete(look)
    this.textures.set(look, texture)
    return texture
  }

  /** Keeps a texture of the pool from the second time on that its slot looks alike. */
  offer(slot: string, look: string, texture: GPUTexture, pool: GpuTexturePool): void {
    if (this.seen.get(slot) === look && !this.textures.has(look)) {
      pool.handOver(texture)
      this.textures.set(look, texture)
    }
    this.seen.set(slot, look)
  }

  /** Between frames, as the one being drawn may still need any of them. */
  trim(): void {
    let bytes = 0
    for (const texture of this.textures.values()) bytes += textureBytes(texture)
    for (const [look, texture] of this.textures) {
      if (bytes <= this.budget) return
      bytes -= textureBytes(texture)
      this.textures.delete(look)
      texture.destroy()
    }
  }

  clear(): void {
    for (const texture of this.textures.values()) texture.destroy()
    this.textures.clear()
    this.seen.clear()
  }
}

/** An eighth of the device's memory. */
function textureBudget(): number {
  const { deviceMemory } = navigator as Navigator & { deviceMemory?: number }
  if (deviceMemory === undefined) return BYTES_WITHOUT_MEMORY_REPORT
  return Math.min(deviceMemory * MEMORY_SHARE * 1_000_000_000, MAX_BYTES)
}
