import type { BlendMode } from '@/document/records'
import { createFrameTexture, fittingTexture } from '../frame-textures'
import {
  bindPass,
  createFullScreenPass,
  createUniformBuffer,
  encodeFullScreen,
  type FullScreenPass,
  type PassDescription,
} from '../full-screen'
import { maxLightOf } from '../light-transfer'
import type { TransitionSides } from '../records'
import { copySourceToTexture } from '../source-upload'
import { blendModeCode } from './blend-modes'
import { LINEAR_SIDES_WGSL, LINEAR_WGSL } from './linear-shader'
import { packSideUniforms, SIDES_BINDINGS, SIDES_UNIFORM_BYTES, sidesResources } from './sides-shader'

const WORKING_FORMAT = 'rgba16float'
const MAX_IDLE_TARGETS = 2

/** A stack of layers as premultiplied linear light. */
export interface LinearTarget {
  readonly width: number
  readonly height: number
  readonly working: readonly [GPUTexture, GPUTexture]
  /** Takes the pictures that come from outside. */
  upload: GPUTexture | null
  /** The working texture that holds the stack. */
  current: 0 | 1
  /** 1 for SDR. */
  peak: number
  maxLight: number
}

export interface LinearLayerOptions {
  blendMode?: BlendMode
  opacity?: number
  frame?: number
}

type BlendPart = GPUBlendComponent
const OVER: BlendPart = { srcFactor: 'one', dstFactor: 'one-minus-src-alpha' }
const ERASE: BlendPart = { srcFactor: 'zero', dstFactor: 'one-minus-src-alpha' }
const ADD: BlendPart = { srcFactor: 'one', dstFactor: 'one' }

const STACK_PASSES = {
  'linear-over': { entryPoint: 'overFragment', blend: { color: OVER, alpha: OVER } },
  'linear-premultiplied': { entryPoint: 'premultipliedFragment', blend: { color: OVER, alpha: OVER } },
  'linear-glow': { entryPoint: 'premultipliedFragment', blend: { color: ADD, alpha: OVER } },
  'linear-erase': { entryPoint: 'overFragment', blend: { color: ERASE, alpha: ERASE } },
  'linear-lighter': { entryPoint: 'overFragment', blend: { color: ADD, alpha: ADD } },
} as const

/** Composes a frame in linear light; pipelines compile when first drawn with. */
export class LinearCompositor {
  private readonly module: GPUShaderModule
  private readonly passes = new Map<string, FullScreenPass>()
  private readonly layerUniforms: GPUBuffer
  private readonly outputUniforms: GPUBuffer
  private readonly sidesUniforms: GPUBuffer
  private readonly layerBlock = new DataView(new ArrayBuffer(32))
  private readonly idle: LinearTarget[] = []
  private lightTexture: GPUTexture | null = null

  constructor(private readonly device: GPUDevice) {
    this.module = device.createShaderModule({ label: 'linear-compositor', code: LINEAR_WGSL })
    this.layerUniforms = createUniformBuffer(device, 'linear-layer-uniforms', 32)
    this.outputUniforms = createUniformBuffer(device, 'linear-output-uniforms', 32)
    this.sidesUniforms = createUniformBuffer(device, 'linear-transition-sides-uniforms', SIDES_UNIFORM_BYTES)
  }

  /** An empty stack; it is the caller's until `release` or `present`. */
  begin(width: number, height: number, peak = 1): LinearTarget {
    const index = this.idle.findIndex((target) => target.width === width && target.height === height)
    const target = index < 0 ? this.createTarget(width, height) : this.idle.splice(index, 1)[0]!
    target.current = 0
    target.peak = peak
    target.maxLight = maxLightOf(peak)
    const encoder = this.device.createCommandEncoder({ label: 'linear-begin' })
    const view = target.working[0].createView()
    encoder.beginRenderPass({ colorAttachments: [{ view, loadOp: 'clear', storeOp: 'store' }] }).end()
    this.device.queue.submit([encoder.finish()])
    return target
  }

  /** A picture of the target's size. */
  addSource(
    target: LinearTarget,
    source: CanvasImageSource,
    options: LinearLayerOptions = {},
    colorSpace: PredefinedColorSpace = 'srgb',
  ): void {
    this.addTexture(target, this.uploadSource(target, source, colorSpace), options)
  }

