import type { Matrix2D, Rect } from '@/base/geometry'

/** `x` and `y` are its centre; the rotation is in degrees. */
export interface TrackedRect extends Rect {
  rotation: number
  opacity: number
}

/** A rectangle on the canvas as a graphic sees it that is placed by the matrix. */
export function inverseTrackingTransform({ a, b, c, d, e, f }: Matrix2D, rect: TrackedRect): TrackedRect {
  const area = a * d - b * c
  if (Math.abs(area) < 1e-12) throw new Error('The graphic has no area to track into.')
  const x = rect.x - e
  const y = rect.y - f
  return {
    x: (d * x - c * y) / area,
    y: (a * y - b * x) / area,
    width: rect.width / Math.hypot(a, b),
    height: rect.height / Math.hypot(c, d),
    rotation: rect.rotation - (Math.atan2(b, a) * 180) / Math.PI,
    opacity: Math.min(1, Math.max(0, rect.opacity)),
  }
}
