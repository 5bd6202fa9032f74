/*
 * Blends pictures on the GPU and hands back a canvas that a 2D context can draw. A caller acquires
 * an output, passes it to a row of `blend` calls, each of which may take the last canvas as its
 * base, and releases it afterwards. `blendSides` does the same for a transition in one draw,
 * without an output of the caller's. Pipelines are kept by kind and light range, and the uniform
 * buffers are shared by all calls.
 */
import type { BlendMode } from '@/document/records'
import { fittingTexture } from '../frame-textures'
import { bindPass, createUniformBuffer, encodeFullScreen, fullScreenDraw } from '../full-screen'
import { maxLightOf } from '../light-transfer'
import type { PictureCanvas, TransitionSides } from '../records'
import { copySourceToTexture, mediaSourceSize } from '../source-upload'
import { blendModeCode } from './blend-modes'
import { CANVAS_BLEND_WGSL, CANVAS_SIDES_WGSL } from './canvas-blend-shader'
import { dropOutput, type OutputSlot, PassVariants } from './pass-variants'
import { packSideUniforms, SIDES_BINDINGS, SIDES_UNIFORM_BYTES, sidesResources } from './sides-shader'

/** Where a row of blends gathers; the last result also stays on the GPU, as the base of the next. */
export interface BlendOutput extends OutputSlot {
  /**
   * Holds the same pixels as the canvas, premultiplied; null until the first blend.
   */
  result: GPUTexture | null
}

export interface CanvasBlendOptions {
  /**
   * Mixes in linear light instead of encoded values.
   */
  linear?: boolean
  /** As the canvas that will take the result. */
  halfFloat?: boolean
  colorSpace?: PredefinedColorSpace
}

/** Blends pictures of one size for 2D canvases, with all the modes that these lack. */
export class CanvasBlendRenderer {
  /**
   * Keyed by label and light range, since `MAX_LIGHT` is fixed when a pipeline is built.
   */
  private readonly passes = new Map<string, PassVariants>()
  private readonly blendUniforms: GPUBuffer
  private readonly sidesUniforms: GPUBuffer
  /**
   * Every output handed out, idle or not, so that `destroy` reaches them all.
   */
  private readonly outputs = new Set<BlendOutput>()
  private readonly idleOutputs: BlendOutput[] = []
  /**
   * Matters just for linear blends; a new peak may lead to other passes, while the old ones stay
   * until `destroy`.
   */
  private hdrPeak = 1

