/*
 * Draws pictures and masks into textures with full-screen shader passes. `MediaPipeline` brings a
 * source into a texture, packs the placement into a uniform buffer and renders it to the target;
 * plain video frames that fill the target skip that pass. Blending and mask joining share
 * `TextureMixPass`, while the luma matte renders to a canvas of its own. Size mismatches are
 * reported by a return value of false, so callers have to check it. Each pipeline reuses one
 * uniform buffer, which works because each draw writes it and submits before the next one begins.
 */
import { boundsOfPoints, cornersOfRect, intersect, type Rect, type Size } from '@/base/geometry'
import type { BlendMode } from '@/document/records'
import { fittingTexture } from '../frame-textures'
import {
  bindPass,
  createUniformBuffer,
  encodeFullScreen,
  type FullScreenPass,
  fullScreenDraw,
  fullScreenPass,
} from '../full-screen'
import { copySourceToTexture, mediaSourceSize } from '../source-upload'
import { drawVideoFrame } from '../video-frames'
import { blendModeCode } from './blend-modes'
import { LUMA_MATTE_WGSL, MASK_COMBINE_WGSL, MEDIA_BLEND_WGSL, MEDIA_RENDER_WGSL } from './media-shaders'
import { PassVariants } from './pass-variants'
import { retainedSources } from './retained-sources'
import { StillTextures } from './still-textures'

/**
 * Eleven rows of four floats, 176 bytes; it has to grow together with the rows in `packMediaDraw`.
 */
const MEDIA_UNIFORM_FLOATS = 44
/** Soft edges reach a little past the picture. */
const EDGE_PX = 2

/** Rectangles in source or output pixels. */
export interface MediaDraw {
  /** The picture's own size when left out. */
  sourceWidth?: number
  sourceHeight?: number
  /**
   * The output size has to equal the target texture's size, or nothing is drawn.
   */
  outputWidth: number
  outputHeight: number
  /**
   * The part of the picture to show; the whole picture when left out.
   */
  sourceRect?: Rect
  destRect: Rect
  /** The layer's box, about whose centre it turns; the destination when left out. */
  transformRect?: Rect
  featherPixels?: { left: number; right: number; top: number; bottom: number }
  cornerRadius?: number
  /** The matrix carries a pinned point back to the flat picture, both counted from the origin. */
  cornerPin?: {
    originX: number
    originY: number
    width: number
    height: number
    inverseMatrix: readonly number[]
  }
  /**
   * Without one, the input texture fills the mask's binding and a flag tells the shader that there
   * is no mask.
   */
  maskTexture?: GPUTexture
  maskInvert?: boolean
  /** By its brightness instead of its alpha. */
  maskLuma?: boolean
  opacity?: number
  rotationRad?: number
  flipX?: boolean
  flipY?: boolean
  /** False draws onto what the target holds. */
  clear?: boolean
  /**
   * Mixes by alpha instead of replacing. The target is still cleared first unless `clear` is
   * false, so drawing over earlier content needs both.
   */
  blend?: boolean
  outputPremultipliedAlpha?: boolean
  sourcePremultipliedAlpha?: boolean
}

/** A texture as large as the frame, in its place. */
export function frameSizedDraw({ width, height }: Size): MediaDraw {
  return { outputWidth: width, outputHeight: height, destRect: { x: 0, y: 0, width, height } }
}

/**
 * The shader gives straight alpha, so the colour is multiplied by it here, but alpha itself is
 * not, or it would be squared. Red at alpha 0.5 over opaque blue gives half of each colour and
 * alpha 0.5 + 1 * 0.5 = 1.
 */
const OVER_STRAIGHT: GPUBlendState = {
  color: { srcFactor: 'src-alpha', dstFactor: 'one-minus-src-alpha' },
  alpha: { srcFactor: 'one', dstFactor: 'one-minus-src-alpha' },
}

/** Places a picture in a frame-sized texture, without a 2D canvas. */
export class MediaPipeline {
  private readonly sampler: GPUSampler
  private readonly uniforms: GPUBuffer
  private readonly stills: StillTextures
  private upload: GPUTexture | null = null
  /** What `upload` holds, if that can't change. */
  private uploaded: { source: ImageBitmap; colorSpace: PredefinedColorSpace } | null = null
  /**
   * The last bind group, kept while the same two textures are drawn again. New uniform values
   * don't need a new group, since the buffer stays the same.
   */
  private bound: { input: GPUTexture; mask: GPUTexture; group: GPUBindGroup } | null = null

