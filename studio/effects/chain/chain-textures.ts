/** Encoded colour in 8 bits, or more where the chain holds light above display white. */
export type ChainFormat = 'rgba8unorm' | 'rgba16float' | 'rgba32float'

const BYTES_PER_PIXEL: Record<ChainFormat, number> = { rgba8unorm: 4, rgba16float: 8, rgba32float: 16 }

export interface ChainTexture {
  texture: GPUTexture
  view: GPUTextureView
}

/** The textures of all chains of one size and precision. Those beside the first two are made when needed. */
export class ChainTextures {
  readonly first: ChainTexture
  readonly second: ChainTexture
  private halfFloatUpload?: ChainTexture
  private scratch?: [ChainTexture, ChainTexture]
  private detour?: [ChainTexture, ChainTexture]
  private readonly layers: ChainTexture[] = []

  constructor(
    private readonly device: GPUDevice,
    readonly width: number,
    readonly height: number,
    readonly format: ChainFormat,
  ) {
    this.first = this.make('effect-chain', format)
    this.second = this.make('effect-chain', format)
  }

  /** With the scratch pair, which most chains come to need. */
  get byteSize(): number {
    const pixels = this.width * this.height
    return 2 * pixels * (BYTES_PER_PIXEL[this.format] + BYTES_PER_PIXEL[scratchFormatOf(this.format)])
  }

  /** Takes a picture from outside, which can't be copied into 32-bit floats; its content then belongs in `first`. */
  get upload(): ChainTexture {
    if (this.format !== 'rgba32float') return this.first
    this.halfFloatUpload ??= this.make('effect-upload', 'rgba16float')
    return this.halfFloatUpload
  }

  /** Between the passes of one effect; averages need more than 8 bits. */
  scratchPair(): [ChainTexture, ChainTexture] {
    this.scratch ??= [
      this.make('effect-scratch', scratchFormatOf(this.format)),
      this.make('effect-scratch', scratchFormatOf(this.format)),
    ]
    return this.scratch
  }

  /** 8-bit stand-ins for the chain's textures, as custom shaders draw in no other precision. */
  detourPair(): [ChainTexture, ChainTexture] {
    this.detour ??= [
      this.make('effect-shader-input', 'rgba8unorm'),
      this.make('effect-shader-output', 'rgba8unorm'),
    ]
    return this.detour
  }

  layer(index: number): ChainTexture {
    this.layers[index] ??= this.make(`effect-layer-${index}`, 'rgba8unorm')
    return this.layers[index]
  }

  destroy(): void {
    const extra = [this.halfFloatUpload, ...(this.scratch ?? []), ...(this.detour ?? []), ...this.layers]
    for (const made of [this.first, this.second, ...extra]) made?.texture.destroy()
  }

  private make(label: string, format: ChainFormat): ChainTexture {
    const texture = this.device.createTexture({
      label,
      size: [this.width, this.height],
      format,
      usage:
        GPUTextureUsage.TEXTURE_BINDING |
        GPUTextureUsage.STORAGE_BINDING |
        GPUTextureUsage.RENDER_ATTACHMENT |
        GPUTextureUsage.COPY_SRC |
        GPUTextureUsage.COPY_DST,
    })
    return { texture, view: texture.createView() }
  }
}

/** Between the passes of an effect. */
export function scratchFormatOf(format: ChainFormat): ChainFormat {
  return format === 'rgba8unorm' ? 'rgba16float' : format
}
