/*
 * Hands out linear gradients from a cache held separately for each canvas context, so that asking
 * again with equal points and stops gives back the gradient made before.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { Point } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'

const MAX_FILLS = 256

/**
 * Held weakly, so a context that is dropped takes its gradients with it.
 */
const fillsByContext = new WeakMap<Canvas2D, LruCache<string, CanvasGradient>>()

/** A linear gradient between two points; equal ones are made once a context. */
export function gradientFill(
  context: Canvas2D,
  from: Point,
  to: Point,
  stops: readonly { offset: number; color: string }[],
): CanvasGradient {
  const fills = fillsByContext.get(context) ?? new LruCache({ maxEntries: MAX_FILLS })
  fillsByContext.set(context, fills)
  const key = JSON.stringify([from.x, from.y, to.x, to.y, stops])
  const known = fills.get(key)
  if (known) return known
  const gradient = context.createLinearGradient(from.x, from.y, to.x, to.y)
  for (const { offset, color } of stops) gradient.addColorStop(offset, color)
  fills.set(key, gradient)
  return gradient
}
