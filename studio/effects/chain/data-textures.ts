import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import type { ChainTexture } from './chain-textures'

const log = createLogger('GpuEffects')

const MAX_BYTES = 64 * 1024 * 1024
/** Values that change with time make another texture for each frame, however small. */
const MAX_TEXTURES = 64
const MAX_ENTRIES_REMEMBERED = 512

type DataTexture = NonNullable<GpuEffectDefinition['dataTexture']>

interface EntryTexture {
  contentKey: string
  /** Of the texture that shows this content, or the last good one when it can't be built; null without one. */
  cacheKey: string | null
}

/**
 * Pictures that effects compute on the processor, such as colour ramps, by their content: clips with the same
 * content share one, and clips with different content don't rebuild each other's.
 */
export class DataTextures {
  private readonly textures = new LruCache<string, ChainTexture>({
    maxBytes: MAX_BYTES,
    maxEntries: MAX_TEXTURES,
    sizeOf: ({ texture }, key) =>
      texture.width * texture.height * texture.depthOrArrayLayers * 4 + 2 * key.length,
    onEvict: ({ texture }) => this.retired.push(texture),
  })
  private readonly lastOfEntry = new LruCache<string, EntryTexture>({ maxEntries: MAX_ENTRIES_REMEMBERED })
  /** Evicted, but perhaps bound in the chain that is being encoded. */
  private retired: GPUTexture[] = []

  constructor(private readonly device: GPUDevice) {}

  /** Null when it can't be built and the effect never had one that could. */
  textureOf(
    entryId: string,
    effectId: string,
    source: DataTexture,
    values: EffectValues,
    colorSpace: PredefinedColorSpace,
    picture: Size,
  ): ChainTexture | null {
    const last = this.lastOfEntry.get(entryId)
    const contentKey = source.key(values, colorSpace, picture)
    if (last?.contentKey === contentKey) {
      if (last.cacheKey === null) return null
      const known = this.textures.get(last.cacheKey)
      if (known) return known
    }
    let cacheKey: string | null = `${effectId} ${contentKey}`
    if (!this.textures.has(cacheKey)) {
      try {
        this.textures.set(cacheKey, this.upload(effectId, source, values, colorSpace, picture))
      } catch (error) {
        log.warn(`Failed to build data texture for ${effectId}`, error)
        cacheKey = last?.cacheKey && this.textures.has(last.cacheKey) ? last.cacheKey : null
      }
    }
    this.lastOfEntry.set(entryId, { contentKey, cacheKey })
    return (cacheKey !== null && this.textures.get(cacheKey)) || null
  }

  /** To be called once the chain is submitted. */
  destroyRetired(): void {
    if (this.retired.length === 0) return
    for (const texture of this.retired) texture.destroy()
    this.retired = []
  }

  destroy(): void {
    this.textures.clear()
    this.lastOfEntry.clear()
    this.destroyRetired()
  }

  private upload(
    effectId: string,
    { dimension, build }: DataTexture,
    values: EffectValues,
    colorSpace: PredefinedColorSpace,
    picture: Size,
  ): ChainTexture {
    const { width, height, depth, data } = build(values, colorSpace, picture)
    const size = [width, height, depth]
    const texture = this.device.createTexture({
      label: `effect-${effectId}-data`,
      size,
      dimension,
      format: 'rgba8unorm',
      usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST,
    })
    this.device.queue.writeTexture({ texture }, data, { bytesPerRow: width * 4, rowsPerImage: height }, size)
    return { texture, view: texture.createView({ dimension }) }
  }
}
