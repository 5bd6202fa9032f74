/*
 * Works out a matrix and an opacity for each copy that a repeater makes of a shape.
 */
import { IDENTITY, multiply, radians } from '@/animation/values/box-matrix'
import { clampUnit } from '@/base/clamp'
import type { Matrix2D, Size } from '@/base/geometry'
import type { ShapeRepeater } from '@/document/records'

export interface ShapeCopy {
  /** In px of the box. */
  matrix: Matrix2D
  opacity: number
}

/**
 * Shared between calls, so it must not be changed.
 */
const ONE_COPY: readonly ShapeCopy[] = [{ matrix: IDENTITY, opacity: 1 }]

/** In the order of drawing. The anchor is measured from the centre of the box. */
export function shapeCopies(
  repeater: ShapeRepeater | undefined,
  { width, height }: Size,
): readonly ShapeCopy[] {
  if (!repeater || repeater.enabled === false) return ONE_COPY
  const { offset = 0, positionX = 0, positionY = 0, rotation = 0, scale = 100 } = repeater
  const { anchorX = 0, anchorY = 0, startOpacity = 1, endOpacity = 1, stack = 'below' } = repeater
  // NaN counts as one copy, and there are never more than 100.
  const count = Math.min(100, Math.max(1, Math.round(repeater.copies) || 1))
  const pivot = { x: width / 2 + anchorX, y: height / 2 + anchorY }
  const copies = Array.from({ length: count }, (_, at): ShapeCopy => {
    // The offset shifts the transform but not the opacity; with 0 the first copy stays in place.
    const steps = at + offset
    const turn = radians(rotation * steps)
    // Grows by powers: at a scale of 50, two steps give 0.25.
    const size = (scale / 100) ** steps
    const cos = Math.cos(turn) * size
    const sin = Math.sin(turn) * size
    const step = { a: cos, b: sin, c: -sin, d: cos, e: pivot.x, f: pivot.y }
    // The shift stands outside the turn and scale, so copies are evenly spaced whatever their
    // size.
    const moved = multiply({ ...IDENTITY, e: positionX * steps, f: positionY * steps }, step)
    const along = count > 1 ? at / (count - 1) : 0
    return {
      matrix: multiply(moved, { ...IDENTITY, e: -pivot.x, f: -pivot.y }),
      opacity: clampUnit(startOpacity + (endOpacity - startOpacity) * along),
    }
  })
  // Reversed, the first copy is drawn last and lies on top.
  return stack === 'below' ? copies.reverse() : copies
}
