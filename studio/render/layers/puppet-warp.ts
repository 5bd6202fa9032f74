import { type PosedMesh, posePuppetMesh, puppetPinPlaces } from '@/animation/puppet/puppet-mesh'
import type { CanvasPool, PooledCanvas } from '@/base/canvas-pool'
import type { Point } from '@/base/geometry'
import { isCornerPinActive } from '@/document/values/corner-pin'
import type { ItemDrawRequest } from '../records'
import type { LayerRaster } from './layer-raster'
import { drawMappedTriangle } from './mesh-drawing'

/** The layer's mesh as its pins bend it, px of the upright box; null while nothing bends it. */
export function posedMeshAt({ item, transform, frame, rctx }: ItemDrawRequest): PosedMesh | null {
  const { puppet } = item
  if (!puppet?.pins.length || isCornerPinActive(item.cornerPin)) return null
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const places = puppetPinPlaces(item, keyframes, frame - item.from, rctx.canvasSettings.fps)
  return posePuppetMesh(puppet, places, transform.width, transform.height)
}

/** The picture bent by the mesh, on a canvas of the pool with `pad` px of the layer around its box. */
export function bendRaster(
  { canvas: picture, scale, pad: [left, top] }: LayerRaster,
  { rest, posed, triangles }: PosedMesh,
  size: { width: number; height: number; pad: LayerRaster['pad'] },
  pool: CanvasPool,
): PooledCanvas {
  const [padLeft, padTop, padRight, padBottom] = size.pad
  const bent = pool.acquire({
    width: Math.max(1, Math.ceil((size.width + padLeft + padRight) * scale)),
    height: Math.max(1, Math.ceil((size.height + padTop + padBottom) * scale)),
  })
  const onPicture = ({ x, y }: Point) => ({ x: (x + left) * scale, y: (y + top) * scale })
  const onBent = ({ x, y }: Point) => ({ x: (x + padLeft) * scale, y: (y + padTop) * scale })
  bent.ctx.imageSmoothingQuality = 'high'
  for (const corners of triangles) {
    const [a, b, c] = corners.map((vertex) => onPicture(rest[vertex]!))
    const [goalA, goalB, goalC] = corners.map((vertex) => onBent(posed[vertex]!))
    drawMappedTriangle(bent.ctx, picture, [a!, b!, c!], [goalA!, goalB!, goalC!])
  }
  return bent
}
