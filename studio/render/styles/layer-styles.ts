import { drawInTurn, type PooledCanvas } from '@/base/canvas-pool'
import type { LayerStyles } from '@/document/records'
import { canvasBlendOperation } from '@/document/values/canvas-blend'
import { canvasPlanes, type PlaneOptions } from './canvas-planes'
import type { OverlayPlace } from './overlay-pictures'
import { compositeStylePaints, drawPaint } from './style-paints'
import { planStyles, type StylePaint } from './style-plan'

export interface StyleOptions extends OverlayPlace, PlaneOptions {
  frame: number
  linear: boolean
  colorSpace: PredefinedColorSpace
}

/**
 * The layer with its styles, on a canvas of the pool as large as the layer's, which needs room for them all around. What
 * is drawn on the layer's canvas changes.
 */
export async function applyLayerStyles(
  layer: PooledCanvas,
  styles: LayerStyles,
  options: StyleOptions,
): Promise<PooledCanvas> {
  const { pool } = options
  const { dropShadow, fillOpacity = 1 } = styles
  const size = { width: layer.canvas.width, height: layer.canvas.height }
  const held: PooledCanvas[] = []
  const keep = (canvas: PooledCanvas) => {
    held.push(canvas)
    return canvas
  }
  const output = pool.acquire(size)
  try {
    const planes = await canvasPlanes(layer.canvas, styles, options, keep)
    const { around, within } = planStyles(styles, planes, options)
    const showsThrough = fillOpacity < 1 && dropShadow?.knocksOut === false
    const showing = showsThrough ? keep(pool.acquire(size)) : null
    if (showing) {
      drawPaint(showing.ctx, around[0]!)
      showing.ctx.globalCompositeOperation = 'destination-in'
      showing.ctx.drawImage(layer.canvas, 0, 0)
    }
    for (const paint of around) {
      drawOver(output, paint)
      await drawInTurn(output.canvas)
    }

    // The layer fills the hole that it leaves, so that its soft edges meet what lies around them without a seam.
    output.ctx.globalCompositeOperation = 'destination-out'
    output.ctx.drawImage(layer.canvas, 0, 0)
    compositeStylePaints(layer, fillOpacity, within, showing, pool)
    output.ctx.globalCompositeOperation = 'lighter'
    output.ctx.drawImage(layer.canvas, 0, 0)
    output.ctx.globalCompositeOperation = 'source-over'
    await drawInTurn(output.canvas)
    return output
  } catch (error) {
    pool.release(output.canvas)
    throw error
  } finally {
    for (const { canvas } of held) pool.release(canvas)
  }
}

function drawOver({ ctx }: PooledCanvas, paint: StylePaint<OffscreenCanvas>): void {
  ctx.globalCompositeOperation = canvasBlendOperation(paint.mode)
  drawPaint(ctx, paint)
  ctx.globalCompositeOperation = 'source-over'
}
