import { blurInTurn, drawInTurn, type PooledCanvas } from '@/base/canvas-pool'
import type { GlowStyle, ShadowStyle } from '@/document/records'
import { fillWithin } from './alpha-field'
import type { PlaneOptions } from './canvas-planes'
import { chokeOf, shadowOffset } from './style-values'

/** A soft silhouette of the layer, or of all around it for the styles within it; the page gets its turn in between. */
export async function shadowGlowMask(
  layer: OffscreenCanvas,
  isInner: boolean,
  style: GlowStyle & Partial<Pick<ShadowStyle, 'distance' | 'angle'>>,
  { pool, pixelScale, lightMatrix }: PlaneOptions,
): Promise<PooledCanvas> {
  const offset = shadowOffset(style, lightMatrix)
  const shape = pool.acquire({ width: layer.width, height: layer.height })
  const soft = pool.acquire({ width: layer.width, height: layer.height })
  try {
    if (isInner) {
      shape.ctx.fillRect(0, 0, layer.width, layer.height)
      shape.ctx.globalCompositeOperation = 'destination-out'
    }
    shape.ctx.drawImage(layer, offset.x, offset.y)
    await drawInTurn(shape.canvas)
    await blurInTurn(soft, shape.canvas, (style.size * pixelScale) / 2)
    await choke(soft, chokeOf(style))
    fillWithin(soft, style.color)
    await drawInTurn(soft.canvas)
    return soft
  } catch (error) {
    pool.release(soft.canvas)
    throw error
  } finally {
    pool.release(shape.canvas)
  }
}

/** Lays the mask over itself so many times, which leaves less of its size soft. */
async function choke({ canvas, ctx }: PooledCanvas, times: number): Promise<void> {
  let layers = 1
  for (; layers * 2 <= times; layers *= 2) {
    ctx.drawImage(canvas, 0, 0)
    await drawInTurn(canvas)
  }
  ctx.globalAlpha = times / layers - 1
  if (ctx.globalAlpha > 0) ctx.drawImage(canvas, 0, 0)
  ctx.globalAlpha = 1
}
