/*
 * Draws a canvas on the GPU from two inputs and a small block of numbers: a mix of two film
 * pictures, a depth blur, fog or matte, or a choice among several moments. The public classes
 * build on TwoInputPass, which holds the pipelines, a CPU copy of the uniforms and their GPU
 * buffer. A call checks its input, asks for an output, uploads the sources, fills the uniforms by
 * byte offset and then draws, which sends the block to the buffer. These offsets must match the
 * structs in the shader strings. A peak given to setHdrPeak stays in force for later calls.
 */
import { hexColorIn } from '@/base/color'
import { endsOf } from '@/base/known-entries'
import type { DepthSettings } from '@/document/records'
import { createFrameTexture } from '../frame-textures'
import { bindPass, createUniformBuffer, fullScreenDraw, type PassBinding } from '../full-screen'
import { maxLightOf } from '../light-transfer'
import { copySourceToTexture, mediaSourceSize } from '../source-upload'
import { DepthBlur } from './depth-blur'
import { DEPTH_EFFECT_WGSL, TIME_DISPLACEMENT_WGSL, VIDEO_FRAME_WGSL } from './frame-shaders'
import { type PassOutput, type PassVariant, PassVariants } from './pass-variants'

/**
 * The depth shader tests its passOption for 0 and 1 and takes whatever is left as the matte, so
 * these numbers and its branches must change together.
 */
const DEPTH_MODES = { blur: 0, fog: 1, matte: 2 } as const

export interface FramePassOptions {
  linear?: boolean
  colorSpace?: PredefinedColorSpace
  /** As the canvas that will take the result. */
  halfFloat?: boolean
}

/** The first seven words of the uniforms of frame passes. */
export function writeFrameHead(
  uniforms: DataView,
  head: {
    matteColor?: string
    weight?: number
    linear?: boolean
    colorSpace?: PredefinedColorSpace
    hdrPeak: number
  },
): void {
  const { matteColor, weight = 0, linear = false, colorSpace = 'srgb', hdrPeak } = head
  const [red, green, blue] = hexColorIn(matteColor ?? '', colorSpace, [0, 0, 0])
  // Bytes 0 to 15: in WGSL a vec3f takes 12 bytes and a following f32 fits right behind it, so the
  // weight is the fourth word.
  for (const [index, value] of [red, green, blue, weight].entries()) {
    uniforms.setFloat32(index * 4, value, true)
  }
  // The flag, not the colour, tells the shader whether to take out a matte, which keeps a black
  // matte distinct from none.
  uniforms.setUint32(16, matteColor === undefined ? 0 : 1, true)
  uniforms.setUint32(20, linear ? 1 : 0, true)
  // The shader looks at this value only when linear is 1, so the 1 written otherwise doesn't
  // change the picture. The eighth word, at byte 28, is left to writeDepthSettings.
  uniforms.setFloat32(24, linear ? maxLightOf(hdrPeak) : 1, true)
}

/** Mixes two pictures of a film, or takes the matte colour out of premultiplied alpha. */
export class VideoFramePass {
  private readonly pass: TwoInputPass
  private hdrPeak = 1

  constructor(private readonly device: GPUDevice) {
    // 32 bytes are exactly the eight words of FrameHead.
    this.pass = new TwoInputPass(device, 'video-frame', VIDEO_FRAME_WGSL, 32)
  }

  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
  }

  /** Null when the sizes differ; the next call overwrites the canvas. */
  mix(
    earlier: CanvasImageSource,
    later: CanvasImageSource,
    options: FramePassOptions & { weight: number; matteColor?: string },
  ): OffscreenCanvas | null {
    const size = mediaSourceSize(earlier)
    // The shader loads both textures at the same pixel without scaling, so 1920 × 1080 against
    // 1280 × 720 ends here, before GPU work starts.
    if (size.width === 0 || !sameSize(size, mediaSourceSize(later))) return null
    const { colorSpace, halfFloat = false } = options
    // The same object twice needs one upload; its single view then fills both inputs of the draw.
    const sources = earlier === later ? [earlier] : [earlier, later]
    const variant = this.pass.variants.variant(halfFloat)
    const output = this.pass.variants.output(variant, size.width, size.height, colorSpace)
    if (!output) return null
    const views = sources.map((source, index) => {
      // The index keeps the uploads apart: in a shared texture the later picture would replace the
      // earlier one before the draw.
      const texture = this.pass.variants.texture(variant, size, index)
      copySourceToTexture(this.device, source, texture, { colorSpace })
      return texture.createView()
    })
    // A weight of 0.25 shows three quarters of the earlier picture and one quarter of the later.
    writeFrameHead(this.pass.uniforms, { ...options, hdrPeak: this.hdrPeak })
    this.pass.draw(variant, output, ...endsOf(views))
    return output.canvas
  }

  destroy(): void {
    this.pass.destroy()
  }
}