  constructor(private readonly device: GPUDevice) {
    this.sampler = linearSampler(device)
    this.uniforms = createUniformBuffer(device, 'media-render-uniforms', MEDIA_UNIFORM_FLOATS * 4)
    this.stills = new StillTextures(device)
  }

  /** False when no texture holds the source or the target has another size than the draw says. */
  renderSourceToTexture(
    source: CanvasImageSource | ImageData,
    target: GPUTexture,
    draw: MediaDraw,
    colorSpace: PredefinedColorSpace = 'srgb',
  ): boolean {
    const ownSize = source instanceof ImageData ? source : mediaSourceSize(source)
    const { width, height } = this.sourceSize(ownSize, draw)
    // Checked before anything is uploaded, because creating a texture beyond the device's limit
    // would be a validation error rather than a result the caller can act on.
    const isTooLarge = Math.max(width, height) > this.device.limits.maxTextureDimension2D
    if (isTooLarge || !canDraw(width, height, target, draw)) return false
    // `fillsTarget` leaves the mask and the opacity out of account, so both are tested here before
    // the shortcut that would ignore them.
    const isUntouched = !draw.maskTexture && (draw.opacity ?? 1) === 1 && fillsTarget(draw, { width, height })
    if (isVideoFrame(source) && target.format === 'rgba8unorm' && isUntouched) {
      drawVideoFrame(this.device, source, target, colorSpace)
      return true
    }
    // Retained sources keep textures in `stills`; the others take turns in the single `upload`
    // texture, so the next different source overwrites it.
    const input =
      !isVideoFrame(source) && retainedSources.has(source)
        ? this.stills.of(source, colorSpace)
        : this.uploadOnce(source, { width, height }, colorSpace)
    this.draw(input, target, draw, width, height)
    return true
  }

  renderTextureToTexture(input: GPUTexture, target: GPUTexture, draw: MediaDraw): boolean {
    // No test against the device's limit is needed here, as the input already exists as a texture.
    const { width, height } = this.sourceSize(input, draw)
    if (!canDraw(width, height, target, draw)) return false
    this.draw(input, target, draw, width, height)
    return true
  }

  destroy(): void {
    this.upload?.destroy()
    this.stills.destroy()
    this.uniforms.destroy()
    this.bound = null
  }

  /** A frame of a video that is drawn again, as while something else is edited, is there already. */
  private uploadOnce(
    source: CanvasImageSource | ImageData,
    size: Size,
    colorSpace: PredefinedColorSpace,
  ): GPUTexture {
    // Matches by identity, and the colour space counts too, because it changes the texels that are
    // written.
    const isThere = this.uploaded?.source === source && this.uploaded.colorSpace === colorSpace
    if (this.upload && isThere) return this.upload
    this.upload = fittingTexture(this.device, this.upload, 'media-render-input', size, 'rgba8unorm')
    if (isVideoFrame(source)) drawVideoFrame(this.device, source, this.upload, colorSpace)
    else copySourceToTexture(this.device, source, this.upload, { colorSpace })
    // Only an `ImageBitmap` is remembered, since its pixels can't change under the same reference.
    // A canvas or a video element can show something new, so for those null forces another upload
    // next time.
    this.uploaded = source instanceof ImageBitmap ? { source, colorSpace } : null
    return this.upload
  }

  private sourceSize(own: { width: number; height: number }, draw: MediaDraw) {
    // `||` treats a size of 0 like one left out and falls back to the source's own size.
    return { width: draw.sourceWidth || own.width, height: draw.sourceHeight || own.height }
  }

