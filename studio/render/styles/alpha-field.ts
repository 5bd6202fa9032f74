import { type CanvasPool, context2D, type PooledCanvas } from '@/base/canvas-pool'
import type { Rect, Size } from '@/base/geometry'

/** One value a pixel over a part of a canvas, in whole px. */
export interface PixelField extends Rect {
  values: Float32Array
}

const FAR = 1e6
/** Of the alpha over two pixels, from which on an edge counts as sharp. */
const SHARP_FALL = 0.8
/** Pixels that lie further from the edge hold no point of it. */
const FARTHEST_EDGE_PX = 0.75

/** The layer's alpha from 0 to 1, over all that it covers and `reach` px around it; null for an empty layer. */
export function readAlpha(canvas: OffscreenCanvas, reach: number): PixelField | null {
  const { width, height } = canvas
  const { data } = context2D(canvas).getImageData(0, 0, width, height)
  const covered = coveredPart(data, width, height)
  if (!covered) return null
  const margin = Math.ceil(reach) + 1
  const x = Math.max(0, covered.x - margin)
  const y = Math.max(0, covered.y - margin)
  const field = {
    x,
    y,
    width: Math.min(width, covered.x + covered.width + margin) - x,
    height: Math.min(height, covered.y + covered.height + margin) - y,
  }
  const values = new Float32Array(field.width * field.height)
  for (let row = covered.y; row < covered.y + covered.height; row++) {
    const start = (row - y) * field.width - x
    for (let column = covered.x; column < covered.x + covered.width; column++) {
      values[start + column] = data[(row * width + column) * 4 + 3]! / 255
    }
  }
  return { ...field, values }
}

/** Px to the layer's edge, below 0 inside. Soft pixels tell where between them the edge runs. */
export function edgeDistances(field: PixelField): Float32Array {
  const { values, width, height } = field
  const edges = edgePoints(field)
  const nearest = nearestEdges(edges, width, height)
  let strongest = 0
  for (const alpha of values) strongest = Math.max(strongest, alpha)
  const distanceTo = (edge: number | undefined, at: number) =>
    edge === undefined || edge < 0
      ? FAR
      : Math.hypot((at % width) - edges[edge * 2]!, Math.floor(at / width) - edges[edge * 2 + 1]!)
  return Float32Array.from(values, (alpha, at) => {
    // The nearest pixel may hold a point that lies further off than that of its neighbour.
    const distance = Math.min(
      distanceTo(nearest[at], at),
      distanceTo(nearest[at - 1], at),
      distanceTo(nearest[at + 1], at),
      distanceTo(nearest[at - width], at),
      distanceTo(nearest[at + width], at),
    )
    return alpha * 2 > strongest ? -distance : distance
  })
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

/** For each pixel on the edge the point of the edge that it holds, x and y in turn; NaN for the others. */
function edgePoints({ values, width, height }: PixelField): Float32Array {
  let strongest = 0
  for (const alpha of values) strongest = Math.max(strongest, alpha)
  const points = new Float32Array(values.length * 2).fill(Number.NaN)
  const alphaAt = (x: number, y: number) =>
    x < 0 || y < 0 || x >= width || y >= height ? 0 : values[y * width + x]! / strongest
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const alpha = alphaAt(x, y)
      if (alpha === 0) continue
      const fallX = alphaAt(x - 1, y) - alphaAt(x + 1, y)
      const fallY = alphaAt(x, y - 1) - alphaAt(x, y + 1)
      const fall = Math.hypot(fallX, fallY)
      if (fall < 1e-3) continue
      // A sharp edge falls within the pixel itself, a soft one over several.
      const offset = (alpha - 0.5) / (fall > SHARP_FALL ? 1 : fall / 2)
      if (Math.abs(offset) > FARTHEST_EDGE_PX) continue
      points[(y * width + x) * 2] = x + (fallX / fall) * offset
      points[(y * width + x) * 2 + 1] = y + (fallY / fall) * offset
    }
  }
  return points
}

/** The pixel with the nearest point of the edge, by columns and then by rows; −1 without an edge. */
function nearestEdges(edges: Float32Array, width: number, height: number): Int32Array {
  const rowOf = new Int32Array(width * height).fill(-1)
  for (let x = 0; x < width; x++) {
    for (let y = 0, last = -1; y < height; y++) {
      if (!Number.isNaN(edges[(y * width + x) * 2]!)) last = y
      rowOf[y * width + x] = last
    }
    for (let y = height - 1, last = -1; y >= 0; y--) {
      const at = y * width + x
      if (rowOf[at] === y) last = y
      if (last >= 0 && (rowOf[at]! < 0 || last - y < y - rowOf[at]!)) rowOf[at] = last
    }
  }
  const nearest = new Int32Array(width * height).fill(-1)
  const columns = new Int32Array(width)
  const from = new Float64Array(width)
  for (let y = 0; y < height; y++) {
    const start = y * width
    const squareAt = (x: number) => (rowOf[start + x]! - y) ** 2
    let count = 0
    for (let x = 0; x < width; x++) {
      if (rowOf[start + x]! < 0) continue
      let meets = Number.NEGATIVE_INFINITY
      while (count > 0) {
        const other = columns[count - 1]!
        meets = (squareAt(x) - squareAt(other) + x * x - other * other) / (x - other) / 2
        if (meets > from[count - 1]!) break
        count--
        meets = Number.NEGATIVE_INFINITY
      }
      columns[count] = x
      from[count] = meets
      count++
    }
    for (let x = 0, next = 0; x < width && count > 0; x++) {
      while (next + 1 < count && from[next + 1]! < x) next++
      const column = columns[next]!
      nearest[start + x] = rowOf[start + column]! * width + column
    }
  }
  return nearest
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
