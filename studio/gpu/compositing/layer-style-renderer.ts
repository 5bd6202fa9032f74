import { hexColorIn } from '@/base/color'
import type { BlendMode } from '@/document/records'
import { bindPass, createUniformBuffer, fullScreenDraw } from '../full-screen'
import { maxLightOf } from '../light-transfer'
import { copySourceToTexture } from '../source-upload'
import { blendModeCode } from './blend-modes'
import { LAYER_STYLES_WGSL, MAX_PAINT_LAYERS } from './layer-style-shader'
import { PassVariants } from './pass-variants'

const HEAD_FLOATS = 8
const PAINT_FLOATS = 8

/** Drawn over the layer within its alpha: a canvas of the layer's size, or one colour. */
export interface StylePaint {
  canvas?: OffscreenCanvas
  color?: string
  opacity: number
  mode: BlendMode
}

export interface LayerStyleOptions {
  frame: number
  halfFloat?: boolean
  linear?: boolean
  colorSpace?: PredefinedColorSpace
  /** What lies under the layer and shows through where its fill is faded. */
  showing?: OffscreenCanvas
}

/** Draws the inner styles of a layer in one pass. */
export class LayerStyleRenderer {
  private readonly variants: PassVariants
  private readonly uniforms: GPUBuffer
  private readonly block = new ArrayBuffer((HEAD_FLOATS + MAX_PAINT_LAYERS * PAINT_FLOATS) * 4)
  private hdrPeak = 1

  constructor(private readonly device: GPUDevice) {
    this.variants = new PassVariants(device, {
      label: 'layer-styles',
      code: LAYER_STYLES_WGSL,
      bindings: ['uniform', ...Array<'texture'>(2 + MAX_PAINT_LAYERS).fill('texture')],
    })
    this.uniforms = createUniformBuffer(device, 'layer-styles-uniforms', this.block.byteLength)
  }

  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
  }

  /** What replaces the layer's pixels, until the next call. Null for too many paints or other sizes. */
  composite(
    layer: OffscreenCanvas,
    fillOpacity: number,
    paints: readonly StylePaint[],
    options: LayerStyleOptions,
  ): OffscreenCanvas | null {
    const { width, height } = layer
    const { colorSpace = 'srgb', halfFloat = false, showing } = options
    const canvases = [layer, showing, ...paints.map((paint) => paint.canvas)]
    const fits = canvases.every((canvas) => !canvas || (canvas.width === width && canvas.height === height))
    if (paints.length > MAX_PAINT_LAYERS || !fits) return null
    const variant = this.variants.variant(halfFloat)
    const output = this.variants.output(variant, width, height, colorSpace)
    if (!output) return null

    const sources = canvases.filter((canvas) => canvas !== undefined)
    const textures = this.variants.textures(variant, width, height, sources.length)
    for (const [index, source] of sources.entries()) {
      copySourceToTexture(this.device, source, textures[index]!, { colorSpace })
    }
    // A slot without a picture is bound to the layer, which the shader then doesn't read.
    const views = Array.from({ length: 2 + MAX_PAINT_LAYERS }, (_, slot) => {
      const canvas = canvases[slot]
      return textures[canvas ? sources.indexOf(canvas) : 0]!.createView()
    })
    this.writeUniforms(fillOpacity, paints, options)
    const group = bindPass(this.device, variant, [{ buffer: this.uniforms }, ...views])
    fullScreenDraw(this.device, output.context, variant.pipeline, group)
    return output.canvas
  }

  destroy(): void {
    this.variants.destroy()
    this.uniforms.destroy()
  }

  private writeUniforms(
    fillOpacity: number,
    paints: readonly StylePaint[],
    { frame, linear = false, colorSpace = 'srgb', showing }: LayerStyleOptions,
  ): void {
    const words = new Uint32Array(this.block)
    const floats = new Float32Array(this.block)
    words.set([paints.length, Math.max(0, Math.floor(frame)), linear ? 1 : 0, showing ? 1 : 0])
    floats.set([fillOpacity, linear ? maxLightOf(this.hdrPeak) : 1, this.hdrPeak], 4)
    for (const [index, { color, opacity, mode }] of paints.entries()) {
      const solid = color === undefined ? [0, 0, 0, 0] : [...hexColorIn(color, colorSpace, [0, 0, 0]), 1]
      floats.set([...solid, opacity, blendModeCode(mode)], HEAD_FLOATS + index * PAINT_FLOATS)
    }
    this.device.queue.writeBuffer(this.uniforms, 0, this.block)
  }
}
