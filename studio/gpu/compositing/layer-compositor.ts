/*
 * Draws a stack of layers with one full-screen pass per layer, which reads the result so far from
 * one texture and writes the new one to the other. compositeToCanvas opens an encoder, has
 * compositeToTexture record the stack in it and adds a blit to the canvas. The two textures, the
 * uniform buffers and the blit's bind groups are kept between frames and replaced when size, layer
 * count or canvas format asks for it. A returned texture stays the compositor's own, and the next
 * call draws over it.
 */
import type { BlendMode } from '@/document/records'
import { createFrameTexture } from '../frame-textures'
import {
  bindPass,
  createUniformBuffer,
  encodeFullScreen,
  type FullScreenPass,
  fullScreenDraw,
  fullScreenPass,
} from '../full-screen'
import type { TransitionSides } from '../records'
import { blendModeCode } from './blend-modes'
import { BLIT_WGSL, compositeShader, STRAIGHT_SIDES_WGSL } from './layer-shader'
import { packSideUniforms, SIDES_BINDINGS, sidesResources } from './sides-shader'

/**
 * Sixteen words, which packCompositeParams fills completely. The uniforms of transition sides go
 * into the same buffers and must fit as well.
 */
const LAYER_UNIFORM_BYTES = 64

/** Positions and sizes in fractions of the output, angles in radians. */
export interface CompositeParams {
  opacity: number
  blendMode: BlendMode
  posX: number
  posY: number
  scaleX: number
  scaleY: number
  rotationZ: number
  sourceAspect: number
  outputAspect: number
  frame: number
  hasMask: boolean
  maskInvert: boolean
  rotationX: number
  rotationY: number
  /** Distance of the viewer; 0 turns the 3D rotations off. */
  perspective: number
  /** Already in the mask's alpha. */
  maskFeather: number
}

/** In place and opaque. */
export const compositorLayerDefaults: Readonly<CompositeParams> = {
  opacity: 1,
  blendMode: 'normal',
  posX: 0,
  posY: 0,
  scaleX: 1,
  scaleY: 1,
  rotationZ: 0,
  sourceAspect: 1,
  outputAspect: 1,
  frame: 0,
  hasMask: false,
  maskInvert: false,
  rotationX: 0,
  rotationY: 0,
  perspective: 0,
  maskFeather: 0,
}

/** One of `textureView`, `externalTexture` and `sides`; a layer without a mask binds the white texel. */
export interface CompositeLayer {
  params: CompositeParams
  textureView?: GPUTextureView
  externalTexture?: GPUExternalTexture
  sides?: TransitionSides
  maskView: GPUTextureView
}

interface CompositeResult {
  texture: GPUTexture
  view: GPUTextureView
}

/**
 * The bindings stand in the order in which bindLayer lists its resources. External textures need a
 * shader of their own because WGSL gives them a different type.
 */
const COMPOSITE_PASSES = {
  composite: {
    code: compositeShader('texture'),
    bindings: ['sampler', 'texture', 'texture', 'uniform', 'texture'],
  },
  'composite-external': {
    code: compositeShader('external-texture'),
    bindings: ['sampler', 'texture', 'external-texture', 'uniform', 'texture'],
  },
  'composite-sides': { code: STRAIGHT_SIDES_WGSL, bindings: SIDES_BINDINGS },
} as const

/**
 * Stacks the layers of a frame in its encoded colour: two textures of straight alpha take turns as source and
 * target. For projects that blend in `srgb`.
 */
export class CompositorPipeline {
  private readonly sampler: GPUSampler
  private pair: [CompositeResult, CompositeResult] | null = null
  /** One a layer position. */
  private readonly layerUniforms: GPUBuffer[] = []
  private blit: { pass: FullScreenPass; format: GPUTextureFormat } | null = null
  /**
   * Two entries at most, as the result lands in the second texture after an odd number of drawn
   * layers and in the first after an even one.
   */
  private blitGroups = new Map<GPUTexture, GPUBindGroup>()
  private destroyed = false

  constructor(private readonly device: GPUDevice) {
    this.sampler = device.createSampler({ magFilter: 'linear', minFilter: 'linear' })
  }

  getDevice(): GPUDevice {
    return this.device
  }

  /** False when nothing was drawn. The layers' textures must live until it returns. */
  compositeToCanvas(
    layers: readonly CompositeLayer[],
    width: number,
    height: number,
    context: GPUCanvasContext,
  ): boolean {
    if (this.destroyed) return false
    const encoder = this.device.createCommandEncoder({ label: 'layer-compositor' })
    const result = this.compositeToTexture(layers, width, height, encoder)
    if (!result) return false
    // The canvas texture is requested once there is a result, so an empty list leaves the canvas
    // alone.
    const pass = this.blitPass(context.getCurrentTexture().format)
    let group = this.blitGroups.get(result.texture)
    if (!group) {
      group = bindPass(this.device, pass, [this.sampler, result.view])
      this.blitGroups.set(result.texture, group)
    }
    fullScreenDraw(this.device, context, pass.pipeline, group, encoder)
    return true
  }

