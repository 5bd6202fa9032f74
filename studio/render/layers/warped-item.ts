/*
 * Draws one layer through its corner pin or its puppet mesh, or plainly when it has neither. Both
 * warps first render the unbent layer into a raster by drawPlainItem, then map that raster onto
 * the target and give its canvas back to the pool. The steps meet in three spaces: raster px, px
 * of the layer's upright box, and canvas px; boxMatrix and rasterMatrix lead from one to the next.
 */
import type { PosedMesh } from '@/animation/puppet/puppet-mesh'
import { IDENTITY, invert, multiply, placePoint } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import { distanceBetween, edgesOf, type Matrix2D, type Quad } from '@/base/geometry'
import { patchItem } from '@/document/core/item-patch'
import type { LayerDrawRequest, ShapeMaskRecord } from '../records'
import { applyMatrix, boxOnCanvas, layerTurn } from './layer-placement'
import { type LayerRaster, rasterMatrix, renderLayerRaster } from './layer-raster'
import { drawWarpMesh } from './mesh-warp'
import { masksWhileDrawing, pinnedQuad, pinnedRegion } from './pinned-quad'
import { drawPlainItem } from './plain-item'
import { posedMeshAt } from './puppet-warp'
import { drawIntoQuad } from './quad-warp'
import { applyLayerMasks } from './shape-masks'

/** Sharp enough for corners that are pulled outward. */
const MOST_MAGNIFIED = 2

/** The layer without its styles, bent by its corner pin or its puppet. */
export async function drawWarpedItem(
  target: Canvas2D,
  request: LayerDrawRequest,
  opacity: number,
): Promise<void> {
  // The pin is asked first, so a layer that has both a pin and a puppet takes the pinned way.
  const quad = pinnedQuad(request, request.rctx.canvasSettings)
  const mesh = posedMeshAt(request)
  if (quad) await drawPinnedItem(target, request, quad, opacity)
  else if (mesh) await drawBentItem(target, request, mesh, opacity)
  else await drawPlainItem(target, request, opacity)
}

async function drawPinnedItem(
  target: Canvas2D,
  request: LayerDrawRequest,
  quad: Quad,
  opacity: number,
): Promise<void> {
  const { item, transform, rctx } = request
  const { canvasPool: pool } = rctx
  const region = pinnedRegion(item, transform)
  const longest = Math.max(...edgesOf(quad).map(([from, to]) => distanceBetween(from, to)))
  // The raster grows with the longest edge of the quad: a 100 px region with an edge of 150 is
  // drawn at 1.5, one with an edge of 300 at 2. A quad that shrinks the layer stays at 1, and the
  // last 1 in the divisor guards against an empty region.
  const magnified = Math.min(MOST_MAGNIFIED, Math.max(1, longest / Math.max(region.width, region.height, 1)))
  const flat = patchItem(item, { cornerPin: undefined, layerStyles: undefined })
  const scale = largestScaleOf(target.getTransform()) * magnified
  const raster = await renderLayerRaster({ ...request, item: flat }, scale, drawPlainItem)
  if (!raster) return
  // Holds just the pinned region, without the raster's padding, because the quad's corners belong
  // to the corners of that region.
  const picture = pool.acquire({
    width: Math.max(1, Math.round(region.width * raster.scale)),
    height: Math.max(1, Math.round(region.height * raster.scale)),
  })
  try {
    const [left, top] = raster.pad
    // Brings the region's corner to the origin: with a pad of 10, a region at 0 and a scale of 2,
    // the raster moves by -20.
    picture.ctx.translate(-(left + region.x) * raster.scale, -(top + region.y) * raster.scale)
    applyLayerMasks(picture.ctx, raster.canvas, masksOnRaster(request, raster), pool)
    target.save()
    enterBox(target, request)
    await drawIntoQuad(target, picture.canvas, quad, opacity, rctx)
    target.restore()
  } finally {
    pool.release(raster.canvas)
    pool.release(picture.canvas)
  }
}

/** They cut the picture where it would lie without the pin. */
function masksOnRaster(request: LayerDrawRequest, raster: LayerRaster): ShapeMaskRecord[] {
  const fromRaster = multiply(boxMatrix(request), rasterMatrix(raster))
  // The masks lie in canvas px but cut the raster, so their paths go the opposite way. A matrix
  // without an inverse, as for a layer flattened to a line, leaves no masks to apply.
  const toRaster = invert(fromRaster)
  if (!toRaster || !masksWhileDrawing(request.item)) return []
  return request.masksAbove.map((mask) => {
    const path = new Path2D()
    path.addPath(mask.path, toRaster)
    return { ...mask, path, feather: mask.feather * raster.scale }
  })
}

async function drawBentItem(
  target: Canvas2D,
  request: LayerDrawRequest,
  { rest, posed, triangles }: PosedMesh,
  opacity: number,
): Promise<void> {
  const { item, rctx } = request
  const straight = { ...request, item: patchItem(item, { puppet: undefined, layerStyles: undefined }) }
  const raster = await renderLayerRaster(straight, largestScaleOf(target.getTransform()), drawPlainItem)
  if (!raster) return
  const { canvas, scale, pad } = raster
  const toCanvas = multiply(target.getTransform(), boxMatrix(request))
  // The two vertex lists are in different spaces. The resting ones point into the raster, so x =
  // 10 with a pad of 4 and a scale of 2 becomes 28; the posed ones already include the target's
  // own transform.
  const mesh = {
    triangles,
    rest: rest.map(({ x, y }) => ({ x: (x + pad[0]) * scale, y: (y + pad[1]) * scale })),
    posed: posed.map((vertex) => placePoint(toCanvas, vertex)),
  }
  try {
    await drawWarpMesh(target, canvas, mesh, opacity, rctx)
  } finally {
    rctx.canvasPool.release(canvas)
  }
}

/** The context then draws in px of the layer's upright box, turned as the layer is. */
function enterBox(context: Canvas2D, request: LayerDrawRequest): void {
  applyMatrix(context, boxMatrix(request))
}

/** From px of the layer's upright box onto the canvas. */
export function boxMatrix({ item, transform, rctx }: LayerDrawRequest): Matrix2D {
  const { x, y } = boxOnCanvas(transform, rctx.canvasSettings)
  // The right-hand matrix acts first: the box is moved to its place, then turned there. Swapped,
  // the shift itself would be turned too.
  return multiply(layerTurn(item, transform, rctx.canvasSettings), { ...IDENTITY, e: x, f: y })
}

/**
 * The longer of the two transformed unit vectors, so a turn alone leaves the scale at 1, and a
 * layer stretched to 2 × 1 is rastered at 2.
 */
export function largestScaleOf({ a, b, c, d }: Matrix2D): number {
  return Math.max(Math.hypot(a, b), Math.hypot(c, d))
}
