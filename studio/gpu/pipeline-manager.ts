import { CanvasBlendRenderer } from './compositing/canvas-blend'
import { DepthEffectPass, TimeDisplacementPass, VideoFramePass } from './compositing/frame-passes'
import { CompositorPipeline } from './compositing/layer-compositor'
import { LayerStyleRenderer } from './compositing/layer-style-renderer'
import { LinearCompositor } from './compositing/linear-compositor'
import { MaskFallback } from './compositing/mask-fallback'
import {
  LumaMattePipeline,
  MaskCombinePipeline,
  MediaBlendPipeline,
  MediaPipeline,
} from './compositing/media-pipelines'
import { MotionBlurRenderer } from './compositing/motion-blur'
import { OpticalFlowEngine } from './compositing/optical-flow'
import { confirmNothingRefused, lossAfterWork, onDeviceLost, shadersDrawingAtLoss } from './device'
import type { EffectsEngine } from './records'
import { deviceLostError } from './shaders/custom-shader-error'
import { GpuTexturePool } from './texture-pool'
import { TransitionPipeline } from './transitions/transition-pipeline'

interface Pipeline {
  destroy(): void
  setHdrPeak?(peak: number): void
}

/** The names of the manager's fields that hold one, in the order in which they go. */
const PIPELINES = [
  'compositor',
  'linear',
  'motionBlur',
  'videoFrames',
  'timeDisplacement',
  'opticalFlow',
  'depthEffect',
  'texturePool',
  'maskManager',
  'transition',
  'media',
  'mediaBlend',
  'maskCombine',
  'lumaMatte',
  'canvasBlend',
  'layerStyles',
  'effects',
] as const

export interface GpuSurface {
  canvas: OffscreenCanvas
  ctx: GPUCanvasContext
}

/** Shared by all renders on a device; it goes when nobody uses it. */
interface SharedPass {
  use(): { release(): void }
}

export interface GpuPipelineOptions<Scene3DPass extends SharedPass> {
  shaderMode?: 'preview' | 'export'
  linearLight?: boolean
  openEffects(): Promise<EffectsEngine | null>
  openScene3DPass(device: GPUDevice): Promise<Scene3DPass | null>
}

/**
 * Every GPU object of one render, made on first use on the device of its effect chain. What it hands out
 * stays its own and lives until the device is lost or the manager is disposed.
 */
export class GpuPipelineManager<Scene3DPass extends SharedPass = SharedPass> {
  effects: EffectsEngine | null = null
  transition: TransitionPipeline | null = null
  media: MediaPipeline | null = null
  mediaBlend: MediaBlendPipeline | null = null
  maskCombine: MaskCombinePipeline | null = null
  lumaMatte: LumaMattePipeline | null = null
  canvasBlend: CanvasBlendRenderer | null = null
  layerStyles: LayerStyleRenderer | null = null
  compositor: CompositorPipeline | null = null
  linear: LinearCompositor | null = null
  motionBlur: MotionBlurRenderer | null = null
  videoFrames: VideoFramePass | null = null
  timeDisplacement: TimeDisplacementPass | null = null
  opticalFlow: OpticalFlowEngine | null = null
  depthEffect: DepthEffectPass | null = null
  texturePool: GpuTexturePool | null = null
  maskManager: MaskFallback | null = null
  /** The last loss, with the custom shaders that were drawing. */
  lostDevice: { reason: GPUDeviceLostReason; hashes: readonly string[] } | null = null

  private openingEffects: Promise<EffectsEngine | null> | null = null
  /** Settles once a lost device has been written down. */
  private deviceWatch: Promise<void> | null = null
  private endDeviceWatch = () => {}
  private scene3D: Promise<{ pass: Scene3DPass; lease: { release(): void } } | null> | null = null
  private compositeOutput: OutputSurface | null = null
  private lightOutput: OutputSurface | null = null
  private hdrPeak = 1
  private reset = false
  private disposed = false

  constructor(private readonly options: GpuPipelineOptions<Scene3DPass>) {}

  /** None between a loss and `takeReset`: a new device must not meet what the frame holds of the old one. */
  ensureEffects(): Promise<EffectsEngine | null> {
    if (this.disposed || this.effects || this.reset) return Promise.resolve(this.effects)
    this.openingEffects ??= this.openEffects().finally(() => {
      this.openingEffects = null
    })
    return this.openingEffects
  }

