/*
 * Lays the paints of a layer's styles over its own pixels without leaving its outline. The layer's
 * canvas is changed in place: its fill is faded, the paints go on in list order, and last comes
 * whatever shows through from beneath. Extra canvases are borrowed from the pool only where
 * drawing straight onto the layer would not do.
 */
import type { CanvasPool, PooledCanvas } from '@/base/canvas-pool'
import { canvasBlendOperation } from '@/document/values/canvas-blend'
import type { StylePaint } from './style-plan'

type CanvasPaint = StylePaint<OffscreenCanvas>

/**
 * Draws the paints within the layer, whose own pixels fade to the fill opacity. `showing` is what lies under the layer
 * and comes through where it faded.
 */
export function compositeStylePaints(
  layer: PooledCanvas,
  fillOpacity: number,
  paints: readonly CanvasPaint[],
  showing: PooledCanvas | null,
  pool: CanvasPool,
): void {
  if (fillOpacity === 1 && paints.length === 0) return
  compositeOnCanvas(layer, fillOpacity, paints, pool)
  if (showing) addShadowShowingThrough(layer, showing, fillOpacity, paints)
}

function compositeOnCanvas(
  { canvas, ctx }: PooledCanvas,
  fillOpacity: number,
  paints: readonly CanvasPaint[],
  pool: CanvasPool,
): void {
  const { width, height } = canvas
  ctx.resetTransform()
  // With a full fill the layer's own alpha can clip the paints through source-atop. Another blend
  // mode takes up the one composite operation there is, so clipping then needs a canvas of its
  // own.
  if (fillOpacity === 1 && paints.every(({ mode }) => mode === 'normal')) {
    ctx.globalCompositeOperation = 'source-atop'
    for (const paint of paints) drawPaint(ctx, paint)
    ctx.globalCompositeOperation = 'source-over'
    return
  }
  const shape = pool.acquire({ width, height })
  const clipped = pool.acquire({ width, height })
  try {
    // The outline is copied before the fill fades; clipped to the faded pixels, paints would
    // vanish at a fill of 0.
    shape.ctx.drawImage(canvas, 0, 0)
    // `copy` replaces the old pixels; drawn over them, the faded picture would change nothing in
    // opaque places.
    ctx.globalCompositeOperation = 'copy'
    ctx.globalAlpha = fillOpacity
    ctx.drawImage(shape.canvas, 0, 0)
    ctx.globalAlpha = 1
    for (const paint of paints) {
      clipped.ctx.clearRect(0, 0, width, height)
      // Opacity waits for the final draw, as applying it twice would turn 0.5 into 0.25.
      drawPaint(clipped.ctx, { ...paint, opacity: 1 })
      clipped.ctx.globalCompositeOperation = 'destination-in'
      clipped.ctx.drawImage(shape.canvas, 0, 0)
      clipped.ctx.globalCompositeOperation = 'source-over'
      ctx.globalCompositeOperation = canvasBlendOperation(paint.mode)
      drawPaint(ctx, { plane: clipped.canvas, opacity: paint.opacity })
    }
    ctx.globalCompositeOperation = 'source-over'
  } finally {
    pool.release(shape.canvas)
    pool.release(clipped.canvas)
  }
}

/** Paints hide what shows through the fill. */
function addShadowShowingThrough(
  { ctx }: PooledCanvas,
  showing: PooledCanvas,
  fillOpacity: number,
  paints: readonly CanvasPaint[],
): void {
  // With a fill of 0.3 and a normal paint of 0.4, an opaque pixel of the layer now has alpha 1 −
  // 0.7 × 0.6 = 0.58. An opaque `showing` keeps 0.6 here and adds 0.6 × 0.7 = 0.42, so the sum is
  // 1. The canvas of `showing` is used up by this.
  showing.ctx.globalCompositeOperation = 'destination-out'
  for (const paint of paints) drawPaint(showing.ctx, paint)
  ctx.globalCompositeOperation = 'lighter'
  drawPaint(ctx, { plane: showing.canvas, opacity: 1 - fillOpacity })
  ctx.globalCompositeOperation = 'source-over'
}

/** Over the whole canvas. */
export function drawPaint(
  context: OffscreenCanvasRenderingContext2D,
  { plane, color = '#000000', opacity }: Pick<CanvasPaint, 'plane' | 'color' | 'opacity'>,
): void {
  const { width, height } = context.canvas
  context.globalAlpha = opacity
  // A plane carries its own colours, so `color` counts only without one. The composite operation
  // is left to the caller.
  if (plane) context.drawImage(plane, 0, 0)
  else {
    context.fillStyle = color
    context.fillRect(0, 0, width, height)
  }
  context.globalAlpha = 1
}
