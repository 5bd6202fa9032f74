import { type Canvas2D, type CanvasPool, context2D } from '@/base/canvas-pool'
import { boundsOfPoints, intersect, type Quad, type Rect, type Size } from '@/base/geometry'

/** Of red and blue, and of green and alpha once they are moved. */
const EVEN_BYTES = 0x00ff00ff
/** How finely a place between two pixels is told. */
const STEPS = 256
const ODD_BYTES = 0xff00ff00
/** Rounds both bytes. */
const HALVES = 0x00800080

/** Row by row. */
type QuadRows = readonly [number, number, number, number, number, number, number, number, number]

/**
 * Draws a picture into a quad of the canvas without the GPU: each pixel mixes the four around its place.
 */
export function warpInMemory(
  target: Canvas2D,
  picture: OffscreenCanvas,
  quad: Quad,
  map: QuadRows,
  opacity: number,
  pool: CanvasPool,
): void {
  const part = partAround(quad, target.canvas)
  if (part.width <= 0 || part.height <= 0) return
  const { canvas, ctx } = pool.acquire({ width: target.canvas.width, height: target.canvas.height })
  try {
    const warped = new ImageData(part.width, part.height)
    fillWarped(new Uint32Array(warped.data.buffer), part, pixelsWithEdge(picture), picture, inverse(map))
    ctx.putImageData(warped, part.x, part.y)
    target.save()
    target.resetTransform()
    target.globalAlpha *= opacity
    target.drawImage(canvas, 0, 0)
    target.restore()
  } finally {
    pool.release(canvas)
  }
}

function partAround(quad: Quad, target: Size): Rect {
  const { x, y, width, height } = boundsOfPoints(quad)
  const [left, top] = [Math.floor(x) - 1, Math.floor(y) - 1]
  const around = {
    x: left,
    y: top,
    width: Math.ceil(x + width) + 1 - left,
    height: Math.ceil(y + height) + 1 - top,
  }
  return intersect(around, { x: 0, y: 0, width: target.width, height: target.height })
}

/** Premultiplied, with a clear pixel all around that keeps the edges smooth. */
function pixelsWithEdge(picture: OffscreenCanvas): Uint32Array {
  const { width, height } = picture
  const words = new Uint32Array(context2D(picture).getImageData(0, 0, width, height).data.buffer)
  const edged = new Uint32Array((width + 2) * (height + 2))
  for (let y = 0, from = 0; y < height; y++) {
    for (let x = 0, to = (y + 1) * (width + 2) + 1; x < width; x++, from++, to++) {
      const word = words[from]!
      const alpha = word >>> 24
      if (alpha === 255) edged[to] = word
      else if (alpha > 0) edged[to] = scaled(word, alpha / 255) | (alpha << 24)
    }
  }
  return edged
}

function scaled(word: number, factor: number): number {
  const red = Math.min(255, Math.round((word & 255) * factor))
  const green = Math.min(255, Math.round(((word >> 8) & 255) * factor))
  const blue = Math.min(255, Math.round(((word >> 16) & 255) * factor))
  return red | (green << 8) | (blue << 16)
}

function fillWarped(
  out: Uint32Array,
  part: Rect,
  pixels: Uint32Array,
  { width, height }: Size,
  [a, b, c, d, e, f, g, h, i]: QuadRows,
): void {
  const row = width + 2
  for (let y = 0, to = 0; y < part.height; y++) {
    const down = part.y + y + 0.5
    let left = a * (part.x + 0.5) + b * down + c
    let top = d * (part.x + 0.5) + e * down + f
    let depth = g * (part.x + 0.5) + h * down + i
    for (let x = 0; x < part.width; x++, to++, left += a, top += d, depth += g) {
      // Counted from the clear pixels at the top left.
      const across = left / depth + 0.5
      const upright = top / depth + 0.5
      if (!(across >= 0 && upright >= 0 && across < width + 1 && upright < height + 1)) continue
      const column = across | 0
      const line = upright | 0
      const right = ((across - column) * STEPS) | 0
      const lower = ((upright - line) * STEPS) | 0
      const at = line * row + column
      const word = mixWords(
        mixWords(pixels[at]!, pixels[at + 1]!, right),
        mixWords(pixels[at + row]!, pixels[at + row + 1]!, right),
        lower,
      )
      const alpha = word >>> 24
      if (alpha === 255) out[to] = word
      else if (alpha > 0) out[to] = scaled(word, 255 / alpha) | (alpha << 24)
    }
  }
}

/** All four bytes at once; `share` of the second word, in 1/256. */
function mixWords(first: number, second: number, share: number): number {
  if (first === second) return first
  const rest = STEPS - share
  const even = (Math.imul(first & EVEN_BYTES, rest) + Math.imul(second & EVEN_BYTES, share) + HALVES) >>> 8
  const odd =
    Math.imul((first >>> 8) & EVEN_BYTES, rest) + Math.imul((second >>> 8) & EVEN_BYTES, share) + HALVES
  return (even & EVEN_BYTES) | (odd & ODD_BYTES)
}

/** From the canvas into the picture, up to a factor. */
function inverse([a, b, c, d, e, f, g, h, i]: QuadRows): QuadRows {
  return [
    e * i - f * h,
    c * h - b * i,
    b * f - c * e,
    f * g - d * i,
    a * i - c * g,
    c * d - a * f,
    d * h - e * g,
    b * g - a * h,
    a * e - b * d,
  ]
}
