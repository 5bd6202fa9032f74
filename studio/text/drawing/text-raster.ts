import { placePoint } from '@/animation/values/box-matrix'
import { type Canvas2D, CanvasPool, context2D } from '@/base/canvas-pool'
import { cornersOfRect, type Matrix2D, type Rect, type Size } from '@/base/geometry'
import type { TextShadow } from '@/document/records'
import type { TextDrawContext } from '../records'

/** Above it no raster is made. */
const MAX_RASTER_PIXELS = 32_000_000

/** Rasters of moving text change their size from frame to frame: the steps let them share canvases. */
const SIZE_STEP = 64

const canvases = new CanvasPool(1, 1, { initial: 0, max: 6, context: { willReadFrequently: true } })

/**
 * Draws through a raster that lies on whole pixels, which keeps text sharp under any transform. False when the
 * caller has to draw directly.
 */
export function drawTextThroughRaster(
  context: Canvas2D,
  rect: Rect,
  draw: (context: Canvas2D) => void,
  render: TextDrawContext,
  itemKey?: string,
): boolean {
  const matrix = context.getTransform()
  const atlas = render.textRasterAtlas?.handles(context) ? render.textRasterAtlas : null
  const limits = atlas ? { width: atlas.frameWidth, height: atlas.frameHeight } : context.canvas
  const pixels = transformedPixelBounds(matrix, rect, limits)
  if (pixels.width === 0 || pixels.height === 0) return true
  if (pixels.width * pixels.height > MAX_RASTER_PIXELS) return false
  if (atlas?.paint(context, pixels, matrix, draw, itemKey)) return true

  const cache = itemKey !== undefined && render.textRasterCache
  const key = rasterKey(matrix, pixels)
  const known = cache ? cache.get(itemKey, key) : undefined
  const canvas = known ?? rasterize(pixels, matrix, draw, Boolean(cache))
  copyRaster(context, canvas, pixels)
  if (cache && !known) cache.set(itemKey, key, canvas)
  if (!cache) canvases.release(canvas)
  return true
}

/** The whole pixels that a rectangle covers under the matrix, within these limits. */
function transformedPixelBounds(matrix: Matrix2D, rect: Rect, limits: Size): Rect {
  const corners = cornersOfRect(rect).map((corner) => placePoint(matrix, corner))
  const xs = corners.map((corner) => corner.x)
  const ys = corners.map((corner) => corner.y)
  const x = Math.floor(Math.max(0, Math.min(...xs)))
  const y = Math.floor(Math.max(0, Math.min(...ys)))
  return {
    x,
    y,
    width: Math.max(0, Math.ceil(Math.min(limits.width, Math.max(...xs))) - x),
    height: Math.max(0, Math.ceil(Math.min(limits.height, Math.max(...ys))) - y),
  }
}

/**
 * Draws with one shadow under all of it, so that no letter lies in the shadow of its neighbour or of its own
 * outline. Shadows of a canvas know nothing of its transform.
 */
export function drawWithShadow(
  context: Canvas2D,
  shadow: TextShadow | undefined,
  rect: Rect,
  draw: (context: Canvas2D) => void,
): void {
  if (!shadow) {
    draw(context)
    return
  }
  const matrix = context.getTransform()
  const scale = Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c))
  const offset = {
    x: matrix.a * shadow.offsetX + matrix.c * shadow.offsetY,
    y: matrix.b * shadow.offsetX + matrix.d * shadow.offsetY,
  }
  const blur = shadow.blur * scale
  // Letters outside the canvas may still cast their shadow into it.
  const reach = Math.ceil(Math.max(Math.abs(offset.x), Math.abs(offset.y)) + 2 * blur)
  const { width, height } = context.canvas
  const moved = { ...plain(matrix), e: matrix.e + reach, f: matrix.f + reach }
  const pixels = transformedPixelBounds(moved, rect, {
    width: width + 2 * reach,
    height: height + 2 * reach,
  })
  if (pixels.width === 0 || pixels.height === 0) return
  const setShadow = () => {
    context.shadowColor = shadow.color
    context.shadowBlur = blur
    context.shadowOffsetX = offset.x
    context.shadowOffsetY = offset.y
  }
  context.save()
  if (pixels.width * pixels.height > MAX_RASTER_PIXELS) {
    setShadow()
    draw(context)
  } else {
    const canvas = rasterize(pixels, moved, draw, false)
    setShadow()
    copyRaster(context, canvas, { ...pixels, x: pixels.x - reach, y: pixels.y - reach })
    canvases.release(canvas)
  }
  context.restore()
}

function rasterize(
  pixels: Rect,
  matrix: Matrix2D,
  draw: (context: Canvas2D) => void,
  isKept: boolean,
): OffscreenCanvas {
  const { canvas, ctx } = isKept ? newCanvas(pixels) : canvases.acquire(steppedSize(pixels))
  ctx.setTransform(matrix.a, matrix.b, matrix.c, matrix.d, matrix.e - pixels.x, matrix.f - pixels.y)
  draw(ctx)
  return canvas
}

function newCanvas({ width, height }: Size) {
  const canvas = new OffscreenCanvas(width, height)
  const ctx = context2D(canvas, { willReadFrequently: true })
  return { canvas, ctx }
}

function steppedSize({ width, height }: Size): Size {
  const step = (length: number) => Math.ceil(length / SIZE_STEP) * SIZE_STEP
  return { width: step(width), height: step(height) }
}

function copyRaster(context: Canvas2D, canvas: OffscreenCanvas, { x, y, width, height }: Rect): void {
  context.save()
  context.resetTransform()
  context.drawImage(canvas, 0, 0, width, height, x, y, width, height)
  context.restore()
}

function rasterKey({ a, b, c, d, e, f }: Matrix2D, { x, y, width, height }: Rect): string {
  return `${[a, b, c, d, e - x, f - y].join(',')}|${width}x${height}`
}

function plain({ a, b, c, d, e, f }: Matrix2D): Matrix2D {
  return { a, b, c, d, e, f }
}
