/*
 * Draws a layer at several moments of its motion and averages them on the GPU in linear light. A
 * blur is opened with begin, which writes the weight of a moment, filled by addSamples, which
 * uploads a picture and adds its quads to the accumulation, and closed by finish, which encodes
 * the sum onto a canvas. Textures and buffers are kept between calls and shared by them, so one
 * blur has to be finished before the next begins. A null result means that nothing was drawn for
 * the caller to use.
 */
import type { Point } from '@/base/geometry'
import { fittingTexture } from '../frame-textures'
import {
  bindPass,
  createUniformBuffer,
  encodeFullScreen,
  type FullScreenPass,
  fullScreenDraw,
  fullScreenPass,
} from '../full-screen'
import { maxLightOf } from '../light-transfer'
import { copySourceToTexture, mediaSourceSize } from '../source-upload'
import { MOTION_BLUR_PRESENT_WGSL, MOTION_BLUR_WGSL } from './motion-blur-shader'
import { type PassOutput, PassVariants } from './pass-variants'

/**
 * Half floats keep small shares apart: with 64 moments each adds at most 1/64, which 8 bits would
 * round to about four steps. They also hold light above 1.
 */
const LIGHT_FORMAT = 'rgba16float'
/**
 * Eight corner coordinates, the opacity and three floats of padding, to match the 48 bytes of
 * Instance in the shader.
 */
const INSTANCE_FLOATS = 12
/** Texels: a transparent one on each side keeps the edges of a turned layer smooth. */
const BORDER = 2

/** Where one moment of the layer lies on the output, in pixels, clockwise from the top left corner. */
export interface MotionBlurQuad {
  p0: Point
  p1: Point
  p2: Point
  p3: Point
  opacity: number
}

/**
 * What begin hands to the later steps, so that they can't run without a canvas and an accumulation
 * texture.
 */
interface OpenBlur {
  output: PassOutput
  /** Holds the sum of the samples. */
  accumulation: GPUTexture
}

/** Averages the moments of a moving layer in linear light. */
export class MotionBlurRenderer {
  private readonly module: GPUShaderModule
  private readonly linearize: FullScreenPass
  private readonly accumulate: FullScreenPass
  private readonly present: PassVariants
  private readonly sampler: GPUSampler
  private readonly frameUniforms: GPUBuffer
  /**
   * Grows when a call brings more quads than fit and is never made smaller.
   */
  private instances: GPUBuffer | null = null
  private upload: GPUTexture | null = null
  private layer: GPUTexture | null = null
  private accumulation: GPUTexture | null = null
  /**
   * Read when a blur begins, so a change applies from the next one on.
   */
  private hdrPeak = 1