  private draw(input: GPUTexture, target: GPUTexture, draw: MediaDraw, width: number, height: number): void {
    // The input's real size is compared as well as the stated one: a draw may state another
    // `sourceWidth` than the texture has, and then texels and pixels no longer match one to one.
    const isAligned = fillsTarget(draw, { width, height }) && input.width === width && input.height === height
    const pass = this.pass(draw.blend ? 'blend' : isAligned ? 'aligned' : 'replace', target.format)
    // The write is queued ahead of this draw's own submit, so the pass sees these values. If
    // several draws were gathered into one submit, they would all read the last values written.
    this.device.queue.writeBuffer(this.uniforms, 0, packMediaDraw(draw, width, height))
    const encoder = this.device.createCommandEncoder({ label: 'media-render' })
    // A bind group has to fill each binding, so the input stands in where there is no mask.
    const group = this.bind(pass, input, draw.maskTexture ?? input)
    // Only an explicit false keeps the target's content; leaving `clear` out clears it.
    const loadOp = draw.clear === false ? 'load' : 'clear'
    const part = loadOp === 'clear' ? drawnPart(draw) : undefined
    encodeFullScreen(encoder, target.createView(), pass.pipeline, group, loadOp, part)
    this.device.queue.submit([encoder.finish()])
  }

  private bind(pass: FullScreenPass, input: GPUTexture, mask: GPUTexture): GPUBindGroup {
    if (this.bound?.input !== input || this.bound.mask !== mask) {
      const resources = [this.sampler, input.createView(), { buffer: this.uniforms }, mask.createView()]
      this.bound = { input, mask, group: bindPass(this.device, pass, resources) }
    }
    return this.bound.group
  }

  private pass(kind: 'replace' | 'aligned' | 'blend', format: GPUTextureFormat): FullScreenPass {
    return fullScreenPass(this.device, {
      label: `media-render-${kind}`,
      code: MEDIA_RENDER_WGSL,
      bindings: ['sampler', 'texture', 'uniform', 'texture'],
      format,
      ...(kind === 'aligned' && { entryPoint: 'alignedFragment' }),
      ...(kind === 'blend' && { blend: OVER_STRAIGHT }),
    })
  }
}

/**
 * Also true for `ImageData`, which takes the same upload path through `drawVideoFrame`. Among
 * canvas sources, `displayWidth` is what marks a `VideoFrame`.
 */
function isVideoFrame(source: CanvasImageSource | ImageData): source is VideoFrame | ImageData {
  return 'displayWidth' in source || source instanceof ImageData
}

/** The picture lies on the target pixel by pixel; a mask or its opacity may still dim it. */
function fillsTarget(draw: MediaDraw, size: Size): boolean {
  // An absent feather becomes an empty object, for which `every` is true. `transformRect` isn't
  // looked at because it only sets the centre for turns and flips, and both are ruled out here.
  const { sourceRect, destRect, featherPixels = {}, cornerRadius = 0, rotationRad = 0 } = draw
  const isWhole = ({ x, y, width, height }: Rect) =>
    x === 0 && y === 0 && width === size.width && height === size.height
  const isChanged = draw.flipX || draw.flipY || draw.cornerPin || draw.blend
  return (
    !isChanged &&
    draw.outputWidth === size.width &&
    draw.outputHeight === size.height &&
    isWhole(destRect) &&
    (!sourceRect || isWhole(sourceRect)) &&
    Object.values(featherPixels).every((feather) => feather === 0) &&
    cornerRadius === 0 &&
    rotationRad === 0
  )
}

/** The pixels that the picture may reach, which spares software the others; undefined where a pin tells. */
function drawnPart({ outputWidth, outputHeight, cornerPin, ...draw }: MediaDraw): Rect | undefined {
  if (cornerPin) return undefined
  const { destRect, transformRect = destRect, rotationRad = 0, flipX, flipY } = draw
  const center = {
    x: transformRect.x + transformRect.width / 2,
    y: transformRect.y + transformRect.height / 2,
  }
  // The corners are mirrored about the centre first and turned second. Swapping the two would turn
  // a flipped picture the other way and bound the wrong pixels.
  const [cos, sin] = [Math.cos(rotationRad), Math.sin(rotationRad)]
  const corners = cornersOfRect(destRect).map((corner) => {
    const x = (corner.x - center.x) * (flipX ? -1 : 1)
    const y = (corner.y - center.y) * (flipY ? -1 : 1)
    return { x: center.x + x * cos - y * sin, y: center.y + x * sin + y * cos }
  })
  const { x, y, width, height } = boundsOfPoints(corners)
  // Rounds outwards before adding the margin, so partly covered pixels count. A span from 10.5 to
  // 50.5 starts at 10 - 2 = 8 and ends at 51 + 2 = 53, which makes it 45 wide.
  const [left, top] = [Math.floor(x) - EDGE_PX, Math.floor(y) - EDGE_PX]
  const reached = {
    x: left,
    y: top,
    width: Math.ceil(x + width) + EDGE_PX - left,
    height: Math.ceil(y + height) + EDGE_PX - top,
  }
  // A picture that hangs over the edge would otherwise give a rectangle outside the target.
  return intersect(reached, { x: 0, y: 0, width: outputWidth, height: outputHeight })
}

