import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import { type Canvas2D, type CanvasSettings2D, createRenderCanvasContext } from '@/base/canvas-pool'
import type { Point, Rect, Size } from '@/base/geometry'
import { awaitUploadTurn, drawsOnProcessor } from './device'
import type { PictureCanvas } from './records'
import { isStretched } from './video-frames'

/** A video's own size, a frame's display size, an image's natural size. */
export function mediaSourceSize(source: CanvasImageSource | VideoFrame): Size {
  if ('videoWidth' in source) return { width: source.videoWidth, height: source.videoHeight }
  if ('displayWidth' in source) return { width: source.displayWidth, height: source.displayHeight }
  if ('naturalWidth' in source) return { width: source.naturalWidth, height: source.naturalHeight }
  return { width: Number(source.width), height: Number(source.height) }
}

interface UploadOptions {
  colorSpace?: PredefinedColorSpace
  premultiplied?: boolean
  /** Of the picture; as much of it as the texture holds when left out. */
  part?: Rect
  /** Where it lands on the texture; in the same place when left out. */
  at?: Point
  /** Of an array texture. */
  layer?: number
}

/** What holds the picture without a loss. */
export function uploadFormat(source: CanvasImageSource): 'rgba8unorm' | 'rgba16float' {
  return 'getContext' in source && holdsHalfFloats(source) ? 'rgba16float' : 'rgba8unorm'
}

/** Some browsers can't copy half-float canvases onto the GPU; the first refusal settles it. */
let copiesHalfFloatCanvases = true

/** A copy may pass through a buffer, which every GPU lets have 256 MB: half of that in half floats. */
const LARGEST_COPY_PX = 2 ** 24

/** Of a canvas whose pixels are read: more at once would hold the page. */
const STRIP_ROWS = 256

/** The same as `copySourceToTexture`; where the processor draws, the page gets its turn in between. */
export async function copyCanvasInTurn(
  device: GPUDevice,
  canvas: OffscreenCanvas,
  texture: GPUTexture,
  { part = wholeOf(texture), at = part, ...options }: UploadOptions = {},
): Promise<void> {
  await awaitUploadTurn(device, canvas)
  const rows = drawsOnProcessor(device) ? STRIP_ROWS : part.height
  for (let top = 0; top < part.height; top += rows) {
    if (top > 0) await pauseAfterSlice()
    copySourceToTexture(device, canvas, texture, {
      ...options,
      part: { ...part, y: part.y + top, height: Math.min(rows, part.height - top) },
      at: { x: at.x, y: at.y + top },
    })
  }
}

/** Copies a picture or a part of it onto an `rgba8unorm` or `rgba16float` texture. */
export function copySourceToTexture(
  device: GPUDevice,
  source: CanvasImageSource,
  texture: GPUTexture,
  { part = wholeOf(texture), at = part, ...options }: UploadOptions = {},
): void {
  const picture =
    'displayWidth' in source && isStretched(source)
      ? copyToCanvas2D(source, options.colorSpace).canvas
      : source
  const rows = Math.floor(LARGEST_COPY_PX / part.width)
  for (let top = 0; top < part.height; top += rows) {
    copyStrip(device, picture, texture, {
      ...options,
      part: { ...part, y: part.y + top, height: Math.min(rows, part.height - top) },
      at: { x: at.x, y: at.y + top },
    })
  }
}

interface StripOptions extends UploadOptions {
  part: Rect
  at: Point
}

function copyStrip(
  device: GPUDevice,
  source: CanvasImageSource,
  texture: GPUTexture,
  options: StripOptions,
): void {
  const halfFloat = 'getContext' in source && holdsHalfFloats(source)
  const isPixels = !halfFloat && texture.format === 'rgba8unorm' && 'getContext' in source
  if (isPixels && drawsOnProcessor(device) && get2DContext(source)) {
    writePixels(device, source, texture, options)
    return
  }
  if (!halfFloat || copiesHalfFloatCanvases) {
    try {
      copyDirectly(device, source, texture, options)
      return
    } catch (error) {
      if (!halfFloat) throw error
    }
  }
  writePixels(device, source as PictureCanvas, texture, options)
  copiesHalfFloatCanvases = false
}

function copyDirectly(
  device: GPUDevice,
  source: CanvasImageSource,
  texture: GPUTexture,
  { colorSpace = 'srgb', premultiplied = false, part, at, layer = 0 }: StripOptions,
): void {
  device.queue.copyExternalImageToTexture(
    { source: source as GPUCopyExternalImageSource, origin: [part.x, part.y] },
    { texture, colorSpace, premultipliedAlpha: premultiplied, origin: [at.x, at.y, layer] },
    [part.width, part.height],
  )
}

function writePixels(
  device: GPUDevice,
  source: PictureCanvas,
  texture: GPUTexture,
  { colorSpace = 'srgb', premultiplied = false, part, at, layer = 0 }: StripOptions,
): void {
  const { x, y, width, height } = part
  const halfFloat = texture.format === 'rgba16float'
  const context = get2DContext(source) ?? copyToCanvas2D(source, colorSpace)
  const { data } = context.getImageData(x, y, width, height, {
    colorSpace,
    pixelFormat: halfFloat ? 'rgba-float16' : 'rgba-unorm8',
  })
  if (premultiplied) premultiply(data, halfFloat ? 1 : 255)
  device.queue.writeTexture(
    { texture, origin: [at.x, at.y, layer] },
    data,
    { bytesPerRow: width * (halfFloat ? 8 : 4), rowsPerImage: height },
    [width, height],
  )
}

function wholeOf({ width, height }: GPUTexture): Rect {
  return { x: 0, y: 0, width, height }
}

function premultiply(pixels: Uint8ClampedArray, opaque: number): void {
  for (let index = 0; index < pixels.length; index += 4) {
    const alpha = pixels[index + 3]! / opaque
    if (alpha === 1) continue
    for (let channel = index; channel < index + 3; channel++) pixels[channel] = pixels[channel]! * alpha
  }
}

function holdsHalfFloats(canvas: PictureCanvas): boolean {
  const context = get2DContext(canvas)
  if (context) return (context.getContextAttributes() as CanvasSettings2D).colorType === 'float16'
  const gpuContext = canvas.getContext('webgpu') as GPUCanvasContext | null
  return gpuContext?.getConfiguration()?.format === 'rgba16float'
}

/** The pixels of a canvas that the GPU has drawn are only to be had through a 2D one. */
function copyToCanvas2D(
  source: PictureCanvas | VideoFrame,
  colorSpace: PredefinedColorSpace = 'srgb',
): Canvas2D {
  const { width, height } = mediaSourceSize(source)
  const canvas = new OffscreenCanvas(width, height)
  const context = createRenderCanvasContext(canvas, { colorSpace, colorBlending: 'linear' })
  context.drawImage(source, 0, 0)
  return context
}

function get2DContext(canvas: PictureCanvas): CanvasRenderingContext2D | null {
  return canvas.getContext('2d') as CanvasRenderingContext2D | null
}
