import type { Rect, Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { confirmGpuWork, requestCachedDevice } from '@/gpu/device'
import { copySourceToTexture, mediaSourceSize } from '@/gpu/source-upload'
import { BindGroups } from './chain/bind-groups'
import { type ChainFormat, type ChainTexture, ChainTextures } from './chain/chain-textures'
import { EffectChain } from './chain/effect-chain'
import { TexturePasses } from './chain/texture-passes'
import type { EffectChainEntry } from './records'

const log = createLogger('GpuEffects')

/** The layers of a frame come in a few sizes, whose textures stay while they keep coming. */
const MAX_CHAIN_BYTES = 512 * 1024 * 1024
const MIN_SIDE = 2
/** Sizes and colour spaces whose result canvases are kept. */
const MAX_OUTPUTS = 8

type EncoderHolder = { current: GPUCommandEncoder }

interface OutputCanvas {
  canvas: OffscreenCanvas
  context: GPUCanvasContext
}

/**
 * Runs the effects of layers on the shared GPU device. Pictures in the chain and texture results hold straight
 * colour, canvases premultiplied colour.
 */
export class EffectsPipeline {
  /** Null without a GPU; layers are then drawn without their GPU effects. */
  static async create(): Promise<EffectsPipeline | null> {
    const device = await requestCachedDevice()
    if (!device) return null
    try {
      return new EffectsPipeline(device)
    } catch (error) {
      log.warn('GPU effects could not be set up', error)
      return null
    }
  }

  private readonly bindGroups: BindGroups
  private readonly texturePasses: TexturePasses
  private readonly chain: EffectChain
  private readonly outputs = new LruCache<string, OutputCanvas>({ maxEntries: MAX_OUTPUTS })
  private readonly textures = new LruCache<string, ChainTextures>({
    maxBytes: MAX_CHAIN_BYTES,
    sizeOf: (textures) => textures.byteSize,
    onEvict: (textures) => textures.destroy(),
  })
  private shaderMode: 'preview' | 'export' = 'preview'
  private linearLight = false
  private hdrPeak = 1

  private constructor(private readonly device: GPUDevice) {
    this.bindGroups = new BindGroups(device)
    this.texturePasses = new TexturePasses(device, this.bindGroups)
    this.chain = new EffectChain(device, this.bindGroups, this.texturePasses)
  }

  getDevice(): GPUDevice {
    return this.device
  }

  setShaderMode(mode: 'preview' | 'export'): void {
    this.shaderMode = mode
  }

  /** Effects that average neighbours do so in light instead of encoded values. */
  setLinearLight(on: boolean): void {
    this.linearLight = on
  }

  /** Light of the brightest pixel, where 1 is display white; above it, canvas results hold HDR. */
  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
  }

  /** Settles once the GPU has taken or refused each effect; before that, a refused one may blank what it draws. */
  prepare(effects: readonly EffectChainEntry[]): Promise<void> {
    return this.chain.prepare(effects, this.hdrPeak > 1 ? this.lightFormat : 'rgba8unorm', this.linearLight)
  }

  /** Throws when the device went away or refused work, as results are then blank. */
  waitForSubmittedWork(): Promise<void> {
    return confirmGpuWork(this.device)
  }

  configureCanvas(
    canvas: OffscreenCanvas | HTMLCanvasElement,
    colorSpace: PredefinedColorSpace = 'srgb',
    light = false,
  ): GPUCanvasContext | null {
    const context = canvas.getContext('webgpu') as GPUCanvasContext | null
    try {
      context?.configure({
        device: this.device,
        format: light ? 'rgba16float' : navigator.gpu.getPreferredCanvasFormat(),
        alphaMode: 'premultiplied',
        colorSpace,
        ...(light && { toneMapping: { mode: 'extended' } }),
      })
      return context
    } catch {
      return null
    }
  }

  /** Null when there is nothing to apply or it can't be. The next result of the size overwrites this one. */
  applyEffectsToCanvas(
    source: CanvasImageSource,
    effects: readonly EffectChainEntry[],
    colorSpace: PredefinedColorSpace = 'srgb',
  ): OffscreenCanvas | null {
    const size = mediaSourceSize(source)
    if (effects.length === 0 || !this.fits(size)) return null
    const light = this.hdrPeak > 1
    const output = this.outputOf(size, colorSpace, light)
    if (!output) return null
    const textures = this.texturesOf(size, light)
    const { first, upload } = textures
    copySourceToTexture(this.device, source, upload.texture, { colorSpace })
    const encoder = { current: this.device.createCommandEncoder() }
    if (upload !== first) this.texturePasses.encode(encoder.current, 'copy', upload.texture, first.texture)
    const result = this.runChain(encoder, textures, effects, colorSpace)
    this.texturePasses.encodeToCanvas(encoder.current, result.texture, output.context)
    this.submit(encoder)
    return output.canvas
  }

  applyTextureEffectsToTexture(
    input: GPUTexture,
    effects: readonly EffectChainEntry[],
    output: GPUTexture,
    width: number,
    height: number,
    colorSpace: PredefinedColorSpace = 'srgb',
    /** All that the effects may draw on, where the rest of the picture is transparent. */
    part?: Rect,
  ): boolean {
    const size = { width, height }
    if (!this.fits(size) || !hasSize(input, size) || !hasSize(output, size)) return false
    const encoder = { current: this.device.createCommandEncoder() }
    if (effects.length === 0) {
      this.copy(encoder.current, input, output)
      this.submit(encoder)
      return true
    }
    const source = this.chainTexture(input)
    this.runChainInto(encoder, this.texturesOf(size), effects, output, colorSpace, source, part)
    return true
  }

  /** The device stays, as others share it. */
  destroy(): void {
    this.chain.destroy()
    this.texturePasses.destroy()
    this.textures.clear()
    this.bindGroups.clear()
    this.outputs.clear()
  }

  private runChain(
    encoder: EncoderHolder,
    textures: ChainTextures,
    effects: readonly EffectChainEntry[],
    colorSpace: PredefinedColorSpace,
    input?: ChainTexture,
    output?: ChainTexture,
    part?: Rect,
  ): ChainTexture {
    const { linearLight, shaderMode, hdrPeak } = this
    const settings = { colorSpace, linearLight, shaderMode, hdrPeak, part }
    return this.chain.run(encoder, textures, effects, settings, input, output)
  }

  private runChainInto(
    encoder: EncoderHolder,
    textures: ChainTextures,
    effects: readonly EffectChainEntry[],
    target: GPUTexture,
    colorSpace: PredefinedColorSpace,
    input?: ChainTexture,
    part?: Rect,
  ): void {
    const output = this.chainTexture(target)
    const { texture } = this.runChain(encoder, textures, effects, colorSpace, input, output, part)
    if (texture !== target) this.copy(encoder.current, texture, target)
    this.submit(encoder)
  }

  private chainTexture(texture: GPUTexture): ChainTexture {
    return { texture, view: this.texturePasses.viewOf(texture) }
  }

  private copy(encoder: GPUCommandEncoder, source: GPUTexture, target: GPUTexture): void {
    if (source.format !== target.format) this.texturePasses.encode(encoder, 'copy', source, target)
    else encoder.copyTextureToTexture({ texture: source }, { texture: target }, [source.width, source.height])
  }

  private submit(encoder: EncoderHolder): void {
    this.device.queue.submit([encoder.current.finish()])
    this.chain.afterSubmit()
  }

  private outputOf(
    { width, height }: Size,
    colorSpace: PredefinedColorSpace,
    light: boolean,
  ): OutputCanvas | null {
    const key = `${width}x${height} ${colorSpace} ${light}`
    const known = this.outputs.get(key)
    if (known) return known
    const canvas = new OffscreenCanvas(width, height)
    const context = this.configureCanvas(canvas, colorSpace, light)
    if (!context) return null
    this.outputs.set(key, { canvas, context })
    return { canvas, context }
  }

  private texturesOf({ width, height }: Size, light = false): ChainTextures {
    const format = light ? this.lightFormat : 'rgba8unorm'
    const key = `${width}x${height} ${format}`
    let textures = this.textures.get(key)
    if (!textures) {
      textures = new ChainTextures(this.device, width, height, format)
      this.textures.set(key, textures)
    }
    return textures
  }

  private get lightFormat(): ChainFormat {
    return this.device.features.has('float32-filterable') ? 'rgba32float' : 'rgba16float'
  }

  private fits({ width, height }: Size): boolean {
    const limit = this.device.limits.maxTextureDimension2D
    return Math.min(width, height) >= MIN_SIDE && Math.max(width, height) <= limit
  }
}

function hasSize(texture: GPUTexture, { width, height }: Size): boolean {
  return texture.width === width && texture.height === height
}
