import { placePoint } from '@/animation/values/box-matrix'
import type { PooledCanvas } from '@/base/canvas-pool'
import type { GlowStyle, ShadowStyle } from '@/document/records'
import { fillWithin } from './alpha-field'
import type { StyleOptions } from './layer-styles'

/** A full spread is as solid as this share of it. */
const MOST_SPREAD = 99

/** A soft silhouette of the layer, or of all around it for the styles within it. */
export function shadowGlowMask(
  layer: OffscreenCanvas,
  kind: 'dropShadow' | 'outerGlow' | 'innerShadow' | 'innerGlow',
  style: GlowStyle & Partial<Pick<ShadowStyle, 'distance' | 'angle'>>,
  { pool, pixelScale, lightMatrix }: StyleOptions,
): PooledCanvas {
  const { distance = 0, angle = 0, size, spread, color } = style
  const turn = (angle * Math.PI) / 180
  // It falls away from the light.
  const offset = placePoint(
    { ...lightMatrix, e: 0, f: 0 },
    { x: -Math.cos(turn) * distance, y: Math.sin(turn) * distance },
  )
  const shape = pool.acquire({ width: layer.width, height: layer.height })
  const soft = pool.acquire({ width: layer.width, height: layer.height })
  try {
    const isInner = kind === 'innerShadow' || kind === 'innerGlow'
    if (isInner) {
      shape.ctx.fillRect(0, 0, layer.width, layer.height)
      shape.ctx.globalCompositeOperation = 'destination-out'
    }
    shape.ctx.drawImage(layer, offset.x, offset.y)
    const blur = (size * pixelScale) / 2
    if (blur > 0) soft.ctx.filter = `blur(${blur}px)`
    soft.ctx.drawImage(shape.canvas, 0, 0)
    soft.ctx.filter = 'none'
    choke(soft, 100 / (100 - Math.min(MOST_SPREAD, spread)))
    fillWithin(soft, color)
    return soft
  } catch (error) {
    pool.release(soft.canvas)
    throw error
  } finally {
    pool.release(shape.canvas)
  }
}

/** Lays the mask over itself so many times, which leaves less of its size soft. */
function choke({ canvas, ctx }: PooledCanvas, times: number): void {
  let layers = 1
  for (; layers * 2 <= times; layers *= 2) ctx.drawImage(canvas, 0, 0)
  ctx.globalAlpha = times / layers - 1
  if (ctx.globalAlpha > 0) ctx.drawImage(canvas, 0, 0)
  ctx.globalAlpha = 1
}
