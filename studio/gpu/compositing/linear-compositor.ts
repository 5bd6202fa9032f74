import type { Point, Size } from '@/base/geometry'
import type { BlendMode } from '@/document/records'
import { drawsOnProcessor } from '../device'
import { clearTexture, createFrameTexture, fittingTexture } from '../frame-textures'
import {
  bindPass,
  createUniformBuffer,
  encodeFullScreen,
  type FullScreenPass,
  fullScreenPass,
  type PassDescription,
} from '../full-screen'
import { maxLightOf } from '../light-transfer'
import type { TransitionSides } from '../records'
import { copyCanvasInTurn, uploadFormat } from '../source-upload'
import { blendModeCode } from './blend-modes'
import { LINEAR_SIDES_WGSL, LINEAR_WGSL } from './linear-shader'
import { packSideUniforms, SIDES_BINDINGS, SIDES_UNIFORM_BYTES, sidesResources } from './sides-shader'
import { TexturePixels } from './texture-pixels'

const WORKING_FORMAT = 'rgba16float'
const LAYER_UNIFORM_BYTES = 32
const MAX_IDLE_TARGETS = 2
const AT_ORIGIN: Point = { x: 0, y: 0 }
const CLEAR: GPUColor = [0, 0, 0, 0]

/** A stack of layers as premultiplied linear light. */
export interface LinearTarget {
  readonly width: number
  readonly height: number
  readonly working: readonly [GPUTexture, GPUTexture]
  /** Where it lies on the frame, which it may hold only a part of. */
  corner: Point
  /** What alone lies on it; null once something is drawn. Until then the textures show an earlier stack. */
  plain: GPUColor | null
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
  private readonly layerUniforms: GPUBuffer
  private readonly outputUniforms: GPUBuffer
  private readonly sidesUniforms: GPUBuffer
  private readonly layerBlock = new DataView(new ArrayBuffer(LAYER_UNIFORM_BYTES))
  private readonly idle: LinearTarget[] = []
  private lightTexture: GPUTexture | null = null
  private frameLight: GPUTexture | null = null
  /** The cheaper way onto 2D canvases, where it is one. */
  readonly pixels: TexturePixels | null

  constructor(private readonly device: GPUDevice) {
    this.pixels = drawsOnProcessor(device) ? new TexturePixels(device) : null
    this.layerUniforms = createUniformBuffer(device, 'linear-layer-uniforms', LAYER_UNIFORM_BYTES)
    this.outputUniforms = createUniformBuffer(device, 'linear-output-uniforms', 32)
    this.sidesUniforms = createUniformBuffer(device, 'linear-transition-sides-uniforms', SIDES_UNIFORM_BYTES)
  }

  /** An empty stack for the frame or a part of it; it is the caller's until `release` or `present`. */
  begin(width: number, height: number, peak = 1, corner = AT_ORIGIN): LinearTarget {
    const index = this.idle.findIndex((target) => target.width === width && target.height === height)
    const target = index < 0 ? this.createTarget(width, height) : this.idle.splice(index, 1)[0]!
    Object.assign(target, { current: 0, plain: CLEAR, corner, peak, maxLight: maxLightOf(peak) })
    return target
  }

  /** Premultiplied linear light in place of all that lies on the stack. */
  fill(target: LinearTarget, light: GPUColor = CLEAR): void {
    target.plain = light
  }

  /** A picture as large as the frame or the stack. */
  async addSource(
    target: LinearTarget,
    source: OffscreenCanvas,
    options: LinearLayerOptions = {},
    colorSpace: PredefinedColorSpace = 'srgb',
  ): Promise<void> {
    this.addTexture(target, await this.uploadSource(target, source, colorSpace), options)
  }

  /** Straight alpha in the canvas encoding; of the same sizes, as all textures. */
  addTexture(
    target: LinearTarget,
    texture: GPUTexture,
    { blendMode = 'normal', opacity = 1, frame = 0 }: LinearLayerOptions = {},
  ): void {
    this.writeLayer(target, texture, opacity, blendMode, frame)
    if (blendMode === 'normal') {
      this.drawOnStack(target, 'linear-over', texture)
      return
    }
    const pass = this.pass({
      label: 'linear-blend',
      entryPoint: 'blendFragment',
      bindings: ['texture', 'uniform', 'texture'],
    })
    this.drawNextStack(target, pass, [...this.pictureOf(texture), this.stackView(target)])
  }

