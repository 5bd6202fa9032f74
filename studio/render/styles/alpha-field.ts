import type { CanvasPool, PooledCanvas } from '@/base/canvas-pool'
import type { Rect, Size } from '@/base/geometry'

/** One value a pixel over a part of a canvas, in whole px. */
export interface PixelField extends Rect {
  values: Float32Array
}

const FAR = 1e20

/** The layer's alpha from 0 to 1, over all that it covers and `reach` px around it; null for an empty layer. */
export function readAlpha(canvas: OffscreenCanvas, region: Rect, reach: number): PixelField | null {
  const left = Math.max(0, Math.floor(region.x))
  const top = Math.max(0, Math.floor(region.y))
  const width = Math.min(canvas.width, Math.ceil(region.x + region.width)) - left
  const height = Math.min(canvas.height, Math.ceil(region.y + region.height)) - top
  if (width <= 0 || height <= 0) return null
  const { data } = canvas.getContext('2d')!.getImageData(left, top, width, height)
  const covered = coveredPart(data, width, height)
  if (!covered) return null
  const margin = Math.ceil(reach) + 1
  const x = Math.max(0, left + covered.x - margin)
  const y = Math.max(0, top + covered.y - margin)
  const field = {
    x,
    y,
    width: Math.min(canvas.width, left + covered.x + covered.width + margin) - x,
    height: Math.min(canvas.height, top + covered.y + covered.height + margin) - y,
  }
  const values = new Float32Array(field.width * field.height)
  for (let row = covered.y; row < covered.y + covered.height; row++) {
    const start = (top + row - y) * field.width + left - x
    for (let column = covered.x; column < covered.x + covered.width; column++) {
      values[start + column] = data[(row * width + column) * 4 + 3]! / 255
    }
  }
  return { ...field, values }
}

/** Px to the layer's edge, below 0 inside. Soft pixels tell where between them the edge runs. */
export function edgeDistances({ values, width, height }: PixelField): Float32Array {
  let strongest = 0
  for (const alpha of values) strongest = Math.max(strongest, alpha)
  const outside = new Float64Array(values.length)
  const inside = new Float64Array(values.length)
  for (const [at, value] of values.entries()) {
    const alpha = value / strongest
    const toEdge = 0.5 - alpha
    outside[at] = alpha >= 1 ? 0 : alpha <= 0 ? FAR : Math.max(0, toEdge) ** 2
    inside[at] = alpha >= 1 ? FAR : alpha <= 0 ? 0 : Math.max(0, -toEdge) ** 2
  }
  spreadDistances(outside, width, height)
  spreadDistances(inside, width, height)
  return Float32Array.from(values, (_, at) => Math.sqrt(outside[at]!) - Math.sqrt(inside[at]!))
}

/** Three box blurs, which come close to a Gaussian; what lies outside counts as 0. */
export function blurField(values: Float32Array, { width, height }: Size, sigma: number): Float32Array {
  const radius = Math.round((Math.sqrt(4 * sigma * sigma + 1) - 1) / 2)
  if (radius < 1) return values
  let current = values
  for (let pass = 0; pass < 3; pass++) {
    current = boxBlur(current, width, height, radius, 1, width)
    current = boxBlur(current, height, width, radius, width, 1)
  }
  return current
}

/** The field as the alpha of one colour, on a canvas of the given size. */
export function alphaPlaneCanvas(
  pool: CanvasPool,
  size: Size,
  { x, y, width, height, values }: PixelField,
  color: string,
): PooledCanvas {
  const plane = pool.acquire(size)
  const picture = plane.ctx.createImageData(width, height)
  for (const [at, alpha] of values.entries()) picture.data[at * 4 + 3] = alpha * 255
  plane.ctx.putImageData(picture, x, y)
  fillWithin(plane, color)
  return plane
}

/** Colours what is drawn there. */
export function fillWithin({ canvas, ctx }: PooledCanvas, color: string): void {
  ctx.globalCompositeOperation = 'source-in'
  ctx.fillStyle = color
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  ctx.globalCompositeOperation = 'source-over'
}

function coveredPart(data: ImageDataArray, width: number, height: number): Rect | null {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (data[(y * width + x) * 4 + 3] === 0) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = y
    }
  }
  return right < 0 ? null : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 }
}

/** Squared distances to the nearest 0, first along columns and then along rows. */
function spreadDistances(squares: Float64Array, width: number, height: number): void {
  const longest = Math.max(width, height)
  const line = new Float64Array(longest)
  const roots = new Uint32Array(longest)
  const bounds = new Float64Array(longest + 1)
  const run = (start: number, step: number, length: number) => {
    for (let at = 0; at < length; at++) line[at] = squares[start + at * step]!
    let last = 0
    roots[0] = 0
    bounds[0] = -FAR
    bounds[1] = FAR
    for (let at = 1; at < length; at++) {
      let meets: number
      do {
        const root = roots[last]!
        meets = (line[at]! - line[root]! + at * at - root * root) / (at - root) / 2
      } while (meets <= bounds[last]! && --last > -1)
      last++
      roots[last] = at
      bounds[last] = meets
      bounds[last + 1] = FAR
    }
    let nearest = 0
    for (let at = 0; at < length; at++) {
      while (bounds[nearest + 1]! < at) nearest++
      const root = roots[nearest]!
      squares[start + at * step] = line[root]! + (at - root) ** 2
    }
  }
  for (let x = 0; x < width; x++) run(x, width, height)
  for (let y = 0; y < height; y++) run(y * width, 1, width)
}

function boxBlur(
  values: Float32Array,
  length: number,
  lines: number,
  radius: number,
  step: number,
  lineStep: number,
): Float32Array {
  const blurred = new Float32Array(values.length)
  const share = 1 / (2 * radius + 1)
  for (let line = 0; line < lines; line++) {
    const start = line * lineStep
    let sum = 0
    for (let at = 0; at < Math.min(radius, length); at++) sum += values[start + at * step]!
    for (let at = 0; at < length; at++) {
      if (at + radius < length) sum += values[start + (at + radius) * step]!
      if (at - radius > 0) sum -= values[start + (at - radius - 1) * step]!
      blurred[start + at * step] = sum * share
    }
  }
  return blurred
}