  /** Straight alpha in the canvas encoding. */
  addTexture(
    target: LinearTarget,
    texture: GPUTexture,
    { blendMode = 'normal', opacity = 1, frame = 0 }: LinearLayerOptions = {},
  ): void {
    this.writeLayer(target, opacity, blendMode, frame)
    if (blendMode === 'normal') {
      this.drawOnStack(target, 'linear-over', texture)
      return
    }
    const pass = this.pass('linear-blend', () => ({
      entryPoint: 'blendFragment',
      bindings: ['texture', 'uniform', 'texture'],
    }))
    this.drawNextStack(target, pass, [
      texture.createView(),
      { buffer: this.layerUniforms },
      stackView(target),
    ])
  }

  addPremultipliedLinear(target: LinearTarget, texture: GPUTexture, opacity = 1): void {
    this.writeLayer(target, opacity)
    this.drawOnStack(target, 'linear-premultiplied', texture)
  }

  /** Adds premultiplied linear light without hiding what lies below. */
  addGlowLinear(target: LinearTarget, texture: GPUTexture): void {
    this.writeLayer(target, 1)
    this.drawOnStack(target, 'linear-glow', texture)
  }

  /** Removes the stack where `cut` covers it, then adds `fill` into the hole. */
  replaceWithSource(
    target: LinearTarget,
    cut: CanvasImageSource,
    fill: CanvasImageSource,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): void {
    this.writeLayer(target, 1)
    this.drawOnStack(target, 'linear-erase', this.uploadSource(target, cut, colorSpace))
    this.drawOnStack(target, 'linear-lighter', this.uploadSource(target, fill, colorSpace))
  }

  addTransitionSides(
    target: LinearTarget,
    sides: TransitionSides,
    frame = 0,
    mask: GPUTexture | null = null,
  ): void {
    this.device.queue.writeBuffer(this.sidesUniforms, 0, packSideUniforms(sides, frame, mask !== null))
    const maskView = mask?.createView() ?? null
    this.drawNextStack(
      target,
      this.sidesPass(target),
      sidesResources(sides, stackView(target), maskView, this.sidesUniforms),
    )
  }

  /** The stack as premultiplied linear light; the next call overwrites it. */
  light(target: LinearTarget): GPUTexture {
    this.lightTexture = fittingTexture(this.device, this.lightTexture, 'linear-light', target, WORKING_FORMAT)
    this.drawOutput(target, this.lightTexture, 'lightFragment')
    return this.lightTexture
  }

  /** Draws the stack onto a canvas of its size, dithered when that holds 8 bits. */
  encode(target: LinearTarget, context: GPUCanvasContext): void {
    this.drawOutput(target, context.getCurrentTexture(), 'presentFragment')
  }

  /** Draws the stack onto a canvas and gives the target back. */
  present(target: LinearTarget, context: GPUCanvasContext): void {
    try {
      this.encode(target, context)
    } finally {
      this.release(target)
    }
  }

  /** For a half-float canvas that will be composed further: light above the peak stays. */
  backdrop(target: LinearTarget, context: GPUCanvasContext): void {
    this.encodeTo(target, context.getCurrentTexture())
  }

  /** The same in a texture of the stack's size, premultiplied. */
  encodeTo(target: LinearTarget, texture: GPUTexture): void {
    this.drawOutput(target, texture, 'backdropFragment')
  }

  release(target: LinearTarget): void {
    if (!this.idle.includes(target)) this.idle.push(target)
    if (this.idle.length > MAX_IDLE_TARGETS) destroyTarget(this.idle.shift()!)
  }

  destroy(): void {
    for (const target of this.idle) destroyTarget(target)
    this.idle.length = 0
    this.lightTexture?.destroy()
    this.layerUniforms.destroy()
    this.outputUniforms.destroy()
    this.sidesUniforms.destroy()
  }