/** Blurs, fogs or cuts a picture by its depth map, where 0 is farthest. */
export class DepthEffectPass {
  private readonly pass: TwoInputPass
  private blur: DepthBlur | null = null
  private hdrPeak = 1

  constructor(private readonly device: GPUDevice) {
    // 64 bytes: the head up to 31, four words for focus, range, amount and invert up to 47, then
    // the colour as a vec4f, which has to start at a multiple of 16.
    this.pass = new TwoInputPass(device, 'depth-effect', DEPTH_EFFECT_WGSL, 64)
  }

  setHdrPeak(peak: number): void {
    this.hdrPeak = peak
  }

  /** Takes normalised settings; null when the sizes differ. */
  render(
    picture: CanvasImageSource,
    depthMap: CanvasImageSource,
    settings: DepthSettings,
    options: FramePassOptions & { pixelScale: number },
  ): OffscreenCanvas | null {
    const size = mediaSourceSize(picture)
    if (size.width === 0 || !sameSize(size, mediaSourceSize(depthMap))) return null
    const { colorSpace, halfFloat = false } = options
    const variant = this.pass.variants.variant(halfFloat)
    const output = this.pass.variants.output(variant, size.width, size.height, colorSpace)
    if (!output) return null
    const pictureTexture = this.pass.variants.texture(variant, size)
    const depthTexture = this.pass.variants.texture(variant, size, 1)
    copySourceToTexture(this.device, picture, pictureTexture, { colorSpace })
    copySourceToTexture(this.device, depthMap, depthTexture, { colorSpace })
    // Without a matteColor the matte flag becomes 0. That matters for the fog too, whose colour
    // goes through the same readColor as the picture.
    writeFrameHead(this.pass.uniforms, { linear: options.linear, hdrPeak: this.hdrPeak })
    writeDepthSettings(this.pass.uniforms, settings, options.pixelScale, colorSpace)
    const depth = depthTexture.createView()
    let shown = pictureTexture.createView()
    if (settings.mode === 'blur') {
      this.blur ??= new DepthBlur(this.device)
      // Both uniform writers must have run by now, because the gather gets the buffer itself. Its
      // result takes the picture's place as first input, which is what the shader expects in blur
      // mode; draw then sends the same bytes again.
      shown = this.blur.gather(size, shown, depth, this.pass.writeUniforms())
    }
    this.pass.draw(variant, output, shown, depth)
    return output.canvas
  }

  destroy(): void {
    this.blur?.destroy()
    this.pass.destroy()
  }
}

/**
 * Fills bytes 28 to 63, next to the 0 to 27 of writeFrameHead, so the two may run in either order
 * but both before the upload.
 */
export function writeDepthSettings(
  uniforms: DataView,
  settings: DepthSettings,
  pixelScale: number,
  colorSpace: PredefinedColorSpace = 'srgb',
): void {
  const { mode, focus, range, amount, invert = false, color = '#ffffff' } = settings
  uniforms.setUint32(28, DEPTH_MODES[mode], true)
  // For a blur with a focus of 0.5, a range of 0.1 and an amount of 20 px, a depth of 0.8 gets
  // (0.3 − 0.1) / 0.4 of the amount, which is 10 px.
  uniforms.setFloat32(32, focus, true)
  uniforms.setFloat32(36, range, true)
  // The amount is a length in pixels for the blur alone: 12 at a pixelScale of 0.5 gives 6. Fog
  // takes it as its greatest strength and the matte as the depth over which its edge fades,
  // neither of which depends on picture size.
  uniforms.setFloat32(40, mode === 'blur' ? amount * pixelScale : amount, true)
  uniforms.setUint32(44, invert ? 1 : 0, true)
  const [red, green, blue] = hexColorIn(color, colorSpace, [1, 1, 1])
  for (const [index, value] of [red, green, blue, 1].entries()) {
    uniforms.setFloat32(48 + index * 4, value, true)
  }
}

/** Takes each pixel from one of several moments, as a map says. */
export class TimeDisplacementPass {
  private readonly pass: TwoInputPass
  private textures: { samples: GPUTexture; map: GPUTexture } | null = null