  /** Records the stack, first layer lowest, without submitting it. */
  compositeToTexture(
    layers: readonly CompositeLayer[],
    width: number,
    height: number,
    encoder: GPUCommandEncoder,
  ): CompositeResult | null {
    if (layers.length === 0 || this.destroyed) return null
    let [source, target] = this.pairOfSize(width, height)
    // Frees the buffers past the current count: after five layers, a stack of three destroys the
    // last two.
    for (const buffer of this.layerUniforms.splice(layers.length)) buffer.destroy()
    // An empty pass that just clears to transparent, WebGPU's default. Otherwise the lowest layer
    // would blend with what an earlier frame left.
    encoder
      .beginRenderPass({ colorAttachments: [{ view: source.view, loadOp: 'clear', storeOp: 'store' }] })
      .end()
    for (const [index, layer] of layers.entries()) {
      // Uniform writes go to the queue at once, while the draws wait in the encoder, so a caller
      // must submit it before recording another stack.
      const binding = this.bindLayer(layer, source.view, this.uniformsAt(index))
      // Skipping the swap too leaves the last finished result as the source for the next layer.
      if (!binding) continue
      // WebGPU forbids sampling a texture in the pass that renders to it, hence the pair.
      encodeFullScreen(encoder, target.view, binding.pipeline, binding.group)
      ;[source, target] = [target, source]
    }
    return source
  }

  destroy(): void {
    this.destroyed = true
    this.dropPair()
    for (const buffer of this.layerUniforms) buffer.destroy()
    this.layerUniforms.length = 0
  }

  private bindLayer(
    layer: CompositeLayer,
    base: GPUTextureView,
    buffer: GPUBuffer,
  ): { pipeline: GPURenderPipeline; group: GPUBindGroup } | null {
    const { params, sides, maskView } = layer
    // Sides win over a picture, and below an external texture wins over a plain view.
    if (sides) {
      this.device.queue.writeBuffer(buffer, 0, packSideUniforms(sides, params.frame, params.hasMask))
      const pass = this.pass('composite-sides')
      return {
        pipeline: pass.pipeline,
        group: bindPass(this.device, pass, sidesResources(sides, base, maskView, buffer)),
      }
    }
    const picture = layer.externalTexture ?? layer.textureView
    if (!picture) return null
    this.device.queue.writeBuffer(buffer, 0, packCompositeParams(params))
    const pass = this.pass(layer.externalTexture ? 'composite-external' : 'composite')
    return {
      pipeline: pass.pipeline,
      group: bindPass(this.device, pass, [this.sampler, base, picture, { buffer }, maskView]),
    }
  }

  private pass(label: keyof typeof COMPOSITE_PASSES): FullScreenPass {
    // Must equal the format that createHalf gives the textures, or the pipeline can't draw into
    // them.
    return fullScreenPass(this.device, { label, ...COMPOSITE_PASSES[label], format: 'rgba8unorm' })
  }

  private blitPass(format: GPUTextureFormat): FullScreenPass {
    if (this.blit?.format !== format) {
      const label = 'composite-blit'
      const bindings = ['sampler', 'texture'] as const
      this.blit = { format, pass: fullScreenPass(this.device, { label, code: BLIT_WGSL, bindings, format }) }
      // The groups were made for the old format's pass, so they go with it.
      this.blitGroups.clear()
    }
    return this.blit.pass
  }

  private pairOfSize(width: number, height: number): [CompositeResult, CompositeResult] {
    // Both halves are made together in one size, so the first speaks for the pair.
    const held = this.pair?.[0].texture
    if (this.pair && held?.width === width && held.height === height) return this.pair
    this.dropPair()
    this.pair = [
      this.createHalf('composite-ping', width, height),
      this.createHalf('composite-pong', width, height),
    ]
    return this.pair
  }

  private dropPair(): void {
    for (const { texture } of this.pair ?? []) texture.destroy()
    this.pair = null
    // These groups point at the textures just destroyed.
    this.blitGroups.clear()
  }

  private createHalf(label: string, width: number, height: number): CompositeResult {
    const texture = createFrameTexture(this.device, label, { width, height }, 'rgba8unorm')
    return { texture, view: texture.createView() }
  }

  private uniformsAt(index: number): GPUBuffer {
    // A buffer per position, because all the writes take effect before the recorded draws run:
    // with a shared one, the whole stack would use the last layer's numbers.
    this.layerUniforms[index] ??= createUniformBuffer(
      this.device,
      `composite-layer-${index}`,
      LAYER_UNIFORM_BYTES,
    )
    return this.layerUniforms[index]
  }
}

/** In the order of `CompositeUniforms`. */
function packCompositeParams(params: CompositeParams): ArrayBuffer {
  const data = new ArrayBuffer(LAYER_UNIFORM_BYTES)
  // Two views of the same bytes: codes and flags must be stored as integers, since the float 1 has
  // other bits than the integer 1.
  const floats = new Float32Array(data)
  const words = new Uint32Array(data)
  floats[0] = params.opacity
  words[1] = blendModeCode(params.blendMode)
  floats[2] = params.posX
  floats[3] = params.posY
  floats[4] = params.scaleX
  floats[5] = params.scaleY
  floats[6] = params.rotationZ
  floats[7] = params.sourceAspect
  floats[8] = params.outputAspect
  // 12.9 becomes 12 and −3 becomes 0; unclamped, a negative number would wrap to a huge unsigned
  // one.
  words[9] = Math.max(0, Math.floor(params.frame))
  words[10] = params.hasMask ? 1 : 0
  words[11] = params.maskInvert ? 1 : 0
  floats[12] = params.rotationX
  floats[13] = params.rotationY
  floats[14] = params.perspective
  floats[15] = Math.max(0, params.maskFeather)
  return data
}