  ensureTransition(): boolean {
    if (!this.transition && this.effects) {
      this.transition = TransitionPipeline.create(this.effects.getDevice())
      this.transition?.setShaderMode(this.options.shaderMode ?? 'preview')
      this.transition?.setHdrPeak(this.hdrPeak)
    }
    return this.transition !== null
  }

  ensureMedia(): boolean {
    this.media = this.ensure(this.media, MediaPipeline)
    return this.media !== null
  }

  ensureMediaBlend(): boolean {
    this.mediaBlend = this.ensure(this.mediaBlend, MediaBlendPipeline)
    return this.mediaBlend !== null
  }

  ensureMaskCombine(): boolean {
    this.maskCombine = this.ensure(this.maskCombine, MaskCombinePipeline)
    return this.maskCombine !== null
  }

  /** Makes the texture pool and the white mask as well. */
  ensureCompositor(): boolean {
    this.compositor = this.ensure(this.compositor, CompositorPipeline)
    this.texturePool = this.ensure(this.texturePool, GpuTexturePool)
    this.maskManager = this.ensure(this.maskManager, MaskFallback)
    return this.compositor !== null
  }

  ensureLinear(): boolean {
    this.linear = this.ensure(this.linear, LinearCompositor)
    return this.linear !== null
  }

  ensureTexturePool(): GpuTexturePool {
    this.texturePool = this.ensure(this.texturePool, GpuTexturePool)
    if (!this.texturePool) throw new Error('GPU texture pool requested before GPU pipeline initialization')
    return this.texturePool
  }

  /** One that the frame has made sure of before. */
  made<Name extends (typeof PIPELINES)[number]>(name: Name): NonNullable<this[Name]> {
    const pipeline = this[name]
    if (!pipeline) throw new Error(`The ${name} pipeline was not made`)
    return pipeline
  }

  async ensureLumaMatte(): Promise<LumaMattePipeline | null> {
    await this.ensureEffects()
    this.lumaMatte = this.ensure(this.lumaMatte, LumaMattePipeline)
    return this.lumaMatte
  }

  async ensureCanvasBlend(): Promise<CanvasBlendRenderer | null> {
    await this.ensureEffects()
    this.canvasBlend = this.ensure(this.canvasBlend, CanvasBlendRenderer)
    return this.canvasBlend
  }

  async ensureLayerStyles(): Promise<LayerStyleRenderer | null> {
    await this.ensureEffects()
    this.layerStyles = this.ensure(this.layerStyles, LayerStyleRenderer)
    return this.layerStyles
  }

  async ensureMotionBlur(): Promise<MotionBlurRenderer | null> {
    await this.ensureEffects()
    this.motionBlur = this.ensure(this.motionBlur, MotionBlurRenderer)
    return this.motionBlur
  }

  async ensureVideoFrames(): Promise<VideoFramePass | null> {
    await this.ensureEffects()
    this.videoFrames = this.ensure(this.videoFrames, VideoFramePass)
    return this.videoFrames
  }

  async ensureTimeDisplacement(): Promise<TimeDisplacementPass | null> {
    await this.ensureEffects()
    this.timeDisplacement = this.ensure(this.timeDisplacement, TimeDisplacementPass)
    return this.timeDisplacement
  }

  async ensureOpticalFlow(): Promise<OpticalFlowEngine | null> {
    await this.ensureEffects()
    this.opticalFlow = this.ensure(this.opticalFlow, OpticalFlowEngine)
    return this.opticalFlow
  }

  async ensureDepthEffect(): Promise<DepthEffectPass | null> {
    await this.ensureEffects()
    this.depthEffect = this.ensure(this.depthEffect, DepthEffectPass)
    return this.depthEffect
  }

  /** The 3D pass of this device, which the manager uses until it drops its pipelines. */
  async ensureScene3D(): Promise<Scene3DPass | null> {
    const effects = await this.ensureEffects()
    if (!effects || effects !== this.effects) return null
    this.scene3D ??= this.options
      .openScene3DPass(effects.getDevice())
      .then((pass) => pass && { pass, lease: pass.use() })
    return (await this.scene3D)?.pass ?? null
  }

  /** The canvas that a composed frame is presented on, in 8 bits. */
  ensureCompositeOutput(
    width: number,
    height: number,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): GpuSurface | null {
    this.compositeOutput = this.openOutput(this.compositeOutput, { width, height, colorSpace, light: false })
    return this.compositeOutput?.surface ?? null
  }

