import type { CanvasPool, PooledCanvas } from '@/base/canvas-pool'
import type { Matrix2D, Rect, Size } from '@/base/geometry'
import type { LayerStyles } from '@/document/records'
import { canvasBlendOperation } from '@/gpu/compositing/blend-modes'
import type { LayerStyleRenderer } from '@/gpu/compositing/layer-style-renderer'
import { innerPaints } from './inner-paints'
import { shadowGlowMask } from './shadow-glow'
import { compositeStylePaints } from './style-paints'
import { type StyleShapes, styleShapeMasks } from './style-shapes'

export interface StyleOptions {
  pool: CanvasPool
  frame: number
  /** Px of the canvas for a px that the layer is stored in. */
  pixelScale: number
  /** Px of its box for such a px. */
  boxScale: number
  /** Carries the way of the light, which doesn't turn with the layer, onto the canvas. */
  lightMatrix: Matrix2D
  /** From px of the layer's box onto the canvas. */
  boxMatrix: Matrix2D
  box: Size
  /** Where the layer may have pixels. */
  region: Rect
  linear: boolean
  colorSpace: PredefinedColorSpace
  /** Null without a GPU, as the next. */
  openDevice(): Promise<GPUDevice | null>
  openCompositor(): Promise<LayerStyleRenderer | null>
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
  const { dropShadow, outerGlow, fillOpacity = 1 } = styles
  const size = { width: layer.canvas.width, height: layer.canvas.height }
  const held: PooledCanvas[] = []
  const keep = (canvas: PooledCanvas) => {
    held.push(canvas)
    return canvas
  }
  const output = pool.acquire(size)
  try {
    const shapes = await styleShapeMasks(layer.canvas, styles, options, keep)
    const paints = innerPaints(layer.canvas, shapes, styles, options, keep)
    const isPlain = fillOpacity === 1 && paints.every(({ mode }) => mode === 'normal')
    const needsGpu = !isPlain || (options.linear && paints.length > 0)
    const compositor = needsGpu ? await options.openCompositor() : null

    const shadow = dropShadow && keep(shadowGlowMask(layer.canvas, 'dropShadow', dropShadow, options))
    if (shadow) drawOver(output, shadow, dropShadow.opacity)
    const showsThrough = fillOpacity < 1 && dropShadow?.knocksOut === false
    const showing = showsThrough ? keep(pool.acquire(size)) : null
    if (showing) {
      showing.ctx.drawImage(output.canvas, 0, 0)
      showing.ctx.globalCompositeOperation = 'destination-in'
      showing.ctx.drawImage(layer.canvas, 0, 0)
    }
    if (outerGlow) {
      drawOver(output, keep(shadowGlowMask(layer.canvas, 'outerGlow', outerGlow, options)), outerGlow.opacity)
    }
    drawOuterShapes(output, shapes, styles)

    // The layer fills the hole that it leaves, so that its soft edges meet what lies around them without a seam.
    output.ctx.globalCompositeOperation = 'destination-out'
    output.ctx.drawImage(layer.canvas, 0, 0)
    compositeStylePaints(layer, fillOpacity, paints, showing, { ...options, compositor })
    output.ctx.globalCompositeOperation = 'lighter'
    output.ctx.drawImage(layer.canvas, 0, 0)
    output.ctx.globalCompositeOperation = 'source-over'
    return output
  } catch (error) {
    pool.release(output.canvas)
    throw error
  } finally {
    for (const { canvas } of held) pool.release(canvas)
  }
}

function drawOuterShapes(
  output: PooledCanvas,
  { outerStroke, outerBevel }: StyleShapes,
  { stroke, bevel }: LayerStyles,
): void {
  if (outerStroke) drawOver(output, outerStroke, stroke?.opacity ?? 1)
  if (!outerBevel || !bevel) return
  drawOver(output, outerBevel.shadow, bevel.shadowOpacity, bevel.shadowMode)
  drawOver(output, outerBevel.highlight, bevel.highlightOpacity, bevel.highlightMode)
}

function drawOver(
  { ctx }: PooledCanvas,
  { canvas }: PooledCanvas,
  opacity: number,
  mode: Parameters<typeof canvasBlendOperation>[0] = 'normal',
): void {
  ctx.globalAlpha = opacity
  ctx.globalCompositeOperation = canvasBlendOperation(mode)
  ctx.drawImage(canvas, 0, 0)
  ctx.globalAlpha = 1
  ctx.globalCompositeOperation = 'source-over'
}
