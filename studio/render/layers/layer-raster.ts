import { invert, multiply, placePoint } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import { boundsOfPoints, type Matrix2D, type Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { LayerDrawRequest } from '../records'
import { drawsAsOne } from './group-box'
import { layerOverhang, type Sides } from './layer-overhang'
import { uprightLayer } from './upright-layer'

/** A layer's picture by itself, upright. */
export interface LayerRaster {
  canvas: OffscreenCanvas
  /** px of the raster for a px of the surface. */
  scale: number
  /** px of the surface around the box. */
  pad: Sides
}

export type DrawLayer = (target: Canvas2D, request: LayerDrawRequest, opacity: number) => Promise<void>

/** What every GPU holds, less the border that motion blur puts around it. */
const MAX_SIDE_PX = 8190

/** Null for a box without area. The canvas comes from the pool and is the caller's to give back. */
export async function renderLayerRaster(
  request: LayerDrawRequest,
  wantedScale: number,
  draw: DrawLayer,
  /** Px of the surface around all that the layer covers. */
  margin = 0,
): Promise<LayerRaster | null> {
  const { transform, rctx } = request
  const { width, height } = transform
  if (!(width > 0 && height > 0)) return null
  const upright = uprightLayer(request)
  const covered = drawsAsOne(request.item)
    ? canvasAround(upright.matrix, transform, rctx.canvasSettings)
    : layerOverhang(request)
  const pad = mapTuple(covered, (side) => side + margin)
  const padded = { width: width + pad[0] + pad[2], height: height + pad[1] + pad[3] }
  const scale = Math.min(wantedScale, MAX_SIDE_PX / padded.width, MAX_SIDE_PX / padded.height)
  const { canvas, ctx } = rctx.canvasPool.acquire({
    width: rasterSide(padded.width * scale),
    height: rasterSide(padded.height * scale),
  })
  try {
    ctx.setTransform(
      multiply({ a: scale, b: 0, c: 0, d: scale, e: pad[0] * scale, f: pad[1] * scale }, upright.matrix),
    )
    const magnification = scale * (rctx.magnification ?? 1)
    await draw(ctx, { ...upright.request, rctx: { ...upright.request.rctx, magnification } }, 1)
    return { canvas, scale, pad }
  } catch (error) {
    rctx.canvasPool.release(canvas)
    throw error
  }
}

function rasterSide(length: number): number {
  return Math.min(MAX_SIDE_PX, Math.max(1, Math.ceil(length)))
}

/** Px of the raster onto px of the upright box. */
export function rasterMatrix({ scale, pad }: Pick<LayerRaster, 'scale' | 'pad'>): Matrix2D {
  return { a: 1 / scale, b: 0, c: 0, d: 1 / scale, e: -pad[0], f: -pad[1] }
}

/** The layers of a group may lie anywhere on the canvas. */
function canvasAround(toBox: Matrix2D, box: Size, { width, height }: Size): Sides {
  if (!invert(toBox)) return [0, 0, 0, 0]
  const corners = [0, width].flatMap((x) => [0, height].map((y) => placePoint(toBox, { x, y })))
  const bounds = boundsOfPoints(corners)
  return [
    Math.max(0, -bounds.x),
    Math.max(0, -bounds.y),
    Math.max(0, bounds.x + bounds.width - box.width),
    Math.max(0, bounds.y + bounds.height - box.height),
  ]
}