  /** The same in half floats, which hold light above display white. */
  ensureLightOutput(
    width: number,
    height: number,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): GpuSurface | null {
    this.lightOutput = this.openOutput(this.lightOutput, { width, height, colorSpace, light: true })
    return this.lightOutput?.surface ?? null
  }

  /** The brightest light of the output, where 1 is display white. */
  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
    for (const name of PIPELINES) {
      const pipeline: Pipeline | null = this[name]
      pipeline?.setHdrPeak?.(peak)
    }
  }

  /**
   * True once after a lost device: before the next frame fetch every pipeline again, and forget every canvas that was
   * kept, as they have gone blank.
   */
  takeReset(): boolean {
    const { reset } = this
    this.reset = false
    return reset
  }

  /**
   * Await it after frames were read and before they are used: it throws `device_lost` when the GPU went away since the last
   * call, or an error that tells what it refused to draw. Those frames may be blank, and so is every 2D canvas that was
   * drawn before and kept.
   */
  async confirmFrames(): Promise<void> {
    const device = this.effects?.getDevice()
    if (device && (await lossAfterWork(device))) await this.deviceWatch
    if (this.takeReset() && this.lostDevice) {
      throw deviceLostError(this.lostDevice.reason, this.lostDevice.hashes)
    }
    if (device) confirmNothingRefused(device)
  }

  dropPipelines(): void {
    this.scene3D?.then(
      (held) => held?.lease.release(),
      () => {},
    )
    this.scene3D = null
    this.compositeOutput = null
    this.lightOutput = null
    for (const name of PIPELINES) {
      this[name]?.destroy()
      this[name] = null
    }
  }

  dispose(): void {
    this.disposed = true
    this.endDeviceWatch()
    this.deviceWatch = null
    this.dropPipelines()
  }

  private async openEffects(): Promise<EffectsEngine | null> {
    const effects = await this.options.openEffects()
    if (this.disposed) {
      effects?.destroy()
      return null
    }
    this.effects = effects
    if (!effects) return null
    effects.setShaderMode(this.options.shaderMode ?? 'preview')
    effects.setLinearLight(this.options.linearLight ?? false)
    effects.setHdrPeak(this.hdrPeak)
    this.deviceWatch = this.watchDevice(effects)
    return effects
  }

  private async watchDevice(effects: EffectsEngine): Promise<void> {
    const device = effects.getDevice()
    const { reason } = await new Promise<GPUDeviceLostInfo>((resolve) => {
      this.endDeviceWatch = onDeviceLost(device, resolve)
    })
    // Others learn of the loss at the same time, and write down what was drawing.
    await new Promise((resolve) => setTimeout(resolve, 0))
    if (this.disposed || this.effects !== effects) return
    this.lostDevice = { reason, hashes: shadersDrawingAtLoss.get(device) ?? [] }
    this.reset = true
    this.dropPipelines()
  }

  private ensure<T extends Pipeline>(held: T | null, Kind: new (device: GPUDevice) => T): T | null {
    if (held || !this.effects) return held
    const pipeline = new Kind(this.effects.getDevice())
    pipeline.setHdrPeak?.(this.hdrPeak)
    return pipeline
  }

  private openOutput(held: OutputSurface | null, wanted: SurfaceSettings): OutputSurface | null {
    if (!this.effects) return null
    const { width, height, colorSpace, light } = wanted
    const isSame = held?.width === width && held.height === height && held.colorSpace === colorSpace
    if (isSame && (held.surface || !light)) return held
    const fits = Math.max(width, height) <= this.effects.getDevice().limits.maxTextureDimension2D
    const canvas = held?.surface?.canvas ?? new OffscreenCanvas(width, height)
    if (fits) {
      canvas.width = width
      canvas.height = height
    }
    const ctx = fits ? this.effects.configureCanvas(canvas, colorSpace, light) : null
    return { ...wanted, surface: ctx && { canvas, ctx } }
  }
}

interface SurfaceSettings {
  width: number
  height: number
  colorSpace: PredefinedColorSpace
  light: boolean
}

/** Without a surface when it couldn't be had; in 8 bits the same settings aren't tried again. */
interface OutputSurface extends SurfaceSettings {
  surface: GpuSurface | null
}
