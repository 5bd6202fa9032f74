import type { Rect, Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { confirmGpuWork, requestCachedDevice } from '@/gpu/device'
import { copySourceToTexture, mediaSourceSize } from '@/gpu/source-upload'
import { BindGroups } from './chain/bind-groups'
import { type ChainFormat, type ChainTexture, ChainTextures } from './chain/chain-textures'
import { EffectChain } from './chain/effect-chain'
import { OutputCanvases } from './chain/output-canvases'
import { TexturePasses } from './chain/texture-passes'
import { VideoImport } from './chain/video-import'
import type { EffectChainEntry } from './records'

const log = createLogger('GpuEffects')

/** The layers of a frame come in a few sizes, whose textures stay while they keep coming. */
const MAX_CHAIN_BYTES = 512 * 1024 * 1024
const MIN_SIDE = 2

type EncoderHolder = { current: GPUCommandEncoder }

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
  private videoImport?: VideoImport
  private readonly outputs = new OutputCanvases((canvas, { colorSpace, light }) =>
    this.configureCanvas(canvas, colorSpace, light),
  )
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

  /** Inside a batch each canvas result is one of its own, valid until the next batch. */
  beginBatch(): void {
    this.outputs.setBatching(true)
  }

  endBatch(): void {
    this.outputs.setBatching(false)
  }

  isBatching(): boolean {
    return this.outputs.isBatching
  }

  /** Throws `device_lost` when the device went away, as results are then blank. */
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

  /** Null when there is nothing to apply or it can't be: the source then stays as it is. */
  applyEffectsToCanvas(
    source: CanvasImageSource,
    effects: readonly EffectChainEntry[],
    colorSpace: PredefinedColorSpace = 'srgb',
  ): OffscreenCanvas | null {
    const size = mediaSourceSize(source)
    if (effects.length === 0 || !this.fits(size)) return null
    const light = this.hdrPeak > 1
    const output = this.outputs.take({ ...size, colorSpace, light })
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

  applyEffectsToTexture(
    source: CanvasImageSource,
    effects: readonly EffectChainEntry[],
    target: GPUTexture,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): boolean {
    const size = mediaSourceSize(source)
    if (!this.fits(size) || !hasSize(target, size)) return false
    if (effects.length === 0) {
      copySourceToTexture(this.device, source, target, { colorSpace })
      return true
    }
    const textures = this.texturesOf(size)
    copySourceToTexture(this.device, source, textures.first.texture, { colorSpace })
    const encoder = { current: this.device.createCommandEncoder() }
    this.runChainInto(encoder, textures, effects, target, colorSpace)
    return true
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

  /** `placement` is where the video lies on the output, in pixels. */
  applyEffectsToVideo(
    video: HTMLVideoElement,
    effects: readonly EffectChainEntry[],
    placement: Rect,
    width: number,
    height: number,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): OffscreenCanvas | null {
    const size = { width, height }
    if (effects.length === 0 || !this.fits(size)) return null
    const encoder = { current: this.device.createCommandEncoder() }
    const textures = this.importVideo(encoder, video, placement, size, colorSpace)
    const output = textures && this.outputs.take({ ...size, colorSpace, light: false })
    if (!output) return null
    const result = this.runChain(encoder, textures, effects, colorSpace)
    this.texturePasses.encodeToCanvas(encoder.current, result.texture, output.context)
    this.submit(encoder)
    return output.canvas
  }

  applyEffectsToVideoTexture(
    video: HTMLVideoElement,
    effects: readonly EffectChainEntry[],
    placement: Rect,
    width: number,
    height: number,
    target: GPUTexture,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): boolean {
    const size = { width, height }
    if (!this.fits(size) || !hasSize(target, size) || target.format !== 'rgba8unorm') return false
    const encoder = { current: this.device.createCommandEncoder() }
    const textures = this.importVideo(encoder, video, placement, size, colorSpace)
    if (!textures) return false
    this.runChainInto(encoder, textures, effects, target, colorSpace)
    return true
  }

  premultiplyTextureToTexture(
    source: GPUTexture,
    target: GPUTexture,
    width: number,
    height: number,
  ): boolean {
    return this.convertAlpha('premultiply', source, target, { width, height })
  }

  unpremultiplyTextureToTexture(
    source: GPUTexture,
    target: GPUTexture,
    width: number,
    height: number,
  ): boolean {
    return this.convertAlpha('unpremultiply', source, target, { width, height })
  }

  /** The device stays, as others share it. */
  destroy(): void {
    this.chain.destroy()
    this.texturePasses.destroy()
    this.videoImport?.destroy()
    this.videoImport = undefined
    this.textures.clear()
    this.bindGroups.clear()
    this.outputs.clear()
  }

  private convertAlpha(
    pass: 'premultiply' | 'unpremultiply',
    source: GPUTexture,
    target: GPUTexture,
    size: Size,
  ): boolean {
    if (!hasSize(source, size) || !hasSize(target, size) || target.format !== 'rgba8unorm') return false
    const encoder = { current: this.device.createCommandEncoder() }
    this.texturePasses.encode(encoder.current, pass, source, target)
    this.submit(encoder)
    return true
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

  /** Null while the video has no frame to show. */
  private importVideo(
    encoder: EncoderHolder,
    video: HTMLVideoElement,
    placement: Rect,
    size: Size,
    colorSpace: PredefinedColorSpace,
  ): ChainTextures | null {
    if (video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA || video.videoWidth < MIN_SIDE) return null
    const textures = this.texturesOf(size)
    try {
      this.videoImport ??= new VideoImport(this.device)
      this.videoImport.encode(encoder.current, video, placement, size, textures.first, colorSpace)
      return textures
    } catch {
      return null
    }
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