  constructor(private readonly device: GPUDevice) {
    this.blendUniforms = createUniformBuffer(device, 'canvas-blend-uniforms', 16)
    this.sidesUniforms = createUniformBuffer(device, 'canvas-sides-uniforms', SIDES_UNIFORM_BYTES)
  }

  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
  }

  acquireOutput(): BlendOutput {
    const output = this.idleOutputs.pop() ?? { output: null, result: null }
    this.outputs.add(output)
    return output
  }

  releaseOutput(output: BlendOutput): void {
    // An output of another renderer, or one already released, is ignored; listed twice, it would
    // go to two callers at once.
    if (this.outputs.has(output) && !this.idleOutputs.includes(output)) this.idleOutputs.push(output)
  }

  /**
   * Lays the source over the base into the output's canvas. The base may be that canvas as the last call gave
   * it. Null when the pictures differ in size or the GPU can't hold them.
   */
  blend(
    base: CanvasImageSource,
    source: CanvasImageSource,
    mode: BlendMode,
    frame: number,
    options: CanvasBlendOptions & { output: BlendOutput },
  ): OffscreenCanvas | null {
    const { width, height } = mediaSourceSize(source)
    const baseSize = mediaSourceSize(base)
    if (baseSize.width !== width || baseSize.height !== height) return null
    const { colorSpace, halfFloat = false, output: slot } = options
    // When the base is this output's own canvas, its kept texture serves as the base, which saves
    // an upload and doesn't depend on the canvas still holding its picture.
    const pending = slot.output?.canvas === base ? slot.result : null
    const passes = this.passesFor('canvas-blend', options)
    const variant = passes.variant(halfFloat)
    const output = passes.output(variant, width, height, colorSpace, slot)
    if (!output) return null

    const sourceTexture = passes.texture(variant, baseSize)
    // Index 1 keeps the base apart from the source, which takes the default texture of the same
    // size.
    const baseTexture = pending ?? passes.texture(variant, baseSize, 1)
    copySourceToTexture(this.device, source, sourceTexture, { colorSpace })
    if (!pending) copySourceToTexture(this.device, base, baseTexture, { colorSpace })
    // The third number tells the shader that a kept result is premultiplied, while a freshly
    // copied picture is read as straight. Sharing the buffer works because each blend submits its
    // own commands after this write; blends gathered in one encoder would all see the last values.
    this.device.queue.writeBuffer(
      this.blendUniforms,
      0,
      new Uint32Array([blendModeCode(mode), Math.max(0, Math.floor(frame)), pending ? 1 : 0, 0]),
    )
    const encoder = this.device.createCommandEncoder({ label: 'canvas-blend' })
    const target = output.context.getCurrentTexture()
    const group = bindPass(this.device, variant, [
      baseTexture.createView(),
      sourceTexture.createView(),
      { buffer: this.blendUniforms },
    ])
    encodeFullScreen(encoder, target.createView(), variant.pipeline, group)
    slot.result = fittingTexture(this.device, slot.result, 'canvas-blend-result', target, target.format)
    // The copy goes into the same submission as the draw, while the canvas's current texture is
    // still valid. The next blend couldn't read that canvas texture as its base while drawing into
    // it.
    encoder.copyTextureToTexture({ texture: target }, { texture: slot.result }, [width, height])
    this.device.queue.submit([encoder.finish()])
    return output.canvas
  }

  /** The target with both sides of a transition over it, cut by the mask; the next call overwrites it. */
  blendSides(
    target: PictureCanvas,
    sides: TransitionSides,
    frame: number,
    mask: GPUTexture | null,
    options: CanvasBlendOptions,
  ): OffscreenCanvas | null {
    const { width, height } = target
    // Just the first side's size is compared with the target's.
    if (sides[0].side.width !== width || sides[0].side.height !== height) return null
    const { colorSpace, halfFloat = false } = options
    const passes = this.passesFor('canvas-sides', options)
    const variant = passes.variant(halfFloat)
    // Without a slot the passes use an output of their own, so a result has to be drawn elsewhere
    // before the next call.
    const output = passes.output(variant, width, height, colorSpace)
    if (!output) return null
    const stack = passes.texture(variant, { width, height })
    copySourceToTexture(this.device, target, stack, { colorSpace })
    this.device.queue.writeBuffer(this.sidesUniforms, 0, packSideUniforms(sides, frame, mask !== null))
    const maskView = mask?.createView() ?? null
    const resources = sidesResources(sides, stack.createView(), maskView, this.sidesUniforms)
    fullScreenDraw(this.device, output.context, variant.pipeline, bindPass(this.device, variant, resources))
    return output.canvas
  }

  destroy(): void {
    for (const passes of this.passes.values()) passes.destroy()
    for (const output of this.outputs) {
      dropOutput(output)
      output.result?.destroy()
      output.result = null
    }
    this.passes.clear()
    this.outputs.clear()
    this.idleOutputs.length = 0
    this.blendUniforms.destroy()
    this.sidesUniforms.destroy()
  }

  private passesFor(label: 'canvas-blend' | 'canvas-sides', { linear }: CanvasBlendOptions): PassVariants {
    // Zero tells the shader to leave colours encoded; it can't stand for a linear range.
    const maxLight = linear ? maxLightOf(this.hdrPeak) : 0
    const key = `${label}-${maxLight}`
    let passes = this.passes.get(key)
    if (!passes) {
      passes = new PassVariants(this.device, {
        label,
        ...(label === 'canvas-blend'
          ? { code: CANVAS_BLEND_WGSL, bindings: ['texture', 'texture', 'uniform'] }
          : { code: CANVAS_SIDES_WGSL, bindings: SIDES_BINDINGS }),
        constants: { MAX_LIGHT: maxLight },
      })
      this.passes.set(key, passes)
    }
    return passes
  }
}