/** In the order of the shader's `Media`. */
function packMediaDraw(draw: MediaDraw, width: number, height: number): Float32Array<ArrayBuffer> {
  const source = draw.sourceRect ?? { x: 0, y: 0, width, height }
  const dest = draw.destRect
  const box = draw.transformRect ?? dest
  const feather = draw.featherPixels ?? { left: 0, right: 0, top: 0, bottom: 0 }
  const pin = draw.cornerPin
  // Without a pin this is the identity matrix, which moves no point. Its nine numbers go out below
  // as three rows of three, and the fourth place of each row carries a flag.
  const matrix = pin?.inverseMatrix ?? [1, 0, 0, 0, 1, 0, 0, 0, 1]
  const flag = (on: boolean | undefined) => (on ? 1 : 0)
  // Flips travel as a factor of -1 or 1, while yes-or-no settings travel as 1 or 0. Inserting or
  // moving an entry shifts what the shader reads after it.
  const rows = [
    [draw.outputWidth, draw.outputHeight, width, height],
    [source.x, source.y, source.width, source.height],
    [dest.x, dest.y, dest.width, dest.height],
    [draw.opacity ?? 1, draw.rotationRad ?? 0, draw.flipX ? -1 : 1, draw.flipY ? -1 : 1],
    [box.x, box.y, box.width, box.height],
    [feather.left, feather.right, feather.top, feather.bottom],
    [
      draw.cornerRadius ?? 0,
      flag(pin !== undefined),
      flag(draw.maskTexture !== undefined),
      flag(draw.maskInvert),
    ],
    [pin?.originX ?? 0, pin?.originY ?? 0, pin?.width ?? 0, pin?.height ?? 0],
    [...matrix.slice(0, 3), flag(draw.outputPremultipliedAlpha)],
    [...matrix.slice(3, 6), flag(draw.sourcePremultipliedAlpha)],
    [...matrix.slice(6), flag(draw.maskLuma)],
  ]
  return new Float32Array(rows.flat())
}

/** Blends two frame-sized textures of straight alpha. */
export class MediaBlendPipeline {
  private readonly pass: TextureMixPass
  /**
   * A `DataView` because the block mixes one float with two unsigned integers. The last four bytes
   * are never written and stay zero, filling the block up to 16.
   */
  private readonly uniforms = new DataView(new ArrayBuffer(16))

  constructor(device: GPUDevice) {
    this.pass = new TextureMixPass(device, 'media-blend', MEDIA_BLEND_WGSL)
  }

  /** The seed moves the pattern of `dancing-dissolve`. */
  blend(
    base: GPUTexture,
    top: GPUTexture,
    output: GPUTexture,
    mode: BlendMode,
    opacity = 1,
    seed = 0,
  ): boolean {
    this.uniforms.setFloat32(0, opacity, true)
    this.uniforms.setUint32(4, blendModeCode(mode), true)
    // Negative seeds become 0, as `setUint32` would wrap -1 round to 4294967295. Fractions are
    // dropped, so 2.7 and 2 give the same pattern.
    this.uniforms.setUint32(8, Math.max(0, Math.floor(seed)), true)
    return this.pass.draw(base, top, output, this.uniforms)
  }

  destroy(): void {
    this.pass.destroy()
  }
}

/** Joins two masks into one that shows only what both show. */
export class MaskCombinePipeline {
  private readonly pass: TextureMixPass

  constructor(device: GPUDevice) {
    this.pass = new TextureMixPass(device, 'mask-combine', MASK_COMBINE_WGSL)
  }

