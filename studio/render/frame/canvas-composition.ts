/*
 * Builds a frame on one pooled canvas by drawing layer results over each other, the lowest first.
 * Each operation puts the canvas back to source-over, which later fills and direct drawing on the
 * context count on. Release comes last, after the picture has been drawn onto its target.
 */
import type { Canvas2D, PooledCanvas } from '@/base/canvas-pool'
import type { RgbaUnit } from '@/base/color'
import { canvasBlendOperation } from '@/document/values/canvas-blend'
import type { LayerResult, RenderContext } from '../records'
import { fillCanvas, type LayerComposition, releaseLayerResult } from './layer-composition'

/** The same without a GPU; layers that need nothing but their own pixels may be drawn straight onto `context`. */
export class CanvasComposition implements LayerComposition {
  private readonly pooled: PooledCanvas

  constructor(private readonly rctx: RenderContext) {
    const { width, height } = rctx.canvasSettings
    this.pooled = rctx.canvasPool.acquire({ width, height })
  }

  get context(): OffscreenCanvasRenderingContext2D {
    return this.pooled.ctx
  }

  fill(color: RgbaUnit): void {
    fillCanvas(this.pooled.ctx, color)
  }

  fillBehind(color: RgbaUnit): void {
    const { ctx } = this.pooled
    // Paints beneath what is already there, so it can follow the layers and shows only where they
    // let it through.
    ctx.globalCompositeOperation = 'destination-over'
    this.fill(color)
    ctx.globalCompositeOperation = 'source-over'
  }

  add(result: LayerResult): void {
    const { source, cut, glow, blendMode = 'normal' } = result
    if (source && cut) {
      // Takes away the backdrop by the alpha of the cut, then adds the source; where the cut has
      // an alpha of 0.5, half the backdrop stays.
      this.draw(cut, 'destination-out')
      this.draw(source, 'lighter')
    } else if (source) this.draw(source, canvasBlendOperation(blendMode))
    if (glow) this.draw(glow, 'lighter')
    // The result is given up here and must not be used after it was added.
    releaseLayerResult(result, this.rctx)
  }

  drawOnto(target: Canvas2D): void {
    target.drawImage(this.pooled.canvas, 0, 0)
  }

  release(): void {
    this.rctx.canvasPool.release(this.pooled.canvas)
  }

  private draw(picture: OffscreenCanvas, operation: GlobalCompositeOperation): void {
    const { ctx } = this.pooled
    ctx.globalCompositeOperation = operation
    ctx.drawImage(picture, 0, 0)
    ctx.globalCompositeOperation = 'source-over'
  }
}