  constructor(private readonly device: GPUDevice) {
    // An array texture lets the shader choose a layer per pixel. The five numbers use 20 of the 32
    // bytes.
    this.pass = new TwoInputPass(device, 'time-displacement', TIME_DISPLACEMENT_WGSL, 32, 'array-texture')
  }

  /**
   * The samples lie `grid.stride` frames apart, the first at the offset `grid.first`; all have the map's size.
   * Null unless there are `grid.count` of them.
   */
  render(
    samples: readonly CanvasImageSource[],
    map: CanvasImageSource,
    options: {
      grid: { first: number; count: number; stride: number }
      /** In frames, both. */
      quantum: number
      maxOffset: number
      colorSpace?: PredefinedColorSpace
      halfFloat?: boolean
    },
  ): OffscreenCanvas | null {
    const { grid, quantum, maxOffset, colorSpace, halfFloat = false } = options
    const { width, height } = mediaSourceSize(map)
    if (samples.length !== grid.count || samples.length === 0) return null
    const variant = this.pass.variants.variant(halfFloat)
    const output = this.pass.variants.output(variant, width, height, colorSpace)
    if (!output) return null
    const textures = this.texturesFor(width, height, samples.length, variant.format)
    for (const [layer, sample] of samples.entries()) {
      copySourceToTexture(this.device, sample, textures.samples, { colorSpace, layer })
    }
    copySourceToTexture(this.device, map, textures.map, { colorSpace })
    const { uniforms } = this.pass
    uniforms.setFloat32(0, maxOffset, true)
    uniforms.setFloat32(4, quantum, true)
    // Signed, since the first offset may lie in the past. With first −4, stride 2, count 5 and
    // maxOffset 4, the layers hold −4, −2, 0, 2 and 4; a brightness of 0.75 asks for offset 2 and
    // gets layer (2 + 4) / 2 = 3.
    uniforms.setInt32(8, grid.first, true)
    uniforms.setInt32(12, grid.count, true)
    uniforms.setInt32(16, grid.stride, true)
    this.pass.draw(
      variant,
      output,
      textures.samples.createView({ dimension: '2d-array' }),
      textures.map.createView(),
    )
    return output.canvas
  }

  destroy(): void {
    this.destroyTextures()
    this.pass.destroy()
  }

  private texturesFor(width: number, height: number, layers: number, format: GPUTextureFormat) {
    // Checking the samples is enough, because the map is created along with them in the same size
    // and format.
    const held = this.textures?.samples
    if (
      this.textures &&
      held?.format === format &&
      held.width === width &&
      held.height === height &&
      held.depthOrArrayLayers === layers
    ) {
      return this.textures
    }
    this.destroyTextures()
    const size = { width, height }
    this.textures = {
      samples: createFrameTexture(this.device, 'time-displacement-samples', size, format, layers),
      map: createFrameTexture(this.device, 'time-displacement-map', size, format),
    }
    return this.textures
  }

  private destroyTextures(): void {
    this.textures?.samples.destroy()
    this.textures?.map.destroy()
    this.textures = null
  }
}

/** Two pictures and one block of numbers onto a canvas. */
class TwoInputPass {
  readonly variants: PassVariants
  readonly uniforms: DataView<ArrayBuffer>
  private readonly buffer: GPUBuffer

  constructor(
    private readonly device: GPUDevice,
    label: string,
    code: string,
    uniformBytes: number,
    firstInput: PassBinding = 'texture',
  ) {
    // The order gives the binding numbers 0, 1 and 2 of the shaders.
    this.variants = new PassVariants(device, { label, code, bindings: [firstInput, 'texture', 'uniform'] })
    this.uniforms = new DataView(new ArrayBuffer(uniformBytes))
    this.buffer = createUniformBuffer(device, label, uniformBytes)
  }

  writeUniforms(): GPUBuffer {
    // The queue copies the bytes during this call, so the view can be refilled for the next frame.
    // Words that aren't rewritten keep their last value.
    this.device.queue.writeBuffer(this.buffer, 0, this.uniforms)
    return this.buffer
  }

  draw(variant: PassVariant, output: PassOutput, first: GPUTextureView, second: GPUTextureView): void {
    const group = bindPass(this.device, variant, [first, second, { buffer: this.writeUniforms() }])
    fullScreenDraw(this.device, output.context, variant.pipeline, group)
  }

  destroy(): void {
    this.variants.destroy()
    this.buffer.destroy()
  }
}

function sameSize(a: { width: number; height: number }, b: { width: number; height: number }): boolean {
  return a.width === b.width && a.height === b.height
}
