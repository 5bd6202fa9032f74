/*
 * Draws one picture out of two of equal size, either at a moment between them or as the first one
 * blurred along its motion. Both public calls end in the same private path: it uploads the
 * pictures, gets the motion between them from memory or by measuring, writes the uniforms and runs
 * one full-screen pass. The uniform buffer, its byte block and the flow field are shared by all
 * calls. The returned canvas belongs to the pass and precision that drew it, so a caller has to
 * use it before the next such call.
 */
import type { Size } from '@/base/geometry'
import { bindPass, createUniformBuffer, fullScreenDraw } from '../full-screen'
import { copySourceToTexture, mediaSourceSize } from '../source-upload'
import { FlowField, type FlowPair } from './flow-field'
import { FLOW_MAX_SIDE, flowWorkingSize } from './flow-plan'
import { type FramePassOptions, writeFrameHead } from './frame-passes'
import { FLOW_BLUR_WGSL, FLOW_INTERPOLATION_WGSL } from './optical-flow-shader'
import { PassVariants } from './pass-variants'

const MAX_CACHED_PAIRS = 6
/**
 * The bind group in draw follows this order: both pictures, the uniforms, the forward and backward
 * motion, then the flow to draw with.
 */
const DRAWING_BINDINGS = ['texture', 'texture', 'uniform', 'storage', 'storage', 'storage'] as const

interface FlowDrawing extends FramePassOptions {
  /** Where between the pictures to draw; along the way to the second one when left out. */
  weight?: number
  matteColor?: string
  key?: string
  samples: number
  /**
   * Share of the way to the second picture that the blur covers: 180 degrees give 0.5.
   * Interpolation passes 0.
   */
  span: number
}

/** Draws pictures between two others, or blurs one along its motion towards another. */
export class OpticalFlowEngine {
  private readonly interpolation: PassVariants
  private readonly blur: PassVariants
  private readonly uniforms: GPUBuffer
  private readonly block = new DataView(new ArrayBuffer(64))
  private readonly field: FlowField
  /** Least recently used first. */
  private readonly pairs = new Map<string, FlowPair>()
  /**
   * Serves calls without a key. Its motion is overwritten by each of them, and the buffers are
   * replaced when the working size changes.
   */
  private scratch: FlowPair | null = null
  private hdrPeak = 1

