import { placePoint } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Point, Quad, Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { RenderContext } from '../records'
import { warpInMemory } from './memory-warp'
import { drawWarpMesh, type WarpMesh } from './mesh-warp'

/** Row by row; it carries (x, y, 1) to a point times its depth. */
export type QuadMap = readonly [number, number, number, number, number, number, number, number, 1]

const IDENTITY_MAP: QuadMap = [1, 0, 0, 0, 1, 0, 0, 0, 1]
const FEWEST_CELLS = 4
const MOST_CELLS = 48
/** px by which the middle of a cell may miss its place in perspective. */
const FLATNESS_PX = 0.2
/** Change of depth over a picture that no one sees. */
const STRAIGHT = 1e-4

/** From a rectangle at the origin into a quad; the identity where the quad has collapsed. */
export function cornerPinHomography({ width, height }: Size, [p0, p1, p2, p3]: Quad): QuadMap {
  const [dx1, dx2, dx3] = [p1.x - p2.x, p3.x - p2.x, p0.x - p1.x + p2.x - p3.x]
  const [dy1, dy2, dy3] = [p1.y - p2.y, p3.y - p2.y, p0.y - p1.y + p2.y - p3.y]
  const area = dx1 * dy2 - dy1 * dx2
  if (Math.abs(area) < 1e-10 || !(width > 0 && height > 0)) return IDENTITY_MAP
  const g = (dx3 * dy2 - dy3 * dx2) / area
  const h = (dx1 * dy3 - dy1 * dx3) / area
  return [
    (p1.x - p0.x + g * p1.x) / width,
    (p3.x - p0.x + h * p3.x) / height,
    p0.x,
    (p1.y - p0.y + g * p1.y) / width,
    (p3.y - p0.y + h * p3.y) / height,
    p0.y,
    g / width,
    h / height,
    1,
  ]
}

export function mapThrough([a, b, c, d, e, f, g, h]: QuadMap, x: number, y: number): Point {
  const depth = g * x + h * y + 1
  return { x: (a * x + b * y + c) / depth, y: (d * x + e * y + f) / depth }
}

/** Draws a whole picture into a quad of the target's space, in perspective. */
export async function drawIntoQuad(
  target: Canvas2D,
  picture: OffscreenCanvas,
  quad: Quad,
  opacity: number,
  rctx: RenderContext,
): Promise<void> {
  const toCanvas = target.getTransform()
  const corners = mapTuple(quad, (corner) => placePoint(toCanvas, corner))
  const map = cornerPinHomography(picture, corners)
  const [a, b, c, d, e, f, g, h] = map
  if (Math.max(Math.abs(g) * picture.width, Math.abs(h) * picture.height) > STRAIGHT) {
    if (rctx.staysInMemory) {
      warpInMemory(target, picture, corners, map, opacity, rctx.canvasPool)
      return
    }
    await drawWarpMesh(target, picture, quadMesh(map, picture), opacity, rctx)
    return
  }
  target.save()
  target.setTransform(a, d, b, e, c, f)
  target.globalAlpha *= opacity
  target.imageSmoothingQuality = 'high'
  target.drawImage(picture, 0, 0)
  target.restore()
}

function quadMesh(map: QuadMap, { width, height }: Size): WarpMesh {
  const cells = cellsFor(map, { width, height })
  const rest: Point[] = []
  const triangles: [number, number, number][] = []
  for (let row = 0; row <= cells; row++) {
    for (let column = 0; column <= cells; column++) {
      const at = rest.length
      rest.push({ x: (column / cells) * width, y: (row / cells) * height })
      if (row === cells || column === cells) continue
      const below = at + cells + 1
      triangles.push([at, at + 1, below + 1], [at, below + 1, below])
    }
  }
  return { rest, triangles, posed: rest.map(({ x, y }) => mapThrough(map, x, y)) }
}

/** As many on each side as it takes for the pieces to look bent. */
function cellsFor(map: QuadMap, { width, height }: Size): number {
  for (let cells = FEWEST_CELLS; cells < MOST_CELLS; cells *= 2) {
    const [x, y] = [width / cells, height / cells]
    const misses = [0, width - x].flatMap((left) =>
      [0, height - y].map((top) => {
        const start = mapThrough(map, left, top)
        const end = mapThrough(map, left + x, top + y)
        const middle = mapThrough(map, left + x / 2, top + y / 2)
        return Math.hypot((start.x + end.x) / 2 - middle.x, (start.y + end.y) / 2 - middle.y)
      }),
    )
    if (Math.max(...misses) <= FLATNESS_PX) return cells
  }
  return MOST_CELLS
}