  combine(
    first: GPUTexture,
    second: GPUTexture,
    output: GPUTexture,
    options: { invertBase?: boolean; invertNext?: boolean } = {},
  ): boolean {
    // `invertBase` turns over `first` and `invertNext` turns over `second`, before they are
    // joined. The two zeros fill the buffer's 16 bytes.
    const inverted = new Float32Array([options.invertBase ? 1 : 0, options.invertNext ? 1 : 0, 0, 0])
    return this.pass.draw(first, second, output, inverted)
  }

  destroy(): void {
    this.pass.destroy()
  }
}

/** Turns the brightness of a picture into alpha. */
export class LumaMattePipeline {
  private readonly variants: PassVariants
  private readonly uniforms: GPUBuffer

  constructor(private readonly device: GPUDevice) {
    this.variants = new PassVariants(device, {
      label: 'luma-matte',
      code: LUMA_MATTE_WGSL,
      bindings: ['texture', 'uniform'],
    })
    this.uniforms = createUniformBuffer(device, 'luma-matte-uniforms', 16)
  }

  /** The next call overwrites the canvas. */
  render(source: CanvasImageSource, inverted: boolean, halfFloat = false): OffscreenCanvas | null {
    const { width, height } = mediaSourceSize(source)
    // The variant decides the precision, and both the output canvas and the input texture come
    // from it, so they belong together.
    const variant = this.variants.variant(halfFloat)
    const output = this.variants.output(variant, width, height)
    // Without an output canvas the method stops before it uploads anything, and the caller gets
    // null.
    if (!output) return null
    const matte = this.variants.texture(variant, { width, height })
    copySourceToTexture(this.device, source, matte)
    this.device.queue.writeBuffer(this.uniforms, 0, new Float32Array([inverted ? 1 : 0, 0, 0, 0]))
    const group = bindPass(this.device, variant, [matte.createView(), { buffer: this.uniforms }])
    fullScreenDraw(this.device, output.context, variant.pipeline, group)
    return output.canvas
  }

  destroy(): void {
    this.variants.destroy()
    this.uniforms.destroy()
  }
}

/** Two textures into a third of the same size. */
class TextureMixPass {
  private readonly sampler: GPUSampler
  private readonly uniforms: GPUBuffer

  constructor(
    private readonly device: GPUDevice,
    private readonly label: string,
    private readonly code: string,
  ) {
    this.sampler = linearSampler(device)
    this.uniforms = createUniformBuffer(device, `${label}-uniforms`, 16)
  }

  draw(
    first: GPUTexture,
    second: GPUTexture,
    output: GPUTexture,
    uniforms: ArrayBufferView<ArrayBuffer>,
  ): boolean {
    // Both are measured against `first`. `output` also has to be a different texture from the two
    // inputs, since WebGPU doesn't let one pass sample the texture it renders to.
    for (const { width, height } of [second, output]) {
      if (width !== first.width || height !== first.height) return false
    }
    // The buffer holds 16 bytes, and both callers pass exactly that many.
    this.device.queue.writeBuffer(this.uniforms, 0, uniforms)
    const resources = [this.sampler, first.createView(), second.createView(), { buffer: this.uniforms }]
    const encoder = this.device.createCommandEncoder({ label: this.label })
    // The pipeline follows the output's format, because a render pipeline only fits attachments of
    // the format it was made for.
    const pass = this.pass(output.format)
    encodeFullScreen(encoder, output.createView(), pass.pipeline, bindPass(this.device, pass, resources))
    this.device.queue.submit([encoder.finish()])
    return true
  }

  destroy(): void {
    this.uniforms.destroy()
  }

  private pass(format: GPUTextureFormat): FullScreenPass {
    const { label, code } = this
    const bindings = ['sampler', 'texture', 'texture', 'uniform'] as const
    return fullScreenPass(this.device, { label, code, bindings, format })
  }
}

/**
 * Pictures under 2 pixels in either direction are refused, as is a target whose size differs from
 * the draw's output: a draw for 65 pixels into a target 64 wide gives false.
 */
function canDraw(width: number, height: number, target: GPUTexture, draw: MediaDraw): boolean {
  return width >= 2 && height >= 2 && target.width === draw.outputWidth && target.height === draw.outputHeight
}

function linearSampler(device: GPUDevice): GPUSampler {
  // The address mode is left at its default, clamp to edge, so a sample just past the border
  // repeats the edge texel instead of wrapping to the far side.
  return device.createSampler({ magFilter: 'linear', minFilter: 'linear' })
}
