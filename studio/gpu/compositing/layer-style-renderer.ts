import { hexColorIn } from '@/base/color'
import { intersect, type Point } from '@/base/geometry'
import type { BlendMode } from '@/document/records'
import { bindPass, createUniformBuffer, encodeFullScreen, type FullScreenPass } from '../full-screen'
import { maxLightOf } from '../light-transfer'
import type { GpuTexturePool } from '../texture-pool'
import { blendModeCode } from './blend-modes'
import { FieldPasses, LayerFields } from './field-passes'
import { LAYER_STYLE_BINDINGS, LAYER_STYLES_WGSL, MAX_PAINT_TEXTURES, MAX_PAINTS } from './layer-style-shader'
import { PassVariants } from './pass-variants'

const HEAD_BYTES = 48
const PAINT_BYTES = 32

/** Of the layer's size: a colour, within the values of a plane if it has one, or else a picture. */
export interface TexturePaint {
  color?: string
  plane?: GPUTexture
  picture?: GPUTexture
  opacity: number
  mode: BlendMode
}

export interface LayerStyleDraw {
  /** Beneath the layer, the lowest first. */
  around: readonly TexturePaint[]
  /** Over its fill and within its alpha. */
  within: readonly TexturePaint[]
  fillOpacity: number
  /** The first paint around the layer comes through its faded fill. */
  showsShadow: boolean
  frame: number
  linear: boolean
  colorSpace: PredefinedColorSpace
  /** Of the target on the layer, which may be larger or smaller. */
  corner: Point
}

/** Draws layers with their styles, all in textures. */
export class LayerStyleRenderer {
  private readonly variants: PassVariants
  private readonly fieldPasses: FieldPasses
  private readonly uniforms: GPUBuffer
  private readonly block = new DataView(new ArrayBuffer(HEAD_BYTES + MAX_PAINTS * PAINT_BYTES))
  private hdrPeak = 1

  constructor(private readonly device: GPUDevice) {
    this.variants = new PassVariants(device, {
      label: 'layer-styles',
      code: LAYER_STYLES_WGSL,
      bindings: LAYER_STYLE_BINDINGS,
    })
    this.fieldPasses = new FieldPasses(device)
    this.uniforms = createUniformBuffer(device, 'layer-styles-uniforms', this.block.byteLength)
  }

  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
  }

  /** For working out the planes of a layer's styles. */
  openFields(layer: GPUTexture, pool: GpuTexturePool): LayerFields {
    return new LayerFields(this.fieldPasses, pool, layer)
  }

  /** Straight colour, from a layer of straight colour. */
  draw(layer: GPUTexture, style: LayerStyleDraw, target: GPUTexture): void {
    const pass = this.variants.variant(target.format === 'rgba16float')
    this.encode(pass, layer, style, target, false)
  }

  /** On a canvas that the next call overwrites; null beyond what the GPU can hold. */
  drawOnCanvas(layer: GPUTexture, style: LayerStyleDraw): OffscreenCanvas | null {
    const variant = this.variants.variant(style.linear)
    const { width, height } = layer
    const output = this.variants.output(variant, width, height, style.colorSpace)
    if (!output) return null
    this.encode(variant, layer, style, output.context.getCurrentTexture(), true)
    return output.canvas
  }

  destroy(): void {
    this.variants.destroy()
    this.fieldPasses.destroy()
    this.uniforms.destroy()
  }

  private encode(
    pass: FullScreenPass,
    layer: GPUTexture,
    style: LayerStyleDraw,
    target: GPUTexture,
    premultiplied: boolean,
  ): void {
    const paints = [...style.around, ...style.within]
    const textures = [...new Set(paints.flatMap(({ plane, picture }) => plane ?? picture ?? []))]
    if (paints.length > MAX_PAINTS || textures.length > MAX_PAINT_TEXTURES) {
      throw new Error('A layer has more styles than can be drawn')
    }
    this.writeUniforms(style, paints, textures, premultiplied)
    // A slot without a picture is bound to the layer, which the shader then doesn't read.
    const views = Array.from({ length: MAX_PAINT_TEXTURES }, (_, slot) => textures[slot] ?? layer)
    const group = bindPass(this.device, pass, [
      { buffer: this.uniforms },
      ...[layer, ...views].map((texture) => texture.createView()),
    ])
    const { x, y } = style.corner
    const whole = { x: 0, y: 0, width: target.width, height: target.height }
    const part = intersect({ x: -x, y: -y, width: layer.width, height: layer.height }, whole)
    const encoder = this.device.createCommandEncoder({ label: 'layer-styles' })
    encodeFullScreen(encoder, target.createView(), pass.pipeline, group, 'clear', part)
    this.device.queue.submit([encoder.finish()])
  }

  /** In the order of the shader's `Styles`. */
  private writeUniforms(
    style: LayerStyleDraw,
    paints: readonly TexturePaint[],
    textures: readonly GPUTexture[],
    premultiplied: boolean,
  ): void {
    const { block } = this
    const { around, frame, linear, showsShadow, fillOpacity, corner, colorSpace } = style
    const words = (at: number, ...values: (number | boolean)[]) => {
      for (const [index, value] of values.entries()) block.setUint32(at + index * 4, Number(value), true)
    }
    const floats = (at: number, ...values: number[]) => {
      for (const [index, value] of values.entries()) block.setFloat32(at + index * 4, value, true)
    }
    block.setInt32(0, corner.x, true)
    block.setInt32(4, corner.y, true)
    words(8, around.length, paints.length)
    words(16, Math.max(0, Math.floor(frame)), linear, showsShadow, premultiplied)
    floats(32, fillOpacity, linear ? maxLightOf(this.hdrPeak) : 1, this.hdrPeak)
    for (const [index, { color = '#000000', plane, picture, opacity: strength, mode }] of paints.entries()) {
      const at = HEAD_BYTES + index * PAINT_BYTES
      const texture = plane ?? picture
      floats(at, ...hexColorIn(color, colorSpace, [0, 0, 0]), 1, strength)
      words(
        at + 20,
        blendModeCode(mode),
        texture ? textures.indexOf(texture) : 0,
        plane ? 1 : picture ? 2 : 0,
      )
    }
    this.device.queue.writeBuffer(this.uniforms, 0, block)
  }
}
