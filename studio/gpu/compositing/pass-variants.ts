import type { Size } from '@/base/geometry'
import { createFrameTexture } from '../frame-textures'
import { type FullScreenPass, fullScreenPass, type PassBinding } from '../full-screen'

export interface PassOutput {
  canvas: OffscreenCanvas
  context: GPUCanvasContext
}

/** Holds an output of its own beside that of the variant. */
export interface OutputSlot {
  output: (PassOutput & { colorSpace: PredefinedColorSpace; variant: PassVariant }) | null
}

/** One precision of a pass: its inputs and its canvas have the same format. */
export interface PassVariant extends FullScreenPass, OutputSlot {
  format: 'rgba8unorm' | 'rgba16float'
  textures: GPUTexture[]
}

/** A full-screen pass for 8-bit and for half-float canvases; each kind is made on first use. */
export class PassVariants {
  private readonly variants = new Map<boolean, PassVariant>()

  constructor(
    private readonly device: GPUDevice,
    private readonly description: {
      label: string
      code: string
      bindings: readonly PassBinding[]
      constants?: Record<string, number>
    },
  ) {}

  variant(halfFloat: boolean): PassVariant {
    const made = this.variants.get(halfFloat)
    if (made) return made
    const format = halfFloat ? 'rgba16float' : 'rgba8unorm'
    const pass = fullScreenPass(this.device, { ...this.description, format })
    const variant: PassVariant = { ...pass, format, textures: [], output: null }
    this.variants.set(halfFloat, variant)
    return variant
  }

  /** The input texture of that number, counted from 0; another size replaces them all. */
  texture({ textures, format }: PassVariant, size: Size, index = 0): GPUTexture {
    const [first] = textures
    if (first && (first.width !== size.width || first.height !== size.height)) {
      for (const texture of textures) texture.destroy()
      textures.length = 0
    }
    textures[index] ??= createFrameTexture(this.device, `${this.description.label}-input`, size, format)
    return textures[index]
  }

  /** The canvas to draw on, null beyond what the GPU can hold; the next call for the slot overwrites it. */
  output(
    variant: PassVariant,
    width: number,
    height: number,
    colorSpace: PredefinedColorSpace = 'srgb',
    slot: OutputSlot = variant,
  ): PassOutput | null {
    if (Math.max(width, height) > this.device.limits.maxTextureDimension2D) return null
    if (slot.output && slot.output.variant !== variant) dropOutput(slot)
    const held = slot.output
    if (held?.canvas.width === width && held.canvas.height === height && held.colorSpace === colorSpace) {
      return held
    }
    const canvas = held?.canvas ?? new OffscreenCanvas(width, height)
    const context = held?.context ?? canvas.getContext('webgpu')
    if (!context) return null
    canvas.width = width
    canvas.height = height
    context.configure({
      device: this.device,
      format: variant.format,
      alphaMode: 'premultiplied',
      colorSpace,
      usage: GPUTextureUsage.RENDER_ATTACHMENT | GPUTextureUsage.COPY_SRC,
      ...(variant.format === 'rgba16float' && { toneMapping: { mode: 'extended' } }),
    })
    slot.output = { canvas, context, colorSpace, variant }
    return slot.output
  }

  destroy(): void {
    for (const variant of this.variants.values()) {
      for (const texture of variant.textures) texture.destroy()
      dropOutput(variant)
    }
    this.variants.clear()
  }
}

export function dropOutput(slot: OutputSlot): void {
  slot.output?.context.unconfigure()
  slot.output = null
}
