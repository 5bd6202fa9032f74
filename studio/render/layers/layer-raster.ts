import type { Size } from '@/base/geometry'
import { outputScale } from '@/document/values/output-scale'
import { measureTextOverflow } from '@/text/drawing/draw-text'
import type { ItemDrawRequest } from '../records'
import { renderItemContent } from './item-content'
import { applyItemMasks, layerMaskPlan } from './item-masks'
import { authoredBox } from './layer-placement'
import { authoredCanvas } from './layer-values'

/** A layer's picture by itself, upright. */
export interface LayerRaster {
  canvas: OffscreenCanvas
  /** px of the raster for a px of the surface. */
  scale: number
  /** px of the surface around the box: left, top, right, bottom. */
  pad: Sides
}

type Sides = readonly [left: number, top: number, right: number, bottom: number]

const NO_PAD: Sides = [0, 0, 0, 0]
const MAX_SIDE_PX = 8192

/** Null for a box without area. The canvas comes from the pool and is the caller's to give back. */
export async function renderLayerRaster(
  request: ItemDrawRequest,
  wantedScale: number,
): Promise<LayerRaster | null> {
  const { item, transform, rctx } = request
  const { canvasSettings: canvas, canvasPool: pool } = rctx
  const { width, height, cornerRadius = 0 } = transform
  if (!(width > 0 && height > 0)) return null
  const pad = textOverflow(request)
  const padded = { width: width + pad[0] + pad[2], height: height + pad[1] + pad[3] }
  const scale = fittedScale(padded, wantedScale)
  const raster = pool.acquire({
    width: Math.max(1, Math.ceil(padded.width * scale)),
    height: Math.max(1, Math.ceil(padded.height * scale)),
  })
  try {
    const { ctx } = raster
    const matrix = { a: scale, b: 0, c: 0, d: scale, e: pad[0] * scale, f: pad[1] * scale }
    ctx.setTransform(matrix)
    const { x, y, uniform } = outputScale(canvas)
    await renderItemContent(ctx, {
      ...request,
      transform: { ...transform, x: 0, y: 0 },
      rctx: {
        ...rctx,
        canvasSettings: { ...canvas, width, height, logicalWidth: width / x, logicalHeight: height / y },
        textRasterCache: undefined,
        scene3dCapture: undefined,
        graphicBackgroundPlacement: transform,
      },
    })
    if (cornerRadius > 0) {
      ctx.globalCompositeOperation = 'destination-in'
      ctx.beginPath()
      ctx.roundRect(0, 0, width, height, cornerRadius)
      ctx.fill()
      ctx.globalCompositeOperation = 'source-over'
    }
    const masks = layerMaskPlan(item.masks)
    if (masks) await applyItemMasks(ctx, masks, { width, height, matrix, pixelScale: scale * uniform }, rctx)
    return { canvas: raster.canvas, scale, pad }
  } catch (error) {
    pool.release(raster.canvas)
    throw error
  }
}

function fittedScale({ width, height }: Size, wanted: number): number {
  return Math.min(wanted, MAX_SIDE_PX / width, MAX_SIDE_PX / height)
}

function textOverflow({ item, transform, frame, rctx }: ItemDrawRequest): Sides {
  if (item.type !== 'text') return NO_PAD
  const { canvasSettings: canvas } = rctx
  const spill = measureTextOverflow(
    item,
    { ...transform, ...authoredBox(transform, canvas) },
    { ...rctx, canvasSettings: authoredCanvas(canvas) },
    { relativeFrame: frame - item.from, fps: canvas.fps, durationInFrames: item.durationInFrames },
  )
  if (!spill) return NO_PAD
  const { x, y } = outputScale(canvas)
  const [left, top, right, bottom] = spill
  return [left * x, top * y, right * x, bottom * y]
}