  addPremultipliedLinear(target: LinearTarget, texture: GPUTexture, opacity = 1): void {
    this.writeLayer(target, texture, opacity)
    this.drawOnStack(target, 'linear-premultiplied', texture)
  }

  /** Adds premultiplied linear light without hiding what lies below. */
  addGlowLinear(target: LinearTarget, texture: GPUTexture): void {
    this.writeLayer(target, texture)
    this.drawOnStack(target, 'linear-glow', texture)
  }

  /** Removes the stack where `cut` covers it, then adds `fill` into the hole. */
  async replaceWithSource(
    target: LinearTarget,
    cut: OffscreenCanvas,
    fill: OffscreenCanvas,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): Promise<void> {
    for (const [name, source] of [
      ['linear-erase', cut],
      ['linear-lighter', fill],
    ] as const) {
      const picture = await this.uploadSource(target, source, colorSpace)
      this.writeLayer(target, picture)
      this.drawOnStack(target, name, picture)
    }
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
      sidesResources(sides, this.stackView(target), maskView, this.sidesUniforms),
    )
  }

  /** Straight colour as premultiplied linear light, in a texture of the same size. */
  decode(texture: GPUTexture, output: GPUTexture, opacity = 1): void {
    const { width, height } = output
    this.writeLayer({ width, height, corner: AT_ORIGIN, peak: 1, maxLight: 1 }, texture, opacity)
    this.draw(output.createView(), this.stackPass('linear-over'), this.pictureOf(texture))
  }

  /** The stack as premultiplied linear light; the next call overwrites it. */
  light(target: LinearTarget): GPUTexture {
    this.lightTexture = fittingTexture(this.device, this.lightTexture, 'linear-light', target, WORKING_FORMAT)
    this.drawOutput(target, this.lightTexture, 'lightFragment')
    return this.lightTexture
  }

  /** The same of a part, with one colour on the rest of its frame. */
  lightOnGround(target: LinearTarget, ground: GPUColor, frame: Size): GPUTexture {
    const texture = this.light(target)
    this.frameLight = fittingTexture(this.device, this.frameLight, 'linear-frame', frame, WORKING_FORMAT)
    clearTexture(this.device, this.frameLight, ground)
    const encoder = this.device.createCommandEncoder({ label: 'linear-frame' })
    const origin = [target.corner.x, target.corner.y]
    const { width, height } = target
    encoder.copyTextureToTexture({ texture }, { texture: this.frameLight, origin }, [width, height])
    this.device.queue.submit([encoder.finish()])
    return this.frameLight
  }

  /** Draws the stack onto a canvas of its size, dithered when that holds 8 bits. */
  encode(target: LinearTarget, context: GPUCanvasContext): void {
    this.ditherTo(target, context.getCurrentTexture())
  }

  /** The same in a texture of the stack's size; `light` of this size, premultiplied, shows in place of the stack. */
  ditherTo(target: LinearTarget, texture: GPUTexture, light?: GPUTexture): void {
    this.drawOutput(target, texture, 'presentFragment', light)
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
    this.frameLight?.destroy()
    this.pixels?.destroy()
    this.layerUniforms.destroy()
    this.outputUniforms.destroy()
    this.sidesUniforms.destroy()
  }

  private drawOnStack(target: LinearTarget, name: keyof typeof STACK_PASSES, texture: GPUTexture): void {
    const view = target.working[target.current].createView()
    this.draw(view, this.stackPass(name), this.pictureOf(texture), target.plain)
    target.plain = null
  }

  private stackPass(name: keyof typeof STACK_PASSES): FullScreenPass {
    return this.pass({ label: name, ...STACK_PASSES[name], bindings: ['texture', 'uniform'] })
  }

  private pictureOf(texture: GPUTexture): GPUBindingResource[] {
    return [texture.createView(), { buffer: this.layerUniforms }]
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
    light?: GPUTexture,
  ): void {
    const { format } = output
    const pass = this.pass({
      label: entryPoint,
      entryPoint,
      bindings: ['texture', 'uniform'],
      format,
      ...(entryPoint === 'presentFragment' && format === WORKING_FORMAT && { constants: { DITHER: 0 } }),
    })
    const { peak, maxLight, corner } = target
    const uniforms = new Float32Array([peak, maxLight, corner.x, corner.y])
    this.device.queue.writeBuffer(this.outputUniforms, 0, uniforms)
    const shown = light?.createView() ?? this.stackView(target)
    this.draw(output.createView(), pass, [shown, { buffer: this.outputUniforms }])
  }

  private stackView(target: LinearTarget): GPUTextureView {
    const texture = target.working[target.current]
    if (target.plain) clearTexture(this.device, texture, target.plain)
    target.plain = null
    return texture.createView()
  }

  /** Submits at once, so that the uniforms written before belong to this draw alone. */
  private draw(
    view: GPUTextureView,
    pass: FullScreenPass,
    resources: GPUBindingResource[],
    /** What the pass draws on; null for what is there. */
    ground: GPUColor | null = CLEAR,
  ): void {
    const encoder = this.device.createCommandEncoder({ label: 'linear-compositor' })
    encodeFullScreen(
      encoder,
      view,
      pass.pipeline,
      bindPass(this.device, pass, resources),
      ground ? 'clear' : 'load',
      undefined,
      ground ?? undefined,
    )
    this.device.queue.submit([encoder.finish()])
  }

  private writeLayer(
    target: Pick<LinearTarget, 'width' | 'height' | 'corner' | 'peak' | 'maxLight'>,
    picture: Size,
    opacity = 1,
    mode: BlendMode = 'normal',
    frame = 0,
  ): void {
    const { x, y } = cornerOn(picture, target)
    this.layerBlock.setFloat32(0, Math.min(1, Math.max(0, opacity)), true)
    this.layerBlock.setUint32(4, blendModeCode(mode), true)
    this.layerBlock.setUint32(8, Math.max(0, Math.floor(frame)), true)
    this.layerBlock.setFloat32(12, target.maxLight, true)
    this.layerBlock.setFloat32(16, target.peak, true)
    this.layerBlock.setUint32(24, x, true)
    this.layerBlock.setUint32(28, y, true)
    this.device.queue.writeBuffer(this.layerUniforms, 0, this.layerBlock)
  }

  private pass(
    description: Partial<PassDescription> & Pick<PassDescription, 'label' | 'bindings'>,
  ): FullScreenPass {
    return fullScreenPass(this.device, { code: LINEAR_WGSL, format: WORKING_FORMAT, ...description })
  }

  private sidesPass({ peak, maxLight }: LinearTarget): FullScreenPass {
    const label = peak > 1 ? `linear-transition-sides-hdr-${peak}` : 'linear-transition-sides'
    return this.pass({
      label,
      code: LINEAR_SIDES_WGSL,
      bindings: SIDES_BINDINGS,
      constants: { SIDES_MAX_LIGHT: maxLight, SIDES_PEAK: Math.max(1, peak) },
    })
  }

  private async uploadSource(
    target: LinearTarget,
    source: OffscreenCanvas,
    colorSpace: PredefinedColorSpace,
  ): Promise<GPUTexture> {
    const format = uploadFormat(source)
    target.upload = fittingTexture(this.device, target.upload, 'linear-upload', target, format)
    const { width, height } = target
    const part = { ...cornerOn(source, target), width, height }
    await copyCanvasInTurn(this.device, source, target.upload, { colorSpace, part, at: AT_ORIGIN })
    return target.upload
  }

  private createTarget(width: number, height: number): LinearTarget {
    const working = [
      createFrameTexture(this.device, 'linear-working-a', { width, height }, WORKING_FORMAT),
      createFrameTexture(this.device, 'linear-working-b', { width, height }, WORKING_FORMAT),
    ] as const
    const blank = { upload: null, current: 0, corner: AT_ORIGIN, plain: CLEAR } as const
    return { width, height, working, ...blank, peak: 1, maxLight: 1 }
  }
}

/** Where the stack lies on a picture. */
function cornerOn({ width, height }: Size, stack: Size & Pick<LinearTarget, 'corner'>): Point {
  return width === stack.width && height === stack.height ? AT_ORIGIN : stack.corner
}

function destroyTarget(target: LinearTarget): void {
  for (const texture of [...target.working, target.upload]) texture?.destroy()
}
