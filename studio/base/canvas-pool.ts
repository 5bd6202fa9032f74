import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import type { Point, Size } from './geometry'
import { createLogger } from './logger'
import { LruCache } from './lru-cache'

export type Canvas2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** The DOM types lack the colour type. */
export type CanvasSettings2D = CanvasRenderingContext2DSettings & { colorType?: 'unorm8' | 'float16' }

/** No graphics card draws on such a canvas, so its picture outlives the browser's GPU process. */
export const IN_MEMORY: CanvasSettings2D = { willReadFrequently: true }

export interface PooledCanvas {
  canvas: OffscreenCanvas
  ctx: OffscreenCanvasRenderingContext2D
}

const logger = createLogger('CanvasPool')

/** A canvas gives none while it has a context of another kind. */
export function context2D(
  canvas: OffscreenCanvas,
  settings?: CanvasSettings2D,
): OffscreenCanvasRenderingContext2D
export function context2D(canvas: OffscreenCanvas | HTMLCanvasElement, settings?: CanvasSettings2D): Canvas2D
export function context2D(
  canvas: { getContext(kind: '2d', settings?: CanvasSettings2D): Canvas2D | null },
  settings?: CanvasSettings2D,
): Canvas2D {
  const context = canvas.getContext('2d', settings)
  if (!context) throw new Error('This canvas has no 2D context.')
  return context
}

/** Of pools that ended, for the next ones: the memory of a new canvas takes longer to get than a title to draw. */
const spares = new LruCache<OffscreenCanvas, { look: string; bytes: number }>({
  maxBytes: 32 * 1024 ** 2,
  sizeOf: ({ bytes }) => bytes,
})

/** Lends canvases for drawing a frame, so that no frame has to make its own. */
export class CanvasPool {
  /** Last released last. */
  private readonly available: OffscreenCanvas[] = []
  private readonly inUse = new Set<OffscreenCanvas>()
  private readonly max: number
  private peakInUse = 0
  private temporaryAllocations = 0

  constructor(
    private readonly width: number,
    private readonly height: number,
    private readonly options: { initial?: number; max?: number; context?: CanvasSettings2D } = {},
  ) {
    this.max = options.max ?? 20
    const initial = Math.min(options.initial ?? 8, this.max)
    for (let count = 0; count < initial; count++) this.available.push(new OffscreenCanvas(width, height))
  }

  /** A clear canvas in the state of a new one; it belongs to the caller until `release`. */
  acquire(size: Size = { width: this.width, height: this.height }): PooledCanvas {
    const canvas = this.takeAvailable(size) ?? this.takeSpare(size) ?? this.makeCanvas(size)
    const ctx = context2D(canvas, this.options.context)
    this.inUse.add(canvas)
    this.peakInUse = Math.max(this.peakInUse, this.inUse.size)
    ctx.reset()
    return { canvas, ctx }
  }

  /** A canvas that isn't lent is left alone, so that a second release does no harm. */
  release(canvas: OffscreenCanvas): void {
    if (!this.inUse.delete(canvas)) return
    this.available.push(canvas)
    if (this.available.length > this.max) this.available.shift()
  }

  getStats() {
    return {
      available: this.available.length,
      inUse: this.inUse.size,
      total: this.available.length + this.inUse.size,
      peakInUse: this.peakInUse,
      temporaryAllocations: this.temporaryAllocations,
    }
  }

  dispose(): void {
    if (this.options.context?.willReadFrequently) {
      for (const canvas of this.available) {
        spares.set(canvas, { look: this.lookOf(canvas), bytes: 4 * canvas.width * canvas.height })
      }
    }
    this.available.length = 0
    this.inUse.clear()
  }

  private takeSpare(size: Size): OffscreenCanvas | undefined {
    const look = this.lookOf(size)
    const spare = spares.keys().find((canvas) => spares.get(canvas)?.look === look)
    if (spare) spares.delete(spare)
    return spare
  }

  private lookOf({ width, height }: Size): string {
    return JSON.stringify([width, height, this.options.context])
  }