  constructor(private readonly device: GPUDevice) {
    const label = 'optical-flow-draw'
    this.interpolation = new PassVariants(device, {
      label,
      code: FLOW_INTERPOLATION_WGSL,
      bindings: DRAWING_BINDINGS,
    })
    this.blur = new PassVariants(device, { label, code: FLOW_BLUR_WGSL, bindings: DRAWING_BINDINGS })
    this.uniforms = createUniformBuffer(device, 'optical-flow-drawing', this.block.byteLength)
    this.field = new FlowField(device)
  }

  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
  }

  /**
   * The picture at the weight between both; null when their sizes differ. With the same key (media id and
   * both times) the motion is measured once. The next call overwrites the canvas.
   */
  interpolate(
    earlier: CanvasImageSource,
    later: CanvasImageSource,
    options: FramePassOptions & { weight: number; key?: string; matteColor?: string },
  ): OffscreenCanvas | null {
    return this.draw(this.interpolation, earlier, later, { ...options, samples: 0, span: 0 })
  }

  /** The shutter angle in degrees; 360 covers the whole way to the neighbouring frame. */
  motionBlur(
    picture: CanvasImageSource,
    neighbour: CanvasImageSource,
    options: FramePassOptions & { shutterAngle: number; samples: number },
  ): OffscreenCanvas | null {
    // No weight is passed on, which makes draw take the forward motion as it is.
    const { shutterAngle, ...drawing } = options
    return this.draw(this.blur, picture, neighbour, { ...drawing, span: shutterAngle / 360 })
  }

  destroy(): void {
    for (const pair of this.pairs.values()) destroyPair(pair)
    this.pairs.clear()
    if (this.scratch) destroyPair(this.scratch)
    this.scratch = null
    this.field.destroy()
    this.interpolation.destroy()
    this.blur.destroy()
    this.uniforms.destroy()
  }

  private draw(
    passes: PassVariants,
    earlier: CanvasImageSource,
    later: CanvasImageSource,
    options: FlowDrawing,
  ): OffscreenCanvas | null {
    const frame = mediaSourceSize(earlier)
    const laterSize = mediaSourceSize(later)
    if (frame.width === 0 || frame.width !== laterSize.width || frame.height !== laterSize.height) return null
    const { colorSpace, halfFloat = false, weight } = options
    const variant = passes.variant(halfFloat)
    // Asking for the canvas first means that a frame too large for the GPU returns null before any
    // input texture is made or filled.
    const output = passes.output(variant, frame.width, frame.height, colorSpace)
    if (!output) return null
    // The first call may destroy the textures of an earlier size. The second asks for the same
    // size, so it leaves the first one alone.
    const [first, second] = [passes.texture(variant, frame), passes.texture(variant, frame, 1)]
    copySourceToTexture(this.device, earlier, first, { colorSpace })
    copySourceToTexture(this.device, later, second, { colorSpace })
    const pair = this.flowPair([first, second], frame, options.key)
    // The test is against undefined because a weight of 0 is valid and still needs a projected
    // flow.
    const flow = weight === undefined ? pair.forward : this.field.project(pair, weight)
    this.writeUniforms(options, pair, frame)
    const group = bindPass(this.device, variant, [
      first.createView(),
      second.createView(),
      ...[this.uniforms, pair.forward, pair.backward, flow].map((buffer) => ({ buffer })),
    ])
    fullScreenDraw(this.device, output.context, variant.pipeline, group)
    return output.canvas
  }

  private flowPair(pictures: readonly [GPUTexture, GPUTexture], frame: Size, key?: string): FlowPair {
    const size = flowWorkingSize(frame.width, frame.height, FLOW_MAX_SIDE)
    if (key === undefined) {
      // Without a scratch pair the left side compares undefined with a number and is true, so the
      // right side is read only when a pair exists.
      if (this.scratch?.width !== size.width || this.scratch.height !== size.height) {
        if (this.scratch) destroyPair(this.scratch)
        this.scratch = this.field.createPair(size)
      }
      this.field.measure(pictures, this.scratch)
      return this.scratch
    }
    // The working size is part of the key, as in film:0:1@160x90, so a pair never meets pictures
    // of a size its buffers weren't made for.
    const cacheKey = `${key}@${size.width}x${size.height}`
    let pair = this.pairs.get(cacheKey)
    if (pair) {
      // A Map keeps the order of insertion, so taking the pair out and setting it again below
      // makes it the most recently used.
      this.pairs.delete(cacheKey)
      this.field.measureGray(pictures, size)
    } else {
      pair = this.field.createPair(size)
      this.field.measure(pictures, pair)
    }
    this.pairs.set(cacheKey, pair)
    // Runs from the least recently used pair and stops at six. The current pair was set last, so
    // it can't be the one destroyed.
    for (const [oldest, unused] of this.pairs) {
      if (this.pairs.size <= MAX_CACHED_PAIRS) break
      this.pairs.delete(oldest)
      destroyPair(unused)
    }
    return pair
  }

  private writeUniforms(options: FlowDrawing, work: Size, frame: Size): void {
    writeFrameHead(this.block, { ...options, hdrPeak: this.hdrPeak })
    this.block.setUint32(28, options.samples, true)
    for (const [index, value] of [
      work.width,
      work.height,
      frame.width,
      frame.height,
      options.span,
    ].entries()) {
      // The five floats fill bytes 32 to 51, with the span at 48, right after the sample count at
      // 28. The order has to match what the shaders read.
      this.block.setFloat32(32 + index * 4, value, true)
    }
    // writeBuffer copies the bytes at once, so the block can be filled again for the next drawing.
    this.device.queue.writeBuffer(this.uniforms, 0, this.block)
  }
}

function destroyPair(pair: FlowPair): void {
  pair.forward.destroy()
  pair.backward.destroy()
}