  private drawOnStack(target: LinearTarget, name: keyof typeof STACK_PASSES, texture: GPUTexture): void {
    const pass = this.pass(name, () => ({ ...STACK_PASSES[name], bindings: ['texture', 'uniform'] }))
    this.draw(stackView(target), pass, [texture.createView(), { buffer: this.layerUniforms }], 'load')
  }

  private drawNextStack(target: LinearTarget, pass: FullScreenPass, resources: GPUBindingResource[]): void {
    const next = target.current === 0 ? 1 : 0
    this.draw(target.working[next].createView(), pass, resources)
    target.current = next
  }

  private drawOutput(
    target: LinearTarget,
    output: GPUTexture,
    entryPoint: 'lightFragment' | 'presentFragment' | 'backdropFragment',
  ): void {
    const { format } = output
    const pass = this.pass(`${entryPoint}-${format}`, () => ({
      entryPoint,
      bindings: ['texture', 'uniform'],
      format,
      ...(entryPoint === 'presentFragment' && format === WORKING_FORMAT && { constants: { DITHER: 0 } }),
    }))
    this.device.queue.writeBuffer(this.outputUniforms, 0, new Float32Array([target.peak, target.maxLight]))
    this.draw(output.createView(), pass, [stackView(target), { buffer: this.outputUniforms }])
  }

  /** Submits at once, so that the uniforms written before belong to this draw alone. */
  private draw(
    view: GPUTextureView,
    pass: FullScreenPass,
    resources: GPUBindingResource[],
    loadOp: GPULoadOp = 'clear',
  ): void {
    const encoder = this.device.createCommandEncoder({ label: 'linear-compositor' })
    encodeFullScreen(encoder, view, pass.pipeline, bindPass(this.device, pass, resources), loadOp)
    this.device.queue.submit([encoder.finish()])
  }

  private writeLayer(target: LinearTarget, opacity: number, mode: BlendMode = 'normal', frame = 0): void {
    this.layerBlock.setFloat32(0, Math.min(1, Math.max(0, opacity)), true)
    this.layerBlock.setUint32(4, blendModeCode(mode), true)
    this.layerBlock.setUint32(8, Math.max(0, Math.floor(frame)), true)
    this.layerBlock.setFloat32(12, target.maxLight, true)
    this.layerBlock.setFloat32(16, target.peak, true)
    this.device.queue.writeBuffer(this.layerUniforms, 0, this.layerBlock)
  }

  private pass(
    label: string,
    describe: () => Partial<PassDescription> & Pick<PassDescription, 'bindings'>,
  ): FullScreenPass {
    const made = this.passes.get(label)
    if (made) return made
    const pass = createFullScreenPass(this.device, {
      label,
      module: this.module,
      format: WORKING_FORMAT,
      ...describe(),
    })
    this.passes.set(label, pass)
    return pass
  }

  private sidesPass({ peak, maxLight }: LinearTarget): FullScreenPass {
    const label = peak > 1 ? `linear-transition-sides-hdr-${peak}` : 'linear-transition-sides'
    return this.pass(label, () => ({
      module: this.device.createShaderModule({ label, code: LINEAR_SIDES_WGSL }),
      bindings: SIDES_BINDINGS,
      constants: { SIDES_MAX_LIGHT: maxLight, SIDES_PEAK: Math.max(1, peak) },
    }))
  }

  private uploadSource(
    target: LinearTarget,
    source: CanvasImageSource,
    colorSpace: PredefinedColorSpace,
  ): GPUTexture {
    target.upload ??= createFrameTexture(this.device, 'linear-upload', target, WORKING_FORMAT)
    copySourceToTexture(this.device, source, target.upload, { colorSpace })
    return target.upload
  }

  private createTarget(width: number, height: number): LinearTarget {
    const working = [
      createFrameTexture(this.device, 'linear-working-a', { width, height }, WORKING_FORMAT),
      createFrameTexture(this.device, 'linear-working-b', { width, height }, WORKING_FORMAT),
    ] as const
    return { width, height, working, upload: null, current: 0, peak: 1, maxLight: 1 }
  }
}

function stackView(target: LinearTarget): GPUTextureView {
  return target.working[target.current].createView()
}

function destroyTarget(target: LinearTarget): void {
  for (const texture of [...target.working, target.upload]) texture?.destroy()
}