  private takeAvailable(size: Size): OffscreenCanvas | undefined {
    const index = this.available.findLastIndex(
      (canvas) => canvas.width === size.width && canvas.height === size.height,
    )
    return index < 0 ? undefined : this.available.splice(index, 1)[0]
  }

  private makeCanvas(size: Size): OffscreenCanvas {
    if (this.inUse.size >= this.max) {
      if (this.temporaryAllocations === 0) {
        logger.warn('Canvas pool exhausted, creating temporary canvases', { maxSize: this.max })
      }
      this.temporaryAllocations++
    }
    return new OffscreenCanvas(size.width, size.height)
  }
}

let pixel: OffscreenCanvasRenderingContext2D | undefined

/**
 * A canvas notes what is drawn on it until somebody takes its picture, and then does it all at once. This has it draw now,
 * and gives the page its turn.
 */
export async function drawInTurn(canvas: OffscreenCanvas): Promise<void> {
  pixel ??= context2D(new OffscreenCanvas(1, 1))
  pixel.drawImage(canvas, 0, 0)
  pixel.reset()
  await pauseAfterSlice()
}

/** Of a blurred picture at once. */
const BLURRED_ROWS = 256

/** Draws a blurred picture strip by strip, between which the page gets its turn. It looks as if drawn at once. */
export async function blurInTurn(
  { canvas, ctx }: PooledCanvas,
  picture: OffscreenCanvas,
  radius: number,
  { x, y }: Point = { x: 0, y: 0 },
): Promise<void> {
  // What lies around a strip is blurred with it, which would add up for low ones.
  const rows = Math.max(BLURRED_ROWS, Math.ceil(radius * 10))
  for (let top = 0; top < canvas.height; top += rows) {
    ctx.save()
    ctx.beginPath()
    ctx.rect(0, top, canvas.width, rows)
    ctx.clip()
    if (radius > 0) ctx.filter = `blur(${radius}px)`
    ctx.drawImage(picture, x, y)
    ctx.restore()
    await drawInTurn(canvas)
  }
}

/** Half floats when colours blend in linear light. */
export function createRenderCanvasContext(
  canvas: OffscreenCanvas,
  settings: { colorSpace?: PredefinedColorSpace; colorBlending?: 'linear' | 'srgb' },
): OffscreenCanvasRenderingContext2D {
  return context2D(canvas, {
    colorSpace: settings.colorSpace ?? 'srgb',
    ...(settings.colorBlending === 'linear' && { colorType: 'float16' }),
  })
}

/** Reading it costs little, and no graphics card draws on it. The types of a canvas off the page lack the question. */
export function liesInMemory(context: Canvas2D): boolean {
  return (context as CanvasRenderingContext2D).getContextAttributes().willReadFrequently === true
}

/** For a canvas that takes over a picture: to move that between memory and the GPU costs more than to draw it. */
export function placeOf(picture: CanvasImageSource): CanvasSettings2D {
  const drawn = picture instanceof OffscreenCanvas && picture.getContext('2d')
  return drawn && liesInMemory(drawn) ? IN_MEMORY : {}
}

/** Scales down by halves first, which keeps fine detail from flickering away. */
export function downscaleForThumbnail(
  source: OffscreenCanvas | HTMLCanvasElement | ImageBitmap,
  width: number,
  height: number,
  colorSpace: PredefinedColorSpace = 'srgb',
): OffscreenCanvas {
  let current = source
  while (current.width > width * 2 || current.height > height * 2) {
    const halfWidth = Math.max(Math.ceil(current.width / 2), width)
    const halfHeight = Math.max(Math.ceil(current.height / 2), height)
    current = drawScaled(current, halfWidth, halfHeight, colorSpace)
  }
  return drawScaled(current, width, height, colorSpace)
}

function drawScaled(
  source: OffscreenCanvas | HTMLCanvasElement | ImageBitmap,
  width: number,
  height: number,
  colorSpace: PredefinedColorSpace,
): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas, { colorSpace, ...placeOf(source) })
  // At half the size, a simple mix of four pixels is the same.
  const isHalf = source.width === 2 * width && source.height === 2 * height
  context.imageSmoothingQuality = isHalf ? 'low' : 'high'
  context.drawImage(source, 0, 0, width, height)
  return canvas
}