  constructor(private readonly device: GPUDevice) {
    this.module = device.createShaderModule({ label: 'motion-blur', code: MOTION_BLUR_WGSL })
    this.linearize = fullScreenPass(device, {
      label: 'motion-blur-linearize',
      code: MOTION_BLUR_WGSL,
      entryPoint: 'linearizeFragment',
      bindings: ['uniform', 'texture'],
      format: LIGHT_FORMAT,
    })
    // Needs a pipeline of its own, as it draws quads from a storage buffer and adds them up
    // instead of filling the screen once.
    this.accumulate = this.createAccumulatePass()
    this.present = new PassVariants(device, {
      label: 'motion-blur-present',
      code: MOTION_BLUR_PRESENT_WGSL,
      bindings: ['uniform', 'texture'],
    })
    this.sampler = device.createSampler({ magFilter: 'linear', minFilter: 'linear' })
    // Four floats: width, height, weight and the light limit.
    this.frameUniforms = createUniformBuffer(device, 'motion-blur-frame-uniform', 16)
  }

  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
  }

  /** One picture in many places; null without places, or when it is too large. The next call overwrites the canvas. */
  render(
    source: CanvasImageSource,
    width: number,
    height: number,
    quads: readonly MotionBlurQuad[],
    colorSpace: PredefinedColorSpace,
  ): OffscreenCanvas | null {
    // Both checks come before begin, so a refused call touches neither the canvas nor the
    // uniforms.
    if (quads.length === 0 || !this.holds(source)) return null
    const blur = this.begin(width, height, quads.length, colorSpace)
    if (!blur) return null
    // All places share one picture, so a single upload and one instanced draw are enough, and that
    // draw may clear the accumulation.
    this.addSamples(blur, source, quads, colorSpace, 'clear')
    return this.finish(blur)
  }

  /** A picture for each moment; those left out still count, so that the blur gets fainter. */
  renderEach(
    count: number,
    width: number,
    height: number,
    sample: (index: number) => { source: CanvasImageSource; quad: MotionBlurQuad } | null,
    colorSpace: PredefinedColorSpace,
  ): OffscreenCanvas | null {
    if (count === 0) return null
    const blur = this.begin(width, height, count, colorSpace)
    if (!blur) return null
    // Counts drawn moments apart from the index, because the first one drawn has to clear the
    // accumulation even when earlier ones were left out. With moments 0 and 1 missing, it is
    // moment 2 that clears.
    let drawn = 0
    for (let index = 0; index < count; index++) {
      const moment = sample(index)
      if (!moment) continue
      // One picture that is too large gives up the whole blur; what was added so far is cleared by
      // the first draw of the next one.
      if (!this.holds(moment.source)) return null
      // The moments reuse the same upload texture, so each is submitted on its own before the next
      // picture overwrites it.
      this.addSamples(blur, moment.source, [moment.quad], colorSpace, drawn === 0 ? 'clear' : 'load')
      drawn++
    }
    // Without a drawn moment the accumulation was never cleared and may still hold an earlier
    // blur, so it must not be presented.
    return drawn === 0 ? null : this.finish(blur)
  }

  destroy(): void {
    for (const resource of [this.instances, this.upload, this.layer, this.accumulation]) resource?.destroy()
    this.present.destroy()
    this.frameUniforms.destroy()
  }

  /**
   * Runs once per blur, before any samples. The weight is 1 / count, with left-out moments
   * included: at a count of 4 each adds a quarter, and three drawn ones reach an alpha of 0.75.
   */
  private begin(
    width: number,
    height: number,
    count: number,
    colorSpace: PredefinedColorSpace,
  ): OpenBlur | null {
    const output = this.present.output(this.present.variant(true), width, height, colorSpace)
    if (!output) return null
    this.accumulation = this.fit(this.accumulation, 'motion-blur-accumulation', width, height)
    this.device.queue.writeBuffer(
      this.frameUniforms,
      0,
      new Float32Array([width, height, 1 / count, maxLightOf(this.hdrPeak)]),
    )
    return { output, accumulation: this.accumulation }
  }

  /**
   * The linear layer is the largest texture made from a source, so its bordered size is what has
   * to stay within the limit of the device.
   */
  private holds(source: CanvasImageSource): boolean {
    const { width, height } = mediaSourceSize(source)
    return Math.max(width, height) + BORDER <= this.device.limits.maxTextureDimension2D
  }

  private addSamples(
    { accumulation }: OpenBlur,
    source: CanvasImageSource,
    quads: readonly MotionBlurQuad[],
    colorSpace: PredefinedColorSpace,
    loadOp: GPULoadOp,
  ): void {
    const { width, height } = mediaSourceSize(source)
    this.upload = this.fit(this.upload, 'motion-blur-upload', width, height)
    this.layer = this.fit(this.layer, 'motion-blur-linear-layer', width + BORDER, height + BORDER)
    copySourceToTexture(this.device, source, this.upload, { colorSpace })
    // Has to come before the bind group, as it may replace the buffer by a larger one.
    const instances = this.writeInstances(quads)

    const frame = { buffer: this.frameUniforms }
    const encoder = this.device.createCommandEncoder({ label: 'motion-blur-sample' })
    const uploadGroup = bindPass(this.device, this.linearize, [frame, this.upload.createView()])
    // Encoded ahead of the accumulation pass, which samples the layer that this pass fills.
    encodeFullScreen(encoder, this.layer.createView(), this.linearize.pipeline, uploadGroup)
    // The load operation decides whether a blur starts or goes on: clear drops the sum of the last
    // blur, load keeps the moments added before.
    const pass = encoder.beginRenderPass({
      colorAttachments: [{ view: accumulation.createView(), loadOp, storeOp: 'store' }],
    })
    pass.setPipeline(this.accumulate.pipeline)
    pass.setBindGroup(
      0,
      bindPass(this.device, this.accumulate, [
        { buffer: instances },
        frame,
        this.layer.createView(),
        this.sampler,
      ]),
    )
    // Two triangles for each quad, with the instance number picking its corners and opacity.
    pass.draw(6, quads.length)
    pass.end()
    this.device.queue.submit([encoder.finish()])
  }

  /**
   * Takes the same variant as begin, so that the pipeline fits the canvas that was set up there.
   */
  private finish({ output, accumulation }: OpenBlur): OffscreenCanvas {
    const pass = this.present.variant(true)
    const resources = [{ buffer: this.frameUniforms }, accumulation.createView()]
    fullScreenDraw(this.device, output.context, pass.pipeline, bindPass(this.device, pass, resources))
    return output.canvas
  }

  private writeInstances(quads: readonly MotionBlurQuad[]): GPUBuffer {
    const data = new Float32Array(quads.length * INSTANCE_FLOATS)
    for (const [index, { p0, p1, p2, p3, opacity }] of quads.entries()) {
      data.set([p0.x, p0.y, p1.x, p1.y, p2.x, p2.y, p3.x, p3.y, opacity], index * INSTANCE_FLOATS)
    }
    // A larger buffer is kept and its tail left stale, which does no harm because the draw covers
    // only as many instances as there are quads. The old buffer may be destroyed here, since draws
    // that used it have already been submitted.
    if (!this.instances || this.instances.size < data.byteLength) {
      this.instances?.destroy()
      this.instances = this.device.createBuffer({
        label: 'motion-blur-instances',
        size: data.byteLength,
        usage: GPUBufferUsage.STORAGE | GPUBufferUsage.COPY_DST,
      })
    }
    this.device.queue.writeBuffer(this.instances, 0, data)
    return this.instances
  }

  /**
   * The shaders take the picture's size from the texture itself, so a texture larger than asked
   * for would shift the corners. The result has to be stored in place of the held texture.
   */
  private fit(held: GPUTexture | null, label: string, width: number, height: number): GPUTexture {
    return fittingTexture(this.device, held, label, { width, height }, LIGHT_FORMAT)
  }

  private createAccumulatePass(): FullScreenPass {
    const label = 'motion-blur-accumulate'
    const { VERTEX, FRAGMENT } = GPUShaderStage
    // Visibility follows the stages that read a binding: the vertex stage needs the frame size and
    // the dimensions of the layer, the fragment stage the weight and the texels.
    const layout = this.device.createBindGroupLayout({
      label: `${label}-layout`,
      entries: [
        { binding: 0, visibility: VERTEX, buffer: { type: 'read-only-storage' } },
        { binding: 1, visibility: VERTEX | FRAGMENT, buffer: {} },
        { binding: 2, visibility: VERTEX | FRAGMENT, texture: {} },
        { binding: 3, visibility: FRAGMENT, sampler: {} },
      ],
    })
    // Plain addition for colour and alpha alike. The shader has already applied opacity and
    // weight, so two opaque moments at one half sum to exactly 1.
    const add: GPUBlendComponent = { srcFactor: 'one', dstFactor: 'one' }
    const pipeline = this.device.createRenderPipeline({
      label,
      layout: this.device.createPipelineLayout({ label, bindGroupLayouts: [layout] }),
      vertex: { module: this.module, entryPoint: 'quadVertex' },
      fragment: {
        module: this.module,
        entryPoint: 'accumulateFragment',
        targets: [{ format: LIGHT_FORMAT, blend: { color: add, alpha: add } }],
      },
    })
    return { pipeline, layout }
  }
}
